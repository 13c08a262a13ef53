/*
 * Measures the arc from its start to the mouse, choosing between the two ways round the one nearer
 * to the last sweep.
 */
#include "command/cad/arcs/ArcFollower.h"

#include "cfiles/base/geometry/bs.h"

void ArcFollower::Follow(const Vec3 &mouse) {
  const Vec3 from = start - centre, to = mouse - centre;
  if (LengthXY(to) < kPointTolerance) return;
  const double shorter = std::atan2(CrossXY(from, to), DotXY(from, to));
  // At 170 degrees, a mouse at 190 offers -170 or 190; 190 is nearer, so the arc grows past half a
  // turn.
  const double longer = shorter > 0 ? shorter - kTwoPi : shorter + kTwoPi;
  sweep = std::abs(longer - sweep) < std::abs(shorter - sweep) ? longer : shorter;
}

Vec3 ArcFollower::PointAt(double t) const { return centre + bs_RotateVector(start - centre, kAxisZ, sweep * t); }
