// For tessellate.cpp: what closed polygons enclose an odd number of times, as trapezoids with upright sides. All lies
// in the unit square.
#pragma once

#include <vector>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/status.h"

struct SweepLine {
  Vec3 left, right;
  bool isBoundary = true;  // else it only divides

  double YAt(double x) const { return x >= right.x ? right.y : Lerp(left, right, (x - left.x) / (right.x - left.x)).y; }
};

struct Trapezoid {
  double left, right;
  int bottom, top;  // lines
};

struct Trapezoids {
  std::vector<SweepLine> lines;
  std::vector<Trapezoid> pieces;
};

// No piece reaches across one of `cuts`, a rising list for x and one for y, both from 0 to 1. Upright sides that would
// be nearer than `merge` are one. NoSolution for an endless tangle, Aborted on cancel.
Status nlib_SweepTrapezoids(const std::vector<std::vector<Vec3>> &polygons, const std::vector<double> (&cuts)[2],
                            double merge, Trapezoids &trapezoids);
