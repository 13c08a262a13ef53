#include "dialogs/OperationSheets.h"

#include <algorithm>

#include "cfiles/machining/mop.h"
#include "dialogs/CCutPropertySheetModeless.h"
#include "dialogs/roughing/roughing.h"

namespace {

struct ModalSheet {
  MopType type;
  const char *caption;
  int helpId;
  void (*addPages)(PageSet &);
};

using enum MopType;

constexpr ModalSheet kModalSheets[] = {
    {HorizontalRoughing, "Horizontal Roughing", 1178, AddHorizontalRoughingPages},
    {HorizontalReRoughing, "Horizontal Re-Roughing", 1239, AddHorizontalRoughingPages},
    {PlungeRoughing, "Plunge Roughing", 33077, AddPlungeRoughingPages},
    {PlungeReRoughing, "Plunge Re-roughing", 33114, AddPlungeRoughingPages},
};

template <class Sheet, std::size_t kCount>
const Sheet *Find(const Sheet (&sheets)[kCount], MopType type) {
  const Sheet *found = std::ranges::find(sheets, type, &Sheet::type);
  return found == std::end(sheets) ? nullptr : found;
}

SheetOutcome Run(const ModalSheet &kind, MopBlocks &blocks, const SheetScene &scene) {
  CCutPropertySheet sheet(tr(kind.caption));
  sheet.SetHelpID(kind.helpId);
  sheet.generateMode = true;
  PageSet pages(sheet, scene);
  kind.addPages(pages);
  pages.LoadFrom(blocks);
  const int button = sheet.DoModal();
  if (button != kIdOk && button != kIdApply) return SheetOutcome::Cancel;
  pages.SaveTo(blocks);
  return button == kIdOk ? SheetOutcome::Generate : SheetOutcome::Save;
}

}  // namespace

bool HasOperationSheet(MopType type) { return Find(kModalSheets, type); }

SheetOutcome RunOperationSheet(MopType type, MopBlocks &blocks, const SheetScene &scene, MopSheetRequest) {
  if (const ModalSheet *modal = Find(kModalSheets, type)) return Run(*modal, blocks, scene);
  return SheetOutcome::Cancel;
}
