// Planes.
#pragma once

#include <optional>

#include "cfiles/base/geometry/bs.h"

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

struct PlaneEquation {
  Vec3 normal;        // of unit length
  double offset = 0;  // Dot(normal, p) for every point p of the plane
};

// With the normal by the right-hand rule. Degenerate for points that coincide or lie on one line.
inline Status pln_FromThreePoints(const Vec3 &a, const Vec3 &b, const Vec3 &c, PlaneEquation &plane) {
  Vec3 toB = b - a, toC = c - a;
  QX_TRY(bs_Normalize(toB));
  QX_TRY(bs_Normalize(toC));
  Vec3 normal = Cross(toB, toC);
  QX_TRY(bs_Normalize(normal));
  plane = {normal, Dot(a, normal)};
  return Status::Ok;
}
