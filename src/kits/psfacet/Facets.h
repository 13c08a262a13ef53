// The triangles of a body. Each edge becomes a chain of points, which the faces on both sides share (BodyEdges.h), so
// the mesh has no slits. A face's surface is unrolled into a plane (FaceMap.h), its loops are joined to one polygon
// there (Outline.h), and this is cut into triangles, which are split until they lie close to the surface
// (FaceTriangles.h).
#pragma once

#include <array>
#include <gp_Pnt.hxx>
#include <vector>

#include "kits/psfacet/Read.h"

struct Triangle {
  std::array<int, 3> points;  // counterclockwise seen from outside
  int face;                   // the index of its node
};

struct Facets {
  std::vector<gp_Pnt> points;
  std::vector<Triangle> triangles;
  std::vector<int> narrow;  // nodes of faces without triangles, since their edges have become one chord
};

struct BodyRefused : std::runtime_error {
  BodyRefused(int faces, const std::string &reason) : std::runtime_error(reason), lostFaces(faces) {}
  int lostFaces;
};

// The triangles lie within the tolerance (in millimetres) of the faces. A body is refused at the first face that can't
// be built, however short the chords of its edges, when nothing is left of it, or when the mesh of a solid has a slit
// or a face on its wrong side.
Facets FacetBody(const TransmitNode &body, double tolerance);
