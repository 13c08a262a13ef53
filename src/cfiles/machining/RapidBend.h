// Many machines run each axis at its own full speed in a rapid move: first at 45 degrees, then along one axis. A rapid
// move that crosses low must clear this bent way, too.
#pragma once

#include <algorithm>
#include <optional>

#include "cfiles/base/geometry/vec3.h"

// Where a rapid move bends, seen from above; none where it stays straight. Both places are in the program's
// coordinates.
std::optional<Vec3> rapid_FindBend(const Vec3 &from, const Vec3 &to);

// The larger of what `heightOn(from, to)` gives on the straight way and on the bent one. The move may take either.
template <class HeightOn>
double rapid_HighestOn(const Vec3 &from, const Vec3 &to, HeightOn &&heightOn) {
  const std::optional<Vec3> bend = rapid_FindBend(from, to);
  const double straight = heightOn(from, to);
  return bend ? std::max({straight, heightOn(from, *bend), heightOn(*bend, to)}) : straight;
}
