// Triangles for a trimmed surface, whatever its loops are like: they may cross and touch, in any order and sense. The
// face is what lies inside an odd number of them. It takes more triangles than a quadtree does.
#pragma once

#include "kits/nlib/nlib.h"

// Curves of the parameter plane, in order. Gaps between them are closed by lines.
using NlibLoop = std::vector<const NlibCurve *>;

struct NlibTessellation {
  std::vector<Vec3> places;  // in the parameter plane
  std::vector<int> triples;  // counter-clockwise there, and without cracks
};

// Places within `mergeShare` of the parameter range count as one. NurbsFailed when the loops enclose nothing,
// NoSolution when a million pieces do not reach the tolerance, Aborted on cancel.
Status N_tessur(const NlibSurface &surface, std::span<const NlibLoop> loops, double tolerance, double mergeShare,
                NlibTessellation &tessellation);
