// The part itself, without a tool, under a point.
#pragma once

#include <optional>

#include "cfiles/mesh/GRID.h"

// The highest point of the part straight above or below `point`, from a grid with GridLists::Triangles. Only the inside
// of a triangle counts, and none that is all but upright: there is no result exactly over an edge.
// It uses the geometry's marks.
std::optional<Vec3> SPOS_PartHeightAt(const Vec3 &point, Grid &grid);

struct PlaceInTriangle {
  MeshEdge *edge = nullptr;  // the one on which the point lies, if any
};

// Seen from above, with the edges and a little beyond them. None outside, and for a deleted triangle.
std::optional<PlaceInTriangle> tri_LocatePointInMeshTriangle(const Vec3 &point, const MeshTriangle &triangle);
