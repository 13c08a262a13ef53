#include "cfiles/mesh/TPOSTip.h"

#include "cfiles/base/bs.h"
#include "cfiles/toolpath/MTOOL.h"

namespace {

// All of these give the way from the contact point to the tip.

Vec3 FromRim(double radius, double height, const Vec3 &normal, double levelUpTo) {
  const double lean = LengthXY(normal);
  return (lean > levelUpTo ? InXY(normal) * (radius / lean) : Vec3{}) - kAxisZ * height;
}

Vec3 FromDisc(double radius, const Vec3 &normal) { return FromRim(radius, 0, normal, kPointTolerance); }

Vec3 FromBall(double radius, const Vec3 &normal) { return (normal - kAxisZ) * radius; }

Vec3 FromBullNose(double radius, double corner, const Vec3 &normal) {
  return FromBall(corner, normal) + FromRim(radius - corner, 0, normal, kZeroTolerance);
}

// A surface steeper than the side meets the top of the flutes, a flatter one the tool's end.
Vec3 FromTaper(const MillToolRecord &tool, const Vec3 &normal) {
  if (normal.z < tool.taperSine - kZeroTolerance) return FromRim(tool.topRadius, tool.fluteLength, normal, 0);
  if (tool.shape == MillToolShape::TaperFlat) return FromDisc(tool.baseRadius, normal);
  if (normal.z <= tool.taperSine + kZeroTolerance) return FromRim(tool.baseRadius, tool.tangentHeight, normal, 0);
  if (tool.shape == MillToolShape::TaperBall) return InXY(normal) * tool.cornerExtent + kAxisZ * ((normal.z - 1) * tool.cornerRadius);
  return FromBullNose(tool.cornerExtent, tool.cornerRadius, normal);
}

}  // namespace

Vec3 TPOS_ContactPoint(const MillToolRecord &tool, const Vec3 &point, const Vec3 &normal) {
  switch (tool.shape) {
    case MillToolShape::Ball: return point + FromBall(tool.radius, normal);
    case MillToolShape::CornerRadius: return point + FromBullNose(tool.radius, tool.cornerRadius, normal);
    case MillToolShape::TaperFlat:
    case MillToolShape::TaperBall:
    case MillToolShape::TaperCornerRadius: return point + FromTaper(tool, normal);
    default: return point + FromDisc(tool.radius, normal);
  }
}
