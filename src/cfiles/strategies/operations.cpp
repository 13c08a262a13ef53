/*
 * Turns a machining operation into a toolpath. A table gives each type its names, the tool it
 * needs and the function that computes it, and small templates fit drivers with other signatures
 * to the one that the table takes. The entry point finds the row, checks the tool and the
 * operation's blocks, runs the function on a job that ties workpiece, operation and new toolpath
 * together, and hands the result out only on success. Mistakes that are likely but not fatal
 * become doubts among the remarks. The workpiece is shared: its standing stock must be brought up
 * to date before it is read, and `countsCuts` notes whether a toolpath depended on earlier cuts.
 */
#include "cfiles/strategies/operations.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/machining/DPath.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/Falls.h"
#include "cfiles/strategies/HoleDepths.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/finishing/Finishing.h"
#include "cfiles/strategies/finishing/guided/Guided.h"
#include "cfiles/strategies/finishing/guided/ReversePost.h"
#include "cfiles/strategies/finishing/valleys/Valleys.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/strategies/rotary/RotaryJobs.h"
#include "cfiles/strategies/roughing/Roughing.h"
#include "cfiles/toolpath/cls.h"

namespace {

// Asks about a pitch that is larger than the tool's radius. No thread is that coarse: somebody has typed its threads
// per inch.
void DoubtPitch(bool metric, const CuttingTool &tool) {
  // For a mill of radius 0.125 in, a typed 20 is far above the limit, while a true pitch of 0.05
  // passes.
  if (tool.threadPitch <= tool.radius) return;
  // Reads the number as threads per inch: 20 gives 1 / 20 = 0.05 in, or 25.4 / 20 = 1.27 mm.
  const double pitch = (metric ? kMillimetresPerInch : 1) / tool.threadPitch;
  remarks_AddDoubt(
      {0,
       "The pitch of the tool is %1, more than half its diameter.  For %1 threads per inch, the pitch is %2.",
       {text_Format("%.4g", tool.threadPitch), text_Format(metric ? "%.4g mm" : "%.4g in", pitch)}});
}

void DoubtStepover(const MopCutParams &cut, const MillToolRecord &tool) {
  // A width of 10 is doubted only from a step-over above 10.01, so a step-over equal to the width
  // passes in spite of rounding.
  constexpr double kRounding = 1.001;  // of a mill in inches, for instance
  const double width = 2 * MTOOL_LargestRadius(tool);
  double stepover = 0;
  const Status status = path_ComputeStepover(cut, tool, nullptr, ScallopShape::Sphere, stepover);
  // A step-over that can't be computed raises no doubt.
  if (status != Status::Ok || stepover <= kRounding * width) return;
  remarks_AddDoubt({0,
                    "The step-over is %1, but the tool is only %2 wide.  Passes that are so far apart leave material "
                    "between them.",
                    {text_Format("%.4g", stepover), text_Format("%.4g", width)}});
}

// The types for which a step-over wider than the tool is doubted. The entry point then reads the
// strategy and the mill without a check, so a type that is added here must require both.
bool LeavesNothingBetweenPasses(MopType type) {
  using enum MopType;
  return type == Facing || type == Pocketing || type == AdvancedPocketing || type == HorizontalRoughing ||
         type == HorizontalReRoughing;
}

// The judge holds a reference to the workpiece and must not outlive it.
HoleDepthJudge JudgeFor(const Workpiece &workpiece) {
  return std::bind_front(job_DoubtHoleDepths, std::cref(workpiece));
}

// Serves all the rows that need a drill, a tap or a boring tool. That need is what allows `drill`
// to be read without a check.
Status MakeHoles(Job &job) {
  const MopRecord &op = job.operation;
  const DrillToolRecord &tool = *job.Tool().drill;
  // This must come first, because the function below reads the standing stock when the driver
  // calls it.
  QX_TRY(job_FollowBlank(job.workpiece));
  const StandingStock &standing = job.workpiece.standing;
  // The tool counts as a disc of its full radius, so its point is given no credit for reaching
  // lower beside material.
  const StandingTool disc{.flutes = TPOS_Disc(tool.radius)};
  const auto standingOnWay = [&](const Vec3 &from, const Vec3 &to) {
    // Without a known stock the answer lies below every height, so nothing seems to stand in the
    // way.
    return standing.IsKnown() ? standing_LowestTip(standing, disc, from, to) : -DBL_MAX;
  };
  return DPath_Drilling(job.Boxes(), tool, *op.feeds, job.Regions(), *op.hole, *op.holeAux, job.Clearance(),
                        job.toolpath, standingOnWay, job.workpiece.part, JudgeFor(job.workpiece));
}

using PlanarDriver = Status (*)(const PlanarJob &, ClsToolpath &);

// The functions handed to the driver refer to locals and to the job, so they hold only for the
// length of the call.
Status RunPlanar(PlanarDriver driver, const MillToolRecord &tool, Job &job) {
  const TraceList regions = job.CopyRegions();
  const auto findStanding = [&](const StandingStock *&standing) {
    standing = &job.workpiece.standing;
    // Set when the driver asks, not beforehand: a toolpath whose driver never looks at the stock
    // stays independent of earlier cuts.
    job.workpiece.countsCuts = true;
    return job_FollowBlank(job.workpiece);
  };
  const auto findPoints = [&](const StandingWindow &window, StandingStock &points) {
    job.workpiece.countsCuts = true;
    return job_FindStockPoints(window, job.workpiece, points);
  };
  // Nothing is doubted here yet; the remark is made only if the driver calls this.
  const auto doubtBelowStock = [&] {
    job_DoubtMillDepth(
        "The tool goes %1 below the stock, into whatever is there.  Check the stock and \"Total Cut Depth\".", tool,
        job);
  };
  // The values go in by position, so their order must match the members of PlanarJob.
  QX_TRY(driver(
      {job.Boxes(), tool, job.Cut(), job.EntryExit(), job.Clearance(), regions, job.workpiece.part,
       mop_SamplingStep(job.workpiece.metric), findStanding, findPoints, JudgeFor(job.workpiece), doubtBelowStock},
      job.toolpath));
  // Reached only if the driver succeeded, for it judges the toolpath just written.
  return job_DoubtFalls(tool, job);
}

// Makes the driver a template argument, so that each one yields a plain function that a table row
// can point to.
template <PlanarDriver driver>
Status Planar(Job &job) {
  return RunPlanar(driver, job.MillTool(), job);
}

// The flutes up to this height above the tip. Higher up, those of a pointed mill may be wider than the block.
ToolFigure FlutesUpTo(double height, const MillToolRecord &tool) {
  ToolFigure flutes = standing_ToolOf(tool).flutes;
  // With a side radius of 0.1 that starts at height 0 and a taper tangent of 0.5, the flutes are
  // 0.1 + 2 * 0.5 = 1.1 wide in radius at height 2. Below the side height the side radius itself
  // holds.
  const double radius = flutes.sideRadius + std::max(height - flutes.sideHeight, 0.0) * flutes.taperTangent;
  flutes.topRadius = std::min(flutes.topRadius, radius);
  return flutes;
}

// Whether the tool meets more than a hair of what stands. All its width counts, for a line may lie beside the block.
bool MeetsMaterial(double hair, const ToolFigure &flutes, const StandingStock &standing, const ClsToolpath &toolpath) {
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper)) {
    // An abort counts as meeting material, so a look that was broken off never leads to a doubt.
    if (appsup_CheckAbort()) return true;
    const Vec3 &from = stepper.previous.position, &to = stepper.current.position;
    // The lower end stands for the whole move. A slanting move may thus seem to cut where it
    // doesn't, which at worst leaves out a doubt.
    const double most = std::min(from.z, to.z) + hair;
    // The first test spares moves above all the stock the costlier look. In the second, material
    // is met where the tool would have to stay higher than the move goes: at -0.5 under a lowest
    // clear tip of 0, for instance.
    if (most < standing.map.box.zMax && standing_LowestTip(standing, {flutes}, from, to) > most) return true;
  }
  return false;
}

// Holds the tips alone; whoever needs the room that the tool sweeps must widen it by the tool's
// radius.
BoundingBox BoxOfMoves(const ClsToolpath &toolpath) {
  BoundingBox box;
  CLSStepper stepper = CLSStepper_Create(toolpath);
  for (Vec3 tip; CLSStepper_NextPoint(stepper, tip);) bbox_AddPoint(box, tip);
  return box;
}

// Finds out whether the toolpath removes nothing. A floor that was cut may stand a little too high in the map of the
// whole stock, so a thin layer is looked at closely.
Status FindEngravedAir(const MillToolRecord &tool, Job &job, bool &isAir) {
  constexpr double kRounding = 1e-4, kNodes = 1e6;
  QX_TRY(job_FollowBlank(job.workpiece));
  const StandingStock &standing = job.workpiece.standing;
  BoundingBox box = BoxOfMoves(job.toolpath);
  // The lowest tip decides how much of the flutes can be inside the stock, so this height is
  // enough for all the moves.
  const ToolFigure flutes = FlutesUpTo(standing.map.box.zMax - box.min.z, tool);
  isAir = !MeetsMaterial(kRounding, flutes, standing, job.toolpath);
  // Only an answer between the two limits needs the closer look. With a cell of 0.2, material 0.15
  // deep exceeds half a cell and is surely cut, while 0.05 may come from the coarse map.
  if (isAir || MeetsMaterial(standing.map.cellSize / 2, flutes, standing, job.toolpath)) return Status::Ok;
  // The window must cover what the flutes reach beside the outermost tips.
  bbox_ExpandBy(box, flutes.topRadius);
  StandingStock points;
  QX_TRY(job_FindStockPoints({box, GBUFF_FinestCell(kNodes, box)}, job.workpiece, points));
  // If the closer look finds no stock points, the engraving isn't called air.
  isAir = points.IsKnown() && !MeetsMaterial(kRounding, flutes, points, job.toolpath);
  return Status::Ok;
}

// Doubts an engraving that removes no material. The toolpath doesn't depend on earlier cuts, so a look at them doesn't
// set `countsCuts`. An engraving with a depth isn't checked without a stock, nor on a part with surfaces: to follow the
// cuts of a finishing would take long.
Status DoubtEngravedAir(const MillToolRecord &tool, Job &job) {
  const bool hasDepth = job.Cut().roughDepth + job.Cut().finishDepth > 0;
  // An engraving without depth goes on even if there is no stock, since a depth of zero is
  // suspicious in itself.
  if (hasDepth && (!job.workpiece.stock || job.workpiece.part)) return Status::Ok;
  bool isAir = false;
  QX_TRY(FindEngravedAir(tool, job, isAir));
  // With a depth, a stock that turns out to be unknown proves nothing, so there is no doubt.
  if (isAir && (job.workpiece.standing.IsKnown() || !hasDepth)) {
    remarks_AddDoubt({0,
                      "The toolpath removes no material.  \"Total Cut Depth\" is measured from the curves.  In a "
                      "recess that was cut before, type the height of its floor as \"Top (T)\"."});
  }
  // The looks above report an abort merely as material, so it has to be asked for again here.
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

// The order matters: the check steps through the moves that the driver has just written.
Status EngraveFlat(const MillToolRecord &tool, Job &job) {
  QX_TRY(RunPlanar(path25_Engraving, tool, job));
  return DoubtEngravedAir(tool, job);
}

template <Status (*engrave)(const MillToolRecord &, Job &)>
Status WithAnyTool(Job &job) {
  if (job.Tool().mill) return engrave(job.MillTool(), job);
  // A drill is replaced by a mill record made from it. The record lives until this function
  // returns, so `engrave` must not leave a pointer to it in the job.
  Owned<MillToolRecord> point;
  QX_TRY(path25_MakeEngravingTool(*job.Tool().drill, point));
  return engrave(*point, job);
}

// The setup is a template argument as well, so a row can state in place how its driver differs
// from the defaults.
template <Status (*driver)(const PathJob &, ClsToolpath &), PathSetup kSetup = PathSetup{}>
Status OnPart(Job &job) {
  return job_RunPathDriver(driver, kSetup, job);
}

template <RoughStock kStock>
Status RoughInLevels(Job &job) {
  // Rest roughing sees the stock with its allowance, roughing from the whole block sees it plain.
  // The kind is bound as the driver's first argument.
  const StockView view = kStock == RoughStock::Rest ? StockView::WithAllowance : StockView::Plain;
  return job_RunPathDriver(std::bind_front(path_HorizontalRoughing, kStock), {.stock = view}, job);
}

// Each type may have one row only, for the search stops at the first. The tool need guards the
// function beside it: these functions read the mill or the drill without asking whether it is
// there.
const OperationKind kKinds[] = {
    {MopType::HolePocketing, "HolePocketing", "Hole Pocketing", ToolNeed::Mill, Planar<path25_HolePocketing>},
    {MopType::ThreadMilling, "ThreadMilling", "Thread Milling", ToolNeed::Mill, Planar<path25_ThreadMilling>},
    {MopType::Engraving, "Engraving", "Engraving", ToolNeed::Any, WithAnyTool<EngraveFlat>},
    {MopType::Facing, "Facing", "2 1/2 Axis Facing", ToolNeed::PlainMill, Planar<path25_Facing>},
    {MopType::ReMachining, "ReMachining", "Re-Machining", ToolNeed::PlainMill, Planar<path25_ReMachining>},
    {MopType::Pocketing, "Pocketing", "2 1/2 Axis Pocketing", ToolNeed::PlainMill, Planar<path25_Pocketing>},
    {MopType::AdvancedPocketing, "AdvancedPocketing", "Advanced Pocketing", ToolNeed::PlainMill,
     Planar<path25_AdvancedPocketing>},
    {MopType::Profiling, "Profiling", "2 1/2 Axis Profiling", ToolNeed::PlainMill, Planar<path25_Profiling>},
    {MopType::AdvancedProfiling, "AdvancedProfiling", "Advanced Profiling", ToolNeed::PlainMill,
     Planar<path25_AdvancedProfiling>},
    {MopType::HorizontalRoughing, "HorizontalRoughing", "Horizontal Roughing", ToolNeed::PlainMill,
     RoughInLevels<RoughStock::Whole>},
    {MopType::HorizontalReRoughing, "HorizontalReRoughing", "Horizontal Re-Roughing", ToolNeed::PlainMill,
     RoughInLevels<RoughStock::Rest>},
    {MopType::PlungeRoughing, "PlungeRoughing", "Plunge Roughing", ToolNeed::PlainMill,
     OnPart<path_PlungeRoughing, PathSetup{.stock = StockView::Plain}>},
    {MopType::PlungeReRoughing, "PlungeReRoughing", "Plunge Re-roughing", ToolNeed::PlainMill,
     OnPart<path_PlungeRoughing, PathSetup{.stock = StockView::Plain}>},
    {MopType::ParallelFinishing, "ParallelFinishing", "Parallel Finishing", ToolNeed::PlainMill,
     OnPart<path_ParallelFinishing>},
    {MopType::ParallelHillMachining, "ParallelHillMachining", "Parallel Hill Machining", ToolNeed::PlainMill,
     OnPart<path_ParallelHillMachining, PathSetup{.tool = ProjectedTool::HillSubstitute}>},
    {MopType::HorizontalFinishing, "HorizontalFinishing", "Horizontal Finishing", ToolNeed::PlainMill,
     OnPart<path_HorizontalFinishing, PathSetup{.fineStep = true}>},
    {MopType::HorizontalHillMachining, "HorizontalHillMachining", "Horizontal Hill Machining", ToolNeed::PlainMill,
     OnPart<path_HorizontalHillMachining, PathSetup{.tool = ProjectedTool::HillSubstitute, .fineStep = true}>},
    {MopType::PlateauMachining, "PlateauMachining", "Plateau Machining", ToolNeed::PlainMill,
     OnPart<path_PlateauMachining, PathSetup{.tool = ProjectedTool::PlateauSubstitute}>},
    {MopType::PocketFinishing, "PocketFinishing", "3 Axis Pocketing", ToolNeed::PlainMill,
     OnPart<path_PocketFinishing, PathSetup{.needsPart = false}>},
    {MopType::PencilTracing, "PencilTracing", "Pencil Tracing", ToolNeed::PlainMill,
     OnPart<path_PencilTracing, PathSetup{.fineStep = true}>},
    {MopType::ValleyReMachining, "ValleyReMachining", "Valley Remachining", ToolNeed::PlainMill,
     OnPart<path_ValleyReMachining, PathSetup{.tool = ProjectedTool::ValleyReference, .fineStep = true}>},
    {MopType::SpiralMachining, "SpiralMachining", "Spiral Machining", ToolNeed::PlainMill,
     OnPart<path_SpiralMachining>},
    {MopType::RadialMachining, "RadialMachining", "Radial Machining", ToolNeed::PlainMill,
     OnPart<path_RadialMachining>},
    {MopType::CurveMachining, "CurveMachining", "Curve Machining", ToolNeed::PlainMill, OnPart<path_CurveMachining>},
    {MopType::Between2Curves, "Between2CurvesMachining", "Between 2 Curves Finishing", ToolNeed::PlainMill,
     OnPart<path_Between2CurvesMachining>},
    {MopType::ReversePostMilling, "ReversePostMilling", "Reverse Post", ToolNeed::Mill, job_ReversePost},
    {MopType::RotateTable, "RotateTable", "Rotate Table", ToolNeed::None, job_RotateTable},
    {MopType::FourthAxisFinishing, "FourthAxisParallelFinishing", "4th Axis Parallel Finishing", ToolNeed::PlainMill,
     job_FinishRotary},
    {MopType::FourthAxisEngraving, "FourthAxisEngraving", "4th Axis Engraving", ToolNeed::Any,
     WithAnyTool<job_EngraveRotary>},
    {MopType::Drilling, "Drilling", "Drilling", ToolNeed::Drill, MakeHoles},
    {MopType::Tapping, "Tapping", "Tapping", ToolNeed::Tap, MakeHoles},
    {MopType::Boring, "Boring", "Boring", ToolNeed::Bore, MakeHoles},
    {MopType::ReverseBoring, "ReverseBoring", "Reverse Bore Operation", ToolNeed::ReverseBore, MakeHoles},
};

// Gives the one specific need that a tool meets. A mill goes first, and without one the entry must
// have a drill. PlainMill is never the answer, so the caller tests for it separately.
ToolNeed NeedMetBy(const ToolEntry &tool) {
  if (tool.mill) return ToolNeed::Mill;
  switch (tool.drill->kind) {
    case DrillToolKind::Drill:
    case DrillToolKind::CenterDrill:
    case DrillToolKind::Reamer: return ToolNeed::Drill;
    case DrillToolKind::Tap: return ToolNeed::Tap;
    case DrillToolKind::Bore: return ToolNeed::Bore;
    case DrillToolKind::ReverseBore: return ToolNeed::ReverseBore;
    // Other kinds of drill fit only the operations that take any tool.
    default: return ToolNeed::Any;
  }
}

// The computing functions read these optional blocks without a check, so a block that one of them
// newly relies on must be asked for here.
bool HasItsBlocks(const MopRecord &op) {
  if (op.type == MopType::RotateTable) return op.rotation.has_value();
  if (mop_GetCategory(op) == MopCategory::HoleMaking) return op.hole && op.holeAux && op.clearance && op.feeds;
  return op.strategy && op.clearance;
}

}  // namespace

std::span<const OperationKind> operations_Kinds() { return kKinds; }

// Null for a type without a row.
const OperationKind *operations_Find(MopType type) {
  const OperationKind *kind = std::ranges::find(kKinds, type, &OperationKind::type);
  return kind == std::end(kKinds) ? nullptr : kind;
}

// A null tool passes only where none is needed. Thread mills are refused as plain mills, but they
// pass where any mill will do, as in thread milling.
bool operations_AcceptsTool(const OperationKind &kind, const ToolEntry *tool) {
  if (kind.tool == ToolNeed::None) return true;
  if (kind.tool == ToolNeed::PlainMill) return tool && tool->mill && tool->mill->shape != MillToolShape::Thread;
  return tool && (kind.tool == ToolNeed::Any || kind.tool == NeedMetBy(*tool));
}

Status operations_Compute(Workpiece &workpiece, const MopRecord &operation, Owned<ClsToolpath> &toolpath) {
  const OperationKind *kind = operations_Find(operation.type);
  // Everything below relies on these three checks, which also must run in this order, since the
  // second reads the row that the first has found.
  if (!kind || !operations_AcceptsTool(*kind, operation.tool) || !HasItsBlocks(operation)) return Status::BadArgument;
  return status_Guard([&] {
    Owned<ClsToolpath> made;
    // The name stays empty for an operation without a tool, such as turning the table.
    const std::string toolName = operation.tool ? Tool_Record(*operation.tool).name : "";
    cls_CreateToolpath(workpiece.metric, operation.name, toolName, operation.tool, workpiece.frame, made);
    const bool threads = operation.type == MopType::Tapping || operation.type == MopType::ThreadMilling;
    if (threads) DoubtPitch(workpiece.metric, Tool_Record(*operation.tool));
    // Cleared before the computing, since the functions only ever set it. A value left by the
    // operation before would otherwise stick to this one.
    workpiece.countsCuts = false;
    Job job{workpiece, operation, *made};
    const Status status = kind->compute(job);
    // Facing has no pass at all if the step-over is wider than the face. Others fail for a reason of their own, which
    // this doubt would hide.
    const bool isCause = status == Status::NoToolpath && operation.type == MopType::Facing;
    // This stands before the status is passed on, so that a facing without any pass still gets the
    // doubt that explains it.
    if (LeavesNothingBetweenPasses(operation.type) && (status == Status::Ok || isCause)) {
      DoubtStepover(operation.strategy->cut, *operation.tool->mill);
    }
    QX_TRY(status);
    // After a failure the caller's toolpath is untouched.
    toolpath = std::move(made);
    return Status::Ok;
  });
}
