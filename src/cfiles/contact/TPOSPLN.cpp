/*
 * Finds where a tool touches the plane of a facet: the normal alone picks the point on the tool,
 * then the plane gives its height, and the tip follows. Whether the contact lies within the
 * triangle is not tested here.
 */
#include "cfiles/contact/TPOSPLN.h"

#include "cfiles/base/bs.h"

namespace {

constexpr double kUprightNormalZ = 5e-7;

bool IsUpright(const ToolFigure &tool, const Vec3 &up) {
  const bool ball = tool.flatRadius == 0 && !tool.IsTapered();
  return up.z <= (ball ? kZeroTolerance : kUprightNormalZ);
}

// From the tip to the point of the tool that touches a plane with this normal.
Vec3 TouchingPoint(const ToolFigure &tool, const Vec3 &up) {
  const double lean = LengthXY(up);
  if (lean <= kZeroTolerance) return {};
  const Vec3 uphill = InXY(up) / -lean;
  const double onCorner = tool.flatRadius + tool.cornerRadius * lean;
  if (up.z < tool.taperSine || onCorner > tool.topRadius) return uphill * tool.topRadius + kAxisZ * tool.topHeight;
  return uphill * onCorner + kAxisZ * (tool.cornerRadius * (1 - up.z));
}

}  // namespace

std::optional<Contact> TPOSPLN_FacetContact(const Vec3 &query, const ToolFigure &tool, const Triangle &triangle,
                                            const Vec3 &normal) {
  const Vec3 up = normal.z < 0 ? -normal : normal;
  if (IsUpright(tool, up)) return std::nullopt;
  const Vec3 onTool = TouchingPoint(tool, up);
  Vec3 point = query + onTool;
  // Flat radius 2, corner radius 1, normal (0.6, 0, 0.8), plane and query through the origin: the
  // tool touches 2.6 uphill and 0.2 above its tip, so the contact is at z = 1.95 and the tip at
  // 1.75.
  point.z = triangle[0].z + DotXY(triangle[0] - point, up) / up.z;
  return Contact{point, {query.x, query.y, point.z - onTool.z}};
}
