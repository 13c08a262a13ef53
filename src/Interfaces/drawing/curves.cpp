/*
 * Turns the curve entities of a drawing into traces in the world, or null where nothing sensible
 * comes out. Lines, circles, arcs and polylines are built in their own coordinates and then pass
 * through DwgImport_TransformTrace, which keeps arcs only if the map leaves circles circular.
 * Ellipses and splines are mapped first and stroked after that, so the tolerance holds in the
 * world.
 */
#include <cmath>

#include "Interfaces/drawing/dumpers.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/CrvStroker.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "kits/drawing/Placement.h"
#include "kits/nlib/construct.h"

namespace {

constexpr double kRounding = 1e-9;
// The finest tolerance, as a share of a curve's size. A finer one, which only absurd sizes give, would never be
// reached.
constexpr double kFinestShare = 1e-8;

// Entities with a normal have their coordinates in a plane of their own; the product takes them
// from there through the block into the world.
DwgPlace InPlane(const Vec3 &normal, const DwgPlace &place) {
  return {place.toWorld * OdPlaneOf(normal), place.tolerance};
}

bool KeepsCircles(const Affine &map) {
  // The images of the X and Y axes must be equally long and at right angles, so turning, mirroring
  // and even scaling pass, while scaling by 2 and 1 fails with 4 against 1. The allowance is a
  // share of the squared length, so it doesn't depend on the size.
  const double x = Dot(map.x, map.x), y = Dot(map.y, map.y);
  return std::abs(x - y) <= kRounding * x && std::abs(Dot(map.x, map.y)) <= kRounding * x;
}

// No length in the XY plane grows by more.
double GreatestScale(const Affine &map) {
  // A bound, not the exact stretch: for the axes (1, 0) and (1, 1) it gives the root of 2 + 1,
  // about 1.73, where the true value is about 1.62. Too large a value only makes the stroking
  // finer.
  return std::sqrt(std::max(Dot(map.x, map.x), Dot(map.y, map.y)) + std::abs(Dot(map.x, map.y)));
}

Vec3 PointOn(const OdDbCircle &circle, double angle) {
  return circle.centre + Vec3{std::cos(angle), std::sin(angle)} * circle.radius;
}

// Above 0, and exactly a turn when it is that to the digits of a file; 0 when the two are the same.
double SweepBetween(double start, double end) {
  constexpr double kFewDigits = 1e-5, kFourDecimals = 2e-4;
  if (std::abs(end - start) < kRounding) return 0;
  // Brings the difference into one turn: from 6 to 0.5 it is -5.5, which becomes about 0.78.
  const double sweep = end - start - kTwoPi * std::floor((end - start) / kTwoPi);
  // An end written as 6.2832 lies just past a turn and would leave a sweep of about 0.000015, so
  // it counts as a full turn, as does 6.28318, just short of one. The wide allowance needs a
  // difference above 1, so that a real arc from 0 to 0.0001 stays small.
  const bool pastATurn = sweep < (end - start > 1 ? kFourDecimals : kRounding);
  return pastATurn || sweep > kTwoPi - kFewDigits ? kTwoPi : sweep;
}

Owned<Trace> Circle(const OdDbCircle &circle, double start, double turn) {
  // The points lie a third of `turn` apart, so its sign gives the direction.
  return trace_MakeCircle3Points(PointOn(circle, start), PointOn(circle, start + turn / 3),
                                 PointOn(circle, start + 2 * turn / 3));
}

void Close(Trace &trace) {
  if (trace_LastPosition(trace) != trace_FirstPosition(trace)) trace_AppendPoint(trace, trace_FirstPosition(trace));
}

void AppendSegment(const Vec3 &end, double bulge, Trace &trace) {
  const Vec3 start = trace_LastPosition(trace), chord = end - start;
  // The bulge is the tangent of a quarter of the sweep, so the arc's middle lies bulge times half
  // the chord away from it, to the right if positive. From (0, 0) to (2, 0) with bulge 1 it is (1,
  // -1).
  const Vec3 middle = Lerp(start, end, 0.5) + Vec3{chord.y, -chord.x} * (bulge / 2);
  if (bulge == 0 || chord == Vec3{} || !IsFinite(middle)) {
    trace_AppendPoint(trace, end);
  } else if (std::abs(bulge) > std::tan(kMaxArcSweep / 4)) {  // three points of which two nearly meet fix it badly
    // The bulge of half the sweep, by the half-angle formula: a half circle with 1 becomes two
    // quarters with about 0.414. `middle` lies on the arc, so both halves stay on the same circle,
    // and the recursion ends because the bulge shrinks each time.
    const double ofHalf = bulge / (1 + std::hypot(1, bulge));
    AppendSegment(middle, ofHalf, trace);
    AppendSegment(end, ofHalf, trace);
  } else {
    trace_AppendArc(trace, middle, end);
  }
}

// A bulge counts above `toBegin`, and after an arc above kZeroTolerance.
Owned<Trace> BulgedPolyline(const OdDbPolyline &polyline, double toBegin, const DwgPlace &place) {
  const std::vector<OdVertex2d> &vertices = polyline.vertices;
  if (vertices.empty()) return nullptr;
  const auto at = [&](std::size_t i) { return Vec3{vertices[i].x, vertices[i].y, polyline.elevation}; };
  Owned<Trace> trace = trace_MakePolyline({{at(0)}});
  bool inArc = false;
  // A vertex holds the bulge of the segment that starts there. A closed polyline takes one more
  // step, from the last vertex back to the first, unless they already coincide.
  for (std::size_t i = 1; i < vertices.size() + polyline.closed; ++i) {
    const double bulge = vertices[i - 1].bulge;
    inArc = std::abs(bulge) > (inArc ? kZeroTolerance : toBegin);
    if (i < vertices.size() || at(i - 1) != at(0)) AppendSegment(at(i % vertices.size()), inArc ? bulge : 0, *trace);
  }
  return DwgImport_TransformTrace(InPlane(polyline.normal, place), std::move(trace));
}

bool IsCircle(const OdDbPolyline &polyline) {
  const std::vector<OdVertex2d> &two = polyline.vertices;
  // Two half circles in the same direction, with bulges of 1 and 1 or -1 and -1. With 1 and -1 the
  // second would run back over the first.
  return polyline.closed && two.size() == 2 && std::abs(std::abs(two[0].bulge + two[1].bulge) - 2) <= kZeroTolerance &&
         std::abs(two[0].bulge - two[1].bulge) <= kZeroTolerance;
}

Status FittedCurveOf(const OdDbSpline &spline, NlibCurve &curve) {
  std::vector<Vec3> points = spline.fitPoints;
  // The curve through the points closes only if the first one comes again at the end.
  if (spline.closed && !points.empty()) points.push_back(points.front());
  const double power = spline.spacing == OdDbSpline::Spacing::Even            ? 0
                       : spline.spacing == OdDbSpline::Spacing::RootsOfChords ? 0.5
                                                                              : 1;
  return nlib_CubicThrough(points, power, spline.startTangent, spline.endTangent, curve);
}

Status CurveOf(const OdDbSpline &spline, NlibCurve &curve) {
  if (spline.controlPoints.empty()) return FittedCurveOf(spline, curve);
  // Weights count only if there is one for each control point; otherwise none are passed on.
  const bool weighted = spline.weights.size() == spline.controlPoints.size();
  return N_igs126({spline.degree, spline.knots}, spline.controlPoints,
                  weighted ? spline.weights : std::vector<double>{}, curve);
}

void Map(const Affine &map, Trace &trace) {
  for (TracePoint &point : trace) point.position = map(point.position);
}

}  // namespace

Owned<Trace> DwgImport_TransformTrace(const DwgPlace &place, Owned<Trace> trace) {
  const auto isFinite = [](const TracePoint &point) { return IsFinite(point.position); };
  // Numbers that aren't finite are turned away before any stroking, and again at the end, since
  // the map can overflow finite ones.
  if (!trace || !std::all_of(trace->begin(), trace->end(), isFinite)) return nullptr;
  const auto stroke = [&](double tolerance, Owned<Trace> &stroked) {
    // The stroking happens before the map, which may enlarge its error, so the tolerance is
    // divided by the greatest stretch: 0.01 becomes 0.005 where the map doubles lengths.
    stroked = trace_StrokeArcs(tolerance / GreatestScale(place.toWorld), *trace);
    Map(place.toWorld, *stroked);
    return Status::Ok;
  };
  if (KeepsCircles(place.toWorld)) {
    Map(place.toWorld, *trace);
  } else if (trace_StrokeInProportion(place.tolerance, stroke, trace) != Status::Ok) {
    return nullptr;
  }
  return std::all_of(trace->begin(), trace->end(), isFinite) ? std::move(trace) : nullptr;
}

Owned<Trace> LineDumper(const OdDbLine &line, const DwgPlace &place) {
  return DwgImport_TransformTrace(place, trace_MakePolyline({{line.start, line.end}}));
}

Owned<Trace> PointDumper(const OdDbPoint &point, const DwgPlace &place) {
  return DwgImport_TransformTrace(place, trace_MakePolyline({{point.position}}));
}

Owned<Trace> CircleDumper(const OdDbCircle &circle, const DwgPlace &place) {
  return circle.radius == 0 ? nullptr
                            : DwgImport_TransformTrace(InPlane(circle.normal, place), Circle(circle, 0, kTwoPi));
}

Owned<Trace> ArcDumper(const OdDbArc &arc, const DwgPlace &place) {
  const double start = arc.startAngle, sweep = SweepBetween(start, arc.endAngle);
  // The negated comparison also catches a sweep that is not a number.
  if (arc.circle.radius == 0 || !(sweep > 0)) return nullptr;
  const DwgPlace plane = InPlane(arc.circle.normal, place);
  if (sweep == kTwoPi) return DwgImport_TransformTrace(plane, Circle(arc.circle, start, kTwoPi));
  // Three points of which two nearly meet fix a circle badly.
  const int pieces = sweep > 0.999 * kTwoPi ? 2 : 1;
  const auto at = [&](double piece) { return PointOn(arc.circle, start + sweep * piece / pieces); };
  Owned<Trace> trace = trace_MakePolyline({{at(0)}});
  // Each arc goes through the middle of its piece. A sweep of 6.28 is short of a turn but above
  // 0.999 of one, so it becomes two arcs, with ends at 3.14 and 6.28.
  for (int piece = 1; piece <= pieces; ++piece) trace_AppendArc(*trace, at(piece - 0.5), at(piece));
  return DwgImport_TransformTrace(plane, std::move(trace));
}

Owned<Trace> EllipseDumper(const OdDbEllipse &ellipse, const DwgPlace &place) {
  const Vec3 minorAxis = Cross(OdPlaneOf(ellipse.normal).z, ellipse.majorAxis) * ellipse.ratio;
  // Takes the unit circle to the ellipse in the world, so a parameter is simply an angle on that
  // circle.
  const Affine fromCircle = place.toWorld * Affine{ellipse.majorAxis, minorAxis, {}, ellipse.centre};
  const double start = ellipse.startParameter, sweep = SweepBetween(start, ellipse.endParameter),
               size = GreatestScale(fromCircle);
  const auto evaluate = [&](double angle, Vec3 &point) {
    point = fromCircle.Turned({std::cos(start + angle), std::sin(start + angle)});
    return Status::Ok;
  };
  const auto stroke = [&](double tolerance, Owned<Trace> &trace) {
    ElemArray<double> angles;
    QX_TRY(CrvStroker_StrokeParams(std::max(tolerance, size * kFinestShare), 0, sweep, angles, evaluate));
    trace = ring_Create<TracePoint>();
    for (const double angle : angles) {
      // The end of a full turn is evaluated at 0, so that the last point equals the first exactly;
      // the cosine and sine of a turn more could differ in the last digits.
      if (Vec3 point; evaluate(angle == kTwoPi ? 0 : angle, point) == Status::Ok) trace_AppendPoint(*trace, point);
    }
    return Status::Ok;
  };
  Owned<Trace> trace;
  if (!(sweep > 0 && size > 0 && std::isfinite(size)) ||
      trace_StrokeInProportion(place.tolerance, stroke, trace) != Status::Ok) {
    return nullptr;
  }
  // The points were stroked round the origin and are shifted to their place only now. A shift
  // keeps circles, so the missing tolerance is never used.
  return DwgImport_TransformTrace({{.origin = fromCircle.origin}}, std::move(trace));
}

Owned<Trace> SplineDumper(const OdDbSpline &spline, const DwgPlace &place) {
  NlibCurve curve;
  if (CurveOf(spline, curve) != Status::Ok) return nullptr;
  // Mapping the control points maps the whole curve, provided that the weights stay as they are.
  for (NlibPoint &point : curve.points) point = NlibPointAt(place.toWorld(A_extpoc(point)), point.weight);
  const double finest = Length(bbox_Size(N_curbox(curve))) * kFinestShare;
  const auto stroke = [&](double tolerance, Owned<Trace> &trace) {
    return NLIBStroke_StrokeCurve(std::max(tolerance, finest), curve, trace);
  };
  Owned<Trace> trace;
  if (trace_StrokeInProportion(place.tolerance, stroke, trace) != Status::Ok) return nullptr;
  if (spline.closed) Close(*trace);
  return trace;
}

Owned<Trace> LwPolylineDumper(const OdDbPolyline &polyline, const DwgPlace &place) {
  if (!IsCircle(polyline)) return BulgedPolyline(polyline, kZeroTolerance, place);
  const OdVertex2d &a = polyline.vertices[0], &b = polyline.vertices[1];
  // The two vertices are the ends of a diameter: (0, 0) and (4, 0) give the centre (2, 0) and the
  // radius 2.
  const OdDbCircle circle{{(a.x + b.x) / 2, (a.y + b.y) / 2, polyline.elevation}, std::hypot(b.x - a.x, b.y - a.y) / 2};
  if (circle.radius == 0) return nullptr;
  // The trace starts at angle 0, not at the first vertex; a negative bulge makes it run clockwise.
  return DwgImport_TransformTrace(InPlane(polyline.normal, place), Circle(circle, 0, std::copysign(kTwoPi, b.bulge)));
}

Owned<Trace> Polyline2dDumper(const OdDb2dPolyline &polyline, const DwgPlace &place) {
  return BulgedPolyline(polyline, kPointTolerance, place);
}

Owned<Trace> Polyline3dDumper(const OdDb3dPolyline &polyline, const DwgPlace &place) {
  Owned<Trace> trace = trace_MakePolyline(polyline.vertices);
  if (trace && polyline.closed) Close(*trace);
  return DwgImport_TransformTrace(place, std::move(trace));
}
