#include "cfiles/mesh/meshdisplay.h"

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
    const auto shaded = [&](const MeshVertex *v) { return ShadedCorner{v, mesh_SmoothVertexNormal(*v, triangle)}; };
    const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
    visit({shaded(p), shaded(q), shaded(r)});
  }
}
