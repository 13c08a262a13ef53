// Affine: a map of space that keeps lines straight. Unlike a CoordFrame it may scale, shear and mirror.
#pragma once

#include "cfiles/base/geometry/vec3.h"

// Each point p goes to origin + x p.x + y p.y + z p.z.
struct Affine {
  Vec3 x = kAxisX, y = kAxisY, z = kAxisZ, origin;

  constexpr Vec3 Turned(const Vec3 &v) const { return x * v.x + y * v.y + z * v.z; }
  constexpr Vec3 operator()(const Vec3 &point) const { return origin + Turned(point); }
  constexpr bool Mirrors() const { return Dot(Cross(x, y), z) < 0; }
};

// The inner one first.
constexpr Affine operator*(const Affine &outer, const Affine &inner) {
  return {outer.Turned(inner.x), outer.Turned(inner.y), outer.Turned(inner.z), outer(inner.origin)};
}
