// The triangles of one face, which know their neighbours. Each has its own copy of its corners, since around a surface
// one point has several places in the plane.
#pragma once

#include <array>
#include <vector>

#include "kits/psfacet/Outline.h"

struct FaceTriangle {
  std::array<Corner, 3> corners;  // counterclockwise
  // What lies across the side that starts at each corner: 3 times the triangle there, plus its side; -1 at the rim.
  std::array<int, 3> neighbours;
};

// Cuts the outline into as few triangles as can be, between its corners.
std::vector<FaceTriangle> CutIntoTriangles(const Outline &outline);

// Well shaped, and within the tolerance of the surface.
void Refine(std::vector<FaceTriangle> &triangles, const FaceMap &map, double tolerance, const AddPoint &addPoint);
