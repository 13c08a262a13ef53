/*
 * Finds the parameters at which a curve or surface comes nearest to a point. Lines, circles and
 * the five elementary surfaces are solved by formula. For other shapes the constructors take
 * samples once, and a query goes downhill by Newton steps, as a rule from the sample nearest to
 * the point. Extrusions and surfaces of revolution are sampled along their profile only, since the
 * other parameter follows from the point. If the descent doesn't end upright above the surface, or
 * ends too far from the offset, Search tries more samples and keeps the nearest result. Samples
 * and their parameters share an index.
 */
#include "kits/psfacet/Foot.h"

#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <algorithm>
#include <numeric>

namespace {

// A step gets up to 8 tries, the last with 1/128 of the full move.
constexpr int kMostSteps = 40, kMostHalvings = 8, kSamplesOfConic = 32;
constexpr double kStill = 1e-9;  // millimetres that a last step may have
// In IsFoot, kUpright is the largest cosine that still counts as a right angle, about 0.06 degrees
// off.
constexpr double kOnSurface = 0.01, kUpright = 1e-3;
constexpr std::size_t kMostStarts = 12;

// The parameters from `first` to `last` at which to take samples. A spline bends only so often between two knots.
std::vector<double> SpreadOver(const TColStd_Array1OfReal &knots, int degree, double first, double last) {
  std::vector<double> parameters;
  const int pieces = degree + 1;
  for (int i = knots.Lower(); i < knots.Upper(); ++i) {
    // A span leaves out its end, with which the next one begins, so no knot is sampled twice. For
    // degree 3 the span from 0 to 1 gives 0, 0.25, 0.5 and 0.75.
    for (int k = 0; k < pieces; ++k) parameters.push_back(knots(i) + (knots(i + 1) - knots(i)) * k / pieces);
  }
  parameters.push_back(knots(knots.Upper()));
  // The knots of an unclamped spline reach beyond its range.
  std::erase_if(parameters, [&](double t) { return t < first || t > last; });
  return parameters;
}

std::vector<double> SpreadOver(const Adaptor3d_Curve &curve) {
  // A line has no finite range to divide, and one sample will do, since its nearest point is a
  // single step away from anywhere.
  if (curve.GetType() == GeomAbs_Line) return {0};
  const double first = curve.FirstParameter(), last = curve.LastParameter();
  if (curve.GetType() == GeomAbs_BSplineCurve) {
    return SpreadOver(curve.BSpline()->Knots(), curve.Degree(), first, last);
  }
  std::vector<double> parameters;
  for (int i = 0; i <= kSamplesOfConic; ++i) parameters.push_back(first + (last - first) * i / kSamplesOfConic);
  return parameters;
}

// The foot on the half of the cone that its radius grows into, also for a point beyond the tip.
gp_Pnt2d OnCone(const gp_Cone &cone, const gp_Pnt &point) {
  const gp_Vec off(cone.Location(), point);
  const double x = off.Dot(cone.XAxis().Direction()), y = off.Dot(cone.YAxis().Direction());
  const double height = off.Dot(cone.Axis().Direction()), sine = std::sin(cone.SemiAngle());
  // The distance along the slant from the reference circle, which is the cone's second parameter.
  // With a radius of 10 and a half angle of 30 degrees, a point on the axis at height -30 gives
  // about -31. The radius there would be 10 - 15.5, which is negative, so the point gets the tip's
  // parameter, -10 / 0.5 = -20.
  const double along = (std::hypot(x, y) - cone.RefRadius()) * sine + height * std::cos(cone.SemiAngle());
  const bool isBeyondTip = cone.RefRadius() + along * sine < 0;
  return {std::atan2(y, x), isBeyondTip ? -cone.RefRadius() / sine : along};
}

// The index with the least distance, the first among equals. A count of 0 gives 0 as well, so
// callers need at least one sample.
template <class Distance>
std::size_t Nearest(std::size_t count, Distance &&distance) {
  std::size_t nearest = 0;
  double least = RealLast();
  for (std::size_t i = 0; i < count; ++i) {
    const double own = distance(i);
    if (own >= least) continue;
    least = own;
    nearest = i;
  }
  return nearest;
}

// A periodic parameter isn't brought back into the first period, so results may lie outside it.
double Within(double t, double first, double last, bool isPeriodic) {
  return isPeriodic ? t : std::clamp(t, first, last);
}

// Newton's method on half the squared distance. Where the point lies near or beyond the centre of
// curvature, `slope` is small or negative and the plain step would run towards a farthest point,
// so `square` divides instead, which keeps the move downhill. On a circle of radius 10, with the
// point 5 beyond the centre, square is 100 and slope is 100 - 150 = -50, so 100 is used.
double Refine(const GeomAdaptor_Curve &curve, double t, const gp_Pnt &point) {
  const double first = curve.FirstParameter(), last = curve.LastParameter();
  gp_Pnt at;
  gp_Vec along, bend;
  curve.D2(t, at, along, bend);
  for (int step = 0; step < kMostSteps; ++step) {
    const gp_Vec off(point, at);
    const double square = along.SquareMagnitude(), slope = square + off.Dot(bend);
    double move = -off.Dot(along) / (slope > square / 10 ? slope : square);
    // Where the curve has no speed the move above is no usable number, so this must come before
    // its first use.
    if (!(square > 0)) return t;
    for (int halving = 0; halving < kMostHalvings; ++halving, move /= 2) {
      const double next = Within(t + move, first, last, curve.IsPeriodic());
      if (halving + 1 < kMostHalvings && curve.Value(next).SquareDistance(point) > off.SquareMagnitude()) continue;
      // The clamping may have shortened the move. The test below needs the real one, or a search
      // held at an end would run through all its steps.
      move = next - t;
      break;
    }
    if (std::abs(move) * std::sqrt(square) < kStill) return t + move;
    t += move;
    curve.D2(t, at, along, bend);
  }
  return t;
}

// The point of the surface, or of its offset.
gp_Pnt PointAt(const GeomAdaptor_Surface &surface, const gp_Pnt2d &place, double offset) {
  if (offset == 0) return surface.Value(place.X(), place.Y());
  gp_Pnt at;
  gp_Vec du, dv;
  surface.D1(place.X(), place.Y(), at, du, dv);
  const gp_Vec normal = du.Crossed(dv);
  const double length = normal.Magnitude();  // 0 at a pole
  return length > 0 ? at.Translated(normal * (offset / length)) : at;
}

// Goes downhill on a surface from a given place. It keeps references, so the surface and the point
// must outlive it. The descent ignores the offset: a line upright on the surface is upright on its
// offset too, so only the choice between feet, by DistanceAt, depends on it.
class SurfaceSearch {
 public:
  SurfaceSearch(const GeomAdaptor_Surface &on, const gp_Pnt &to, double ofOffset)
      : surface(on), point(to), offset(ofOffset) {}

  gp_Pnt2d From(gp_Pnt2d place) const {
    for (int step = 0; step < kMostSteps; ++step) {
      gp_Pnt at;
      gp_Vec du, dv, duu, dvv, duv;
      surface.D2(place.X(), place.Y(), at, du, dv, duu, dvv, duv);
      const gp_Vec off(point, at);
      const gp_Vec2d downhill(-off.Dot(du), -off.Dot(dv));
      // At an end of the range, a parameter that would be pushed outside is held, so that the
      // other can still move along the border.
      const bool isUFree =
          surface.IsUPeriodic() || IsFree(place.X(), downhill.X(), surface.FirstUParameter(), surface.LastUParameter());
      const bool isVFree =
          surface.IsVPeriodic() || IsFree(place.Y(), downhill.Y(), surface.FirstVParameter(), surface.LastVParameter());
      const double uu = du.SquareMagnitude(), uv = du.Dot(dv), vv = dv.SquareMagnitude();
      gp_Vec2d move = Solve(uu + off.Dot(duu), uv + off.Dot(duv), vv + off.Dot(dvv), downhill, isUFree, isVFree);
      // With the bending of the surface the move can lead uphill, as near a saddle or a farthest
      // point. The matrix without it gives a downhill move.
      if (move.Dot(downhill) <= 0) move = Solve(uu, uv, vv, downhill, isUFree, isVFree);
      const gp_Pnt2d next = Shorten(place, move, off.SquareMagnitude());
      const gp_Vec2d moved(place, next);
      place = next;
      if ((du * moved.X() + dv * moved.Y()).Magnitude() < kStill) break;
    }
    return place;
  }

  double DistanceAt(const gp_Pnt2d &place) const { return PointAt(surface, place, offset).Distance(point); }

  // Whether the point lies straight above it.
  bool IsFoot(const gp_Pnt2d &place) const {
    gp_Pnt at;
    gp_Vec du, dv;
    surface.D1(place.X(), place.Y(), at, du, dv);
    const gp_Vec off(point, at);
    const double most = kUpright * off.Magnitude();
    // At a pole a tangent vanishes and would pass the test for uprightness with any point, so a
    // pole counts only if the point lies on it.
    const bool isPole =
        du.CrossMagnitude(dv) < kUpright * kUpright * std::max(du.SquareMagnitude(), dv.SquareMagnitude());
    const bool isUpright =
        std::abs(off.Dot(du)) <= most * du.Magnitude() && std::abs(off.Dot(dv)) <= most * dv.Magnitude();
    return off.Magnitude() < kStill || (isUpright && !isPole);
  }

 private:
  // Whether a step in this direction stays within the range: at an end only the way back is open.
  static bool IsFree(double at, double towards, double first, double last) {
    return (at > first || towards > 0) && (at < last || towards < 0);
  }

  // (a, b; b, c) times the move is the slope. At a pole, and at an end, only one direction counts.
  static gp_Vec2d Solve(double a, double b, double c, const gp_Vec2d &slope, bool isUFree, bool isVFree) {
    const double determinant = a * c - b * b;
    // Measured against the product of the diagonal, so that the scale of the parameters doesn't
    // matter.
    if (isUFree && isVFree && std::abs(determinant) > 1e-14 * std::abs(a * c)) {
      return {(slope.X() * c - b * slope.Y()) / determinant, (a * slope.Y() - b * slope.X()) / determinant};
    }
    if (isUFree && a != 0 && (!isVFree || std::abs(a) > std::abs(c))) return {slope.X() / a, 0};
    // If neither parameter can move, the move is zero, which ends the search.
    return isVFree && c != 0 ? gp_Vec2d(0, slope.Y() / c) : gp_Vec2d();
  }

  // Halves the move until the surface is no farther from the point than before. Clamping comes
  // before the comparison, so the place returned is within the range.
  gp_Pnt2d Shorten(const gp_Pnt2d &place, gp_Vec2d move, double squareDistance) const {
    gp_Pnt2d next;
    for (int halving = 0; halving < kMostHalvings; ++halving, move /= 2) {
      next = place.Translated(move);
      next.SetX(Within(next.X(), surface.FirstUParameter(), surface.LastUParameter(), surface.IsUPeriodic()));
      next.SetY(Within(next.Y(), surface.FirstVParameter(), surface.LastVParameter(), surface.IsVPeriodic()));
      if (surface.Value(next.X(), next.Y()).SquareDistance(point) <= squareDistance) break;
    }
    return next;
  }

  const GeomAdaptor_Surface &surface;
  const gp_Pnt &point;
  double offset;
};

}  // namespace

// The samples need `parameters`, and these need `curve`, so the order of the members in the class
// matters.
CurveFoot::CurveFoot(const Handle(Geom_Curve) & of) : curve(of), parameters(SpreadOver(curve)) {
  for (const double t : parameters) samples.push_back(curve.Value(t));
}

double CurveFoot::ParameterOf(const gp_Pnt &point) const {
  switch (curve.GetType()) {
    case GeomAbs_Line: return ElCLib::Parameter(curve.Line(), point);
    case GeomAbs_Circle: return ElCLib::Parameter(curve.Circle(), point);
    default: break;
  }
  const std::size_t start = Nearest(samples.size(), [&](std::size_t i) { return samples[i].SquareDistance(point); });
  return Refine(curve, parameters[start], point);
}

SurfaceFoot::SurfaceFoot(const Handle(Geom_Surface) & of, double ofOffset) : surface(of), offset(ofOffset) {
  switch (surface.GetType()) {
    case GeomAbs_Plane:
    case GeomAbs_Cylinder:
    case GeomAbs_Cone:
    case GeomAbs_Sphere:
    case GeomAbs_Torus: break;
    case GeomAbs_SurfaceOfExtrusion:
    case GeomAbs_SurfaceOfRevolution: TakeProfile(); break;
    default: TakeGrid();
  }
}

// A sample stands for the whole line or circle that it sweeps. The profile's parameter is u on an
// extrusion and v on a surface of revolution, and the other one is 0 here. StartAt reads t from
// the first of the pair.
void SurfaceFoot::TakeProfile() {
  const bool isSwept = surface.GetType() == GeomAbs_SurfaceOfExtrusion;
  for (const double t : SpreadOver(*surface.BasisCurve())) {
    parameters.emplace_back(t, t);
    samples.push_back(PointAt(surface, isSwept ? gp_Pnt2d(t, 0) : gp_Pnt2d(0, t), offset));
  }
}

void SurfaceFoot::TakeGrid() {
  const double u0 = surface.FirstUParameter(), u1 = surface.LastUParameter();
  const double v0 = surface.FirstVParameter(), v1 = surface.LastVParameter();
  std::vector<double> rows, columns;
  if (surface.GetType() == GeomAbs_BSplineSurface) {
    const Handle(Geom_BSplineSurface) spline = surface.BSpline();
    rows = SpreadOver(spline->UKnots(), spline->UDegree(), u0, u1);
    columns = SpreadOver(spline->VKnots(), spline->VDegree(), v0, v1);
  } else {
    for (int i = 0; i <= kSamplesOfConic; ++i) {
      rows.push_back(u0 + (u1 - u0) * i / kSamplesOfConic);
      columns.push_back(v0 + (v1 - v0) * i / kSamplesOfConic);
    }
  }
  // The cost grows with both directions: a bicubic spline with 10 spans each way has 41 x 41 =
  // 1681 samples.
  for (const double u : rows) {
    for (const double v : columns) {
      parameters.emplace_back(u, v);
      samples.push_back(PointAt(surface, {u, v}, offset));
    }
  }
}

// `near` matters only to the kinds that are searched. The angle on a cone lies between -pi and pi.
gp_Pnt2d SurfaceFoot::ParametersOf(const gp_Pnt &point, const gp_Pnt2d *near) const {
  double u, v;
  switch (surface.GetType()) {
    case GeomAbs_Plane: ElSLib::Parameters(surface.Plane(), point, u, v); break;
    case GeomAbs_Cylinder: ElSLib::Parameters(surface.Cylinder(), point, u, v); break;
    case GeomAbs_Cone: return OnCone(surface.Cone(), point);
    case GeomAbs_Sphere: ElSLib::Parameters(surface.Sphere(), point, u, v); break;
    case GeomAbs_Torus: ElSLib::Parameters(surface.Torus(), point, u, v); break;
    default: return Search(point, near);
  }
  return {u, v};
}

gp_Pnt2d SurfaceFoot::ParametersFrom(const gp_Pnt2d &start, const gp_Pnt &point) const {
  return SurfaceSearch(surface, point, offset).From(start);
}

gp_Pnt2d SurfaceFoot::Search(const gp_Pnt &point, const gp_Pnt2d *near) const {
  const SurfaceSearch search(surface, point, offset);
  if (near) {
    const gp_Pnt2d found = search.From(*near);
    // If the foot is farther off, the descent may have ended on another part of the surface, so
    // the search starts anew from the samples.
    if (surface.Value(found.X(), found.Y()).Distance(point) < kOnSurface) return found;
  }
  const bool isTurned = surface.GetType() == GeomAbs_SurfaceOfRevolution;
  if (isTurned && surface.BasisCurve()->GetType() == GeomAbs_Line) return search.From(StartOnTurnedLine(point));
  const auto distance = [&](std::size_t sample) { return DistanceOf(sample, point); };
  gp_Pnt2d best = search.From(StartAt(Nearest(samples.size(), distance), point));
  // With an offset, the point is expected to lie on it. A foot whose offset is more than 0.01 away
  // may be the wrong one, however upright it is.
  const bool isFar = offset != 0 && search.DistanceAt(best) > kOnSurface;
  if (search.IsFoot(best) && !isFar) return best;

  // The search ended at a corner or a pole, from where the way on leads uphill first, or where an offset comes close to
  // itself.
  std::vector<std::size_t> others(samples.size());
  std::iota(others.begin(), others.end(), 0);
  const auto end = others.begin() + std::min(others.size(), kMostStarts);
  // Only the nearest 12 are put in order, as the rest are never tried.
  std::ranges::partial_sort(others, end, {}, distance);
  for (auto sample = others.begin(); sample != end; ++sample) {
    const gp_Pnt2d found = search.From(StartAt(*sample, point));
    // Only a nearer foot replaces the best one, so the result is never worse than that of the
    // first descent.
    if (search.DistanceAt(found) < search.DistanceAt(best)) best = found;
  }
  return best;
}

// How far the point lies from the sample. On a swept or spun surface, from the line or circle on which the sample is
// swept.
double SurfaceFoot::DistanceOf(std::size_t sample, const gp_Pnt &point) const {
  switch (surface.GetType()) {
    case GeomAbs_SurfaceOfExtrusion: return gp_Vec(samples[sample], point).CrossMagnitude(surface.Direction());
    case GeomAbs_SurfaceOfRevolution: {
      const gp_Ax1 axis = surface.AxeOfRevolution();
      const gp_Vec own(axis.Location(), samples[sample]), other(axis.Location(), point), up(axis.Direction());
      // Compares height and distance from the axis, whatever the angle. A sample at radius 3 and
      // height 0 is hypot(3, 4) = 5 away from a point at radius 7 and height 3.
      return std::hypot(own.Dot(up) - other.Dot(up), own.CrossMagnitude(up) - other.CrossMagnitude(up));
    }
    default: return samples[sample].Distance(point);
  }
}

gp_Pnt2d SurfaceFoot::StartAt(std::size_t sample, const gp_Pnt &point) const {
  const double t = parameters[sample].X();
  switch (surface.GetType()) {
    // The direction has length 1, so the product is v itself. An offset of the sample doesn't
    // change it, being at right angles to the direction.
    case GeomAbs_SurfaceOfExtrusion: return {t, gp_Vec(samples[sample], point).Dot(surface.Direction())};
    case GeomAbs_SurfaceOfRevolution: {
      return {TurnTo(point, samples[sample]), t};
    }
    default: return parameters[sample];
  }
}

// The angle about the axis from a point of the profile to `point`.
double SurfaceFoot::TurnTo(const gp_Pnt &point, const gp_Pnt &ofProfile) const {
  const gp_Ax1 axis = surface.AxeOfRevolution();
  const gp_Vec up(axis.Direction()), from(axis.Location(), ofProfile), to(axis.Location(), point);
  // Both arguments are the product of the two radii, times the sine and the cosine of the angle.
  // About the z axis, from (2, 0, 5) to (0, 3, 1) they are 6 and 5 - 5 = 0, a quarter turn.
  return std::atan2(from.Crossed(to).Dot(up), from.Dot(to) - from.Dot(up) * to.Dot(up));
}

// Where the search starts on a surface that a line makes by turning about the axis. The line goes on beyond the axis,
// and the point may be nearest to it on either side, so there are two candidates.
gp_Pnt2d SurfaceFoot::StartOnTurnedLine(const gp_Pnt &point) const {
  const gp_Ax1 axis = surface.AxeOfRevolution();
  const gp_Lin line = surface.BasisCurve()->Line();
  const gp_Vec up(axis.Direction()), from(axis.Location(), line.Location()), to(axis.Location(), point);
  const gp_Vec along(line.Direction()), outwards = along - up * along.Dot(up), across = from - up * from.Dot(up);
  // The sine and cosine of the line's angle to the axis, so their squares add up to 1 and t below
  // is a plain projection.
  const double slope = outwards.Magnitude(), rise = along.Dot(up), height = (to - from).Dot(up);
  const double start = slope > kUpright ? across.Dot(outwards) / slope : across.Magnitude();
  double best = 0, least = RealLast();
  // A negative radius stands for the far side of the axis. With start 5, slope 0.6 and rise 0.8, a
  // point at radius 2 and height -10 is 3.6 from the line at t = -9.8, but with radius -2 only 0.4
  // at t = -12.2, which wins.
  for (const double radius : {to.CrossMagnitude(up), -to.CrossMagnitude(up)}) {
    const double t = (radius - start) * slope + height * rise;
    const double distance = std::hypot(start + t * slope - radius, t * rise - height);
    if (distance >= least) continue;
    least = distance;
    best = t;
  }
  // The angle is taken from the point found, so beyond the axis it comes out half a turn
  // different.
  return {TurnTo(point, line.Location().Translated(along * best)), best};
}
