#include "kits/psfacet/FaceMap.h"

#include <algorithm>
#include <cmath>

#include "kits/psfacet/Read.h"

namespace {

constexpr double kPoint = 1e-4;  // millimetres: a line this short is a point
constexpr double kLeastLength = 1e-3;
constexpr double kLeastBend = 1e-6, kLeastShareOfBend = 1e-4;  // so that triangles don't become too long
constexpr double kInfinite = 1e50, kMostWaves = 60;
constexpr int kPolePieces = 16, kStepsToPole = 32, kFewCorners = 64;

// Moves the value by whole periods to where it is nearest to the other. With a period of 0 nothing repeats.
double Near(double value, double other, double period) {
  return period > 0 ? other + std::remainder(value - other, period) : value;
}

double Finite(double span) { return span < kInfinite ? span : 1; }

double WavesOf(const Adaptor3d_Curve &curve) {
  if (curve.GetType() != GeomAbs_BSplineCurve) return 0;
  return (curve.NbKnots() - 2) / (curve.LastParameter() - curve.FirstParameter());
}

gp_XY WavesOf(const Adaptor3d_Surface &surface) {
  switch (surface.GetType()) {
    case GeomAbs_BSplineSurface: {
      const double width = surface.LastUParameter() - surface.FirstUParameter();
      const double height = surface.LastVParameter() - surface.FirstVParameter();
      return {(surface.NbUKnots() - 2) / width, (surface.NbVKnots() - 2) / height};
    }
    case GeomAbs_SurfaceOfExtrusion: return {WavesOf(*surface.BasisCurve()), 0};
    case GeomAbs_SurfaceOfRevolution: return {0, WavesOf(*surface.BasisCurve())};
    case GeomAbs_OffsetSurface: return WavesOf(*surface.BasisSurface());
    default: return {};
  }
}

}  // namespace

FaceMap::FaceMap(const Handle(Geom_Surface) & of)
    : surface(of),
      foot(of),
      period(surface.IsUPeriodic() ? surface.UPeriod() : 0, surface.IsVPeriodic() ? surface.VPeriod() : 0),
      waves(WavesOf(surface)) {}

gp_XY FaceMap::Spans() const {
  return {Finite(surface.LastUParameter() - surface.FirstUParameter()),
          Finite(surface.LastVParameter() - surface.FirstVParameter())};
}

FaceLoop FaceMap::LoopOf(const std::vector<int> &points, const std::vector<gp_Pnt> &all) const {
  const gp_XY spans = Spans();
  std::vector<Located> located;
  for (const int point : points) {
    const bool hasNeighbour = !located.empty() && !located.back().IsPole();
    const gp_Pnt2d at = foot.ParametersOf(all[point], hasNeighbour ? &located.back().parameters : nullptr);
    const Local local = LocalAt(at.XY());
    located.push_back({point, at, !IsFlat() && local.dx.Magnitude() * spans.X() < kPoint,
                       !IsFlat() && local.dy.Magnitude() * spans.Y() < kPoint});
  }
  const auto first = std::find_if(located.begin(), located.end(), [](const Located &at) { return !at.IsPole(); });
  if (first == located.end()) throw Unbuildable("a loop is a point");
  std::rotate(located.begin(), first, located.end());

  FaceLoop loop;
  loop.corners.push_back(CornerAt(located[0].point, located[0].parameters.XY()));
  std::vector<Located> poles;
  for (std::size_t i = 1; i <= located.size(); ++i) {
    const Located &next = located[i % located.size()];
    if (next.IsPole()) {
      poles.push_back(next);
      continue;
    }
    const gp_XY from = loop.corners.back().place;
    const gp_XY to = poles.empty() ? Follow(from, next.parameters.XY()) : FollowPoles(poles, next, loop);
    if (i < located.size()) {
      loop.corners.push_back(CornerAt(next.point, to));
    } else {
      loop.advance = to - loop.corners.front().place;
    }
    poles.clear();
  }
  return loop;
}

// Of all places that are the same as `to`, where the plane repeats, the one that is nearest to `from`.
gp_XY FaceMap::Follow(const gp_XY &from, const gp_XY &to) const {
  return {Near(to.X(), from.X(), period.X()), Near(to.Y(), from.Y(), period.Y())};
}

// Leads the loop along the poles to the next place, and gives that place. A pole is a whole line of the plane, and the
// face lies to the left of that line too.
gp_XY FaceMap::FollowPoles(const std::vector<Located> &poles, const Located &next, FaceLoop &loop) const {
  const gp_XY from = loop.corners.back().place, at = next.parameters.XY();
  gp_XY to = Follow(from, at);
  if (poles[0].isAnyU && period.X() > 0) {
    const double turns = (at.X() - from.X()) / period.X();
    const bool isAbove = poles[0].parameters.Y() > from.Y();
    to.SetX(from.X() + period.X() * (turns - (isAbove ? std::ceil(turns) : std::floor(turns))));
  }
  for (int i = 0; i <= kPolePieces; ++i) {
    const Located &pole = poles[i * (poles.size() - 1) / kPolePieces];
    gp_XY place = from + (to - from) * (double(i) / kPolePieces);
    if (!pole.isAnyU) place.SetX(pole.parameters.X());
    if (!pole.isAnyV) place.SetY(pole.parameters.Y());
    loop.corners.push_back(CornerAt(pole.point, place));
  }
  return to;
}

void FaceMap::Align(std::vector<FaceLoop> &loops) {
  gp_XY lengths;
  int count = 0;
  bool turns = false;
  for (const FaceLoop &loop : loops) {
    turns = turns || std::abs(loop.advance.Y()) > period.Y() / 2;
    const std::size_t step = loop.corners.size() / kFewCorners + 1;
    for (std::size_t i = 0; i < loop.corners.size(); i += step, ++count) {
      const Local local = LocalAt(loop.corners[i].place);
      lengths += gp_XY(local.dx.Magnitude(), local.dy.Magnitude());
    }
  }
  if (count == 0) {
    const gp_XY first(surface.FirstUParameter(), surface.FirstVParameter());
    const Local local = LocalAt(first + Spans() * 0.5);
    lengths = gp_XY(local.dx.Magnitude(), local.dy.Magnitude());
    count = 1;
  }
  turns = period.Y() > 0 && (turns || period.X() == 0);
  const auto convert = [&](const gp_XY &at) { return PlaceAt(gp_Pnt2d(at)); };
  scale = lengths / count;
  if (!(scale.X() > 0 && scale.Y() > 0)) throw Unbuildable("a surface has no extent");
  isTurned = turns;
  for (FaceLoop &loop : loops) {
    for (Corner &corner : loop.corners) corner.place = convert(corner.place);
    loop.advance = convert(loop.advance);
  }
  period = convert(period);
  period.SetY(std::abs(period.Y()));
}

gp_XY FaceMap::PlaceAt(const gp_Pnt2d &at) const {
  const gp_XY scaled(at.X() * scale.X(), at.Y() * scale.Y());
  return isTurned ? gp_XY(scaled.Y(), -scaled.X()) : scaled;
}

gp_Pnt2d FaceMap::ParametersAt(const gp_XY &place) const {
  const gp_XY scaled = isTurned ? gp_XY(-place.Y(), place.X()) : place;
  return {scaled.X() / scale.X(), scaled.Y() / scale.Y()};
}

gp_XYZ FaceMap::At(const gp_XY &place) const {
  const gp_Pnt2d at = ParametersAt(place);
  return surface.Value(at.X(), at.Y()).XYZ();
}

FaceMap::Local FaceMap::LocalAt(const gp_XY &place) const {
  const gp_Pnt2d at = ParametersAt(place);
  gp_Pnt point;
  gp_Vec du, dv;
  surface.D1(at.X(), at.Y(), point, du, dv);
  du /= scale.X();
  dv /= scale.Y();
  if (isTurned) return {point.XYZ(), dv, -du};
  return {point.XYZ(), du, dv};
}

// The metric at a place. It measures a short step s by how far the chord of the step leaves the surface.
//
// That distance is |eBe| / 8, where e = L s is the step in the surface's own plane, L = (a b; 0 c), and B says how the
// surface bends there. The square of the step's length in this metric shall be that distance, but for the 8.
//
// Saddles: eBe is 0 along two directions and changes its sign there, so the two bends of B count without their signs.
// |B| is the root of BB, and the root of a symmetric matrix S of two rows is (S + d I) / sqrt(trace S + 2 d), where d
// is the root of the determinant of S, here |det B|.
//
// Straight surfaces: a little bend is added, or triangles would get endlessly long.
//
// The square of the length is then s L'|B|L s, where L' is L transposed. The result is the matrix F = (xx xy; 0 yy) for
// which F'F = L'|B|L.
FaceMap::Metric FaceMap::MetricAt(const gp_XY &place) const {
  if (IsFlat()) return {};
  const gp_Pnt2d at = ParametersAt(place);
  gp_Pnt point;
  gp_Vec du, dv, duu, dvv, duv;
  surface.D2(at.X(), at.Y(), point, du, dv, duu, dvv, duv);
  du /= scale.X();
  dv /= scale.Y();
  duu /= scale.X() * scale.X();
  duv /= scale.X() * scale.Y();
  dvv /= scale.Y() * scale.Y();
  if (isTurned) {
    std::swap(du, dv);
    std::swap(duu, dvv);
    dv.Reverse();
    duv.Reverse();
  }
  const gp_Vec normal = du.Crossed(dv) / std::max(du.Crossed(dv).Magnitude(), kLeastLength);
  // Steps in the surface's own plane are (a x + b y, c y), and the surface bends by (p, q; q, r) there.
  const double a = std::max(du.Magnitude(), kLeastLength), b = du.Dot(dv) / a;
  const double c = std::sqrt(std::max(dv.SquareMagnitude() - b * b, kLeastLength * kLeastLength));
  const double p = duu.Dot(normal) / (a * a), q = (duv.Dot(normal) - a * b * p) / (a * c);
  const double r = (dvv.Dot(normal) - b * b * p - 2 * b * c * q) / (c * c);
  // The same without signs: the root of its square.
  const double determinant = std::abs(p * r - q * q), root = std::sqrt(p * p + 2 * q * q + r * r + 2 * determinant);
  const double least = kLeastBend + kLeastShareOfBend * root;
  const double pp = (root > 0 ? (p * p + q * q + determinant) / root : 0) + least;
  const double qq = root > 0 ? (p * q + q * r) / root : 0;
  const double rr = (root > 0 ? (q * q + r * r + determinant) / root : 0) + least;
  const double xx = a * a * pp, xy = a * (b * pp + c * qq), yy = b * b * pp + 2 * b * c * qq + c * c * rr;
  return {std::sqrt(xx), xy / std::sqrt(xx), std::sqrt(std::max(yy - xy * xy / xx, 0.0))};
}

int FaceMap::WavesAlong(const gp_XY &step) const {
  const gp_XY parameters = ParametersAt(step).XY();
  const double count = std::abs(parameters.X()) * waves.X() + std::abs(parameters.Y()) * waves.Y();
  return static_cast<int>(std::min(count, kMostWaves));
}

double FaceMap::LengthAround(double y) const { return LocalAt({0, y}).dx.Magnitude() * period.X(); }

std::optional<double> FaceMap::Pole(double y, bool above) const {
  const gp_XY low = PlaceAt({surface.FirstUParameter(), surface.FirstVParameter()});
  const gp_XY high = PlaceAt({surface.LastUParameter(), surface.LastVParameter()});
  const double bound = above ? std::max(low.Y(), high.Y()) : std::min(low.Y(), high.Y());
  const double end = period.Y() > 0 ? y + (above ? period.Y() : -period.Y()) : bound;
  const std::optional<double> pole = std::abs(end) < kInfinite ? PoleUpTo(y, end) : PoleOfCone(y);
  return pole && (*pole > y) == above ? pole : std::nullopt;
}

// The y at which the lines around the surface end in a point, if they shrink evenly as on a cone. None if they don't.
std::optional<double> FaceMap::PoleOfCone(double y) const {
  const double here = LengthAround(y), step = here * 1e-3, pole = y + step * here / (here - LengthAround(y + step));
  return std::abs(pole) < kInfinite && LengthAround(pole) < kPoint ? std::optional(pole) : std::nullopt;
}

std::optional<double> FaceMap::PoleUpTo(double from, double end) const {
  const double step = (end - from) / kStepsToPole;
  for (int i = 1; i <= kStepsToPole; ++i) {
    double a = from + step * (i - 1), b = from + step * std::min(i + 1, kStepsToPole);
    const double middle = from + step * i, length = LengthAround(middle);
    if (length > LengthAround(a) || length > LengthAround(b)) continue;
    while (std::abs(b - a) > 1e-12 * (std::abs(end) + std::abs(from))) {
      const double third = (b - a) / 3;
      if (LengthAround(a + third) < LengthAround(b - third)) {
        b -= third;
      } else {
        a += third;
      }
    }
    if (LengthAround(b) < kPoint) return b;
  }
  return {};
}
