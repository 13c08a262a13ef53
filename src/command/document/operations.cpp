/*
 * Offers one command for each kind of operation and connects the operation manager with the
 * sheets. The manager receives ShowSheet as a callback, both for new operations and for editing.
 * ShowSheet prefers a sheet that was declared through DocumentSheet, and otherwise runs the
 * general one with a scene of values and functions taken from the document. Requests from modeless
 * sheets take another path, through the handler that TakeSheetRequests sets on the main frame.
 */
#include "command/document/operations.h"

#include <list>
#include <map>

#include "CmdTargets/operations/CurveTops.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/OperationSheets.h"

namespace {

// The views receive the address of the caller's parameters, not a copy. The flag stays set between
// calls, until EndRotationPreview clears it.
void PreviewRotation(const MopRotateParams &rotation) {
  Doc().viewExtras.liveEdit = true;
  Doc().UpdateAllViews(HintPreviewRotation, &rotation);
}

// The frame goes back either way: a rotation that is kept takes effect with its operation.
void EndRotationPreview(bool /*kept*/) {
  Doc().viewExtras.liveEdit = false;
  // Setting the current operation to itself brings its own frame back. This is left out when
  // operations are selected but none is current, because the call would then pass null while a
  // selection exists.
  if (Doc().GetSelectedOperations().empty() || Doc().GetCurrentOperation()) {
    Doc().SetCurrentOperation(Doc().GetCurrentOperation());
  }
  Doc().UpdateAllViews(HintRepaint);
}

// The map is made on first use. DocumentSheet objects may be constructed during static
// initialisation, when a plain global map in this file might not exist yet.
std::map<MopType, OperationSheet> &DocumentSheets() {
  static std::map<MopType, OperationSheet> sheets;
  return sheets;
}

// The curves with which the operation of a sheet would be computed now.
MopRegions CurvesOf(const MopSheetRequest &request) {
  // An existing operation takes precedence over the draft. If there is no operation the draft must
  // be set, as it is used without a check.
  const MopRecord &op = request.context.operation ? *request.context.operation : request.draft->record;
  MopRegions curves;
  if (!op.regions) return curves;
  for (const MGraphic *curve : Doc().database.FindCurvesByTraces(op.regions->traces)) {
    curves.push_back(curve->GetTrace());
  }
  return curves;
}

SheetOutcome ShowSheet(MopType type, MopBlocks &blocks, const MopSheetRequest &request) {
  // A declared sheet gets no scene, since it reads the document itself.
  if (DocumentSheets().contains(type)) return DocumentSheets().at(type)(type, blocks, request);
  // A function rather than a value, so that a sheet which stays open sees a later change of the
  // frame. The operation pointer is captured by value and must stay valid as long as the sheet
  // asks.
  const auto frameNow = [op = request.context.operation] { return Doc().GetOperationMcs(op); };
  const CoordFrame frame = frameNow();
  // The bounding box is fixed in the frame at opening, while curveTop works out frame and curves
  // anew at each call. It captures a copy of the request, because the reference may end before a
  // modeless sheet does. The pointers inside that copy still refer to the same operation or draft.
  const SheetScene scene{
      .metric = Doc().IsMetric(),
      .part = Doc().database.ComputeBoundingBox(kAllObjects, &frame),
      .isDrawing = Doc().GetSurfaceCount() == 0,
      .rotaryAboutX = Doc().machine.primaryAxis.x == 1,
      .frame = frameNow,
      .curveTop = [=](const Vec3 &point,
                      bool countIslands) { return curvetop_At(point, countIslands, frameNow(), CurvesOf(request)); },
      .previewRotation = PreviewRotation,
      .endRotationPreview = EndRotationPreview};
  return RunOperationSheet(type, blocks, scene, request);
}

struct OperationCommand {
  MopType type;
  const char *name, *prompt;
};

using enum MopType;

// A line here is what gives a type its command. The id is not in the table but comes from
// mopman_GetCommandId.
constexpr OperationCommand kOperations[] = {
    {HorizontalRoughing, "Horizontal Roughing", "Remove the stock level by level"},
    {PlungeRoughing, "Plunge Roughing", "Remove the stock by plunging"},
    {HorizontalReRoughing, "Horizontal Re-roughing", "Remove, level by level, what earlier operations have left"},
    {PlungeReRoughing, "Plunge Re-roughing", "Remove by plunging what earlier operations have left"},
    {ParallelFinishing, "Parallel Finishing", "Finish the part in parallel lines"},
    {PocketFinishing, "3 Axis Pocketing", "Finish the part within regions"},
    {HorizontalFinishing, "Horizontal Finishing", "Finish walls level by level"},
    {PencilTracing, "Pencil Tracing", "Follow the part's inner corners"},
    {ValleyReMachining, "Valley Re-Machining", "Finish the corners that a larger tool has left"},
    {PlateauMachining, "Plateau Machining", "Finish the flat areas"},
    {ParallelHillMachining, "Parallel Hill Machining", "Finish the slopes that parallel lines have left rough"},
    {HorizontalHillMachining, "Horizontal Hill Machining", "Finish the steep areas level by level"},
    {RadialMachining, "Radial Machining", "Finish a region in rays from its centre"},
    {SpiralMachining, "Spiral Machining", "Finish a region in a spiral"},
    {CurveMachining, "Curve Machining", "Cut on, along or across curves projected onto the part"},
    {Between2Curves, "Between 2 Curves Machining", "Finish the band between two curves"},
    {ReversePostMilling, "Reverse Post Milling", "Project an existing program onto the part"},
    {Facing, "Facing", "Clear a face from the outside"},
    {Pocketing, "Pocketing", "Clear the inside of regions"},
    {Profiling, "Profiling", "Cut along one side of curves"},
    {AdvancedPocketing, "Advanced Pocketing", "Clear the inside of regions, then finish their walls"},
    {AdvancedProfiling, "Advanced Profiling", "Cut along curves in roughing and finishing passes"},
    {ReMachining, "Re-Machining", "Remove what a larger tool has left in regions"},
    {HolePocketing, "Hole Pocketing", "Mill round holes"},
    {ThreadMilling, "Thread Milling", "Mill internal or external threads"},
    {Engraving, "Engraving", "Follow curves, or carve between them"},
    {Drilling, "Drilling", "Drill at the selected points and circles"},
    {Tapping, "Tapping", "Tap at the selected points and circles"},
    {Boring, "Boring", "Bore at the selected points and circles"},
    {ReverseBoring, "Reverse Boring", "Bore from below at the selected points and circles"},
    {RotateTable, "Rotate Table", "Turn the table for the operations that follow"},
    {FourthAxisFinishing, "4th Axis Parallel Finishing", "Finish the part round the rotary axis"},
    {FourthAxisEngraving, "4th Axis Engraving", "Engrave curves round the rotary axis"},
};

CommandDeclaration DeclarationOf(const OperationCommand &operation) {
  return {.id = mopman_GetCommandId(operation.type),
          .name = operation.name,
          .prompt = operation.prompt,
          .enabled = [] { return Doc().GetObjectCount() > 0; },
          .run = [type = operation.type] { Reported(Doc().mopMan.DefineOperation(type, ShowSheet)); }};
}

// The commands are built in place, and a list never moves its elements as it grows, so their
// addresses hold. Built once, at static initialisation.
const std::list<Command> kOperationCommands = [] {
  std::list<Command> commands;
  for (const OperationCommand &operation : kOperations) commands.emplace_back(DeclarationOf(operation));
  return commands;
}();

// The run function uses the current operation without a check of its own and relies on the enabled
// condition.
const Command kGenerate{{.id = 121,
                         .name = "Generate",
                         .prompt = "Compute the toolpath of the selected operation",
                         .enabled = [] { return Doc().GetCurrentOperation() != nullptr; },
                         .run = [] { Reported(Doc().mopMan.RegenerateOperation(*Doc().GetCurrentOperation())); }}};
const Command kGenerateAll{{.id = 32917,
                            .name = "Generate All",
                            .prompt = "Compute all toolpaths, or those of several selected operations",
                            .enabled = [] { return !Doc().GetOperationRing().empty(); },
                            .run = [] { Doc().mopMan.GenerateAll(); }}};

}  // namespace

// A later declaration for the same type replaces the earlier one.
DocumentSheet::DocumentSheet(MopType type, OperationSheet sheet) { DocumentSheets()[type] = std::move(sheet); }

void EditOperation(MopRecord &op) { Reported(Doc().mopMan.EditOperation(op, ShowSheet)); }

// The document is looked up at each request, so the handler stays valid if another one is opened.
// Any message other than WM_MOP_GENERATE is treated as a save.
void TakeSheetRequests(CMainFrame &frame) {
  frame.onSheetRequest = [](MopSheetMessage message, const MopSheetRequest &request) {
    CMopMan &manager = Doc().mopMan;
    Reported(message == WM_MOP_GENERATE ? manager.OnMopGenerate(request) : manager.OnMopSave(request));
  };
}
