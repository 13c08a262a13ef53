// Boxes along the axes. A new box is empty, so the first point or box merged into it sets it. Borders count as inside.
#pragma once

#include <algorithm>
#include <cfloat>

#include "cfiles/base/geometry/vec3.h"

struct BoundingBox {
  Vec3 min{DBL_MAX, DBL_MAX, DBL_MAX};
  Vec3 max{-DBL_MAX, -DBL_MAX, -DBL_MAX};
  friend constexpr bool operator==(const BoundingBox &, const BoundingBox &) = default;
};

constexpr void bbox_Init(BoundingBox &box) { box = {}; }
constexpr BoundingBox bbox_Copy(const BoundingBox &box) { return box; }

// False for a box that is empty along any axis.
constexpr bool bbox_IsValid(const BoundingBox &box) {
  return box.min.x != DBL_MAX && box.min.y != DBL_MAX && box.min.z != DBL_MAX && box.max.x != -DBL_MAX &&
         box.max.y != -DBL_MAX && box.max.z != -DBL_MAX;
}

constexpr Vec3 bbox_Centre(const BoundingBox &box) { return Midpoint(box.min, box.max); }
constexpr Vec3 bbox_Size(const BoundingBox &box) { return box.max - box.min; }

[[nodiscard]] constexpr BoundingBox bbox_Union(const BoundingBox &a, const BoundingBox &b) {
  return {{std::min(a.min.x, b.min.x), std::min(a.min.y, b.min.y), std::min(a.min.z, b.min.z)},
          {std::max(a.max.x, b.max.x), std::max(a.max.y, b.max.y), std::max(a.max.z, b.max.z)}};
}

constexpr void bbox_AddPoint(BoundingBox &box, const Vec3 &point) { box = bbox_Union(box, {point, point}); }

constexpr void bbox_Expand(BoundingBox &box, const Vec3 &margin) { box = {box.min - margin, box.max + margin}; }
constexpr void bbox_ExpandBy(BoundingBox &box, double distance) { bbox_Expand(box, {distance, distance, distance}); }

constexpr bool bbox_Overlaps2D(const BoundingBox &a, const BoundingBox &b) {
  return a.min.x <= b.max.x && a.max.x >= b.min.x && a.min.y <= b.max.y && a.max.y >= b.min.y;
}

constexpr bool bbox_Overlaps(const BoundingBox &a, const BoundingBox &b) {
  return bbox_Overlaps2D(a, b) && a.min.z <= b.max.z && a.max.z >= b.min.z;
}

constexpr bool bbox_ContainsPoint2D(const Vec3 &point, const BoundingBox &box) {
  return bbox_Overlaps2D({point, point}, box);
}

constexpr bool bbox_ContainsPoint(const Vec3 &point, const BoundingBox &box) {
  return bbox_Overlaps({point, point}, box);
}

// By the corners themselves, so that rounding cannot push a box out of itself.
constexpr bool bbox_Contains2D(const BoundingBox &inner, const BoundingBox &outer) {
  return bbox_ContainsPoint2D(inner.min, outer) && bbox_ContainsPoint2D(inner.max, outer);
}
