/*
 * Picks the parameters at which to look at a shape, measures how far it strays from flat between
 * them, and decides where to halve. For trim curves, nlib_Samples feeds nlib_MeasureTrimSag, which
 * TrimDivider repeats on the halves of a span. For patches, nlib_MeasureSag turns a grid of points
 * into sags and nlib_HalvingFor turns these into directions, while the caller does the halving.
 */
#include "kits/nlib/sampling.h"

#include "cfiles/curves/cv.h"

namespace {

constexpr int kLeastDivisions = 4, kLeastDivisionsOfSpan = 2;
constexpr int kHalvingsOfBulge = 2;
constexpr double kBulgeShare = 0.1;
// Each of the three kinds of sag may take half the tolerance, but together they stay near it.
constexpr double kShareOfOneSag = 0.5, kShareOfAllSags = 1.2;

// How far the farthest of `count` points, which lie `stride` apart, is from the segment between the first and the last.
double SagOfLine(const Vec3 *points, int count, std::size_t stride) {
  const Vec3 start = points[0], chord = points[(count - 1) * stride] - start;
  // A chord with hardly any length gets 0, so that distances count from the start point and
  // nothing is divided by zero.
  const double squaredLength = Dot(chord, chord), inverse = squaredLength > DBL_MIN ? 1 / squaredLength : 0;
  double worst = 0;
  for (int i = 1; i + 1 < count; ++i) {
    const Vec3 offset = points[i * stride] - start;
    const Vec3 miss = offset - chord * std::clamp(Dot(offset, chord) * inverse, 0.0, 1.0);
    worst = std::max(worst, Dot(miss, miss));
  }
  return std::sqrt(worst);
}

struct TrimDivider {
  const NlibCurve &curve;
  const NlibSurface &surface;
  double allowed;
  std::vector<double> &parameters;

  // The middle is pushed between the two halves, so the parameters come out rising. A bulge
  // halving is spent only where the sag is already small enough: a span that is flat but bulges
  // throughout gets 1 + 2 = 3 middles.
  void Divide(double t0, double t1, int halvingsLeft, int bulgesLeft) {
    if (halvingsLeft == 0) return;
    const TrimSag sag = nlib_MeasureTrimSag(curve, surface, t0, t1);
    if (!(sag.onSurface > allowed)) {
      if (!sag.bulges || bulgesLeft == 0) return;
      --bulgesLeft;
    }
    const double middle = (t0 + t1) / 2;
    Divide(t0, middle, halvingsLeft - 1, bulgesLeft);
    parameters.push_back(middle);
    Divide(middle, t1, halvingsLeft - 1, bulgesLeft);
  }
};

}  // namespace

std::vector<double> nlib_KnotsInRange(const NlibKnots &knots, int leastMultiplicity) {
  std::vector<double> found{knots.Low()};
  // Stops at values[PointCount()] at the latest, which is High(). With degree 2 and knots 0 0 0 1
  // 1 2 3 3 3, multiplicity 2 finds 0 1 3 and multiplicity 1 finds 0 1 2 3.
  for (int i = knots.degree + 1; knots.values[i] < knots.High(); ++i) {
    const double knot = knots.values[i];
    if (knot > found.back() && knots.values[i + leastMultiplicity - 1] == knot) found.push_back(knot);
  }
  found.push_back(knots.High());
  return found;
}

std::vector<double> nlib_Samples(const NlibKnots &knots, double low, double high) {
  std::vector<double> samples{low};
  const auto last = knots.values.end() - 1;
  for (auto next = std::upper_bound(knots.values.begin() + 1, last, low); samples.back() < high;) {
    const double from = samples.back(), to = next == last ? high : std::min(*next, high), width = to - from;
    // Part of a knot span needs only its share of the steps for the degree. With degree 3, half a
    // span sampled alone needs 4 * 0.5 = 2 for the degree but 4 for the whole range, so it gets 4.
    const double shareOfSpan = width < *next - next[-1] ? width / (*next - next[-1]) : 1;
    const double forDegree = knots.degree == 1 ? 0 : (knots.degree + 1) * shareOfSpan;
    const double forAll = knots.degree == 1 ? 0 : kLeastDivisions * width / (high - low);
    const int divisions = std::max(kLeastDivisionsOfSpan, int(std::ceil(std::max(forDegree, forAll))));
    for (int i = 1; i < divisions; ++i) samples.push_back(from + width * i / divisions);
    // Pushed as it is, not computed, so that knots are hit exactly and the search moves past them
    // and their repeats.
    samples.push_back(to);
    next = std::upper_bound(next, last, to);
  }
  return samples;
}

PatchSag nlib_MeasureSag(const PointGrid &samples) {
  const int rows = samples.rows, columns = samples.columns;
  PatchSag sag;
  for (int j = 0; j < columns; ++j) {
    sag.along[kAlongU] = std::max(sag.along[kAlongU], SagOfLine(&samples.At(0, j), rows, columns));
  }
  for (int i = 0; i < rows; ++i) {
    sag.along[kAlongV] = std::max(sag.along[kAlongV], SagOfLine(&samples.At(i, 0), columns, 1));
  }
  const Vec3 &q = samples.At(0, 0), &r = samples.At(rows - 1, 0);
  const Vec3 &p = samples.At(0, columns - 1), &t = samples.At(rows - 1, columns - 1);
  // The middles of the diagonals lie (q + t - r - p) / 2 apart and the middle of the bilinear
  // patch is halfway between them, hence 4. Raising one corner of a unit square by 0.04 gives
  // about 0.01.
  sag.twist = std::abs(Dot(UnitOrZero(Cross(t - q, p - r)), q + t - r - p)) / 4;
  sag.longer = Distance(q, r) + Distance(p, t) >= Distance(q, p) + Distance(r, t) ? kAlongU : kAlongV;
  return sag;
}

Halving nlib_HalvingFor(const PatchSag &sag, double tolerance) {
  Halving halving;
  for (const int direction : kSurfaceDirections) {
    halving.along[direction] = sag.along[direction] > tolerance * kShareOfOneSag;
  }
  const double all = sag.along[kAlongU] + sag.along[kAlongV] + sag.twist;
  // With tolerance 0.1, sags of 0.045, 0.045 and 0.04 stay under 0.05 one by one but sum to 0.13,
  // above 0.12, so the longer direction is halved.
  const bool twisted = sag.twist > tolerance * kShareOfOneSag || all > tolerance * kShareOfAllSags;
  if (!halving.Any() && twisted) halving.along[sag.longer] = true;
  return halving;
}

TrimSag nlib_MeasureTrimSag(const NlibCurve &curve, const NlibSurface &surface, double t0, double t1) {
  const Vec3 a = nlib_PointAt(curve, t0), b = nlib_PointAt(curve, t1);
  const std::vector<double> samples = nlib_Samples(curve.knots, t0, t1);
  TrimSag sag;
  for (std::size_t i = 1; i + 1 < samples.size(); ++i) {
    const Vec3 place = nlib_PointAt(curve, samples[i]);
    // Measured against the nearest point of the chord, not the one at the same parameter: uneven
    // speed along a straight line is no sag.
    const Foot foot = cv_ClosestPointOnSegment2D(place, a, b);
    if (!(foot.distance > 0)) continue;
    sag.onSurface = std::max(sag.onSurface, Distance(nlib_PointAt(surface, place), nlib_PointAt(surface, foot.point)));
    sag.bulges = sag.bulges || foot.distance > kBulgeShare * DistanceXY(a, b) + kZeroTolerance;
  }
  return sag;
}

void nlib_DivideTrimSpan(const NlibCurve &curve, const NlibSurface &surface, double tolerance, double t0, double t1,
                         std::vector<double> &parameters) {
  // A span of degree 1 without a knot inside has 3 samples and is its own chord.
  if (U_curdeg(curve) == 1 && nlib_Samples(curve.knots, t0, t1).size() <= kLeastDivisionsOfSpan + 1) return;
  TrimDivider{curve, surface, tolerance * kShareOfOneSag, parameters}.Divide(t0, t1, kMaxHalvings, kHalvingsOfBulge);
}
