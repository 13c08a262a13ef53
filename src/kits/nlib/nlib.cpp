/*
 * Checks, evaluates, measures and scales rational B-splines. Evaluation follows one path: SpanOf
 * finds the knot span of a parameter, FindBasis fills the basis functions that are not zero there,
 * Blend sums the homogeneous control points under them, and A_extpoc divides by the weight last.
 * The checks of E_curdef and E_surdef must come first, since evaluation indexes knots and points
 * without testing their counts.
 */
#include "kits/nlib/nlib.h"

#include <algorithm>
#include <array>

#include "cfiles/base/geometry/bs.h"
#include "kits/nlib/sampling.h"

namespace {

// The basis functions that are not zero at a parameter.
struct Basis {
  int first;  // the control point of values[0]
  std::array<double, kMaxNurbsDegree + 1> values;
};

// The knot where the span of t starts; the range's end belongs to the last span that has a length.
int SpanOf(const NlibKnots &knots, double t) {
  // Searching only from values[degree + 1] to values[PointCount()] keeps the span between degree
  // and PointCount() - 1. With degree 2 and knots 0 0 0 1 2 2 2, both t = 1 and t = 2 give span 3.
  // At the end of the range the lower bound steps back over repeats of the last knot.
  const double *all = knots.values.data(), *from = all + knots.degree + 1, *to = all + knots.PointCount();
  return int((t < knots.High() ? std::upper_bound(from, to, t) : std::lower_bound(from, to, t)) - all) - 1;
}

// Raises the degree in place, starting from the one function of degree 0; `carried` hands a part
// of each function on to the next. With degree 2, knots 0 0 0 1 2 2 2 and t = 0.5 the values go 1,
// then 0.5 0.5, then 0.25 0.625 0.125, which sum to 1.
void FindBasis(const NlibKnots &knots, double t, Basis &basis) {
  t = std::clamp(t, knots.Low(), knots.High());
  const int span = SpanOf(knots, t);
  const double *knot = knots.values.data() + span;
  basis.first = span - knots.degree;
  basis.values[0] = 1;
  for (int degree = 1; degree <= knots.degree; ++degree) {
    double carried = 0;
    for (int i = 0; i < degree; ++i) {
      // The divisor is never zero: low is at or before the start of the span, high at or after its
      // end, and SpanOf picks a span that has a length.
      const double high = knot[i + 1], low = knot[i + 1 - degree], share = basis.values[i] / (high - low);
      basis.values[i] = carried + (high - t) * share;
      carried = (t - low) * share;
    }
    basis.values[degree] = carried;
  }
}

// Blends points that lie `stride` apart, from `point` on.
NlibPoint Blend(const Basis &basis, int degree, const NlibPoint *point, int stride = 1) {
  NlibPoint sum{{}, 0};
  for (int i = 0; i <= degree; ++i) {
    const NlibPoint &one = point[std::size_t(i) * stride];
    sum.weighted += one.weighted * basis.values[i];
    sum.weight += one.weight * basis.values[i];
  }
  return sum;
}

bool IsSound(const NlibKnots &knots) {
  // Must come first, as Low() and High() index the knots by degree and count. Degree 3 needs at
  // least 8 knots.
  if (knots.degree < 1 || knots.degree > kMaxNurbsDegree || knots.PointCount() <= knots.degree) return false;
  const bool finite = std::ranges::all_of(knots.values, [](double knot) { return std::isfinite(knot); });
  // Refuses a range that is zero or subnormal, and one so wide that the difference overflows.
  return finite && std::ranges::is_sorted(knots.values) && std::isnormal(knots.High() - knots.Low());
}

bool AreSound(const std::vector<NlibPoint> &points, std::size_t count) {
  const auto isSound = [](const NlibPoint &p) {
    return p.weight > 0 && std::isnormal(p.weight) && IsFinite(A_extpoc(p));
  };
  return points.size() == count && std::ranges::all_of(points, isSound);
}

bool IsInRange(const NlibKnots &knots, double t) { return t >= knots.Low() && t <= knots.High(); }

BoundingBox BoxOf(const std::vector<NlibPoint> &points) {
  BoundingBox box;
  for (const NlibPoint &point : points) bbox_AddPoint(box, A_extpoc(point));
  return box;
}

// Weights stay as they are: a weighted 6 of weight 2 lies at 3, and a factor of 2 makes it 12,
// which lies at 6.
void Scale(std::vector<NlibPoint> &points, const Vec3 &factors) {
  for (NlibPoint &point : points) {
    for (int axis = 0; axis < 3; ++axis) point.weighted[axis] *= factors[axis];
  }
}

}  // namespace

Status E_curdef(const NlibCurve &curve) {
  return IsSound(curve.knots) && AreSound(curve.points, curve.knots.PointCount()) ? Status::Ok : Status::NurbsFailed;
}

Status E_surdef(const NlibSurface &surface) {
  if (!IsSound(surface.u) || !IsSound(surface.v)) return Status::NurbsFailed;
  const std::size_t count = std::size_t(surface.u.PointCount()) * surface.v.PointCount();
  return AreSound(surface.net, count) ? Status::Ok : Status::NurbsFailed;
}

BoundingBox U_surpar(const NlibSurface &surface) {
  return {{surface.u.Low(), surface.v.Low()}, {surface.u.High(), surface.v.High()}};
}

BoundingBox N_curbox(const NlibCurve &curve) { return BoxOf(curve.points); }
BoundingBox N_surbox(const NlibSurface &surface) { return BoxOf(surface.net); }

bool U_iscurc(const NlibCurve &curve) {
  // Compares evaluated ends, because the first and last control points need not lie on a curve
  // whose knots are not clamped.
  return Distance(nlib_PointAt(curve, curve.knots.Low()), nlib_PointAt(curve, curve.knots.High())) <= kPointTolerance;
}

bool U_issurc(const NlibSurface &surface, int direction) {
  const NlibKnots &along = U_surknt(surface, direction), &across = U_surknt(surface, 1 - direction);
  return std::ranges::all_of(nlib_Samples(across, across.Low(), across.High()), [&](double sample) {
    Vec3 start{sample, sample}, end = start;
    start[direction] = along.Low();
    end[direction] = along.High();
    return Distance(nlib_PointAt(surface, start), nlib_PointAt(surface, end)) <= kPointTolerance;
  });
}

Status N_curevn(const NlibCurve &curve, double t, Vec3 &point) {
  // NaN fails the range test and is refused too; the point is then left untouched.
  if (!IsInRange(curve.knots, t)) return Status::NurbsFailed;
  point = nlib_PointAt(curve, t);
  return Status::Ok;
}

Status N_surevn(const NlibSurface &surface, const Vec3 &place, Vec3 &point) {
  if (!IsInRange(surface.u, place.x) || !IsInRange(surface.v, place.y)) return Status::NurbsFailed;
  point = nlib_PointAt(surface, place);
  return Status::Ok;
}

Vec3 nlib_PointAt(const NlibCurve &curve, double t) {
  Basis basis;
  FindBasis(curve.knots, t, basis);
  return A_extpoc(Blend(basis, curve.knots.degree, &curve.points[basis.first]));
}

Vec3 nlib_PointAt(const NlibSurface &surface, const Vec3 &place) {
  Basis u, v;
  FindBasis(surface.u, place.x, u);
  FindBasis(surface.v, place.y, v);
  NlibPoint sum{{}, 0};
  for (int i = 0; i <= surface.u.degree; ++i) {
    const NlibPoint row = Blend(v, surface.v.degree, &surface.At(u.first + i, v.first));
    sum.weighted += row.weighted * u.values[i];
    sum.weight += row.weight * u.values[i];
  }
  return A_extpoc(sum);
}

PointGrid nlib_PointsAt(const NlibSurface &surface, std::span<const double> us, std::span<const double> vs) {
  std::vector<Basis> columns(vs.size());
  for (std::size_t j = 0; j < vs.size(); ++j) FindBasis(surface.v, vs[j], columns[j]);
  // Relies on `vs` being rising and not empty: the first column then needs the lowest control
  // points and the last the highest. With degree 3 and first points 0 and 4, the row holds 4 - 0 +
  // 3 + 1 = 8.
  const int first = columns.front().first;
  std::vector<NlibPoint> row(columns.back().first - first + surface.v.degree + 1);  // of the curve at one u
  PointGrid grid{int(us.size()), int(vs.size())};
  grid.points.reserve(us.size() * vs.size());
  for (const double t : us) {
    Basis u;
    FindBasis(surface.u, t, u);
    for (int j = 0; j < std::ssize(row); ++j) {
      // The blend in u is done once for each u and shared by the columns; the stride leads from
      // one row of the net to the next.
      row[j] = Blend(u, surface.u.degree, &surface.At(u.first, first + j), surface.v.PointCount());
    }
    for (const Basis &v : columns) grid.points.push_back(A_extpoc(Blend(v, surface.v.degree, &row[v.first - first])));
  }
  return grid;
}

void N_cursca(NlibCurve &curve, const Vec3 &factors) { Scale(curve.points, factors); }
void N_sursca(NlibSurface &surface, const Vec3 &factors) { Scale(surface.net, factors); }
void U_cur3t2(NlibCurve &curve) { Scale(curve.points, {1, 1, 0}); }
