/*
 * Builds traces of lines, arcs and circles point by point. An arc is one interior point between
 * two plain ones, and a circle has two interior points in a row. Points are added through
 * trace_AppendPoint, and arcs given by an angle go through AppendSweep, which splits those too
 * long for three points. The functions that return a Status leave their output alone when they
 * fail.
 */
#include "cfiles/trace/TraceMake.h"

namespace {

Owned<Trace> StartAt(const Vec3 &position) {
  Owned<Trace> trace = ring_Create<TracePoint>();
  trace_AppendPoint(*trace, position);
  return trace;
}

Owned<TraceListNode> PolylineNode(std::initializer_list<Vec3> positions) {
  return trace_MakeListNode(trace_MakePolyline(positions));
}

// pointAt(t) runs over the sweep from the last point at 0 to `end` at 1.
template <class PointAt>
TraceNode *AppendSweep(Trace &trace, double sweep, PointAt &&pointAt, const Vec3 &end) {
  // A sweep of 352 degrees becomes two arcs of 176, joined at the plain point at 0.5. The sweep is
  // negative for a clockwise arc, hence the absolute value.
  if (std::abs(sweep) > kMaxArcSweep) {
    trace_AppendPoint(trace, pointAt(0.25), kPointArcInterior);
    trace_AppendPoint(trace, pointAt(0.5));
    trace_AppendPoint(trace, pointAt(0.75), kPointArcInterior);
  } else {
    trace_AppendPoint(trace, pointAt(0.5), kPointArcInterior);
  }
  return trace_AppendPoint(trace, end);
}

Vec3 PointOnCircle(const CoordFrame &frame, double radius, double angle) {
  return ToWorld(frame, cvArc_PointAtAngle(cvArc_Circle({}, radius), angle));
}

// `start` lies on the frame's X axis; it is kept exactly, so that the arc joins what ends there.
Owned<Trace> ArcInFrame(const CoordFrame &frame, const Vec3 &start, double sweep) {
  const auto pointAt = [&](double t) { return PointOnCircle(frame, Distance(frame.origin, start), sweep * t); };
  Owned<Trace> trace = StartAt(start);
  AppendSweep(*trace, sweep, pointAt, pointAt(1));
  return trace;
}

// The side up to a corner, unless the arcs use it up, and the arc round the corner between two unit directions.
void AppendRoundedCorner(Trace &trace, const Vec3 &corner, const Vec3 &in, const Vec3 &out, double radius) {
  // For corner (10, 0), `in` (1, 0), `out` (0, 1) and radius 2 the arc goes from (8, 0) to (10, 2)
  // round (8, 2). The centre is right only if the two directions are perpendicular.
  const Vec3 from = corner - in * radius, to = corner + out * radius, centre = from + out * radius;
  if (Distance(trace_LastPosition(trace), from) > kTouchTolerance) trace_AppendPoint(trace, from);
  // The middle of the chord, (9, 1) in that example, is pushed out from the centre to the radius:
  // about (9.41, 0.59).
  trace_AppendPoint(trace, centre + UnitOrZero(Midpoint(from, to) - centre) * radius, kPointArcInterior);
  trace_AppendPoint(trace, to);
}

}  // namespace

TraceNode *trace_AppendPoint(Trace &trace, const Vec3 &position, std::uint32_t flags) {
  return ring_Append(trace, {.flags = flags, .position = position});
}

TraceNode *trace_AppendArc(Trace &trace, const Vec3 &through, const Vec3 &end) {
  const FittedCurve curve(ArcSpan::Arc, trace_LastPosition(trace), through, end);
  // The halves come from the curve alone: `through` shapes it but need not be one of the new
  // points.
  if (curve.Sweep() > kMaxArcSweep) return trace_AppendCurvePart(trace, curve, 0, 1, end);
  trace_AppendPoint(trace, through, kPointArcInterior);
  return trace_AppendPoint(trace, end);
}

TraceNode *trace_AppendCurvePart(Trace &trace, const FittedCurve &curve, double from, double to, const Vec3 &end) {
  if (curve.straight) return trace_AppendPoint(trace, end);
  // Maps 0 to 1 onto the part: from 0.2 to 0.6, the half is at 0.4 and the sweep is 0.4 of the
  // whole. With `to` below `from` it runs backwards and the sweep changes sign.
  const auto pointAt = [&](double t) { return curve.PointAt(from + (to - from) * t); };
  return AppendSweep(trace, curve.Sweep() * (to - from), pointAt, end);
}

Owned<Trace> trace_MakePolyline(std::span<const Vec3> positions) {
  if (positions.empty()) return nullptr;
  Owned<Trace> trace = ring_Create<TracePoint>();
  for (const Vec3 &position : positions) trace_AppendPoint(*trace, position);
  return trace;
}

Owned<TraceListNode> trace_MakePointNode(const Vec3 &point) { return PolylineNode({point}); }
Owned<TraceListNode> trace_MakeLineNode(const Vec3 &p0, const Vec3 &p1) { return PolylineNode({p0, p1}); }

Owned<TraceListNode> trace_MakeQuadNode(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3) {
  return PolylineNode({p0, p1, p2, p3, p0});
}

Owned<TraceListNode> trace_MakeBoxRectangleNode(const BoundingBox &box) {
  const auto &[low, high] = box;
  const double z = bbox_Centre(box).z;
  return trace_MakeQuadNode({low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z});
}

Status trace_MakeNodeFromPointArray(bool close, std::optional<double> height, const ElemArray<Vec3> &points,
                                    Owned<TraceListNode> &node) {
  if (points.empty()) return Status::BadArgument;
  Owned<Trace> trace = trace_MakePolyline(points.elements);
  // Closing is judged in XY, before the height is set: ends that differ only in z get no extra
  // point. A single point is its own end and stays alone.
  if (close && DistanceXY(points[0], points.back()) > kZeroTolerance) trace_AppendPoint(*trace, points[0]);
  for (TracePoint &point : *trace) point.position.z = height.value_or(point.position.z);
  node = trace_MakeListNode(std::move(trace));
  return Status::Ok;
}

Owned<TraceListNode> trace_MakeRoundedRectangle(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, const Vec3 &p3,
                                                double radius) {
  // A rectangle of 10 by 4 cuts a radius of 3 down to 2, which uses up the short sides.
  radius = std::min({radius, Distance(p0, p1) / 2, Distance(p1, p2) / 2});
  // Written as a negation so that a radius that is no number also gives the plain rectangle.
  if (!(radius >= kPointTolerance)) return trace_MakeQuadNode(p0, p1, p2, p3);
  const Vec3 u = UnitOrZero(p1 - p0), w = UnitOrZero(p2 - p1);
  Owned<Trace> trace = StartAt(p0 + u * radius);
  AppendRoundedCorner(*trace, p1, u, w, radius);
  AppendRoundedCorner(*trace, p2, w, -u, radius);
  AppendRoundedCorner(*trace, p3, -u, -w, radius);
  // Ends at p0 + u * radius, computed just as the first point was, so the trace closes exactly.
  AppendRoundedCorner(*trace, p0, -w, u, radius);
  return trace_MakeListNode(std::move(trace));
}

Owned<Trace> trace_MakeArc3Points(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2) {
  Owned<Trace> trace = StartAt(p0);
  trace_AppendArc(*trace, p1, p2);
  return trace;
}

Owned<Trace> trace_MakeCircle3Points(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2) {
  Owned<Trace> trace = StartAt(p0);
  trace_AppendPoint(*trace, p1, kPointArcInterior);
  trace_AppendPoint(*trace, p2, kPointArcInterior);
  trace_AppendPoint(*trace, p0);
  return trace;
}

Status trace_MakeCircle(const Vec3 &centre, double radius, const Vec3 &xDirection, const Vec3 &normal,
                        Owned<Trace> &trace) {
  CoordFrame frame{centre};
  QX_TRY(bs_FrameFromXZ(xDirection, normal, frame.axes));
  const auto third = [&](int thirds) { return PointOnCircle(frame, radius, thirds * (kTwoPi / 3)); };
  trace = trace_MakeCircle3Points(third(0), third(1), third(2));
  return Status::Ok;
}

Status trace_MakeArcBySweep(const Vec3 &centre, const Vec3 &start, double sweepDegrees, Owned<Trace> &trace) {
  // Negated so that values that are no numbers are refused too. A start at the centre would give
  // the frame no X direction.
  if (!(std::abs(sweepDegrees) < 360 && Distance(centre, start) >= kPointTolerance)) return Status::BadArgument;
  CoordFrame frame{centre};
  QX_TRY(bs_FrameFromXZ(start - centre, kAxisZ, frame.axes));
  trace = ArcInFrame(frame, start, sweepDegrees * kRadiansPerDegree);
  return Status::Ok;
}

Status trace_MakeArcFromCentre(const Vec3 &centre, const Vec3 &start, const Vec3 &end, Owned<Trace> &trace) {
  Arc arc;
  CoordFrame frame;
  QX_TRY(cvArc_FromCentreStartEnd3D(false, centre, start, end, arc, frame));
  // The radius comes from `start`; `end` gives only the direction. Round (0, 0) from (2, 0)
  // towards (0, 5) the arc stops at (0, 2).
  trace = ArcInFrame(frame, start, cvArc_Sweep(arc));
  return Status::Ok;
}

Status trace_GetArcCentre(const Vec3 &p0, const Vec3 &p1, const Vec3 &p2, Vec3 &centre) {
  Arc arc;
  CoordFrame frame;
  const Status fit = cvArc_Through3Points(p0, p1, p2, arc, frame);
  if (fit == Status::Ok) centre = ToWorld(frame, arc.centre);
  // trace_FindCircle relies on this: it sets the centre beforehand and so notices points on a
  // line.
  return fit == Status::Collinear ? Status::Ok : fit;
}
