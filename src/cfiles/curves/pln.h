// Planes, each given by one of its points and its normal.
#pragma once

#include <optional>

#include "cfiles/base/bs.h"

struct PlaneCrossing {
  Vec3 point;
  double t = 0;  // 0 at a, 1 at b
};

// Where the whole line through a and b meets the plane; nothing when it runs parallel to it.
inline std::optional<PlaneCrossing> pln_IntersectLine(const Vec3 &a, const Vec3 &b, const Vec3 &planePoint,
                                                      const Vec3 &normal) {
  const double rise = Dot(b - a, normal);
  if (bs_IsEqual(rise, 0)) return std::nullopt;
  const double t = Dot(normal, planePoint - a) / rise;
  return PlaneCrossing{Lerp(a, b, t), t};
}
