// The way round an axis from one point to another: an arc, or a helix or spiral of any number of turns. Radius and
// height change evenly with the angle.
#pragma once

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/status.h"

struct WindingPath {
  Vec3 centre;   // level with the start
  Matrix3 axes;  // x towards the start, z along the axis
  double startRadius = 0, endRadius = 0, rise = 0;
  double sweep = 0;  // radians, above 0
  Vec3 end;

  Vec3 PointAt(double angle) const;
};

// Counter-clockwise about the unit axis through `centre`, by less than a turn, or by a whole one where the ends meet.
// Degenerate without an axis, or when both ends lie on it.
Status winding_Between(const Vec3 &start, const Vec3 &end, const Vec3 &centre, const Vec3 &axis, WindingPath &path);

// Gives the path the fewest whole turns more with which it gains no more than `lead` in each: as a helix in height, as
// a spiral in radius.
void winding_AddTurns(double gain, double lead, WindingPath &path);
