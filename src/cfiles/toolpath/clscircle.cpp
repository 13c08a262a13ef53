/*
 * Turns a circle and two positions into a ClsArcPath, from which midpoints and polylines are then
 * read off. The path depends on the circle's axis and centre but not on its radius, since the
 * start point sets the distance from the axis. cls_MoveFrom finds the records of a move, and the
 * stroking functions for moves hand their positions on to those for plain points.
 */
#include "cfiles/toolpath/clscircle.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cvArc.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr int kFewestSteps = 3, kMostSteps = 1'000'000;

// The angle about the unit axis from one vector to the other; a whole turn where they are the same. Both vectors are at
// right angles to the axis.
double SweepBetween(const Vec3 &from, const Vec3 &to, const Vec3 &axis) {
  // Tested first, because rounding could otherwise turn coinciding ends into a tiny angle instead
  // of a full turn.
  if (Distance(from, to) <= kPointTolerance) return kTwoPi;
  const double angle = std::atan2(Dot(Cross(from, to), axis), Dot(from, to));
  // Brings atan2's range into that of a counter-clockwise sweep: from (1,0,0) to (0,-1,0) about +z
  // it gives -pi/2, which becomes 3 pi/2. An angle of exactly 0, as for ends in one direction at
  // different radii, becomes a full turn.
  return angle > 0 ? angle : angle + kTwoPi;
}

// 2 acos((r - tolerance) / r), in a form that keeps its digits for a large radius.
double AngleOfChord(double tolerance, double radius) {
  // A chord over the angle a lies 2 r sin²(a/4) from its arc at most. For r = 10 and tolerance 0.1
  // this gives 0.283 radians, so a full circle takes 23 steps. The first case also keeps a zero
  // radius out of the division.
  return tolerance >= 2 * radius ? kTwoPi : 4 * std::asin(std::sqrt(tolerance / (2 * radius)));
}

// `start` and `end` are copies because the callers' references may point into `points`, which is
// cleared first. Both are stored as given, so the polyline meets its neighbours without rounding
// error.
void Stroke(const ClsArcPath &path, int steps, Vec3 start, Vec3 end, ElemArray<Vec3> &points) {
  array_Clear(points);
  array_Reserve(points, steps + 1);
  array_Append(start, points);
  for (int step = 1; step < steps; ++step) array_Append(path.PointAt(static_cast<double>(step) / steps), points);
  array_Append(end, points);
}

}  // namespace

Vec3 ClsArcPath::PointAt(double share) const {
  return hub + radial * std::cos(share * sweep) + ahead * std::sin(share * sweep) + drift * share;
}

Status cls_ArcPath(const ClsCircle &circle, const Vec3 &start, const Vec3 &end, ClsArcPath &path) {
  const Vec3 axis = UnitOrZero(circle.axis, kPointTolerance);
  const auto inPlane = [&](const Vec3 &v) { return v - axis * Dot(v, axis); };
  const Vec3 radial = inPlane(start - circle.centre);
  ClsArcPath made{.hub = start - radial,
                  .radial = radial,
                  .ahead = Cross(axis, radial),
                  .sweep = SweepBetween(radial, inPlane(end - circle.centre), axis)};
  // The drift is still zero here, so PointAt(1) is the start turned by the sweep alone. Start
  // (1,0,0) and end (0,1,5) about the z axis give a drift of (0,0,5), and half-way the height is
  // 2.5. A number that is not finite in the centre or the ends shows up in the drift, so testing
  // that is enough for them.
  made.drift = end - made.PointAt(1);
  if (axis == Vec3{} || !IsFinite(made.drift)) return Status::Degenerate;
  path = made;
  return Status::Ok;
}

Status cls_CircleThrough3Points(const Vec3 &start, const Vec3 &through, const Vec3 &end, ClsCircle &circle) {
  Arc arc;
  CoordFrame frame;
  QX_TRY(cvArc_Through3Points(start, through, end, arc, frame));
  circle = {ToWorld(frame, arc.centre), frame.axes.z, arc.radius};
  return Status::Ok;
}

Status cls_CircleArcMidPoint(const Vec3 &start, const Vec3 &end, const ClsCircle &circle, Vec3 &midpoint) {
  ClsArcPath path;
  QX_TRY(cls_ArcPath(circle, start, end, path));
  // On the axis there is no direction to turn, so half of the sweep would say nothing about the
  // side on which the arc passes.
  if (Length(path.radial) <= kPointTolerance) return Status::AlgorithmFailed;
  midpoint = path.PointAt(0.5);
  return Status::Ok;
}

Status cls_ArcMidPoint(const ClsToolpath &toolpath, ClsRecord &circleRecord, Vec3 &midpoint) {
  const ClsRecord *start = cls_PositionRecordAtOrBefore(toolpath, &circleRecord);
  const ClsRecord *end = cls_PositionRecordAfter(toolpath, circleRecord);
  if (!start || !end) return Status::NoValidData;
  return cls_CircleArcMidPoint(start->position(), end->position(), circleRecord.circle(), midpoint);
}

Status cls_StrokeCircleArc(double tolerance, const ClsCircle &circle, const Vec3 &start, const Vec3 &end,
                           ElemArray<Vec3> &points) {
  if (!(tolerance > 0)) return Status::BadArgument;
  ClsArcPath path;
  QX_TRY(cls_ArcPath(circle, start, end, path));
  // The radius on which the points lie, not the one that the record claims.
  const double steps = std::ceil(path.sweep / AngleOfChord(tolerance, Length(path.radial)));
  // Written so that NaN is refused too, and tested before the cast, which could not hold an
  // infinite or huge count.
  if (!(steps <= kMostSteps)) return Status::BadArgument;
  Stroke(path, std::max(static_cast<int>(steps), kFewestSteps), start, end, points);
  return Status::Ok;
}

Status cls_StrokeCircleArcFixed(const ClsCircle &circle, const Vec3 &start, const Vec3 &end, ElemArray<Vec3> &points) {
  ClsArcPath path;
  QX_TRY(cls_ArcPath(circle, start, end, path));
  Stroke(path, kClsFixedArcSteps, start, end, points);
  return Status::Ok;
}

ClsMove cls_MoveFrom(const ClsToolpath &toolpath, ClsRecord &position) {
  ClsMoveFinder finder;
  for (const ClsRecord *record = &position; record; record = bslist_Next(record, toolpath.records)) {
    const std::optional<ClsMove> move = finder.Take(*record);
    // The finder is new, so its first answer, for `position` itself, has no `from` and is passed
    // over. The next position completes the move.
    if (move && move->from) return *move;
  }
  return {.from = &position};
}

// For arcs only: `arc`, `from` and `to` are all dereferenced, so straight moves and the open move
// at the last position must be sorted out before.
Status cls_StrokeMove(double tolerance, const ClsMove &move, ElemArray<Vec3> &points) {
  return cls_StrokeCircleArc(tolerance, move.arc->circle(), move.from->position(), move.to->position(), points);
}

Status cls_StrokeMoveFixed(const ClsMove &move, ElemArray<Vec3> &points) {
  return cls_StrokeCircleArcFixed(move.arc->circle(), move.from->position(), move.to->position(), points);
}
