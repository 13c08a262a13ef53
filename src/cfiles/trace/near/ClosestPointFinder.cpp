/*
 * Finds the nearest point of a trace by boxing its elements in stretches of up to 64 and searching
 * the stretches in order of their gap to the point. A gap is the least distance that a stretch can
 * offer, so the search ends once it exceeds the best distance found.
 */
#include "cfiles/trace/near/ClosestPointFinder.h"

#include <algorithm>

namespace {

constexpr int kStretchElements = 64;

double GapToBox(const Vec3 &p, const BoundingBox &box) {
  return Distance(p, {std::clamp(p.x, box.min.x, box.max.x), std::clamp(p.y, box.min.y, box.max.y),
                      std::clamp(p.z, box.min.z, box.max.z)});
}

}  // namespace

ClosestPointFinder::ClosestPointFinder(const Trace &of) : trace(&of) {
  for (const TraceElement &element : trace_Elements(of)) {
    // A trace of 150 elements gets stretches that begin at 0, 64 and 128.
    if (element.index % kStretchElements == 0)
      stretches.push_back({element.index > 0 ? element.startNode : nullptr, element.index, {}});
    BoundingBox &box = stretches.back().box;
    box = bbox_Union(box, trace_FitElement(element).Box());
  }
}

TraceFoot ClosestPointFinder::Find(const Vec3 &point) const {
  std::vector<std::pair<double, const Stretch *>> byGap;
  for (const Stretch &stretch : stretches) byGap.emplace_back(GapToBox(point, stretch.box), &stretch);
  std::ranges::sort(byGap);
  TraceFoot best;
  for (const auto &[gap, stretch] : byGap) {
    // A box and a distance are each rounded by themselves.
    if (gap - kPointTolerance > best.distance) break;
    Search(*stretch, point, best);
  }
  return best;
}

void ClosestPointFinder::Search(const Stretch &stretch, const Vec3 &point, TraceFoot &best) const {
  for (TraceElement element : trace_Elements(*trace, stretch.start)) {
    if (element.index == kStretchElements) return;
    // Counting restarts with each stretch: number 2 of the second one is element 66 of the trace.
    element.index += stretch.firstIndex;
    const Foot foot = trace_FitElement(element).ClosestPoint(point);
    // Stretches are not searched in trace order, so a later element may have set the same distance
    // first.
    const bool earlierOfEquals = foot.distance == best.distance && element.index < best.element.index;
    if (foot.distance < best.distance || earlierOfEquals) best = {foot.point, foot.distance, foot.t, element};
  }
}
