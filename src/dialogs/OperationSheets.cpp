/*
 * Opens the sheet that belongs to a type of operation. RunOperationSheet looks the type up in two
 * tables. A modal sheet is run to its end by Run, which loads the pages from the blocks, waits for
 * the user and writes them back if accepted. A modeless one is only opened: it gets pointers to
 * the blocks to edit and goes on living after the call has returned.
 */
#include "dialogs/OperationSheets.h"

#include <algorithm>

#include "cfiles/machining/mop.h"
#include "dialogs/finishing/finishing.h"
#include "dialogs/holes/holes.h"
#include "dialogs/planar/planar.h"
#include "dialogs/rotary/rotary.h"
#include "dialogs/roughing/roughing.h"

namespace {

// One row describes a whole modal sheet; Run builds the same kind of sheet for each and leaves the
// pages to addPages.
struct ModalSheet {
  MopType type;
  const char *caption;
  int helpId;
  void (*addPages)(PageSet &);
};

// Here the sheet is a class of its own, so the row holds a function that creates it.
struct ModelessSheet {
  MopType type;
  const char *caption;
  void (*open)(const PlanarSheetJob &);
};

// It frees itself.
template <class Sheet>
void Open(const PlanarSheetJob &job) {
  (new Sheet(job))->Create();
}

using enum MopType;

// Types may share their pages: roughing and re-roughing differ only in caption and help id. A new
// modal operation needs a row here, or RunOperationSheet answers Cancel for it.
constexpr ModalSheet kModalSheets[] = {
    {HorizontalRoughing, "Horizontal Roughing", 1178, AddHorizontalRoughingPages},
    {HorizontalReRoughing, "Horizontal Re-Roughing", 1239, AddHorizontalRoughingPages},
    {PlungeRoughing, "Plunge Roughing", 33077, AddPlungeRoughingPages},
    {PlungeReRoughing, "Plunge Re-roughing", 33114, AddPlungeRoughingPages},
    {ParallelFinishing, "Parallel Finishing", 1171, AddParallelFinishingPages},
    {HorizontalFinishing, "Horizontal Finishing", 1184, AddHorizontalFinishingPages},
    {PencilTracing, "Pencil Tracing", 1172, AddPencilPages},
    {PlateauMachining, "Plateau Machining", 1173, AddPlateauPages},
    {ParallelHillMachining, "Parallel Hill Machining", 1197, AddParallelHillPages},
    {HorizontalHillMachining, "Horizontal Hill Machining", 1198, AddHorizontalHillPages},
    {ValleyReMachining, "Valley Remachining", 1177, AddValleyPages},
    {RadialMachining, "Radial Machining", 1206, AddRadialPages},
    {SpiralMachining, "Spiral Machining", 1210, AddSpiralPages},
    {CurveMachining, "Curve Machining", 1212, AddCurvePages},
    {Between2Curves, "Between 2 Curves Finishing", 1283, AddBetweenCurvesPages},
    {PocketFinishing, "3 Axis Pocketing", 1324, AddPocketFinishingPages},
    {ReversePostMilling, "Reverse Post", 1256, AddReversePostPages},
    {HolePocketing, "Hole Pocketing", 1297, AddHolePocketingPages},
    {ThreadMilling, "Thread Milling", 1309, AddThreadMillingPages},
    {Drilling, "Drilling", 1235, AddDrillingPages},
    {Tapping, "Tapping", 1238, AddTappingPages},
    {Boring, "Boring", 1234, AddBoringPages},
    {ReverseBoring, "Reverse Boring", 1237, AddReverseBoringPages},
    {RotateTable, "Perform Table Rotation", 1263, AddRotateTablePages},
    {FourthAxisFinishing, "4th Axis Continous Finishing in Parallel Planes", 399, AddFourthAxisFinishingPages},
    {FourthAxisEngraving, "4th Axis Engraving", 1272, AddFourthAxisEngravingPages},
};

// The paired types open the same class, which can tell them apart by the type in its job. A type
// that also stood in the modal table would never get here, since that one is searched first.
constexpr ModelessSheet kModelessSheets[] = {
    {Facing, "2 1/2 Axis Facing", Open<CFaceParamsSheet>},
    {Pocketing, "2 1/2 Axis Pocketing", Open<CPocketParamsSheet>},
    {AdvancedPocketing, "Advanced Pocketing", Open<CPocketParamsSheet>},
    {Profiling, "2 1/2 Axis Profiling", Open<CProfileParamsSheet>},
    {AdvancedProfiling, "Advanced Profiling", Open<CProfileParamsSheet>},
    {ReMachining, "Re-Machining", Open<CRemachineParamsSheet>},
    {Engraving, "Engraving", Open<CEngraveParamsSheet>},
};

// Serves both tables, as it needs nothing of a row but its type. The rows are static, so the
// pointer stays valid; null means that the type isn't in the table.
template <class Sheet, std::size_t kCount>
const Sheet *Find(const Sheet (&sheets)[kCount], MopType type) {
  const Sheet *found = std::ranges::find(sheets, type, &Sheet::type);
  return found == std::end(sheets) ? nullptr : found;
}

SheetOutcome Run(const ModalSheet &kind, MopBlocks &blocks, const SheetScene &scene) {
  CCutPropertySheet sheet(tr(kind.caption));
  sheet.SetHelpID(kind.helpId);
  sheet.generateMode = true;
  // Declared after the sheet, so it is destroyed before it. The pages must be added before
  // LoadFrom, which can only fill those that are there, and both must happen before DoModal shows
  // them.
  PageSet pages(sheet, scene);
  kind.addPages(pages);
  pages.LoadFrom(blocks);
  const int button = sheet.DoModal();
  // Cancel, Escape and the close box end here, before SaveTo, so the blocks keep their old values.
  if (button != kIdOk && button != kIdApply) return SheetOutcome::Cancel;
  pages.SaveTo(blocks);
  // Both buttons save the pages; the outcome only tells the caller whether the user chose kIdOk,
  // which is Generate, or kIdApply, which is Save.
  return button == kIdOk ? SheetOutcome::Generate : SheetOutcome::Save;
}

}  // namespace

SheetOutcome RunOperationSheet(MopType type, MopBlocks &blocks, const SheetScene &scene, MopSheetRequest request) {
  if (const ModalSheet *modal = Find(kModalSheets, type)) return Run(*modal, blocks, scene);
  const ModelessSheet *modeless = Find(kModelessSheets, type);
  if (!modeless) return SheetOutcome::Cancel;
  // Pointers that the caller has set are kept; missing ones are aimed into the caller's blocks.
  // Those must then outlive the sheet, which is still open when this function returns. If a
  // pointer is missing and there is no strategy either, value() throws and no sheet is opened.
  if (!request.cutParams) request.cutParams = &blocks.strategy.value().cut;
  if (!request.entryExitParams) request.entryExitParams = &blocks.strategy.value().entryExit;
  modeless->open({type, tr(modeless->caption), std::move(request), scene});
  // Says only that the sheet was opened; what the user decides isn't known yet.
  return SheetOutcome::Open;
}
