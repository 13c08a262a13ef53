// What can be counted and measured on a mesh, and whether its elements agree about each other.
#pragma once

#include <string>

#include "cfiles/mesh/geom.h"

// Of the live elements.
struct MeshFacts {
  int triangles = 0, vertices = 0, edges = 0;
  int boundaryEdges = 0;
  int flippedEdges = 0;  // both triangles run along them the same way
  int leftOut = 0;       // triangles of the source that got no slot or were deleted
  bool cutShort = false, transformIgnored = false;
  double area = 0;
  double volume = 0;  // negative for a body whose normals point inwards; meaningless for an open mesh
};

MeshFacts FactsOf(const Mesh &mesh);
MeshFacts FactsOf(const Geom &geom);

// The first broken invariant, or nothing: EXPECT_EQ(FaultOf(mesh), "");
std::string FaultOf(const Mesh &mesh);
