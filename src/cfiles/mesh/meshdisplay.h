// Walks over the live elements of a finished mesh, in the order of their arrays, for whoever draws it.
#pragma once

#include <functional>

#include "cfiles/mesh/mesh.h"

using EdgeVisitor = std::function<void(const MeshVertex &start, const MeshVertex &end)>;
void meshdisplay_ForEachEdge(const Mesh &mesh, const EdgeVisitor &visit);
void meshdisplay_ForEachFeatureEdge(const Mesh &mesh, const EdgeVisitor &visit);

using TriangleVisitor =
    std::function<void(const MeshVertex &p, const MeshVertex &q, const MeshVertex &r, const Vec3 &normal)>;
void meshdisplay_ForEachTriangle(const Mesh &mesh, const TriangleVisitor &visit);

struct ShadedCorner {
  const MeshVertex *vertex;
  Vec3 normal;  // on the side of the triangle's own
};
using ShadedTriangleVisitor = std::function<void(const std::array<ShadedCorner, 3> &corners)>;
void meshdisplay_ForEachShadedTriangle(const Mesh &mesh, const ShadedTriangleVisitor &visit);

// Draws the edges of all triangles as temporary white lines.
void meshdisplay_DrawTriangleEdges(const Mesh &mesh);
