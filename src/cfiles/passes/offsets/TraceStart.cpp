/*
 * Finds places on a trace as seen from above, and moves a place close to a corner onto the corner
 * itself. trace_StartNear uses such a place to give a closed trace a new start.
 */
#include "cfiles/passes/offsets/TraceStart.h"

#include <algorithm>
#include <ranges>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"

TraceLocation trace_LocateNear(const Vec3 &point, const Trace &trace) {
  const TraceFoot foot = trace_FindClosestElement(point, trace);
  const bool late = foot.parameter > 0.5;
  TraceNode *corner = late ? foot.element.endNode : foot.element.startNode;
  if (DistanceXY(foot.point, corner->data.position) > kSnapDistance) return trace_LocationOfFoot(foot, trace);
  // `late` adds 1 to the index: near the end of element 3 the corner is its end node, which is the
  // start of element 4.
  return {&trace, corner, corner->data.position, 0, foot.element.index + late};
}

void trace_StartNear(const Vec3 &point, Owned<Trace> &trace) {
  if (!trace_IsClosedXY(*trace) || trace_IsDegenerate(*trace)) return;
  const TraceLocation location = trace_LocateNear(point, *trace);
  // On a closed trace the last node lies where the trace already starts.
  if (location.node == bslist_GetLast(trace->used)) return;
  trace_SetStartAtLocation(location, *trace);
  trace_RemoveDegenerateElements(trace);
}

std::vector<Vec3> trace_MiddlesOfLongestElements(const Trace &trace) {
  constexpr std::size_t kMost = 8;
  std::vector<std::pair<double, Vec3>> middles;
  for (const TraceElement &element : trace_Elements(trace)) {
    middles.emplace_back(trace_ElementLength(element), trace_ElementMidpoint(element));
  }
  // Stable, so that elements of equal length stay in the order of the trace.
  std::ranges::stable_sort(middles, std::greater(), [](const auto &middle) { return middle.first; });
  std::vector<Vec3> points;
  for (const auto &middle : middles | std::views::take(kMost)) points.push_back(middle.second);
  return points;
}
