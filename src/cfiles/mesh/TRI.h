// Arithmetic on a triangle that is given by its corners.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "cfiles/base/geometry/bbox.h"

using Triangle = std::array<Vec3, 3>;

// Twice the area seen from above; never negative.
double tri_TwiceAreaXY(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2);

// The unit normal by the right-hand rule; false for a triangle without area.
[[nodiscard]] bool tri_Normal(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2, Vec3 &normal);

// Seen from above, whichever way the corners run. Sides and corners are outside, and an upright triangle holds nothing.
bool tri_ContainsPointXY(const Vec3 &point, const Triangle &triangle);

// The corners of what lies above a height; none when that is nothing.
std::vector<Vec3> tri_Above(double height, const Triangle &triangle);

// The point of a plane straight above or below `point`; none when the plane, whose normal is of unit length, is
// upright.
std::optional<Vec3> tri_PlaneHeightAt(const Vec3 &point, const Vec3 &planePoint, const Vec3 &normal);

// In space. `normal` is the triangle's, of unit length.
struct NearestPoint {
  Vec3 point;
  double distance = 0;
};
NearestPoint tri_ClosestPointTo(const Triangle &triangle, const Vec3 &normal, const Vec3 &point);

// The radius of the model, as the 3D view last told it; 1 in place of 0 or less.
void tri_SetModelSize(double radius);
double tri_ModelSize();

inline double tri_Area(const Triangle &c) { return Length(Cross(c[1] - c[0], c[2] - c[0])) / 2; }

constexpr BoundingBox tri_Box(const Triangle &c) {
  return bbox_Union(bbox_Union({c[0], c[0]}, {c[1], c[1]}), {c[2], c[2]});
}
