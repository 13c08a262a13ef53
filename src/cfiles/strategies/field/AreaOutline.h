// The walk round an area on its nodes. Without any guess it gives closed loops, however narrow the area or its gaps.
#pragma once

#include "cfiles/strategies/field/FieldAreas.h"

// Two neighbours in a row or a column, between which the border passes.
struct BorderEdge {
  MapNode inside, outside;
};

// With the area on the left; the first edge is not repeated.
using EdgeLoop = std::vector<BorderEdge>;

enum class WhichLoops { All, Outer };

// The outer loop comes first, and runs counter-clockwise.
std::vector<EdgeLoop> path_OutlineArea(const FieldArea &area, WhichLoops which = WhichLoops::All);
