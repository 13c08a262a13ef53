// What a face covers of its unrolled surface, as one polygon: its loops, joined by bridges.
#pragma once

#include <functional>

#include "kits/psfacet/FaceMap.h"

struct Outline {
  std::vector<Corner> corners;  // counterclockwise
  // For the side that starts at each corner: the one that is the same line in the other direction, or -1 at the rim.
  std::vector<int> twins;
};

// A pole within the face, and the ends of a cut that opens a ring, need points of their own.
using AddPoint = std::function<int(const gp_XYZ &place)>;
// A loop that is narrower than the tolerance may be turned by the chords of its edges, which is Tangled.
Outline OutlineOf(std::vector<FaceLoop> loops, const FaceMap &map, double tolerance, const AddPoint &addPoint);
