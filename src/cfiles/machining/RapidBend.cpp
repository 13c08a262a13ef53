/*
 * Finds the bend from the shorter of the X and Y distances, which both axes cover together.
 */
#include "cfiles/machining/RapidBend.h"

#include <cmath>

#include "cfiles/base/geometry/bs.h"

std::optional<Vec3> rapid_FindBend(const Vec3 &from, const Vec3 &to) {
  const Vec3 way = to - from;
  const auto [shorter, longer] = std::minmax({std::abs(way.x), std::abs(way.y)});
  if (shorter <= kPointTolerance || longer - shorter <= kPointTolerance) return std::nullopt;
  // From (0, 0, 5) to (10, -4, 5) this gives (4, -4, 5): the signs follow the move, and Z stays at
  // the start's height.
  return from + Vec3{std::copysign(shorter, way.x), std::copysign(shorter, way.y), 0};
}
