#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/TraceUncut.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// The tool leaves it on the line on which it came, so it must end where it starts.
bool CanBeCompensated(const TraceListNode &pass) {
  return trace_GetMotionCode(*pass.trace) == kBoundaryPass && trace_IsClosedXY(*pass.trace);
}

Vec3 NearestPoint(const Vec3 &point, const TraceList &curves) {
  TraceFoot nearest{point};
  for (const TraceListNode &curve : curves) {
    const TraceFoot foot = trace_FindClosestElement(point, *curve.trace);
    if (foot.distance < nearest.distance) nearest = foot;
  }
  return nearest.point;
}

// As far again from the wall as the pass is, or as much of that as there is room for.
std::optional<Vec3> PlaceAside(const Vec3 &start, const TraceList &curves, const RegionGuard &guard) {
  constexpr int kHalvings = 4;
  Vec3 aside = InXY(start - NearestPoint(start, curves));
  for (int i = 0; i <= kHalvings && Length(aside) > kSnapDistance; ++i, aside *= 0.5) {
    if (guard.HoldsLine(start, start + aside)) return start + aside;
  }
  return std::nullopt;
}

void JoinBoundaryPasses(const TraceList &curves, NestNode &region) {
  const RegionGuard guard(region);
  TraceListHolder *cuts = nullptr;  // the list before, unless that is a wall's
  for (TraceListHolder &list : region.passLists) {
    if (!CanBeCompensated(*list.traces.head)) {
      cuts = &list;
      continue;
    }
    const Vec3 start = trace_FirstPosition(*list.traces.head->trace);
    if (const std::optional<Vec3> aside = PlaceAside(start, curves, guard)) {
      bslist_Prepend(pattern_Connection(*aside, start), list.traces);
      if (cuts && Distance(pattern_EndOf(*cuts), start) <= kSnapDistance) {
        bslist_Append(pattern_Connection(pattern_EndOf(*cuts), *aside), cuts->traces);
      }
    }
    cuts = nullptr;
  }
}

}  // namespace

void TraceUncut_JoinBoundaryPasses(const TraceList &curves, NestTree &tree) {
  tracenest_ForEachNode(tree, [&](NestNode &node, int) {
    if (!node.passLists.empty()) JoinBoundaryPasses(curves, node);
  });
}

void TraceUncut_SetBoundaryLinkCodes(CutDirection direction, NestTree &tree) {
  const Cutcom cutcom = direction == CutDirection::Conventional ? Cutcom::RightAndBack : Cutcom::LeftAndBack;
  tracenest_ForEachNode(tree, [&](NestNode &node, int) {
    for (TraceListHolder &list : node.passLists) {
      TraceListNode *last = bslist_GetLast(list.traces), *before = bslist_Prev(last, list.traces);
      if (before && before->motionCode == kPassConnection && CanBeCompensated(*last)) pass_SetCutcom(cutcom, *before);
    }
  });
}
