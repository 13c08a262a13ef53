// Arithmetic on a triangle that is given by its corners.
#pragma once

#include <array>

#include "cfiles/base/bbox.h"

using Triangle = std::array<Vec3, 3>;

// Twice the area seen from above; never negative.
double tri_TwiceAreaXY(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2);

// The unit normal by the right-hand rule; false for a triangle without area.
[[nodiscard]] bool tri_Normal(const Vec3 &c0, const Vec3 &c1, const Vec3 &c2, Vec3 &normal);

// Seen from above, whichever way the corners run. Sides and corners are outside, and an upright triangle holds nothing.
bool tri_ContainsPointXY(const Vec3 &point, const Triangle &triangle);

inline double tri_Area(const Triangle &c) { return Length(Cross(c[1] - c[0], c[2] - c[0])) / 2; }

constexpr BoundingBox tri_Box(const Triangle &c) {
  return bbox_Union(bbox_Union({c[0], c[0]}, {c[1], c[1]}), {c[2], c[2]});
}
