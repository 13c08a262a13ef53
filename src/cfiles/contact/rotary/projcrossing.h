// Where a whole line meets a sphere or a cylinder.
#pragma once

#include "cfiles/contact/rotary/RotaryAxis.h"

struct LineCrossings {
  int count = 0;  // 0, 1 or 2; a single one is both the first and the second
  double t1 = 0, t2 = 0;
  Vec3 point1, point2;
};

// Where the line point + t * direction meets a sphere; t1 is the larger. A line without a direction meets nothing.
LineCrossings proj_LineSphereIntersection(const Vec3 &point, const Vec3 &direction, const Vec3 &centre, double radius);

// Where the line with t = 0 at a and 1 at b meets a cylinder; t1 is the smaller, and a line that touches counts twice.
// A line that lies in the cylinder's surface gives a and b. A line without length meets nothing.
LineCrossings proj_LineCylinderIntersection(const Vec3 &a, const Vec3 &b, const RotaryAxis &axis, double radius);
