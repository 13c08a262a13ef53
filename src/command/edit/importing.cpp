// Import Curves and Import Stock.
#include "command/base/steps/ObjectEdits.h"
#include "command/document/files.h"
#include "cppfiles/frame/handlers.h"

namespace {

// The layers of the file stay when its curves are taken back.
class ImportCurvesCmd : public InteractiveCommand {
  void Begin() override {
    // Static, so the next import in the same session starts from the last path.
    static std::string last;
    const std::optional<std::string> path = AskToImport(tr("Import Curves"), ImportUse::Curves, last);
    if (path) Reported(Doc().regionMan.ImportCurves(*path, addedObjects));
    // Reached after a cancelled file dialog and after a failed import too, so the command doesn't
    // stay open.
    Finish();
  }
};

const Command kImportCurves =
    Declare<ImportCurvesCmd>({.id = 32854, .name = "Import Curves", .prompt = "Add the curves of a file to the part"});

void OnImportStock() {
  static std::string last = "*.stl";
  const auto path = AskToImport(tr("Import Stock"), ImportUse::Stock, last);
  Owned<StockRecord> stock;
  // The present stock is replaced only when a file was chosen and read with Ok; the record then
  // passes to the command, which owns it.
  if (path && Doc().fileMan.ReadStock(*path, stock) == Status::Ok) Start<ReplaceStockCmd>(std::move(stock));
}

const Command kImportStock{
    {.id = 34001, .name = "Import Stock", .prompt = "Use the surfaces of a file as the stock", .run = OnImportStock}};

}  // namespace
