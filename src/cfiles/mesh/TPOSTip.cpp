/*
 * Finds a tool's tip from a contact point by first reducing the tool to a flat, a round corner and
 * perhaps a taper, then moving from the point along the surface's normal and its downhill
 * direction.
 */
#include "cfiles/mesh/TPOSTip.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/MTOOL.h"

ToolEnd TPOS_EndOf(const MillToolRecord &tool) {
  switch (tool.shape) {
    case MillToolShape::Ball: return {0, tool.radius};
    case MillToolShape::CornerRadius: return {tool.radius - tool.cornerRadius, tool.cornerRadius};
    case MillToolShape::TaperFlat: return {tool.baseRadius, 0, true};
    case MillToolShape::TaperBall: return {0, tool.cornerRadius, true};
    case MillToolShape::TaperCornerRadius: return {tool.cornerExtent - tool.cornerRadius, tool.cornerRadius, true};
    default: return {tool.radius, 0};
  }
}

Vec3 ToolEnd::Downhill(const Vec3 &normal) const {
  // Without a round corner a nearly level surface counts as level, and the tip then isn't moved
  // aside by the flat's radius.
  return UnitOrZero(InXY(normal), cornerRadius > 0 ? kZeroTolerance : kPointTolerance);
}

Vec3 TPOS_ContactPoint(const MillToolRecord &tool, const Vec3 &point, const Vec3 &normal) {
  const ToolEnd end = TPOS_EndOf(tool);
  const auto onRim = [&](double radius, double height) {
    return point + end.Downhill(normal) * radius - kAxisZ * height;
  };
  // A surface steeper than a tapered side meets the top of the flutes, one just as steep all of the side.
  if (end.tapered && normal.z < tool.taperSine - kZeroTolerance) return onRim(tool.topRadius, tool.fluteLength);
  if (end.tapered && normal.z <= tool.taperSine + kZeroTolerance) return onRim(tool.baseRadius, tool.tangentHeight);
  // A ball of radius 5 on the normal (0.6, 0, 0.8) has its tip 3 across from the contact point and
  // 1 below it.
  return (end.flatRadius != 0 ? onRim(end.flatRadius, 0) : point) + (normal - kAxisZ) * end.cornerRadius;
}
