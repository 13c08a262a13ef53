/*
 * Turns radii and heights into trace points from the top of the axis downwards, doubling a point
 * wherever the normal jumps. Corners and arcs build on the last point, so the order of calls is
 * the order of the outline.
 */
#include "cfiles/toolpath/tools/ToolOutline.h"

#include "cfiles/base/geometry/bs.h"

OutlinePen::OutlinePen(double radius, double height, OutlineNormal side) {
  Point(0, height, kFacingUp);
  Corner(radius, height, kFacingUp, side);
}

void OutlinePen::Point(double radius, double height, OutlineNormal normal, std::uint32_t flags) {
  ring_Append(*trace,
              {.flags = flags, .position = {-radius, 0, height}, .vector = {-normal.outward, 0, normal.upward}});
}

// Negates x to get the radius back, since Point negates it again.
void OutlinePen::Turn(OutlineNormal normal) {
  const Vec3 last = trace_LastPosition(*trace);
  Point(-last.x, last.z, normal);
}

void OutlinePen::Corner(double radius, double height, OutlineNormal before, OutlineNormal after) {
  Point(radius, height, before);
  Turn(after);
}

void OutlinePen::PointOn(const Circle &circle, double angle, std::uint32_t flags) {
  // sin(pi) is not quite 0, and the tip must lie on the axis.
  const OutlineNormal normal = angle == kPi ? kFacingDown : OutlineNormal{std::sin(angle), std::cos(angle)};
  Point(circle.radius + circle.size * normal.outward, circle.height + circle.size * normal.upward, normal, flags);
}

// From pi/2 to pi it adds an interior point at 3/4 pi and the end; the start must already be
// there. A reversed range adds nothing either.
void OutlinePen::Arc(const Circle &circle, double from, double to) {
  if (circle.size * (to - from) <= kPointTolerance) return;
  PointOn(circle, (from + to) / 2, kPointArcInterior);
  PointOn(circle, to);
}
