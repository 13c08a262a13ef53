/*
 * Finds the closest points of lines, arcs and circles in XY. Curves that cross are settled first,
 * at distance 0. Otherwise the closest pair either faces each other across the gap, which is
 * worked out on whole circles and kept only if it lies within both curves, or has an end of one
 * curve in it, so the ends of each are tried against the other. Helpers that need their arguments
 * in a fixed order have their result swapped back.
 */
#include "cfiles/trace/near/cvArcDistance.h"

#include "cfiles/curves/cvX.h"

namespace {

// On the whole circle of a curve, so the parameter may lie outside 0..1.
Foot FootOnCircle(const Vec3 &point, const FittedCurveXY &curve) {
  const Arc &arc = curve.arc;
  const Vec3 outward = UnitOrZero(InXY(point - arc.centre), kPointTolerance);
  // From the centre all points of the circle are equally near and there is no direction to follow,
  // so the start is taken, at the distance of the radius.
  if (outward == Vec3{}) return {curve.start, 0, arc.radius};
  const Vec3 foot = arc.centre + outward * arc.radius;
  return {foot, curve.ParamOf(foot), DistanceXY(point, foot)};
}

PointPair PairOf(const Vec3 &point, double t, const Foot &foot) {
  return {foot.distance, t, point, foot.t, foot.point};
}

PointPair SegmentAndCircle(const FittedCurveXY &segment, const FittedCurveXY &circle) {
  const Foot onSegment = segment.ClosestPoint(circle.arc.centre);
  return PairOf(onSegment.point, onSegment.t, FootOnCircle(onSegment.point, circle));
}

// For whole circles that don't cross; the first is the smaller.
PointPair CircleAndCircle(const FittedCurveXY &small, const FittedCurveXY &large) {
  const Vec3 fromLarge = InXY(small.arc.centre - large.arc.centre);
  const double apart = Length(fromLarge);
  // Also keeps the division by `apart` below away from zero.
  if (apart < kPointTolerance) return PairOf(small.start, 0, FootOnCircle(small.start, large));
  // A small circle inside the large one is nearest on the side away from the large centre, one
  // outside on the side towards it. With radii 2 and 10 and centres 5 apart, the point lies 7 from
  // the large centre, a gap of 3; with centres 20 apart it lies at 18, a gap of 8.
  const double reach = apart < large.arc.radius ? small.arc.radius : -small.arc.radius;
  const Vec3 point = small.arc.centre + fromLarge * (reach / apart);
  return PairOf(point, small.ParamOf(point), FootOnCircle(point, large));
}

// The one pair that can be closest with neither point at an end; it may lie beyond the ends.
PointPair FacingPoints(const FittedCurveXY &first, const FittedCurveXY &second) {
  // Two segments that don't cross always have a closest pair with an end in it, so EndsAgainst
  // finds it.
  if (first.straight && second.straight) return {};
  if (first.straight) return SegmentAndCircle(first, second);
  if (second.straight) return Swapped(SegmentAndCircle(second, first));
  return first.arc.radius <= second.arc.radius ? CircleAndCircle(first, second)
                                               : Swapped(CircleAndCircle(second, first));
}

PointPair EndsAgainst(const FittedCurveXY &curve, const FittedCurveXY &other) {
  PointPair best = PairOf(curve.start, 0, other.ClosestPoint(curve.start));
  KeepNearer(PairOf(curve.end, 1, other.ClosestPoint(curve.end)), best);
  return best;
}

Status FitCircle(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, FittedCurveXY &circle) {
  // Equal start and end mark a whole circle, which cvArc_ClosestPointsOfCurves tests for, and make
  // p1 the place of parameter 0.
  circle = {p1, p1};
  circle.straight = false;
  return cvArc_CircleThrough3Points2D(p1, p2, p3, circle.arc);
}

}  // namespace

PointPair cvArc_ClosestPointsOfCircles3Pts(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &q1,
                                           const Vec3 &q2, const Vec3 &q3) {
  return cvArc_ClosestPointsOfCurves({ArcSpan::Circle, p1, p2, p3}, {ArcSpan::Circle, q1, q2, q3});
}

Status cvArc_ClosestPointOnCircle3Pts(const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Foot &foot) {
  FittedCurveXY circle;
  QX_TRY(FitCircle(p1, p2, p3, circle));
  foot = FootOnCircle(point, circle);
  return Status::Ok;
}

Status cvArc_ClosestPointsSegmentCircle3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2,
                                            const Vec3 &p3, PointPair &pair) {
  FittedCurveXY circle;
  QX_TRY(FitCircle(p1, p2, p3, circle));
  pair = SegmentAndCircle({a, b}, circle);
  return Status::Ok;
}

PointPair cvArc_ClosestEndPoints(const Vec3 &a1, const Vec3 &b1, const Vec3 &a2, const Vec3 &b2) {
  PointPair best;
  for (const auto &[t1, end1] : {std::pair{0.0, a1}, {1.0, b1}}) {
    for (const auto &[t2, end2] : {std::pair{0.0, a2}, {1.0, b2}}) {
      KeepNearer({DistanceXY(end1, end2), t1, end1, t2, end2}, best);
    }
  }
  return best;
}

PointPair cvArc_ClosestPointsOfCurves(const FittedCurveXY &first, const FittedCurveXY &second) {
  // Must come first, because CircleAndCircle holds only for circles that don't cross.
  if (const Crossings crossings = cvX_IntersectCurves(first, second); crossings.count > 0) {
    const Crossing &at = crossings.at[0];
    return {0, at.s, first.PointAt(at.s), at.t, second.PointAt(at.t)};
  }
  PointPair best = FacingPoints(first, second);
  // A facing point at parameter 1.4, say, is on the circle but not on the arc. The pair is then
  // dropped as a whole, and the ends decide.
  if (!cv_IsInRange(best.t1) || !cv_IsInRange(best.t2)) best = {};
  // All pairs of two whole circles about one centre are equally near: rounding must not choose among them.
  if (first.start == first.end && second.start == second.end && !first.straight && !second.straight) return best;
  KeepNearer(EndsAgainst(first, second), best);
  // Both directions are needed, since the end in the closest pair may belong to either curve.
  // Swapping puts the point of `first` back on side 1.
  KeepNearer(Swapped(EndsAgainst(second, first)), best);
  return best;
}
