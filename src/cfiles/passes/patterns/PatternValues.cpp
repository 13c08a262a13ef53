/*
 * Supplies the steps that patterns share: it walks the regions of a tree, opens pass lists and
 * copies borders, turned so that the region lies on their left. Walls come from splitting those
 * borders at flagged points. They become the closing passes of a pattern, placed after the cuts
 * whose ends decide where closed walls start. RegionGuard indexes a region's borders once and then
 * tests one trace after another against them.
 */
#include "cfiles/passes/patterns/PatternValues.h"

#include <ranges>

#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

namespace {

std::vector<Vec3> EndsOfCuts(const List<TraceListHolder> &lists) {
  std::vector<Vec3> ends;
  for (const TraceListHolder &list : lists) {
    for (const TraceListNode &pass : list.traces) {
      if (pass.motionCode == kPassCut) ends.push_back(trace_LastPosition(*pass.trace));
    }
  }
  return ends;
}

// Lets a closed wall start at the last of the ends that lies on it. The material is gone there, so the tool can come
// down.
void StartAtLastOf(const std::vector<Vec3> &ends, Owned<Trace> &wall) {
  if (!trace_IsClosedXY(*wall)) return;
  const TraceClassifier classifier(*wall, kPointTolerance);
  const auto last = std::ranges::find_if(
      ends | std::views::reverse, [&](const Vec3 &end) { return classifier.Classify(end) == Containment::OnBoundary; });
  // The base of a reverse iterator that found nothing is ends.begin(), so the wall keeps its start
  // when no end lies on it or there are none.
  if (last.base() != ends.begin()) trace_StartNear(*last, wall);
}

}  // namespace

Status pattern_ForEachRegion(const NestTree &tree, const std::function<Status(NestNode &region)> &visit) {
  Status status = Status::Ok;
  tracenest_ForEachNode(tree, [&](NestNode &node, int level) {
    // Even levels are regions and odd ones islands. The walk can't be stopped, so after a failure
    // the other nodes are passed over and the first bad status is kept.
    if (status == Status::Ok && level % 2 == 0) status = visit(node);
  });
  return status;
}

TraceList &pattern_OpenList(Owned<TraceListNode> pass, List<TraceListHolder> &lists) {
  TraceList &list = bslist_Append(MakeOwned<TraceListHolder>(), lists)->traces;
  bslist_Append(std::move(pass), list);
  return list;
}

Owned<TraceListNode> pattern_Connection(const Vec3 &from, const Vec3 &to) {
  return pass_Make(kPassConnection, std::move(trace_MakeLineNode(from, to)->trace));
}

// The list must hold at least one pass.
const Vec3 &pattern_EndOf(const TraceListHolder &list) {
  return trace_LastPosition(*bslist_GetLast(list.traces)->trace);
}

bool pattern_IsOnOpenSide(const Vec3 &point, const TraceElement &element) {
  const TracePoint &start = element.startNode->data, &end = element.endNode->data;
  const auto isOpenJoint = [&](const TracePoint &corner) {
    return (corner.flags & kPointClass2) && DistanceXY(corner.position, point) <= kSnapDistance;
  };
  // An element is open only if both its ends are flagged. With one flagged end it is a wall, and
  // the point counts as open only within kSnapDistance of that end.
  return (start.flags & end.flags & kPointClass2) || isOpenJoint(start) || isOpenJoint(end);
}

TraceList pattern_Borders(const NestNode &region) {
  TraceList borders;
  for (const Trace *border : tracenest_RegionBoundaries(region, region.children)) {
    // The boundary has to come first: it is made counterclockwise and all later borders, the
    // islands, clockwise.
    const Orientation wrongWay = borders.empty() ? Orientation::Clockwise : Orientation::CounterClockwise;
    Trace &copy = *trace_AppendToList(trace_Copy(*border), borders)->trace;
    trace_SetMotionCode(trace_GetMotionCode(*border), copy);
    if (trace_GetOrientation(copy) == wrongWay) ring_Reverse(copy);
  }
  return borders;
}

TraceList pattern_Walls(const NestNode &region) {
  TraceList walls;
  for (const TraceListNode &border : pattern_Borders(region)) {
    TraceList pieces;
    tah_SplitTraceAtFlaggedPoints(*border.trace, pieces);
    trace_SetMotionCodeTraceList(trace_GetMotionCode(*border.trace), pieces);
    bslist_AppendList(std::move(pieces), walls);
  }
  return walls;
}

void pattern_AddWallPasses(const PatternValues &values, const NestNode &region, List<TraceListHolder> &lists) {
  if (!values.cleanup && !lists.empty()) return;
  TraceList walls = pattern_Walls(region);
  if (values.direction == CutDirection::Conventional) trace_ReverseTraceList(walls);
  // The ends must be gathered in cutting order and before the walls are added: the search for a
  // start goes backwards through them, and the last is taken for the tool's place.
  const std::vector<Vec3> ends = EndsOfCuts(lists);
  for (TraceListNode &wall : walls) StartAtLastOf(ends, wall.trace);
  // The wall on which the tool stands comes first.
  const auto here = std::ranges::find_if(walls, [&](const TraceListNode &wall) {
    return !ends.empty() && DistanceXY(trace_FirstPosition(*wall.trace), ends.back()) <= kSnapDistance;
  });
  if (here != walls.end()) bslist_Prepend(bslist_Remove(&*here, walls), walls);
  for (TraceListNode &wall : walls) pattern_OpenList(pass_Make(kPassWall, std::move(wall.trace)), lists);
}

RegionGuard::RegionGuard(const NestNode &region)
    : border(tracenest_RegionBoundaries(region, region.children)), area(region) {}

bool RegionGuard::Holds(const Trace &trace) const {
  // Between two crossings a piece can't change sides, so its middle speaks for all of it.
  // Overshoots that are dropped as too short are forgiven, and a trace with no pieces left holds.
  ElemArray<TraceIntersection> crossings;
  border.FindIntersections(trace, crossings);
  TraceList pieces;
  trace_SplitAtIntersections(crossings, trace, pieces);
  trace_RemoveShortTraces(kSnapDistance, pieces);
  return std::ranges::none_of(pieces, [&](const TraceListNode &piece) {
    return area.Classify(trace_GetEndPointAndTangent(TraceEnd::Middle, *piece.trace).point) == Containment::Outside;
  });
}

bool RegionGuard::HoldsLine(const Vec3 &from, const Vec3 &to) const {
  return Holds(*trace_MakeLineNode(from, to)->trace);
}
