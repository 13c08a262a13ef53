#include <optional>

#include "cfiles/curves/cv.h"
#include "kits/nlib/nlib.h"
#include "kits/nlib/sampling.h"

namespace {

// How far a curve may lie off its circle, as a share of the radius: a small oval must not be taken for a circle.
constexpr double kLargestShareOfRadius = 1e-3;

// Through three points, starting at the first.
std::optional<NlibCurveShape> CircleThrough(const Vec3 &p, const Vec3 &q, const Vec3 &r) {
  const Vec3 a = q - p, b = r - p, normal = Cross(a, b);
  const Vec3 toCentre = Cross(b * Dot(a, a) - a * Dot(b, b), normal) / (2 * Dot(normal, normal));
  if (!IsFinite(toCentre)) return std::nullopt;
  const Vec3 xAxis = UnitOrZero(-toCentre);
  return NlibCurveShape{NlibCurveType::Arc, p + toCentre, xAxis, Cross(UnitOrZero(normal), xAxis), Length(toCentre)};
}

// The angle in radians through which the points follow the circle. None when a point is off the circle, or the points
// turn back.
std::optional<double> SweepAlong(const NlibCurveShape &circle, const std::vector<Vec3> &points, double tolerance) {
  double sweep = 0;
  Vec3 last = kAxisX;
  for (const Vec3 &point : points) {
    const Vec3 spoke = point - circle.centre, flat = UnitOrZero({Dot(spoke, circle.xAxis), Dot(spoke, circle.yAxis)});
    const Vec3 onCircle = (circle.xAxis * flat.x + circle.yAxis * flat.y) * circle.radius;
    const double step = std::atan2(CrossXY(last, flat), DotXY(last, flat));
    if (!(Distance(spoke, onCircle) <= tolerance) || step * circle.radius < -kPointTolerance) return std::nullopt;
    sweep += step;
    last = flat;
  }
  return sweep;
}

std::vector<Vec3> PointsAlong(const NlibCurve &curve) {
  constexpr int kStepsBetweenSamples = 3;
  const std::vector<double> samples = nlib_Samples(curve.knots, curve.knots.Low(), curve.knots.High());
  std::vector<Vec3> points{nlib_PointAt(curve, samples.front())};
  for (std::size_t i = 1; i < samples.size(); ++i) {
    for (double step = 1; step <= kStepsBetweenSamples; ++step) {
      points.push_back(nlib_PointAt(curve, std::lerp(samples[i - 1], samples[i], step / kStepsBetweenSamples)));
    }
  }
  return points;
}

}  // namespace

NlibCurveShape N_curtyp(const NlibCurve &curve, double tolerance) {
  if (U_curdeg(curve) == 1) return {};
  const std::vector<Vec3> points = PointsAlong(curve);
  const Vec3 &start = points.front(), &middle = points[points.size() / 2], &end = points.back();
  if (cv_ClosestPointOnSegment(middle, start, end).distance <= tolerance) return {};
  const bool nearlyClosed = Distance(start, end) < Distance(start, middle);
  std::optional<NlibCurveShape> arc =
      nearlyClosed ? CircleThrough(start, points[points.size() / 3], points[points.size() * 2 / 3])
                   : CircleThrough(start, middle, end);
  if (!arc) return {};
  const double allowed = std::min(tolerance / 2, arc->radius * kLargestShareOfRadius);
  const std::optional<double> sweep = SweepAlong(*arc, points, allowed);
  if (!sweep || *sweep > kTwoPi + kPointTolerance / arc->radius) return {};
  arc->sweepDegrees = *sweep * kDegreesPerRadian;
  return *arc;
}
