// The program psfacet, which builds and meshes the faces of bodies. It starts with the first body, and stays until the
// session has no more parts.
#pragma once

#include <array>
#include <vector>

#include "kits/pskernel/KernelSession.h"

struct FacetMesh {
  std::vector<Vec3> points;
  std::vector<std::array<std::int32_t, 3>> triangles;  // places of points, counterclockwise seen from outside
};

// In the coordinates of the body's own data, whatever its place. It is whole, as kits/psfacet/wire.h says.
PkCode facetprogram_Mesh(const KernelEntity &body, double tolerance, FacetMesh &mesh);
void facetprogram_Stop();
