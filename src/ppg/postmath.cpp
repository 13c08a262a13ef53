/*
 * Finds the foot of a point on a line, with its parameter and distance.
 */
#include "ppg/postmath.h"

PostLineFoot postmath_ProjectPointOnLine(const Vec3 &point, const Vec3 &a, const Vec3 &b) {
  const Vec3 along = b - a;
  const bool isLine = Length(along) > kZeroTolerance;
  // From a = (0,0,0), b = (10,0,0) and the point (15,2,0) comes 150 / 100 = 1.5: the foot may lie
  // beyond b.
  const double parameter = isLine ? Dot(point - a, along) / Dot(along, along) : 0;
  const Vec3 foot = isLine ? Lerp(a, b, parameter) : Midpoint(a, b);
  return {foot, parameter, Distance(foot, point)};
}
