/*
 * Builds arcs from points and translates between angles, parameters and points on them. Angles are
 * stored counter-clockwise, and the direction of travel is a flag that is applied when a parameter
 * is mirrored or a tangent chosen. Arcs in space are carried into a frame on their plane and
 * worked out there. The routines that return a Status write their results only after the last
 * check has passed.
 */
#include "cfiles/curves/cvArc.h"

#include "cfiles/curves/cvX.h"

namespace {

// The raw angles are compared, so a full circle, which ends at its start plus 2 pi, passes while
// equal angles fail.
Status CheckAngles(const Arc &arc, Tolerance entry = Tolerance::Length) {
  return bs_IsEqualTol(arc.startAngle, arc.endAngle, bs_GetTolerance(entry)) ? Status::Degenerate : Status::Ok;
}

// Between the counter-clockwise parameter and that of the travel, either way.
double Mirrored(const Arc &arc, double t) { return arc.clockwise ? 1 - t : t; }

Foot FootAtAngle(const Vec3 &point, const Arc &arc, double angle) {
  const Vec3 foot = cvArc_PointAtAngle(arc, angle);
  return {foot, cvArc_ParamAtAngle(arc, angle), DistanceXY(point, foot)};
}

// Where the bisectors meet. Reckoned from p2, so that it is as good far from the origin as near it.
Vec3 Circumcentre(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  const Vec3 u = p1 - p2, v = p3 - p2;
  // Divides by the cross product, so callers must have ruled out points in line from above. For
  // (1,0), (0,0), (0,1): u = (1,0), v = (0,1), and the centre is (1,1) / 2 = (0.5,0.5).
  Vec3 centre = p2 + (RightOf(v) * DotXY(u, u) - RightOf(u) * DotXY(v, v)) / (2 * CrossXY(u, v));
  centre.z = p2.z + (u.z + v.z) / 3;
  return centre;
}

// The normal of the plane of two directions, by the right-hand rule.
Status PlaneNormal(Vec3 u, Vec3 v, Vec3 &normal) {
  QX_TRY(bs_Normalize(u));
  QX_TRY(bs_Normalize(v));
  normal = Cross(u, v);
  if (!(Length(normal) >= kPointTolerance)) return Status::Collinear;
  normal = UnitOrZero(normal);
  return Status::Ok;
}

void CloseToCircle(Arc &arc) {
  // A clockwise arc has p1 at its end angle, so the circle is cut open there and t = 0 stays at
  // p1.
  if (arc.clockwise) arc.startAngle = arc.endAngle;
  arc.endAngle = arc.startAngle + kTwoPi;
}

}  // namespace

double cvArc_AngleOf(const Vec3 &point, const Vec3 &centre) {
  const double angle = std::atan2(point.y - centre.y, point.x - centre.x);
  return angle < 0 ? angle + kTwoPi : angle;
}

Vec3 cvArc_PointAtAngle(const Arc &arc, double angle) {
  return arc.centre + Vec3{std::cos(angle), std::sin(angle), 0} * arc.radius;
}

double cvArc_Length(const Arc &arc) { return std::abs(arc.radius * cvArc_Sweep(arc)); }

double cvArc_AngleAt(const Arc &arc, double t) {
  const double angle = arc.startAngle + Mirrored(arc, t) * cvArc_Sweep(arc);
  // Only an arc through angle 0 is wrapped: from 3/2 pi to 1/2 pi, t = 0.75 gives 9/4 pi and so
  // 1/4 pi. A full circle that starts above 0 runs on past 2 pi.
  return arc.endAngle < arc.startAngle && angle > kTwoPi ? angle - kTwoPi : angle;
}

Vec3 cvArc_TangentAtAngle(const Arc &arc, double angle) {
  const Vec3 outward{std::cos(angle), std::sin(angle), 0};
  return arc.clockwise ? RightOf(outward) : LeftOf(outward);
}

double cvArc_ParamAtAngle(const Arc &arc, double angle) {
  const double tolerance = bs_GetTolerance(Tolerance::Angle), sweep = cvArc_Sweep(arc);
  double turn = angle - arc.startAngle;
  turn -= kTwoPi * std::floor(turn / kTwoPi);
  // An angle just short of the start comes out near 2 pi, so both sides are tested. On a full
  // circle start and end are one angle, and 0 is chosen for either travel.
  if (turn <= tolerance || turn >= kTwoPi - tolerance) return sweep >= kTwoPi - tolerance ? 0 : Mirrored(arc, 0);
  if (bs_IsEqualTol(turn, sweep, tolerance)) return Mirrored(arc, 1);
  // Off the arc, the middle of the gap decides. Counter-clockwise from 0 with a sweep of pi/2 it
  // lies at 5/4 pi: angle pi gives t = 2, while 3/2 pi becomes -pi/2 and gives t = -1.
  if (turn >= sweep + (kTwoPi - sweep) / 2) turn -= kTwoPi;
  return Mirrored(arc, turn / sweep);
}

Status cvArc_Evaluate(const Arc &arc, double t, ArcPoint &result) {
  QX_TRY(CheckAngles(arc));
  const double angle = cvArc_AngleAt(arc, t);
  result = {{InXY(cvArc_PointAtAngle(arc, angle)), cvArc_TangentAtAngle(arc, angle)}, angle};
  return Status::Ok;
}

Status cvArc_PointAt(const Arc &arc, double t, Vec3 &point) {
  QX_TRY(CheckAngles(arc));
  if (std::abs(arc.radius) <= bs_GetTolerance(Tolerance::Length)) return Status::Degenerate;
  point = cvArc_PointAtAngle(arc, cvArc_AngleAt(arc, t));
  return Status::Ok;
}

Status cvArc_ParamOfAngle(double startAngle, double endAngle, double angle, double &t) {
  const Arc arc{.startAngle = startAngle, .endAngle = endAngle};
  QX_TRY(CheckAngles(arc, Tolerance::Angle));
  t = cvArc_ParamAtAngle(arc, angle);
  return Status::Ok;
}

Status cvArc_ParamOfPoint(const Arc &arc, const Vec3 &point, double &t) {
  QX_TRY(CheckAngles(arc));
  t = cvArc_ParamAtAngle(arc, cvArc_AngleOf(point, arc.centre));
  return Status::Ok;
}

Status cvArc_ClosestPoint(const Vec3 &point, const Arc &arc, Foot &foot) {
  const Vec3 onCircle = arc.centre + UnitOrZero(point - arc.centre, kZeroTolerance) * arc.radius;
  double t = 0;
  QX_TRY(cvArc_ParamOfPoint(arc, onCircle, t));
  foot = {onCircle, t, Distance(point, onCircle)};
  return Status::Ok;
}

Foot cvArc_ClosestPointOnSweep(const Vec3 &point, const Arc &arc) {
  const double angle = cvArc_AngleOf(point, arc.centre);
  const bool facesArc = cvX_AngleInSweep(arc.startAngle, arc.endAngle, angle);
  Foot foot = FootAtAngle(point, arc, facesArc ? angle : arc.startAngle);
  if (!facesArc) {
    const Foot atEnd = FootAtAngle(point, arc, arc.endAngle);
    if (atEnd.distance < foot.distance) foot = atEnd;
  }
  if (foot.distance <= kTouchTolerance) foot.distance = 0;
  return foot;
}

Status cvArc_ClosestPointOnArc(const Vec3 &point, const Arc &arc, Foot &foot) {
  QX_TRY(CheckAngles(arc, Tolerance::Angle));
  foot = cvArc_ClosestPointOnSweep(point, arc);
  return Status::Ok;
}

Status cvArc_FromCentreEnds(const Vec3 &centre, const Vec3 &start, const Vec3 &end, double radius, bool clockwise,
                            Arc &arc) {
  const double tolerance = bs_GetTolerance(Tolerance::Length);
  if (DistanceXY(start, end) <= tolerance) return Status::Degenerate;
  for (const Vec3 &point : {start, end}) {
    if (!bs_IsEqualTol(DistanceXY(point, centre), radius, tolerance)) return Status::BadArgument;
  }
  const double from = cvArc_AngleOf(start, centre), to = cvArc_AngleOf(end, centre);
  // Clockwise travel from (0,1) to (1,0) about the origin is stored as 0 to pi/2; t = 0 is
  // mirrored to the end angle and gives (0,1) again.
  arc = {centre, clockwise ? to : from, clockwise ? from : to, radius, clockwise};
  return Status::Ok;
}

Status cvArc_Through3Points2D(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &arc) {
  bool collinear = false;
  QX_TRY(bs_PointsCollinear(p1, p2, p3, collinear));
  if (collinear) return Status::Collinear;
  if (p1.z != p2.z || p2.z != p3.z) {
    QX_TRY(bs_PointsCollinear(InXY(p1), InXY(p2), InXY(p3), collinear));
    if (collinear) return Status::BadArgument;
  }
  const Vec3 centre = Circumcentre(p1, p2, p3);
  // A right turn at p2 means clockwise. The radius is taken from p1, so the radius check on the
  // ends is in effect one of p3.
  return cvArc_FromCentreEnds(centre, p1, p3, DistanceXY(p1, centre), CrossXY(p2 - p1, p3 - p2) < 0, arc);
}

Status cvArc_CircleThrough3Points2D(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &circle) {
  QX_TRY(cvArc_Through3Points2D(p1, p2, p3, circle));
  CloseToCircle(circle);
  return Status::Ok;
}

Status cvArc_Through3Points(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &arc, CoordFrame &frame) {
  Vec3 normal;
  QX_TRY(PlaneNormal(p2 - p1, p3 - p2, normal));
  CoordFrame plane{p2};
  QX_TRY(bs_FrameFromNormal(normal, plane.axes));
  // p2 is the frame's origin, hence the empty vector. InXY drops the rounding left in z, so the
  // three heights are equal.
  QX_TRY(cvArc_Through3Points2D(InXY(ToLocal(plane, p1)), {}, InXY(ToLocal(plane, p3)), arc));
  frame = plane;
  return Status::Ok;
}

Status cvArc_CircleThrough3Points(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, Arc &circle, CoordFrame &frame) {
  QX_TRY(cvArc_Through3Points(p1, p2, p3, circle, frame));
  CloseToCircle(circle);
  return Status::Ok;
}

Status cvArc_FromCentreStartEnd3D(bool clockwise, const Vec3 &centre, const Vec3 &start, const Vec3 &end, Arc &arc,
                                  CoordFrame &frame) {
  Vec3 normal;
  QX_TRY(PlaneNormal(start - centre, end - centre, normal));
  CoordFrame plane{centre};
  QX_TRY(bs_FrameFromXZ(start - centre, normal, plane.axes));
  // X points to the start, so its angle is 0, and the normal turns from start to end, which keeps
  // the end angle below pi. Only the start sets the radius. With `clockwise`, t = 0 is on the ray
  // towards `end`.
  arc = {{}, 0, cvArc_AngleOf(ToLocal(plane, end), {}), Distance(centre, start), clockwise};
  frame = plane;
  return Status::Ok;
}

Status cvArc_CircleFromDiameter(const Vec3 &p1, const Vec3 &p2, const CoordFrame &frame, Arc &circle) {
  const Vec3 a = ToLocal(frame, p1), b = ToLocal(frame, p2);
  if (Distance(a, b) < kZeroTolerance) return Status::Degenerate;
  // The circle begins at angle 0 of the frame, not at p1.
  circle = cvArc_Circle(Midpoint(a, b), Distance(a, b) / 2);
  return Status::Ok;
}
