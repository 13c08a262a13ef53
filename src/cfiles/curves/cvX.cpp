// Crossings with circles and arcs; those of two segments are in cvXSegments.cpp.
#include "cfiles/curves/cvX.h"

#include <utility>

namespace {

bool Touches(double a, double b) { return bs_IsEqualTol(a, b, kTouchTolerance); }

// The other leg of a right triangle, without the loss of digits in a difference of squares.
double Leg(double hypotenuse, double leg) { return std::sqrt(std::max(0.0, (hypotenuse - leg) * (hypotenuse + leg))); }

double ParamOn(const Arc &arc, const Vec3 &point) { return cvArc_ParamAtAngle(arc, cvArc_AngleOf(point, arc.centre)); }

// A line against a circle, with s only, and not yet cut to the segment.
Crossings LineWithCircle(const Vec3 &a, const Vec3 &b, const Vec3 &centre, double radius) {
  const Foot foot = cv_ProjectPointOnLine2D(centre, a, b);
  const Vec3 middle{foot.point.x, foot.point.y, centre.z};
  if (Touches(foot.distance, radius)) return {1, {{middle, foot.t}}};
  const double length = DistanceXY(a, b);
  if (!(foot.distance < radius && length > kZeroTolerance)) return {};
  const double half = Leg(radius, foot.distance) / length;
  const Vec3 step = InXY(b - a) * half;
  return {2, {{middle - step, foot.t - half}, {middle + step, foot.t + half}}};
}

// An end of the segment that lies on the circle takes the place of the crossing nearest to it.
void PutEndsInPlace(const Vec3 &a, const Vec3 &b, const Arc &arc, Crossings &found) {
  const Crossings computed = found;
  for (const Crossing &end : {Crossing{a, 0}, Crossing{b, 1}}) {
    if (found.count == 0 || !Touches(DistanceXY(end.point, arc.centre), std::abs(arc.radius))) continue;
    const auto away = [&](int i) { return std::abs(computed.at[i].s - end.s); };
    Crossing &nearest = found.at[found.count == 2 && away(1) < away(0) ? 1 : 0];
    // A tangent stays within the tolerance of its circle for a long way; its own point is better where both have it.
    const bool keepsTangent = found.count == 1 && DistanceXY(nearest.point, end.point) > kTouchTolerance &&
                              cv_IsInRange(nearest.s) && cv_IsInRange(ParamOn(arc, nearest.point));
    if (!keepsTangent) nearest = end;
  }
}

// The points alone. The circles do not coincide.
Crossings CircleWithCircle(const Arc &first, const Arc &second) {
  const Vec3 centre = InXY(first.centre), apart = InXY(second.centre) - centre, toSecond = UnitOrZero(apart);
  const double distance = Length(apart), r1 = first.radius, r2 = second.radius;
  if (Touches(distance, r1 + r2) || Touches(r1, distance + r2)) return {1, {{centre + toSecond * r1}}};
  if (Touches(r2, distance + r1)) return {1, {{centre - toSecond * r1}}};
  if (!(distance < r1 + r2 && distance > std::abs(r1 - r2))) return {};

  // From the smaller circle, on which the common chord is not so flat.
  const bool fromFirst = r1 <= r2;
  const double small = std::min(r1, r2), large = std::max(r1, r2);
  const double toChord = (Square(small) + (distance - large) * (distance + large)) / (2 * distance);
  const Vec3 middle = fromFirst ? centre + toSecond * toChord : InXY(second.centre) - toSecond * toChord;
  const Vec3 half = LeftOf(toSecond) * Leg(small, toChord);
  return {2, {{middle + half}, {middle - half}}};
}

bool AreOneCircle(const Arc &first, const Arc &second) {
  return DistanceXY(first.centre, second.centre) <= kTouchTolerance && Touches(first.radius, second.radius);
}

// By the parameters, which are exact at the ends, so that rounding can't push a crossing off the end of an arc.
void AddIfOnBoth(const Vec3 &point, const Arc &first, const Arc &second, Crossings &kept) {
  const Crossing crossing{point, ParamOn(first, point), ParamOn(second, point)};
  if (cv_IsInRange(crossing.s) && cv_IsInRange(crossing.t)) kept.Add(crossing);
}

// The ends of either arc that lie on the other, equal points once. A full circle has an end only where it
// needs one: on the same circle.
Crossings EndsOnEachOther(const Arc &first, const Arc &second) {
  Crossings ends{.sameCircle = AreOneCircle(first, second)};
  for (const auto &[arc, other] : {std::pair{&second, &first}, {&first, &second}}) {
    if (!ends.sameCircle && bs_IsEqual(cvArc_Sweep(*arc), kTwoPi)) continue;
    for (const double angle : {arc->startAngle, arc->endAngle}) {
      const Vec3 end = InXY(cvArc_PointAtAngle(*arc, angle));
      if (!Touches(DistanceXY(end, other->centre), other->radius)) continue;
      if (ends.count == 0 || !Touches(ends.at[0].s, ParamOn(first, end))) AddIfOnBoth(end, first, second, ends);
    }
  }
  return ends;
}

// With the ends of both, as far as they reach within kTouchTolerance.
Crossings SegmentWithSegment(const FittedCurveXY &first, const FittedCurveXY &second) {
  const auto reaches = [](const FittedCurveXY &segment, double t) {
    return cv_IsInRange(t) || std::max(-t, t - 1) * segment.Length() <= kTouchTolerance;
  };
  Crossings kept;
  for (const Crossing &at : cvX_IntersectSegments2D(first.start, first.end, second.start, second.end)) {
    if (!reaches(first, at.s) || !reaches(second, at.t)) continue;
    kept.Add({at.point, std::clamp(at.s, 0.0, 1.0), std::clamp(at.t, 0.0, 1.0)});
  }
  return kept;
}

Crossings Swapped(const Crossings &crossings) {
  Crossings swapped;
  for (const Crossing &crossing : crossings) swapped.Add({crossing.point, crossing.t, crossing.s});
  return swapped;
}

}  // namespace

void Crossings::Add(const Crossing &crossing) {
  if (count == 2) return;
  at[count++] = crossing;
  if (count == 2 && at[1].s < at[0].s) std::swap(at[0], at[1]);
}

Crossings cvX_IntersectSegmentCircle(const Vec3 &a, const Vec3 &b, const Vec3 &centre, double radius) {
  return cvX_IntersectSegmentArc(a, b, cvArc_Circle(centre, radius));
}

Crossings cvX_IntersectSegmentArc(const Vec3 &a, const Vec3 &b, const Arc &arc) {
  Crossings onCircle = LineWithCircle(a, b, arc.centre, std::abs(arc.radius));
  PutEndsInPlace(a, b, arc, onCircle);
  Crossings kept;
  for (const Crossing &crossing : onCircle) {
    if (!cv_IsInRange(crossing.s)) continue;
    const double t = ParamOn(arc, crossing.point);
    if (cv_IsInRange(t)) kept.Add({crossing.point, crossing.s, t});
  }
  return kept;
}

Crossings cvX_IntersectCircles(const Vec3 &centre1, double radius1, const Vec3 &centre2, double radius2) {
  const Arc first = cvArc_Circle(centre1, radius1), second = cvArc_Circle(centre2, radius2);
  return AreOneCircle(first, second) ? Crossings{.sameCircle = true} : cvX_IntersectArcs(first, second);
}

Crossings cvX_IntersectArcs(const Arc &first, const Arc &second) {
  if (AreOneCircle(first, second)) return EndsOnEachOther(first, second);
  const Crossings computed = CircleWithCircle(first, second);
  if (computed.count == 0) return {};

  // Where circles graze, their crossings are far less certain than an end on the other arc, which takes the place of
  // the one nearest to it.
  Crossings kept = EndsOnEachOther(first, second);
  if (kept.count == 1 && computed.count == 2) {
    const auto away = [&](int i) { return DistanceXY(computed.at[i].point, kept.at[0].point); };
    AddIfOnBoth(computed.at[away(0) < away(1) ? 1 : 0].point, first, second, kept);
  } else if (kept.count == 0) {
    for (const Crossing &crossing : computed) AddIfOnBoth(crossing.point, first, second, kept);
  }
  return kept;
}

Crossings cvX_IntersectCurves(const FittedCurveXY &first, const FittedCurveXY &second) {
  if (first.straight && second.straight) return SegmentWithSegment(first, second);
  if (first.straight) return cvX_IntersectSegmentArc(first.start, first.end, second.arc);
  if (second.straight) return Swapped(cvX_IntersectSegmentArc(second.start, second.end, first.arc));
  return cvX_IntersectArcs(first.arc, second.arc);
}

Crossings cvX_IntersectSegmentArc3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return cvX_IntersectCurves({a, b}, {ArcSpan::Arc, p1, p2, p3});
}

Crossings cvX_IntersectSegmentCircle3Pts(const Vec3 &a, const Vec3 &b, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return cvX_IntersectCurves({a, b}, {ArcSpan::Circle, p1, p2, p3});
}

Crossings cvX_IntersectCircles3Pts(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &q1, const Vec3 &q2,
                                   const Vec3 &q3) {
  return cvX_IntersectCurves({ArcSpan::Circle, p1, p2, p3}, {ArcSpan::Circle, q1, q2, q3});
}

bool cvX_AngleInSweep(double startAngle, double endAngle, double angle) {
  double turn = angle - startAngle;
  turn -= kTwoPi * std::floor(turn / kTwoPi);
  const double sweep = cvArc_Sweep({.startAngle = startAngle, .endAngle = endAngle});
  return turn <= sweep + kZeroTolerance || turn >= kTwoPi - kZeroTolerance;
}
