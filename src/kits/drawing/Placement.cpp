/*
 * Builds the transforms for entities in tilted planes and for scaled, turned and repeated block
 * references.
 */
#include "kits/drawing/Placement.h"

#include <cmath>

Affine OdPlaneOf(const Vec3 &normal) {
  constexpr double kNearlyUpright = 1.0 / 64;
  const Vec3 z = UnitOrZero(normal);
  if (z == Vec3{} || z == kAxisZ) return {};
  // A normal of 0, 0, -1 counts as upright too: x becomes -X and y stays Y.
  const bool upright = std::abs(z.x) < kNearlyUpright && std::abs(z.y) < kNearlyUpright;
  const Vec3 x = UnitOrZero(Cross(upright ? kAxisY : kAxisZ, z));
  return {x, Cross(z, x), z};
}

Affine OdTurnedAt(const Vec3 &point, double rotation) {
  const double cosine = std::cos(rotation), sine = std::sin(rotation);
  return {{cosine, sine}, {-sine, cosine}, kAxisZ, point};
}

Affine OdBlockTransform(const OdDbBlockReference &reference, const Vec3 &basePoint, int column, int row) {
  const Vec3 &scale = reference.scale;
  Affine sized{kAxisX * scale.x, kAxisY * scale.y, kAxisZ * scale.z};
  // The spacing is added after the scale and before the turn, so it turns with the reference but
  // is not scaled.
  sized.origin = Vec3{column * reference.columnSpacing, row * reference.rowSpacing} - sized.Turned(basePoint);
  return OdPlaneOf(reference.normal) * OdTurnedAt(reference.position, reference.rotation) * sized;
}
