/*
 * Turns NURBS curves into traces in two stages: choose parameters along the curve, then evaluate
 * the curve at them and join the points. The parameters start from the breaks of the knot vector,
 * and a divider passed to StrokeBetween puts more between each two: by flatness of the curve
 * itself, or by what a surface makes of it. Curves recognised as arcs skip this and become true
 * arcs or circles, unless that fails. Composite records are stroked piece by piece, and closed
 * only once all are joined.
 */
#include "cfiles/trace/splines/NLIBStroke.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "kits/nlib/sampling.h"

namespace {

using Parameters = std::vector<double>;

double OrGeneral(double tolerance) { return tolerance == 0 ? bs_GetTolerance(Tolerance::General) : tolerance; }

// Far from the origin, where only damage puts a curve, coordinates are coarser than a tolerance: no span would be flat.
double RoundingIn(const BoundingBox &box) { return 1e-14 * (Length(box.min) + Length(box.max)); }

Status CheckCurve(const NlibCurve &curve) { return curve.empty() ? Status::NullReference : E_curdef(curve); }

// A polyline keeps its own points, and a line its two.
Parameters NLIBStroke_GetCurveBreaks(const NlibCurve &curve, bool atLeastThree) {
  // A curve of higher degree with the single span 0 to 1 gives 0, 0.5 and 1, so its middle is
  // evaluated even where the chord alone would pass as flat.
  const Parameters breaks = nlib_Breaks(U_curknt(curve));
  const bool isLine = U_curdeg(curve) == 1;
  if (atLeastThree && breaks.size() == 2 && !isLine) return {breaks[0], (breaks[0] + breaks[1]) / 2, breaks[1]};
  return breaks;
}

bool NLIBStroke_IsSpanFlat(const NlibCurve &curve, double tolerance, double t0, double t1) {
  const Vec3 a = nlib_PointAt(curve, t0), b = nlib_PointAt(curve, t1);
  return std::ranges::none_of(nlib_Samples(U_curknt(curve), t0, t1), [&](double t) {
    // The distance is to the segment, not to the endless line through it, so a curve that runs out
    // beyond an end of its chord is not flat. Where both ends coincide, it is the distance to that
    // point.
    return cv_ClosestPointOnSegment(nlib_PointAt(curve, t), a, b).distance > tolerance;
  });
}

// Appends only parameters strictly between t0 and t1, in rising order, since the left half is
// finished before the middle goes in. The caller adds the ends. If 0 to 1 is halved, and then its
// left half once more, 0.25 and 0.5 are appended.
void NLIBStroke_SubdivideSpan(const NlibCurve &curve, double tolerance, double t0, double t1, Parameters &parameters,
                              int depth = 0) {
  // At the depth limit a span is accepted as it is, which ends the recursion on one that never
  // tests flat.
  if (depth == kMaxHalvings || NLIBStroke_IsSpanFlat(curve, tolerance, t0, t1)) return;
  const double middle = (t0 + t1) / 2;
  NLIBStroke_SubdivideSpan(curve, tolerance, t0, middle, parameters, depth + 1);
  parameters.push_back(middle);
  NLIBStroke_SubdivideSpan(curve, tolerance, middle, t1, parameters, depth + 1);
}

Status NLIBStroke_PointsToTrace(const NlibCurve &curve, const Parameters &parameters, Owned<Trace> &trace) {
  Owned<Trace> made = ring_Create<TracePoint>();
  for (const double t : parameters) {
    Vec3 point;
    QX_TRY(N_curevn(curve, t, point));
    if (!IsFinite(point)) return Status::NurbsFailed;
    // The first point always goes in, so a curve that stays in one place gives a trace of one
    // point. Later ones are compared with the last point kept, so many tiny steps still add up to
    // a new point.
    if (made->empty() || Distance(point, trace_LastPosition(*made)) > kZeroTolerance) trace_AppendPoint(*made, point);
  }
  trace = std::move(made);
  return Status::Ok;
}

// `divide(t0, t1, parameters)` appends those between two breaks.
template <class Divide>
Status StrokeBetween(const Parameters &breaks, const NlibCurve &curve, Divide &&divide, Owned<Trace> &trace) {
  // There must be at least one break. Each span's start is already in the list when its turn
  // comes, so no break is evaluated twice.
  Parameters parameters{breaks.front()};
  for (std::size_t i = 1; i < breaks.size(); ++i) {
    divide(breaks[i - 1], breaks[i], parameters);
    parameters.push_back(breaks[i]);
  }
  return NLIBStroke_PointsToTrace(curve, parameters, trace);
}

// Where the two meet there is one point, not an element of next to no length.
void AppendPiece(Owned<Trace> piece, Owned<Trace> &whole) {
  Vec3 &start = piece->front().position;
  if (Distance(start, trace_LastPosition(*whole)) <= kPointTolerance) start = trace_LastPosition(*whole);
  // A piece of a single point has no element to add and is dropped.
  if (ring_Count(*piece) > 1) trace_JoinCleaned(std::move(piece), whole);
}

}  // namespace

Status NLIBStroke_StrokeCurve(double tolerance, const NlibCurve &curve, Owned<Trace> &trace) {
  QX_TRY(CheckCurve(curve));
  const BoundingBox box = N_curbox(curve);
  // Tested before the curve is classified or divided, so that an oversized one costs no more than
  // its box.
  if (NLIBStroke_IsTooWide(box)) return Status::NurbsFailed;
  // With box corners some 1e9 from the origin the rounding is 1e-14 * 2e9 = 2e-5, which replaces
  // any finer tolerance.
  tolerance = std::max(OrGeneral(tolerance), RoundingIn(box));
  const NlibCurveShape shape = N_curtyp(curve, tolerance);
  // When no arc can be made of the shape, the curve is divided like any other.
  if (shape.type == NlibCurveType::Arc && NLIBStroke_StrokeArc(shape.centre, shape.xAxis, shape.yAxis, shape.radius,
                                                               shape.sweepDegrees, trace) == Status::Ok) {
    return Status::Ok;
  }
  const auto divide = [&](double t0, double t1, Parameters &parameters) {
    NLIBStroke_SubdivideSpan(curve, tolerance, t0, t1, parameters);
  };
  QX_TRY(StrokeBetween(NLIBStroke_GetCurveBreaks(curve, true), curve, divide, trace));
  trace_SnapClose3D(kPointTolerance, *trace);
  return Status::Ok;
}

Status NlibInterface_StrokeCurveRecord(double tolerance, const NurbsCurveRecord &record, Owned<Trace> &trace) {
  Owned<Trace> whole;
  for (const NurbsCurveRecord *piece : NlibInterface_PiecesOf(record)) {
    Owned<Trace> stroked;
    QX_TRY(NLIBStroke_StrokeCurve(tolerance, piece->curve, stroked));
    if (whole) {
      AppendPiece(std::move(stroked), whole);
    } else {
      whole = std::move(stroked);
    }
  }
  // A record without pieces ends here.
  if (!whole) return Status::NullReference;
  trace_SnapClose3D(kPointTolerance, *whole);
  trace = std::move(whole);
  return Status::Ok;
}

// Neither the width of the curve is tested here nor an arc looked for, and the ends are not
// snapped together.
Status NLIBStroke_StrokeCurveOnSurface(double tolerance, const NlibCurve &curve, const NlibSurface &surface,
                                       Owned<Trace> &trace) {
  QX_TRY(CheckCurve(curve));
  const auto divide = [&](double t0, double t1, Parameters &parameters) {
    nlib_DivideTrimSpan(curve, surface, OrGeneral(tolerance), t0, t1, parameters);
  };
  return StrokeBetween(NLIBStroke_GetCurveBreaks(curve, U_iscurc(curve)), curve, divide, trace);
}

Status NLIBStroke_StrokeArc(const Vec3 &centre, const Vec3 &startDirection, const Vec3 &secondDirection, double radius,
                            double sweepDegrees, Owned<Trace> &trace) {
  const Vec3 normal = UnitOrZero(Cross(startDirection, secondDirection), kZeroTolerance);
  if (normal == Vec3{}) return Status::Degenerate;
  // The second direction only fixes the plane and the sense of turning; it need not be a unit
  // vector or perpendicular. From (1,0,0) and (1,1,0) y becomes (0,1,0).
  const Vec3 x = UnitOrZero(startDirection), y = Cross(normal, x);
  const auto at = [&](double angle) { return centre + (x * std::cos(angle) + y * std::sin(angle)) * radius; };
  const double sweep = sweepDegrees * kRadiansPerDegree;
  // The ends of a very short arc nearly meet too; asking for more than half a turn keeps it from
  // becoming a circle. The test on the angle below catches a radius so large that a slight error
  // in the sweep parts the ends.
  const bool endsMeet = sweep > kPi && Distance(at(0), at(sweep)) <= kPointTolerance;
  if (endsMeet || bs_IsEqualTol(sweepDegrees, 360, kPointTolerance)) {
    return trace_MakeCircle(centre, radius, x, normal, trace);
  }
  // Three points of which two nearly meet fix a circle badly.
  const int pieces = sweep > kMaxArcSweep ? 2 : 1;
  trace = trace_MakePolyline({{at(0)}});
  for (int piece = 1; piece <= pieces; ++piece) {
    // Each arc is given by its middle and its end, and starts at the last point. A sweep of 270
    // degrees in two pieces goes through 67.5 to 135, then through 202.5 to 270.
    trace_AppendArc(*trace, at(sweep * (piece - 0.5) / pieces), at(sweep * piece / pieces));
  }
  return Status::Ok;
}
