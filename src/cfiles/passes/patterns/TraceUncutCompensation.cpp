/*
 * Gives boundary passes a straight way in, on which compensation can be switched on. First a
 * connection is put before each suitable pass that opens a list, then the codes are set on those
 * connections, and last the passes left without are counted. The three steps find their passes by
 * the motion code kBoundaryPass, so it has to survive every change of a trace, and they must run
 * in that order.
 */
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

Vec3 NearestPoint(const Vec3 &point, const TraceList &curves) {
  TraceFoot nearest{point};
  for (const TraceListNode &curve : curves) {
    const TraceFoot foot = trace_FindClosestElement(point, *curve.trace);
    if (foot.distance < nearest.distance) nearest = foot;
  }
  return nearest.point;
}

// The connection runs from aside to start, which lies on the wall pass.
struct WayIn {
  Vec3 aside, start;
};

// Finds a way into a pass along a wall. It starts as far again from the wall as the pass is, or as much of that as
// there is room for, and doesn't end in a corner.
std::optional<WayIn> FindWayIn(const Trace &wall, const TraceList &curves, const RegionGuard &guard) {
  constexpr double kRoom = 0.1;
  const std::vector<Vec3> starts = trace_MiddlesOfLongestElements(wall);
  // The full distance is tried at all starts before a shorter one. For a pass 5 from its curve,
  // the first try begins 5 beyond the pass, and the line tested goes on to 5.5 to leave some room.
  // The corner test is a crossbar 1 long, 0.5 from the pass.
  for (const double share : {1.0, 0.5, 0.25, 0.125}) {
    for (const Vec3 &start : starts) {
      const Vec3 away = InXY(start - NearestPoint(start, curves)), beside = LeftOf(away) * kRoom;
      if (Length(away) <= kSnapDistance) continue;
      const Vec3 nearby = start + away * kRoom, aside = start + away * share;
      const bool isInCorner = !guard.HoldsLine(nearby - beside, nearby + beside);
      if (!isInCorner && guard.HoldsLine(start, aside + away * kRoom)) return WayIn{aside, start};
    }
  }
  return std::nullopt;
}

void JoinBoundaryPasses(const TraceList &curves, NestNode &region) {
  const RegionGuard guard(region);
  for (TraceListHolder &list : region.passLists) {
    Owned<Trace> &wall = list.traces.head->trace;
    if (!TraceUncut_CanBeCompensated(*wall)) continue;
    const std::optional<WayIn> way = FindWayIn(*wall, curves, guard);
    if (!way) continue;
    trace_StartNear(way->start, wall);
    trace_SetMotionCode(kBoundaryPass, *wall);
    // The connection ends at the pass's real first position, not at the point asked for, so that
    // the two meet.
    bslist_Prepend(pattern_Connection(way->aside, trace_FirstPosition(*wall)), list.traces);
  }
}

}  // namespace

bool TraceUncut_CanBeCompensated(const Trace &border) {
  const auto isOpen = [](const TracePoint &point) { return point.flags & kPointClass2; };
  return trace_GetMotionCode(border) == kBoundaryPass && trace_IsClosedXY(border) &&
         std::ranges::none_of(border, isOpen);
}

void TraceUncut_JoinBoundaryPasses(const TraceList &curves, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int) {
    if (!node.passLists.empty()) JoinBoundaryPasses(curves, node);
  });
}

void TraceUncut_SetBoundaryLinkCodes(CutDirection direction, NestTree &tree) {
  // In climb milling the material is on the right, so the tool is held to the left of its path.
  const Cutcom cutcom = direction == CutDirection::Conventional ? Cutcom::RightAndBack : Cutcom::LeftAndBack;
  tracenest_ForEachNode(tree, [&](NestNode &node, int) {
    for (TraceListHolder &list : node.passLists) {
      TraceListNode *last = bslist_GetLast(list.traces), *before = bslist_Prev(last, list.traces);
      if (before && before->motionCode == kPassConnection && TraceUncut_CanBeCompensated(*last->trace))
        pass_SetCutcom(cutcom, *before);
    }
  });
}

int TraceUncut_CountUncompensated(const NestTree &tree) {
  int count = 0;
  tracenest_ForEachNode(tree, [&](const NestNode &node, int) {
    for (const TraceListHolder &list : node.passLists) {
      // Only the pass directly before counts, and nothing carries over from another list. A
      // boundary pass that opens its list is therefore counted.
      Cutcom before = Cutcom::Unchanged;
      for (const TraceListNode &pass : list.traces) {
        count += trace_GetMotionCode(*pass.trace) == kBoundaryPass && before == Cutcom::Unchanged;
        before = pass_GetCutcom(pass);
      }
    }
  });
  return count;
}
