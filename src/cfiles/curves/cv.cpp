/*
 * Projects points onto lines and segments, finds where lines and segments come nearest, and tells
 * on which side of a line a point lies. A single projection serves both space and the view from
 * above: the 2D callers hand it a flattened direction and a distance in XY. The segment routines
 * take the foot on the whole line and pull it back to an end if need be, and the search among
 * segment ends builds on that.
 */
#include "cfiles/curves/cv.h"

#include "cfiles/curves/pln.h"

namespace {

using Measure = double (*)(const Vec3 &, const Vec3 &);

// `along` leads from a to b, as far as the measure sees it.
Foot Project(const Vec3 &point, const Vec3 &a, const Vec3 &b, const Vec3 &along, Measure distance) {
  const double length = Length(along);
  if (length <= kZeroTolerance) return {Midpoint(a, b), 0, distance(point, Midpoint(a, b))};
  const Vec3 direction = along / length;
  // The reach is a length along the line, so it is divided by the line's length to give t: for a =
  // (0,0), b = (4,0) and the point (3,2) it is 3, t is 0.75 and the distance 2.
  const double reach = Dot(point - a, direction);
  const Vec3 foot = a + direction * reach;
  return {foot, reach / length, distance(point, foot)};
}

Foot Clamped(const Foot &foot, const Vec3 &point, const Vec3 &a, const Vec3 &b, Measure distance) {
  if (foot.t >= 1 - kZeroTolerance) return {b, 1, distance(point, b)};
  // A segment without length also lands here, as its projection has t = 0, so it gives a and not
  // the middle.
  if (foot.t <= kZeroTolerance) return {a, 0, distance(point, a)};
  return foot;
}

PointPair EndAgainstSegment(const Vec3 &end, double t, const Vec3 &a, const Vec3 &b) {
  const Foot foot = cv_ClosestPointOnSegment2D(end, a, b);
  return {foot.distance, t, end, foot.t, foot.point};
}

}  // namespace

Foot cv_ProjectPointOnLine2D(const Vec3 &point, const Vec3 &a, const Vec3 &b) {
  return Project(point, a, b, InXY(b - a), DistanceXY);
}

Foot cv_ProjectPointOnLine(const Vec3 &point, const Vec3 &a, const Vec3 &b) {
  return Project(point, a, b, b - a, Distance);
}

Foot cv_ClosestPointOnSegment2D(const Vec3 &point, const Vec3 &a, const Vec3 &b) {
  return Clamped(cv_ProjectPointOnLine2D(point, a, b), point, a, b, DistanceXY);
}

Foot cv_ClosestPointOnSegment(const Vec3 &point, const Vec3 &a, const Vec3 &b) {
  return Clamped(cv_ProjectPointOnLine(point, a, b), point, a, b, Distance);
}

LinePair cv_ClosestPointsOfLines(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &p4) {
  const Vec3 u = UnitOrZero(p2 - p1, kZeroTolerance), v = UnitOrZero(p4 - p3, kZeroTolerance);
  if (u == Vec3{} || v == Vec3{}) return {};
  // Both are unit vectors, so the product's length is the sine of their angle, and the test for
  // parallel lines does not depend on how far apart the given points are.
  const Vec3 across = UnitOrZero(Cross(u, v), kZeroTolerance);
  if (across == Vec3{}) {
    return {{cv_ProjectPointOnLine(p3, p1, p2).distance, 0, p1, 0, p3}, LineRelation::MeetingOrParallel};
  }
  // Each line meets the plane that holds the other and their common perpendicular.
  const auto first = pln_IntersectLine(p1, p2, p3, UnitOrZero(Cross(v, across)));
  const auto second = pln_IntersectLine(p3, p4, p1, UnitOrZero(Cross(u, across)));
  if (!first || !second) return {};
  const double distance = Distance(first->point, second->point);
  return {{distance, first->t, first->point, second->t, second->point},
          distance <= kZeroTolerance ? LineRelation::MeetingOrParallel : LineRelation::Skew};
}

PointPair cv_ClosestEndPointsOfSegments2D(const Vec3 &a1, const Vec3 &b1, const Vec3 &a2, const Vec3 &b2) {
  PointPair best;
  KeepNearer(EndAgainstSegment(a1, 0, a2, b2), best);
  KeepNearer(EndAgainstSegment(b1, 1, a2, b2), best);
  // Here the end belongs to the second segment, so the pair is swapped to keep t1 and point1 on
  // the first.
  KeepNearer(Swapped(EndAgainstSegment(a2, 0, a1, b1)), best);
  KeepNearer(Swapped(EndAgainstSegment(b2, 1, a1, b1)), best);
  return best;
}

int cv_TurnOfPoints2D(const Vec3 &a, const Vec3 &b, const Vec3 &point) {
  const Vec3 u = b - a, v = point - a;
  if (DotXY(u, u) <= kZeroTolerance || DotXY(v, v) <= kZeroTolerance) return 0;
  const double turn = CrossXY(u, v);
  return turn > kZeroTolerance ? 1 : turn < -kZeroTolerance ? -1 : 0;
}

int cv_SideOfLine2D(double tolerance, const Vec3 &a, const Vec3 &b, const Vec3 &point) {
  const double sine = CrossXY(UnitOrZero(InXY(b - a), tolerance), UnitOrZero(InXY(point - a), tolerance));
  // With a tolerance of 0, a point on the line would otherwise count as left.
  if (sine == 0) return 0;
  return sine >= tolerance ? 1 : sine <= -tolerance ? -1 : 0;
}
