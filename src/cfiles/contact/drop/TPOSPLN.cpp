/*
 * Rests the tool on a triangle's plane: the slope alone gives its touching point, and the plane's
 * height there gives the tip's.
 */
#include "cfiles/contact/drop/TPOSPLN.h"

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kUprightNormalZ = 5e-7;

bool IsUpright(const ToolFigure &tool, const Vec3 &normal) {
  const bool ball = tool.flatRadius == 0 && !tool.IsTapered();
  return !ball && std::abs(normal.z) <= kUprightNormalZ;
}

}  // namespace

std::optional<Contact> TPOSPLN_FacetContact(const Vec3 &query, const ToolFigure &tool, const Triangle &triangle,
                                            const Vec3 &normal) {
  return IsUpright(tool, normal) ? std::nullopt : TPOSPLN_SteepFacetContact(query, tool, triangle, normal);
}

std::optional<Contact> TPOSPLN_SteepFacetContact(const Vec3 &query, const ToolFigure &tool, const Triangle &triangle,
                                                 const Vec3 &normal) {
  const Vec3 up = normal.z < 0 ? -normal : normal;
  if (up.z <= kZeroTolerance) return std::nullopt;
  const Vec3 onTool = tool.TouchingPoint(up);
  Vec3 point = query + onTool;
  // With `up` (0.6, 0, 0.8), a ball of radius 5 at x = 0 and a plane through the origin, `onTool`
  // is (-3, 0, 1), so the contact lies at 3 * 0.6 / 0.8 = 2.25 and the tip at 1.25.
  point.z = triangle[0].z + DotXY(triangle[0] - point, up) / up.z;
  return Contact{point, {query.x, query.y, point.z - onTool.z}};
}
