/*
 * Splits the band between the roughing stock and the finishing stock into equal steps and offsets
 * the walls to get the loops for them. The plan comes first, as path25_MakeWallFinish takes its
 * values and distances from it. Loops at the final distance become the nodes of the finishing
 * nest, and the passes are hung onto the node they run beside. path25_DropRoughedLoops compares
 * these passes with the level's roughing, so both must be there before it is called.
 */
#include "cfiles/strategies/planar/operations/WallFinish.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

// Makes the loops at a distance from the walls. The region is offset as a whole, for a wall's own offset would run
// through an island that stands near it.
Status LoopsAt(double distance, double tolerance, const AreaWalls &walls, double levelZ, PlanarRun &run,
               TraceList &loops) {
  if (appsup_CheckAbort()) return Status::Aborted;
  for (const NestNode &region : walls.tree) {
    QX_TRY(traceoffset_OffsetRegion(traceoffset_SlotDistance(distance, tolerance), tolerance, region, loops));
  }
  trace_SetZTraceList(levelZ, loops);
  // The last value is the distance without the tool, which is the stock left there: a cut radius
  // of 5 and a distance of 5.2 give 0.2.
  return run.inTheWay->KeepOff({levelZ, walls.partFrom, distance - walls.cutRadius}, loops, run.heldOffByShank);
}

// Where the middle of the tool went to rough a level, and a margin around that.
class RoughedGround {
 public:
  RoughedGround(double width, const ZLevel &level) : margin(width), borders(level.regions), areas(level.nest) {}

  // Whether all passes of a finishing loop stay on this ground. Corner rounding may take them far inside the loop.
  bool Holds(const NestNode &loop) const {
    // A loop without passes counts as held, since `all_of` is true for an empty list, and
    // path25_DropRoughedLoops then removes it.
    return std::ranges::all_of(loop.passLists, [&](const TraceListHolder &list) {
      return std::ranges::all_of(list.traces, [&](const TraceListNode &pass) { return Holds(*pass.trace); });
    });
  }

 private:
  bool Holds(const Trace &pass) const {
    Owned<Trace> places;
    // If resampling fails, the pass counts as off the ground, so its loop is kept.
    return trace_Resample(pass, margin / 4, {}, places) == Status::Ok &&
           std::ranges::all_of(*places, [&](const TracePoint &place) { return Holds(place.position); });
  }
  bool Holds(const Vec3 &place) const {
    return borders.IsWithin(margin, place) || tracenest_ClassifyPointInTree(place, areas) != Containment::Outside;
  }

  const double margin;
  const CurveIndex borders;
  const NestTree &areas;
};

// Removing degenerate elements may leave `loop` null, so the caller has to check it.
void StartNear(const Vec3 &point, Owned<Trace> &loop) {
  trace_SetStartNearestPoint(point, *loop);
  trace_RemoveDegenerateElements(loop);
}

}  // namespace

Status path25_ComputeFinishStepover(const MopCutParams &cut, const MillToolRecord &tool, double &stepover) {
  const StepoverMode mode = cut.finishStepoverMode;
  if (mode != StepoverMode::Distance && mode != StepoverMode::Percent) return Status::BadStepover;
  // The finishing values go into the fields of an ordinary step-over, where path_ComputeStepover
  // looks for them.
  const MopCutParams finishing{.stepoverMode = mode,
                               .stepoverDistance = cut.finishStepoverDistance,
                               .stepoverPercent = cut.finishStepoverPercent};
  return path_ComputeStepover(finishing, tool, nullptr, ScallopShape::Sphere, stepover);
}

Status path25_PlanWallFinish(const PatternValues &roughing, const PlanarRun &run, WallFinish &finish) {
  const double width = run.cut.stock - run.cut.finishStock;
  double step = 0;
  int count = 0;
  QX_TRY(path25_ComputeFinishStepover(run.cut, run.job.tool, step));
  if (tah_CountSteps(width, step, count) != Status::Ok) return Status::BadStepover;
  // The width is divided by the counted steps, so that they are equal and fill it exactly: a width
  // of 0.9 in 3 steps makes each 0.3, with a `finishCount` of 4.
  finish = {roughing, {.finishCount = count + 1, .finishStep = width / count}};
  finish.values.stepover = finish.passes.finishStep;
  // The machine shifts all passes to one side, so they must run one way.
  const bool isMixed = finish.values.direction == CutDirection::Mixed;
  if (run.cut.compensation() && isMixed) finish.values.direction = CutDirection::Climb;
  return Status::Ok;
}

Status path25_MakeWallFinish(const WallFinish &finish, PlanarRun &run, const AreaWalls &walls, ZLevel &level) {
  const PatternValues &values = finish.values;
  const double atWall = walls.cutRadius + run.cut.finishStock;
  QX_TRY(LoopsAt(atWall, values.tolerance, walls, level.height, run, level.finishRegions));
  tracenest_MakeNodes(level.finishRegions, level.finishNest);
  std::vector<std::pair<NestNode *, Vec3>> starts;
  for (NestNode &node : level.finishNest) starts.emplace_back(&node, trace_MiddlesOfLongestElements(*node.boundary)[0]);

  const CurveIndex lastPasses(level.finishRegions);
  for (const double distance : finish.passes.Distances()) {
    TraceList loops;
    QX_TRY(LoopsAt(atWall + distance, values.tolerance, walls, level.height, run, loops));
    for (TraceListNode &loop : loops) {
      const MeasuredElement *beside = lastPasses.NearestTo(trace_MiddlesOfLongestElements(*loop.trace)[0]).element;
      if (!beside) continue;
      // `traceNumber` serves as an index into `starts`, so the nodes must keep the order and
      // number of the loops in `finishRegions`. Sorting or removing either before this point would
      // hang passes onto the wrong node.
      const auto &[node, start] = starts[beside->traceNumber];
      // Rounding comes before the start is set, because it changes the shape on which the start
      // must lie.
      TraceProfile_RoundCorners(values, *loop.trace);
      StartNear(start, loop.trace);
      if (loop.trace) trace_AppendToLastGroup(pass_Make(kPassCut, std::move(loop.trace)), node->passLists);
    }
  }
  for (NestNode &node : level.finishNest) {
    for (TraceListHolder &list : node.passLists) QX_TRY(TraceUncut_CheckProfileRest(values, list.traces));
    TraceProfile_SetPassDirection(values, walls.index, node);
    if (run.cut.smoothConnections()) TraceProfile_SmoothConnections(atWall - values.tolerance, walls.index, node);
  }
  return Status::Ok;
}

Status path25_DropRoughedLoops(const PlanarRun &run, const AreaWalls &walls, ZLevel &level) {
  double radius = 0;
  QX_TRY(traceoffset_CutRadius(run.job.tool, walls.lowestLevel, *walls.curves.head->trace, radius));
  // With a stock of 0.5, a cut radius of 4 and a top radius of 5, the margin is 0.5 + 4 / 2 = 2.5.
  const RoughedGround ground(run.cut.stock + std::min(radius, run.job.tool.topRadius) / 2, level);
  // `ground` refers to `level.nest`, so taking loops out of `finishNest` doesn't change what it
  // answers.
  bslist_RemoveIf([&](const NestNode &loop) { return ground.Holds(loop); }, level.finishNest);
  return Status::Ok;
}
