/*
 * Turns three points into an arc, a full circle or, when the fit fails or hardly sweeps, a
 * straight segment, and answers questions about it. The constructors settle the shape once in
 * `straight`, and the other methods branch on it. FittedCurve keeps its arc in the coordinates of
 * `frame` and converts on the way in and out, while FittedCurveXY needs no frame. The functions at
 * the end fit anew on each call, so one object is cheaper for many questions about the same
 * points.
 */
#include "cfiles/curves/FittedCurve.h"

#include "cfiles/curves/cvX.h"

namespace {

bool IsStraight(Status fit, const Arc &arc) {
  return fit != Status::Ok || cvArc_Sweep(arc) <= bs_GetTolerance(Tolerance::Length);
}

// The ends are known better than their angles tell.
Vec3 WithExactEnds(const Vec3 &start, const Vec3 &end, double t, const Vec3 &point) {
  return t == 0 ? start : t == 1 ? end : point;
}

// Adds the points at which an arc turns back along an axis of the world.
void AddExtremes(const Arc &arc, const CoordFrame &frame, BoundingBox &box) {
  const Vec3 centre = ToWorld(frame, arc.centre);
  const auto reaches = [&](const Vec3 &direction) {
    return cvX_AngleInSweep(arc.startAngle, arc.endAngle, cvArc_AngleOf(direction, {}));
  };
  for (int axis = 0; axis < 3; ++axis) {
    // The part of the world axis that lies in the arc's plane. The circle is highest in this
    // direction, by its radius times this length: in a plane tilted by 45 degrees it rises 0.71 of
    // the radius in z.
    const Vec3 uphill{frame.axes.x[axis], frame.axes.y[axis], 0};
    const double reach = arc.radius * LengthXY(uphill);
    if (reach == 0) continue;
    // A half circle of radius 5 from 0 to 180 degrees passes 90 but not 270, so its top in y is 5
    // above the centre, while the ends alone set the bottom.
    if (reaches(uphill)) box.max[axis] = std::max(box.max[axis], centre[axis] + reach);
    if (reaches(-uphill)) box.min[axis] = std::min(box.min[axis], centre[axis] - reach);
  }
}

}  // namespace

FittedCurve::FittedCurve(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) : start(p1), end(p3) {
  const auto fit = span == ArcSpan::Arc ? cvArc_Through3Points : cvArc_CircleThrough3Points;
  // IsStraight takes `arc` by reference and so reads it after the fit has filled it. Passed by
  // value, it might be copied before that.
  straight = IsStraight(fit(p1, p2, p3, arc, frame), arc);
  // A circle ends where it began. If it came out straight, `end` stays p3 and the curve is the
  // segment from p1 to p3.
  if (!straight && span == ArcSpan::Circle) end = p1;
}

double FittedCurve::Length() const { return straight ? Distance(start, end) : cvArc_Length(arc); }

Vec3 FittedCurve::PointAt(double t) const {
  const Vec3 point = straight ? Lerp(start, end, t) : ToWorld(frame, cvArc_PointAtAngle(arc, cvArc_AngleAt(arc, t)));
  return WithExactEnds(start, end, t, point);
}

CurvePoint FittedCurve::Evaluate(double t) const {
  if (straight) return {PointAt(t), UnitOrZero(end - start, kZeroTolerance)};
  // Only the axes are applied, since a direction must not be shifted by the frame's origin.
  return {PointAt(t), ToWorld(frame.axes, cvArc_TangentAtAngle(arc, cvArc_AngleAt(arc, t)))};
}

Foot FittedCurve::ClosestPoint(const Vec3 &point) const {
  if (straight) return cv_ClosestPointOnSegment(point, start, end);
  const Foot local = cvArc_ClosestPointOnSweep(ToLocal(frame, point), arc);
  const Vec3 foot = WithExactEnds(start, end, local.t, ToWorld(frame, local.point));
  // Measured again in the world, because the foot may have been replaced by an exact end.
  return {foot, local.t, Distance(point, foot)};
}

BoundingBox FittedCurve::Box() const {
  BoundingBox box = cv_BoxOfTwoPoints(start, end);
  if (!straight) AddExtremes(arc, frame, box);
  return box;
}

FittedCurveXY::FittedCurveXY(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) : start(p1), end(p3) {
  const auto fit = span == ArcSpan::Arc ? cvArc_Through3Points2D : cvArc_CircleThrough3Points2D;
  straight = IsStraight(fit(p1, p2, p3, arc), arc);
  if (!straight && span == ArcSpan::Circle) end = p1;
}

double FittedCurveXY::Length() const { return straight ? DistanceXY(start, end) : cvArc_Length(arc); }

Vec3 FittedCurveXY::PointAt(double t) const {
  return WithExactEnds(start, end, t, straight ? Lerp(start, end, t) : cvArc_PointAtAngle(arc, cvArc_AngleAt(arc, t)));
}

CurvePoint FittedCurveXY::Evaluate(double t) const {
  if (straight) return {PointAt(t), UnitOrZero(InXY(end - start), kZeroTolerance)};
  return {PointAt(t), cvArc_TangentAtAngle(arc, cvArc_AngleAt(arc, t))};
}

double FittedCurveXY::ParamOf(const Vec3 &point) const {
  if (straight) return cv_ProjectPointOnLine2D(point, start, end).t;
  // Only the direction from the centre counts, and not how far the point is from the arc.
  return cvArc_ParamAtAngle(arc, cvArc_AngleOf(point, arc.centre));
}

Foot FittedCurveXY::ClosestPoint(const Vec3 &point) const {
  if (straight) return cv_ClosestPointOnSegment2D(point, start, end);
  Foot foot = cvArc_ClosestPointOnSweep(point, arc);
  foot.point = WithExactEnds(start, end, foot.t, foot.point);
  // Measured to the exact end, a joint is just as far from both of its elements.
  if (foot.distance > 0) foot.distance = DistanceXY(point, foot.point);
  return foot;
}

BoundingBox FittedCurveXY::Box() const {
  BoundingBox box = cv_BoxOfTwoPoints(start, end);
  if (!straight) AddExtremes(arc, {}, box);
  return box;
}

CurvePoint cvArc_Evaluate3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, double t) {
  return FittedCurve(span, p1, p2, p3).Evaluate(t);
}

CurveFrame cvArc_Evaluate3PointsWithNormal(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, double t) {
  const CurvePoint at = cvArc_Evaluate3Points(span, p1, p2, p3, t);
  return {at, RightOf(at.tangent)};
}

Foot cvArc_ClosestPoint3Pts(ArcSpan span, const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return FittedCurve(span, p1, p2, p3).ClosestPoint(point);
}

Foot cvArc_ClosestPoint3Pts2D(ArcSpan span, const Vec3 &point, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return FittedCurveXY(span, p1, p2, p3).ClosestPoint(point);
}

double cvArc_Length3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return FittedCurve(span, p1, p2, p3).Length();
}

BoundingBox cvArc_BoxThrough3Points(ArcSpan span, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  const FittedCurve curve(span, p1, p2, p3);
  BoundingBox box = curve.Box();
  // A straight curve ignores p2, which may lie beyond its ends: with 0, 10 and 5 along x the
  // segment stops at 5, and this takes the box to 10.
  bbox_AddPoint(box, p2);
  if (curve.straight && span == ArcSpan::Circle) return box;
  Vec3 margin;
  for (int axis = 0; axis < 3; ++axis) {
    // A direction without extent gets no margin, so an arc in a level plane keeps a box without
    // height.
    if (bbox_Size(box)[axis] > kZeroTolerance) margin[axis] = bs_GetTolerance(Tolerance::General);
  }
  bbox_Expand(box, margin);
  return box;
}
