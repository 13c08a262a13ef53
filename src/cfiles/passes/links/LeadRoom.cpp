/*
 * Tells whether a way, seen from above, stays in the regions or within reach of them. RoomAt joins
 * the area classifiers and the border index into one signed distance, and HoldsLine walks each
 * stretch in steps of that size, since no limit can be nearer. The borders are borrowed from the
 * tree.
 */
#include "cfiles/passes/links/LeadRoom.h"

#include <algorithm>

namespace {

std::vector<const Trace *> BordersOf(const NestTree &regions) {
  std::vector<const Trace *> borders;
  tracenest_ForEachNode(regions, [&](const NestNode &node, int) { borders.push_back(node.boundary); });
  return borders;
}

}  // namespace

LeadRoom::LeadRoom(const NestTree &regions, double reachAround) : reach(reachAround), borders(BordersOf(regions)) {
  for (const NestNode &region : regions) areas.emplace_back(region);
}

// How far any way from here stays in the room; below 0 outside.
double LeadRoom::RoomAt(const Vec3 &point) const {
  const auto holds = [&](const RegionClassifier &area) { return area.Classify(point) != Containment::Outside; };
  const double toBorder = borders.NearestTo(point).distance;
  // With a reach of 8, a point 3 inside has 11, one 3 outside has 5, and one 10 outside has -2.
  return std::ranges::any_of(areas, holds) ? reach + toBorder : reach - toBorder;
}

bool LeadRoom::HoldsLine(const Vec3 &from, const Vec3 &to) const {
  const double leastStep = reach / 16, length = DistanceXY(from, to);
  for (double done = 0, room = 0; done < length; done += std::max(room, leastStep)) {
    room = RoomAt(Lerp(from, to, done / length));
    if (room < leastStep / 2) return false;  // else the step might lead out and in again
  }
  return RoomAt(to) >= 0;
}

bool LeadRoom::Holds(std::span<const Vec3> way) const {
  const auto leaves = [&](const Vec3 &from, const Vec3 &to) { return !HoldsLine(from, to); };
  // A way of fewer than two points always holds.
  return std::ranges::adjacent_find(way, leaves) == way.end();
}
