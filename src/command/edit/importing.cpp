// Import Curves. The layers of the file stay when its curves are taken back.
#include "command/base/steps/InteractiveCommand.h"
#include "command/document/files.h"
#include "cppfiles/frame/handlers.h"

namespace {

class ImportCurvesCmd : public InteractiveCommand {
  void Begin() override {
    static std::string last;
    const std::optional<std::string> path = AskToImport(tr("Import Curves"), ImportUse::Curves, last);
    if (path) Reported(Doc().regionMan.ImportCurves(*path, addedObjects));
    Finish();
  }
};

const Command kImportCurves =
    Declare<ImportCurvesCmd>({.id = 32854, .name = "Import Curves", .prompt = "Add the curves of a file to the part"});

}  // namespace
