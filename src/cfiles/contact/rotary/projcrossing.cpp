/*
 * Finds where a whole line meets a sphere or a cylinder, in both cases by stepping half a chord to
 * either side of the point nearest the centre or the axis.
 */
#include "cfiles/contact/rotary/projcrossing.h"

#include "cfiles/base/geometry/bs.h"

LineCrossings proj_LineSphereIntersection(const Vec3 &point, const Vec3 &direction, const Vec3 &centre, double radius) {
  const double squaredLength = Dot(direction, direction);
  const Vec3 moment = Cross(point - centre, direction);
  // The moment is the line's distance from the centre times the direction's length. With length 2,
  // distance 3 and radius 5 this is 100 - 36 = 64, and half becomes 8 / 4 = 2, which is 4 in
  // space.
  const double discriminant = Square(radius) * squaredLength - Dot(moment, moment);
  if (squaredLength == 0 || discriminant < -kZeroTolerance) return {};
  const bool touches = discriminant <= kZeroTolerance;
  const double middle = Dot(centre - point, direction) / squaredLength;
  const double half = touches ? 0 : std::sqrt(discriminant) / squaredLength;
  const double t1 = middle + half, t2 = middle - half;
  return {touches ? 1 : 2, t1, t2, point + direction * t1, point + direction * t2};
}

// Seen along the axis the cylinder is a circle.
LineCrossings proj_LineCylinderIntersection(const Vec3 &a, const Vec3 &b, const RotaryAxis &axis, double radius) {
  const double length = Distance(a, b);
  if (length <= kZeroTolerance) return {};
  const Vec3 start = Cross(a - axis.point, axis.direction), way = Cross(b - a, axis.direction);
  const double seenLength = Length(way);
  // A line along the axis is seen as a mere point, which would make the divisions below
  // meaningless; it counts only when it lies at the radius.
  if (seenLength <= kZeroTolerance * length) {
    return bs_IsEqual(Length(start), radius) ? LineCrossings{2, 0, 1, a, b} : LineCrossings{};
  }
  const double distance = Length(Cross(start, way)) / seenLength;
  if (distance > radius) return {};
  const double middle = -Dot(start, way) / Square(seenLength);
  const double half = std::sqrt(Square(radius) - Square(distance)) / seenLength;
  return {2, middle - half, middle + half, Lerp(a, b, middle - half), Lerp(a, b, middle + half)};
}
