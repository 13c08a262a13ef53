// The mesh of a body's faces, as OpenCASCADE makes it.
#pragma once

#include <set>

#include "kits/psfacet/Body.h"
#include "kits/psfacet/Facets.h"

// A side of triangles, the lower point first.
using MeshSide = std::pair<int, int>;

struct BodyMesh {
  Facets facets;
  std::set<MeshSide> open;  // sides along edges that don't lie between just two faces
};

// It may lack faces and have slits.
BodyMesh MeshBody(const Body &body, double tolerance);
