/*
 * Walks a const mesh and passes its vertices by reference to a callback, so a visitor sees the
 * mesh's own elements and must not keep them longer than the mesh lives.
 */
#include "cfiles/mesh/meshdisplay.h"

#include "cfiles/base/host/display.h"
#include "cfiles/mesh/meshquery.h"

void meshdisplay_ForEachEdge(const Mesh &mesh, const EdgeVisitor &visit) {
  for (const MeshEdge &edge : mesh.edges) {
    if (edge.IsLive()) visit(*edge.vertices[0], *edge.vertices[1]);
  }
}

void meshdisplay_ForEachFeatureEdge(const Mesh &mesh, const EdgeVisitor &visit) {
  for (const MeshEdge &edge : mesh.edges) {
    if (mesh_IsFeatureEdge(edge)) visit(*edge.vertices[0], *edge.vertices[1]);
  }
}

void meshdisplay_ForEachTriangle(const Mesh &mesh, const TriangleVisitor &visit) {
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
    visit(*p, *q, *r, triangle.normal);
  }
}

void meshdisplay_ForEachShadedTriangle(const Mesh &mesh, const ShadedTriangleVisitor &visit) {
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    // The normal depends on the triangle as well as the vertex, so a vertex on a crease gets a
    // different one from each side.
    const auto shaded = [&](const MeshVertex *v) { return ShadedCorner{v, mesh_SmoothVertexNormal(*v, triangle)}; };
    const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
    visit({shaded(p), shaded(q), shaded(r)});
  }
}

void meshdisplay_DrawTriangleEdges(const Mesh &mesh) {
  for (const MeshTriangle &triangle : mesh.triangles) {
    std::array<MeshVertex *, 6> corners;
    const int count = mesh_CollectTriangleVertices(triangle, corners);
    for (int i = 0; i < count; ++i) display_DrawTempLineWhite(corners[i]->position, corners[(i + 1) % count]->position);
  }
}
