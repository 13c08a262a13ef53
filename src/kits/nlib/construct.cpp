/*
 * Builds curves and surfaces by working out their knots and control points, from plain points or
 * from given curves. The constructions end in U_makcu2 or U_maksu2, directly or through N_igs126
 * and N_igs128, where the definition is checked before the result is assigned. Knots come from
 * KnotsAt, which fixes how many control points a construction must supply. Nets are filled with u
 * in the outer loop and v in the inner one.
 */
#include "kits/nlib/construct.h"

#include "cfiles/base/geometry/bs.h"
#include "kits/nlib/sampling.h"

namespace {

// The middle weight of an arc is the cosine of its half angle. It would reach 0 at 180 degrees, so
// wider sweeps are split.
constexpr double kFullTurn = 360, kWidestArc = 90;  // degrees

// Control points with these weights, or with the weight 1 if there are none. Empty when the counts differ.
std::vector<NlibPoint> Weighted(std::span<const Vec3> positions, std::span<const double> weights) {
  std::vector<NlibPoint> points;
  if (!weights.empty() && weights.size() != positions.size()) return points;
  for (std::size_t i = 0; i < positions.size(); ++i) {
    points.push_back(NlibPointAt(positions[i], weights.empty() ? 1 : weights[i]));
  }
  return points;
}

// The knots of a clamped spline, which has each inner parameter `multiplicity` times.
NlibKnots KnotsAt(const std::vector<double> &parameters, int degree, int multiplicity) {
  // The parameters 0, 0.5 and 1 with degree 3 and multiplicity 2 give 4 + 2 + 4 = 10 knots, which
  // call for 10 - 3 - 1 = 6 control points.
  NlibKnots knots{degree};
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    const bool atEnd = i == 0 || i + 1 == parameters.size();
    knots.values.insert(knots.values.end(), atEnd ? degree + 1 : multiplicity, parameters[i]);
  }
  return knots;
}

// Takes as many control points as there are parameters, one at each.
NlibKnots LinearKnots(const std::vector<double> &parameters = {0, 1}) { return KnotsAt(parameters, 1, 1); }

// Gives count + 1 values, the last exactly 1. The count must be at least 1, or 0 / 0 results.
std::vector<double> EqualSteps(int count) {
  std::vector<double> parameters;
  for (int i = 0; i <= count; ++i) parameters.push_back(double(i) / count);
  return parameters;
}

// Checks the definition before it reads the rest. With equal weights the curve is linear between
// its knots, which N_igs118 and N_ascblc rely on.
bool IsUnitPolyline(const NlibCurve &curve) {
  const auto isPlain = [](const NlibPoint &point) { return point.weight == 1; };
  return E_curdef(curve) == Status::Ok && U_curdeg(curve) == 1 && curve.knots.Low() == 0 && curve.knots.High() == 1 &&
         std::ranges::all_of(curve.points, isPlain);
}

// Where either polyline has a corner.
std::vector<double> CornersOf(const NlibCurve &a, const NlibCurve &b) {
  std::vector<double> corners;
  std::ranges::set_union(nlib_Breaks(a.knots), nlib_Breaks(b.knots), std::back_inserter(corners));
  return corners;
}

// Drops repeats among neighbours, so a closed polyline keeps its last point. A chord without
// length would be a divisor of zero in SplineSlopes.
std::vector<Vec3> WithoutRepeats(std::span<const Vec3> points) {
  std::vector<Vec3> kept;
  const auto coincide = [](const Vec3 &a, const Vec3 &b) { return Distance(a, b) <= kZeroTolerance; };
  std::ranges::unique_copy(points, std::back_inserter(kept), coincide);
  return kept;
}

// The derivatives at the points of a cubic spline whose parameter grows by the chords' lengths to this power.
std::vector<Vec3> SplineSlopes(const std::vector<Vec3> &points, double power, const Vec3 &first, const Vec3 &last) {
  // A row says before * slope[i-1] + own * slope[i] + after * slope[i+1] = sum.
  struct Equation {
    double before, own, after;
    Vec3 sum;
  };
  const int n = int(points.size()) - 1;
  const auto length = [&](int i) { return std::pow(Distance(points[i], points[i + 1]), power); };
  const auto chord = [&](int i) { return (points[i + 1] - points[i]) / length(i); };
  // A zero vector asks for an end without second derivative, and another one is the slope itself.
  // For the points 0, 1, 2 on a line with free ends, the rows are 2 1 | 3, 1 4 1 | 6 and 1 2 | 3,
  // and all slopes are 1.
  std::vector<Equation> rows{first == Vec3{} ? Equation{0, 2, 1, chord(0) * 3} : Equation{0, 1, 0, first}};
  for (int i = 1; i < n; ++i) {
    const double a = length(i - 1), b = length(i);
    // Makes the second derivatives of the two neighbouring pieces equal at point i.
    rows.push_back({b, 2 * (a + b), a, (chord(i - 1) * b + chord(i) * a) * 3});
  }
  rows.push_back(last == Vec3{} ? Equation{1, 2, 0, chord(n - 1) * 3} : Equation{0, 1, 0, last});
  for (int i = 1; i <= n; ++i) {
    // Elimination without pivoting works, since `own` outweighs its neighbours in each row.
    const double factor = rows[i].before / rows[i - 1].own;
    rows[i].own -= factor * rows[i - 1].after;
    rows[i].sum -= rows[i - 1].sum * factor;
  }
  // The extra zero at the end lets the last row, whose `after` is 0, be solved like the others.
  std::vector<Vec3> slopes(n + 2);
  for (int i = n; i >= 0; --i) slopes[i] = (rows[i].sum - slopes[i + 1] * rows[i].after) / rows[i].own;
  return slopes;
}

}  // namespace

Status U_makcu2(NlibKnots knots, std::vector<NlibPoint> points, NlibCurve &curve) {
  NlibCurve made{std::move(knots), std::move(points)};
  QX_TRY(E_curdef(made));
  curve = std::move(made);
  return Status::Ok;
}

Status U_maksu2(NlibKnots u, NlibKnots v, std::vector<NlibPoint> net, NlibSurface &surface) {
  NlibSurface made{std::move(u), std::move(v), std::move(net)};
  QX_TRY(E_surdef(made));
  surface = std::move(made);
  return Status::Ok;
}

Status N_igs126(NlibKnots knots, std::span<const Vec3> positions, std::span<const double> weights, NlibCurve &curve) {
  return U_makcu2(std::move(knots), Weighted(positions, weights), curve);
}

Status N_igs128(NlibKnots u, NlibKnots v, std::span<const Vec3> positions, std::span<const double> weights,
                NlibSurface &surface) {
  return U_maksu2(std::move(u), std::move(v), Weighted(positions, weights), surface);
}

Status N_igs106(std::span<const Vec3> points, NlibCurve &curve) {
  // A single point would make EqualSteps divide by zero.
  if (points.size() < 2) return Status::NurbsFailed;
  return N_igs126(LinearKnots(EqualSteps(int(points.size()) - 1)), points, {}, curve);
}

// Relies on N_igs106 keeping repeated points, unlike N_fitgcd.
Status N_curpoi(const Vec3 &point, NlibCurve &curve) { return N_igs106({{point, point}}, curve); }

Status N_fitgcd(std::span<const Vec3> points, int degree, const Vec3 &startDirection, const Vec3 &endDirection,
                NlibCurve &curve) {
  if (degree < 1) return Status::NurbsFailed;
  // Any degree above 1 gives the cubic. With the power 1 the parameter grows by length, so
  // tangents of unit length fit it.
  if (degree > 1) return nlib_CubicThrough(points, 1, UnitOrZero(startDirection), UnitOrZero(endDirection), curve);
  const std::vector<Vec3> through = WithoutRepeats(points);
  return through.size() < 2 ? Status::NurbsFailed : N_igs106(through, curve);
}

Status nlib_CubicThrough(std::span<const Vec3> points, double power, const Vec3 &startTangent, const Vec3 &endTangent,
                         NlibCurve &curve) {
  const std::vector<Vec3> through = WithoutRepeats(points);
  if (through.size() < 2) return Status::NurbsFailed;
  const std::vector<Vec3> slopes = SplineSlopes(through, power, startTangent, endTangent);
  std::vector<Vec3> controls{through.front()};
  std::vector<double> parameters{0};
  for (std::size_t i = 1; i < through.size(); ++i) {
    const double length = std::pow(Distance(through[i - 1], through[i]), power);
    // A cubic piece has its inner control points a third of the step along the end slopes. From 0
    // to 3 with slopes 1 and length 3 these are 1 and 2.
    controls.push_back(through[i - 1] + slopes[i - 1] * (length / 3));
    controls.push_back(through[i] - slopes[i] * (length / 3));
    parameters.push_back(parameters.back() + length);
  }
  controls.push_back(through.back());
  // The total is the last element and is divided last, so it serves the whole loop and becomes
  // exactly 1. The given tangents refer to the parameter before this scaling.
  for (double &parameter : parameters) parameter /= parameters.back();
  return N_igs126(KnotsAt(parameters, 3, 2), controls, {}, curve);
}

Status N_cmsbil(const Vec3 &p00, const Vec3 &p10, const Vec3 &p01, const Vec3 &p11, NlibSurface &surface) {
  // The v index changes fastest, so p01 comes before p10.
  return N_igs128(LinearKnots(), LinearKnots(), {{p00, p01, p10, p11}}, {}, surface);
}

Status N_igs122(const NlibCurve &directrix, const Vec3 &end, NlibSurface &surface) {
  QX_TRY(E_curdef(directrix));
  const Vec3 move = end - nlib_PointAt(directrix, directrix.knots.Low());
  std::vector<NlibPoint> net;
  for (const NlibPoint &point : directrix.points) {
    // Both points of a row share the weight, so the far side is the same curve, moved.
    net.insert(net.end(), {point, NlibPointAt(A_extpoc(point) + move, point.weight)});
  }
  return U_maksu2(directrix.knots, LinearKnots(), std::move(net), surface);
}

// Each arc has its middle control point where the tangents at its ends meet.
Status N_igs120(const NlibCurve &generatrix, const Vec3 &axisStart, const Vec3 &axisEnd, double startDegrees,
                double endDegrees, NlibSurface &surface) {
  QX_TRY(E_curdef(generatrix));
  const Vec3 axis = UnitOrZero(axisEnd - axisStart, kZeroTolerance);
  const double sweep = std::abs(endDegrees - startDegrees);
  // Written as a negation so that angles that are no numbers are refused. A sweep slightly above a
  // full turn passes as rounding.
  if (axis == Vec3{} || !(sweep > 0 && sweep <= kFullTurn + kPointTolerance)) return Status::NurbsFailed;
  const int arcs = int(std::ceil(std::min(sweep, kFullTurn) / kWidestArc));
  // Signed, so a falling angle turns backwards. A sweep of 100 degrees makes 2 arcs with half
  // angles of 25, and 5 points per row.
  const double halfArc = (endDegrees - startDegrees) * kRadiansPerDegree / (2 * arcs);
  std::vector<NlibPoint> net;
  for (const NlibPoint &point : generatrix.points) {
    const Vec3 position = A_extpoc(point), hub = axisStart + axis * Dot(position - axisStart, axis);
    for (int j = 0; j <= 2 * arcs; ++j) {
      const double weight = j % 2 == 0 ? 1 : std::cos(halfArc);
      const Vec3 spoke = bs_RotateVector(position - hub, axis, startDegrees * kRadiansPerDegree + j * halfArc);
      // For a quarter turn at radius 1 the middle weight is 0.7071 and its point lies 1.4142 from
      // the axis. The hub is the point's foot on the axis, so a point on the axis stays there.
      net.push_back(NlibPointAt(hub + spoke / weight, point.weight * weight));
    }
  }
  return U_maksu2(generatrix.knots, KnotsAt(EqualSteps(arcs), 2, 2), std::move(net), surface);
}

Status N_igs118(const NlibCurve &first, const NlibCurve &second, NlibSurface &surface) {
  if (!IsUnitPolyline(first) || !IsUnitPolyline(second)) return Status::NurbsFailed;
  // With corners at 0, 0.5, 1 and at 0, 0.25, 1 the net has rows at 0, 0.25, 0.5 and 1. Both
  // curves are straight between these, so degree 1 is exact.
  const std::vector<double> us = CornersOf(first, second);
  std::vector<Vec3> net;
  for (const double u : us) net.insert(net.end(), {nlib_PointAt(first, u), nlib_PointAt(second, u)});
  return N_igs128(LinearKnots(us), LinearKnots(), net, {}, surface);
}

Status N_ascblc(const NlibCurve &v0, const NlibCurve &v1, const NlibCurve &u0, const NlibCurve &u1,
                NlibSurface &surface) {
  for (const NlibCurve *side : {&v0, &v1, &u0, &u1}) {
    if (!IsUnitPolyline(*side)) return Status::NurbsFailed;
  }
  const auto between = [&](double u, double v) { return Lerp(nlib_PointAt(v0, u), nlib_PointAt(v1, u), v); };
  const std::vector<double> us = CornersOf(v0, v1), vs = CornersOf(u0, u1);
  std::vector<Vec3> net;
  for (const double u : us) {
    for (const double v : vs) {
      // To the surface between v0 and v1 this adds how far the other two sides depart from its
      // edges, blended along u. At u = 0 and u = 1 the sides u0 and u1 result exactly. At v = 0
      // and v = 1 the given sides result when the corners meet; otherwise the gaps at the corners
      // shift them. Within a cell of the grid the sum is bilinear, so degree 1 loses nothing.
      net.push_back(between(u, v) + Lerp(nlib_PointAt(u0, v) - between(0, v), nlib_PointAt(u1, v) - between(1, v), u));
    }
  }
  return N_igs128(LinearKnots(us), LinearKnots(vs), net, {}, surface);
}
