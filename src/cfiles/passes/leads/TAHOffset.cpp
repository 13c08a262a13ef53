/*
 * Builds the ramps on which a tool comes down to the start of a pass. Each maker checks the angle,
 * limits the height by the ceiling and looks for room in the region, islands included. Helix and
 * zigzag then describe their corners from the bottom up, and RampThrough turns these into a
 * polyline that runs from the top down. A path ramp follows the pass or a boundary instead, or
 * falls back on a helix round the start.
 */
#include "cfiles/passes/leads/TAHOffset.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr int kLeastChordsPerTurn = 16;
constexpr double kMostPoints = 200'000;
constexpr double kLeastLegShare = 0.25;
constexpr double kAtTheStart = 10 * kPointTolerance;  // a crossing so near is the pass's start on a boundary

// Both limits are excluded: the makers divide by the sine and RampThrough by the tangent of this
// angle.
bool IsRampAngle(double angle) { return angle > kZeroTolerance && angle < kPi / 2; }

// The start of a pass. Its tangent is made level, and is zero if the pass starts upright.
CurvePoint StartOf(const Trace &pass) {
  const CurvePoint start = trace_GetEndPointAndTangent(TraceEnd::Start, pass);
  return {start.point, UnitOrZero(InXY(start.tangent), kPointTolerance)};
}

// Zero or negative when the pass starts at the ceiling or above it; RampThrough then gives no
// ramp.
double HeightBelowCeiling(const RampSite &site, double height) {
  return std::min(height, site.ceiling - trace_FirstPosition(site.pass).z);
}

Containment Classify(const Vec3 &point, const NestNode &region) {
  return tracenest_ClassifyPointInRegion(point, region, region.children);
}

bool HasRoomForCircle(const NestNode &region, const Vec3 &centre, double radius) {
  // The small allowance keeps rounding from refusing a circle that just touches a boundary.
  const double needed = radius - bs_GetTolerance(Tolerance::General) / 10;
  return Classify(centre, region) == Containment::Inside &&
         tracenest_FindClosestBoundaryPoint(centre, region, region.children).distance >= needed;
}

// A ramp that leads down through corners. `corner(i)` is the i-th on the way up from the bottom, and each is `step`
// from the last, seen from above.
template <class Corner>
Owned<Trace> RampThrough(Corner &&corner, double step, double height, double angle) {
  // The number of steps may be fractional. With a rise of 1 and a height of 2.5 there are 2.5
  // steps: the ramp starts halfway between corners 3 and 2, then passes corners 2, 1 and 0 at
  // heights 2, 1 and 0.
  const double rise = step * std::tan(angle), steps = height / rise;
  // Written as a negation so that it also refuses the infinite or undefined step count that a step
  // of 0 gives.
  if (!(height > kPointTolerance && steps < kMostPoints)) return nullptr;
  Owned<Trace> ramp = ring_Create<TracePoint>();
  // Taking off the tolerance keeps a count just above a whole number from adding a tiny piece at
  // the top.
  const int last = std::max(1, static_cast<int>(std::ceil(steps - kPointTolerance)));
  const Vec3 top = Lerp(corner(last - 1), corner(last), std::min(steps - (last - 1), 1.0));
  trace_AppendPoint(*ramp, top + kAxisZ * height);
  for (int i = last - 1; i >= 0; --i) trace_AppendPoint(*ramp, corner(i) + kAxisZ * (i * rise));
  return ramp;
}

// `sense` is 1 for counter-clockwise.
Owned<Trace> HelixDownTo(const Vec3 &end, const Vec3 &centre, int sense, double height, double angle) {
  const double radius = DistanceXY(centre, end);
  // The widest chord that strays from the circle by no more than the tolerance. With a radius of 5
  // and a tolerance of 0.01, say, it spans about 0.126 radians, or some 50 chords a turn. The
  // maximum keeps the arccosine defined when the radius is below the tolerance.
  const double widest = 2 * std::acos(std::max(0.0, 1 - bs_GetTolerance(Tolerance::General) / radius));
  const double turn = std::min(widest, kTwoPi / kLeastChordsPerTurn);
  const auto corner = [&](int i) {
    // Corner 0 is the end itself, free of rounding. The others turn against the sense because they
    // are counted upward, while the tool comes down.
    return i == 0 ? end : centre + bs_RotateVector(end - centre, kAxisZ, -sense * turn * i);
  };
  return RampThrough(corner, 2 * radius * std::sin(turn / 2), height, angle);
}

// How far the tool can go from the start along its tangent.
double FreeLength(const NestNode &region, const CurvePoint &start, double length) {
  const Owned<TraceListNode> line = trace_MakeLineNode(start.point, start.point + start.tangent * length);
  ElemArray<TraceIntersection> crossings;
  for (const Trace *border : tracenest_RegionBoundaries(region, region.children)) {
    trace_FindIntersections(*line->trace, *border, crossings);
  }
  // Shortens the way to the nearest crossing. Those at the start are skipped, or a pass that
  // begins on a boundary would have no room at all.
  for (const TraceIntersection &crossing : crossings) {
    const double distance = DistanceXY(start.point, crossing.a.point);
    if (distance > kAtTheStart) length = std::min(length, distance);
  }
  // A start on the boundary may point out of the region without any further crossing, so the
  // middle of the way decides.
  return Classify(start.point + start.tangent * (length / 2), region) == Containment::Outside ? 0 : length;
}

}  // namespace

Owned<Trace> TAHOffset_MakeHelixRamp(const RampSite &site, double height, double angle, double radius) {
  const CurvePoint start = StartOf(site.pass);
  if (!IsRampAngle(angle) || !(radius > kPointTolerance) || bs_IsZeroVector(start.tangent)) return nullptr;
  for (const int sense : {1, -1}) {
    // With the centre on the left the helix turns counter-clockwise, on the right clockwise.
    // Either way the tool reaches the start moving in the direction of the pass.
    const Vec3 centre = start.point + Cross(kAxisZ, start.tangent) * (sense * radius);
    if (!HasRoomForCircle(site.region, centre, radius)) continue;
    return HelixDownTo(start.point, centre, sense, HeightBelowCeiling(site, height), angle);
  }
  return nullptr;
}

Owned<Trace> TAHOffset_MakeZigzagRamp(const RampSite &site, double height, double legLength, double angle) {
  const CurvePoint start = StartOf(site.pass);
  const double rise = legLength * std::sin(angle);
  // One full leg must not rise more than the height asked for: a leg of 20 at 30 degrees rises 10,
  // so a height of 8 gives no zigzag.
  if (!IsRampAngle(angle) || !(rise > kPointTolerance && rise <= height)) return nullptr;
  if (bs_IsZeroVector(start.tangent)) return nullptr;
  const double leg = FreeLength(site.region, start, legLength);
  if (leg < kLeastLegShare * legLength) return nullptr;
  // Even corners lie at the start and odd ones at the far end, so the last leg always comes back
  // to the start.
  const auto corner = [&](int i) { return start.point + start.tangent * (i % 2 * leg); };
  return RampThrough(corner, leg, HeightBelowCeiling(site, height), angle);
}

Owned<Trace> TAHOffset_MakePathRamp(const RampSite &site, double offset, double length, double angle) {
  if (!IsRampAngle(angle)) return nullptr;
  const CurvePoint start = StartOf(site.pass);
  // The slope length becomes a height so that the ceiling can limit it, and is turned back below.
  // A length of 20 at 30 degrees falls 10; if the ceiling is only 4 above the pass, a slope of 8
  // remains.
  const double height = HeightBelowCeiling(site, length * std::sin(angle));
  const auto along = [&](const Trace &way) {
    return tahcutpat_RampAlongTrace(site.ceiling, start.point, way, height / std::sin(angle), angle);
  };
  if (LengthXY(bbox_Size(trace_GetTightBox(site.pass))) >= 2 * offset) return along(site.pass);
  if (HasRoomForCircle(site.region, start.point, offset)) {
    // The helix ends behind the start, so that a move from there to the pass goes in its
    // direction. An upright pass has no direction, and any side will do.
    const Vec3 behind = bs_IsZeroVector(start.tangent) ? kAxisX : -start.tangent;
    return HelixDownTo(start.point + behind * offset, start.point, 1, height, angle);
  }
  const NestNode *nearest = tracenest_FindClosestBoundaryPoint(start.point, site.region, site.region.children).node;
  if (!nearest || trace_GetLength(*nearest->boundary) < offset / 2) return nullptr;
  // A copy, because the height is changed and the region must keep its own boundary.
  const Owned<Trace> boundary = trace_Copy(*nearest->boundary);
  trace_SetZ(start.point.z, *boundary);  // the pass may lie above its region
  return along(*boundary);
}
