#include "cfiles/contact/drop/TPOSCONT.h"

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kSharpRimWidth = 1e-5;

bool IsOnUprightSide(const ToolFigure &tool, double distance) {
  if (tool.IsTapered() || tool.flatRadius == 0) return false;
  return bs_IsEqualTol(distance, tool.sideRadius, tool.cornerRadius > 0 ? kPointTolerance : kSharpRimWidth);
}

}  // namespace

Vec3 TPOSCONT_ShapeNormal(const ToolFigure &tool, const Vec3 &tip, const Vec3 &contact) {
  const Vec3 toTip = tip - contact;
  const double distance = LengthXY(toTip);
  if (distance <= kZeroTolerance) return kAxisZ;
  const Vec3 inward = InXY(toTip) / distance;
  if (IsOnUprightSide(tool, distance)) return inward;
  if (tool.IsTapered() && distance > tool.sideRadius + kPointTolerance) {
    return inward * tool.taperCosine + kAxisZ * tool.taperSine;
  }
  if (tool.cornerRadius == 0 || distance <= tool.flatRadius + kZeroTolerance) return kAxisZ;
  // A contact at the corner's widest must not come out above its centre by rounding: that would turn the normal round.
  const double up = toTip.z + tool.cornerRadius;
  return UnitOrZero(inward * (distance - tool.flatRadius) + kAxisZ * (up > -kPointTolerance ? std::max(up, 0.0) : up));
}
