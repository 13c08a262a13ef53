/*
 * Builds the shapes of leads as points that start at the end of the pass, or at the base of an
 * approach, and lead away from it. An empty shape means that the size is too small or the
 * direction leaves no plane to build in, so callers must expect it. Both arcs come from ArcFrom,
 * which relies on unit vectors at right angles.
 */
#include "cfiles/passes/links/LeadShapes.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kLeastApproach = 0.001;
constexpr int kMostChords = 4096;

// Zero for an upright pass.
Vec3 Sideways(const PassEnd &end, LeadSide side) {
  const Vec3 left = UnitOrZero(Cross(kAxisZ, end.direction), kZeroTolerance);
  return side == LeadSide::Left ? left : -left;
}

// An arc that sets out from `start` along `ahead`. Its centre lies a radius away from there along `inward`.
LeadShape ArcFrom(const Vec3 &start, const Vec3 &ahead, const Vec3 &inward, double radius, double sweep,
                  double tolerance) {
  // Doubles the chords until their distance from the arc is below the tolerance. For a quarter
  // turn of radius 10 and 0.01, 16 chords still leave 0.012, so it takes 32. The limit ends the
  // loop for a tolerance of 0.
  int chords = 2;
  while (chords < kMostChords && radius * (1 - std::cos(sweep / chords / 2)) >= tolerance) chords *= 2;
  LeadShape shape;
  for (int i = 0; i <= chords; ++i) {
    const double angle = sweep * i / chords;
    shape.push_back(start + (ahead * std::sin(angle) + inward * (1 - std::cos(angle))) * radius);
  }
  return shape;
}

}  // namespace

LeadShape passlink_BuildRamp(const PassEnd &end, double angle, double length) {
  if (!(length >= kZeroTolerance)) return {};
  const double rise = std::clamp(angle * kRadiansPerDegree, 0.0, kPi);  // never down into the floor
  const Vec3 level = UnitOrZero(InXY(end.Away()), kZeroTolerance);
  return {end.point, end.point + (level * std::cos(rise) + kAxisZ * std::sin(rise)) * length};
}

LeadShape passlink_BuildVerticalArc(const PassEnd &end, double radius, double tolerance) {
  // Square to the way and as near to upright as that allows; zero if the way itself is upright.
  const Vec3 away = end.Away(), up = Cross(away, UnitOrZero(Cross(kAxisZ, away), kZeroTolerance));
  if (bs_IsZeroVector(up) || !(radius >= kZeroTolerance)) return {};
  // The sweep is the angle between the way and the vertical, so the arc ends straight up: 90
  // degrees for a level pass, 60 for one that rises by 30.
  return ArcFrom(end.point, away, up, radius, std::atan2(LengthXY(away), away.z), tolerance);
}

LeadShape passlink_BuildSideLine(const PassEnd &end, LeadSide side, double length) {
  const Vec3 sideways = Sideways(end, side);
  if (bs_IsZeroVector(sideways) || !(length >= kZeroTolerance)) return {};
  // Two unit vectors at right angles add up to the root of 2, which the factor takes out again.
  return {end.point, end.point + (end.Away() + sideways) * (length * std::sqrt(0.5))};
}

LeadShape passlink_BuildSideArc(const PassEnd &end, LeadSide side, double radius, double tolerance) {
  const Vec3 sideways = Sideways(end, side);
  if (bs_IsZeroVector(sideways) || !(radius >= kZeroTolerance)) return {};
  return ArcFrom(end.point, end.Away(), sideways, radius, kPi / 2, tolerance);
}

LeadShape passlink_BuildApproach(const Vec3 &base, double height) {
  if (!(height > kLeastApproach)) return {};
  return {base, base + kAxisZ * height};
}
