/*
 * Reduces each curve to a span of kind, start and unit direction, then looks for one plane from
 * those spans alone. The plane comes from the first planar span, or else from two directions that
 * are not parallel. Since that uses only part of the input, every span is tested against the
 * result, and the caller's frame is written only on success.
 */
#include "cfiles/cad/CheckCoplanarity.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

using enum PlanarKind;
constexpr double kRounding = 1e-9;

// Both must be unit vectors. The sign is dropped, so opposite directions count as parallel.
bool AreParallel(const Vec3 &a, const Vec3 &b) { return bs_IsEqual(std::abs(Dot(a, b)), 1); }

bool LiesIn(const CoordFrame &plane, const CurveSpan &span) {
  if (span.kind == NotPlanar || !CheckCoplanarity_PointInPlane(plane, span.origin)) return false;
  if (span.kind == Planar) return AreParallel(span.direction, plane.axes.z);
  // A line must run at right angles to the normal. A point has a zero direction, so it passes once
  // its origin is in the plane.
  return std::abs(Dot(span.direction, plane.axes.z)) <= kRounding;
}

// The directions within a set of lines and points. Those of the lines are the most exact, so they come first.
std::vector<Vec3> WaysWithin(std::span<const CurveSpan> spans) {
  std::vector<Vec3> ways;
  for (const CurveSpan &span : spans) {
    if (span.kind == Straight) ways.push_back(span.direction);
  }
  const Vec3 &from = spans.front().origin;
  for (const CurveSpan &span : spans) {
    // Starts that coincide within the slack give zero and are left out, as is the first start
    // measured against itself.
    const Vec3 way = UnitOrZero(span.origin - from, CheckCoplanarity_Slack(span.origin, from));
    if (way != Vec3{}) ways.push_back(way);
  }
  return ways;
}

Status FindPlane(std::span<const CurveSpan> spans, CoordFrame &plane) {
  if (const auto planar = std::ranges::find(spans, Planar, &CurveSpan::kind); planar != spans.end()) {
    plane.origin = planar->origin;
    return bs_FrameFromNormal(planar->direction, plane.axes);
  }
  plane.origin = spans.back().origin;
  const std::vector<Vec3> ways = WaysWithin(spans);
  for (const Vec3 &way : ways) {
    // Two lines along x that start at (0,0,0) and (0,5,0) give the ways x, x and y. The third is
    // the first that is not parallel to x, and x cross y gives the normal z.
    if (!AreParallel(ways.front(), way)) return bs_FrameFromNormal(UnitOrZero(Cross(ways.front(), way)), plane.axes);
  }
  // Also reached without any ways, when all spans are points in one place.
  return Status::Collinear;
}

}  // namespace

CurveSpan CheckCoplanarity_PlanarKind(const Trace &curve) {
  if (curve.empty()) return {};
  bool planar = false;
  Vec3 normal;
  if (trace_IsPlanar(kPointTolerance, curve, planar, normal) == Status::Ok) {
    return {planar ? Planar : NotPlanar, trace_FirstPosition(curve), normal};
  }
  const Vec3 way = trace_GetEndPointAndTangent(TraceEnd::Start, curve).tangent;
  return {way == Vec3{} ? Point : Straight, trace_FirstPosition(curve), way};
}

CurveSpan CheckCoplanarity_PlanarKind(const FittedCurve &curve) {
  if (!curve.straight) return {Planar, curve.start, curve.frame.axes.z};
  return {curve.start == curve.end ? Point : Straight, curve.start, UnitOrZero(curve.end - curve.start)};
}

// Grows with the largest coordinate but never falls below kRounding: coordinates up to 1 allow
// 1e-9, and one of 500 allows 5e-7.
double CheckCoplanarity_Slack(const Vec3 &a, const Vec3 &b) {
  double largest = 1;
  for (int axis = 0; axis < 3; ++axis) largest = std::max({largest, std::abs(a[axis]), std::abs(b[axis])});
  return kRounding * largest;
}

bool CheckCoplanarity_PointInPlane(const CoordFrame &plane, const Vec3 &point) {
  return std::abs(ToLocal(plane, point).z) <= CheckCoplanarity_Slack(plane.origin, point);
}

Status CheckCoplanarity_CommonPlane(std::span<const CurveSpan> spans, CoordFrame &plane) {
  if (spans.empty()) return Status::AlgorithmFailed;
  if (std::ranges::count(spans, NotPlanar, &CurveSpan::kind) > 0) return Status::NotPlanar;
  CoordFrame found;
  QX_TRY(FindPlane(spans, found));
  if (!std::ranges::all_of(spans, [&](const CurveSpan &span) { return LiesIn(found, span); })) return Status::NotPlanar;
  plane = found;
  return Status::Ok;
}

Status CheckCoplanarity(const Trace &a, const Trace &b, CoordFrame &plane) {
  const CurveSpan spans[] = {CheckCoplanarity_PlanarKind(a), CheckCoplanarity_PlanarKind(b)};
  const bool lines = spans[0].kind == Straight && spans[1].kind == Straight;
  // Must come before the common search, which would find a plane for parallel lines that lie
  // apart.
  if (lines && AreParallel(spans[0].direction, spans[1].direction)) return Status::Collinear;
  return CheckCoplanarity_CommonPlane(spans, plane);
}
