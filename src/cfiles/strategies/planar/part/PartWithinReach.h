// The triangles of the part that lie so near to the curves of a 2.5-axis operation that its tool may meet them.
#pragma once

#include <functional>

#include "cfiles/mesh/TRI.h"
#include "cfiles/mesh/geom.h"

struct PlanarRun;

// How far from the run's curves the tool may come, and an area that holds all of that.
double path25_ReachOf(const PlanarRun &run);
BoundingBox path25_AreaInReach(const PlanarRun &run);
// The height below which no tip goes: on any curve, or on one at a given height. -DBL_MAX if the part tells the depth.
double path25_LowestLevel(const PlanarRun &run);
double path25_LowestLevelBelow(double curveHeight, const PlanarRun &run);

// Visits the triangles that the part has above a height within that area, cut off at the height.
void path25_ForEachTriangleAbove(double height, const PlanarRun &run,
                                 const std::function<void(const Triangle &)> &visit);
std::vector<Triangle> path25_TrianglesAbove(double height, const PlanarRun &run);
// The same, with what the tool may meet on its way in from beside the block.
std::vector<Triangle> path25_TrianglesOnWaysAbove(double height, const PlanarRun &run);
// Visits the piece of a triangle above a height, as one or two triangles.
template <class Visit>
void path25_ForEachPieceAbove(double height, const Triangle &corners, Visit &&visit) {
  const std::vector<Vec3> above = tri_Above(height, corners);
  for (std::size_t i = 2; i < above.size(); ++i) visit(Triangle{above[0], above[i - 1], above[i]});
}
// Makes a part of the triangles, which takes far longer than finding them. Null if there are none.
Owned<Geom> path25_GeomOf(const std::vector<Triangle> &triangles, const PlanarRun &run);
