/*
 * Walks the elements of a mesh to sum up counts, area and volume, and separately checks that
 * vertices, edges and triangles refer to each other consistently. The sums accumulate, so a part
 * is measured by passing one record through its meshes in turn. The consistency check goes through
 * live edges first, then live triangles, and stops at the first fault, which it returns as text.
 */
#include "cfiles/mesh/facts.h"

#include <algorithm>

namespace {

// By all triangles along an edge: where bodies touch, the two that it records may belong to different ones.
int CountFlippedEdges(const Mesh &mesh) {
  std::vector<int> surplus(mesh.edges.size());  // of those that run along it over those that run against it
  for (const MeshTriangle &triangle : mesh.triangles) {
    for (int i = 0; i < 3 && triangle.IsLive(); ++i) {
      const MeshEdge &edge = *triangle.edges[i];
      // Corner i is where the triangle's edge i starts, so comparing it with the edge's first
      // vertex gives the direction. A sound pair sums to 0, a lone triangle to 1 or -1, and two
      // running the same way to 2 or -2, which counts as flipped.
      surplus[mesh_IndexOf(edge, mesh)] += mesh_GetTriangleVertices(triangle)[i] == edge.vertices[0] ? 1 : -1;
    }
  }
  return std::ranges::count_if(surplus, [](int count) { return std::abs(count) > 1; });
}

// Volumes are taken about one point near the part, which keeps the digits of a part far from the origin.
void AddFacts(const Mesh &mesh, const Vec3 &centre, MeshFacts &facts) {
  facts.leftOut += mesh.leftOut;
  facts.cutShort |= mesh.cutShort;
  facts.transformIgnored |= mesh.transformIgnored;
  facts.flippedEdges += CountFlippedEdges(mesh);
  facts.vertices += std::ranges::count_if(mesh.vertices, mesh_IsVertexUsed);
  for (const MeshEdge &edge : mesh.edges) {
    // An edge can outlive its triangles, and then it bounds nothing and would distort the counts.
    if (!edge.IsLive() || mesh_CountLiveTriangles(edge) == 0) continue;
    ++facts.edges;
    facts.boundaryEdges += !edge.triangles[1];
  }
  for (const MeshTriangle &triangle : mesh.triangles) {
    // Deleted triangles join those that never got a slot, which mesh.leftOut has already added.
    ++(triangle.IsLive() ? facts.triangles : facts.leftOut);
    if (!triangle.IsLive()) continue;
    const Triangle c = mesh_GetTriangleCorners(triangle);
    facts.area += tri_Area(c);
    // The signed volume of the tetrahedron between the centre and the triangle; parts outside the
    // body cancel out in the sum.
    facts.volume += Dot(c[0] - centre, Cross(c[1] - centre, c[2] - centre)) / 6;
  }
}

template <class Range, class Value>
bool Has(const Range &range, const Value &value) {
  return std::ranges::find(range, value) != std::ranges::end(range);
}

std::string FaultOf(const MeshEdge &edge) {
  for (const MeshVertex *vertex : edge.vertices) {
    if (!vertex->IsLive()) return "an edge ends at a merged vertex";
    if (!Has(vertex->Edges(), &edge)) return "a vertex does not list its edge";
  }
  // Slots fill from the first, which is why an empty second slot is enough to tell a boundary
  // edge.
  if (!edge.triangles[0]) return "an edge's first slot is empty";
  for (const MeshTriangle *triangle : edge.triangles) {
    if (mesh_IsLiveTriangle(triangle) && !Has(triangle->edges, &edge)) return "an edge names a foreign triangle";
  }
  return "";
}

std::string FaultOf(const MeshTriangle &triangle, const BoundingBox &box) {
  const auto vertices = mesh_GetTriangleVertices(triangle);
  for (int i = 0; i < 3; ++i) {
    const MeshEdge &edge = *triangle.edges[i];
    if (!edge.IsLive()) return "a triangle has a deleted edge";
    // Edge i has to join corners i and i + 1, with edge 2 leading back to corner 0.
    if (!Has(edge.vertices, vertices[i]) || !Has(edge.vertices, vertices[(i + 1) % 3])) return "a triangle is torn";
    // An edge records two triangles at most. A third one along it may go unlisted, but only while
    // both slots hold live ones.
    if (!Has(edge.triangles, &triangle) && mesh_CountLiveTriangles(edge) < 2) return "an edge misses its triangle";
    if (!IsFinite(vertices[i]->position) || !bbox_ContainsPoint(vertices[i]->position, box)) return "the box is wrong";
  }
  const auto [p, q, r] = mesh_GetTriangleCorners(triangle);
  // A triangle without area is expected to have a zero normal here.
  return Distance(triangle.normal, UnitOrZero(Cross(q - p, r - q))) < 1e-6 ? "" : "a normal is wrong";
}

}  // namespace

MeshFacts FactsOf(const Mesh &mesh) {
  MeshFacts facts;
  AddFacts(mesh, bbox_Centre(mesh.box), facts);
  return facts;
}

MeshFacts FactsOf(const Geom &geom) {
  // Starts from what the part itself left out, to which each mesh adds its own.
  MeshFacts facts{.leftOut = geom.leftOut};
  for (const Owned<Mesh> &mesh : geom.meshes) AddFacts(*mesh, bbox_Centre(geom.box), facts);
  return facts;
}

std::string FaultOf(const Mesh &mesh) {
  for (const MeshEdge &edge : mesh.edges) {
    if (std::string fault = edge.IsLive() ? FaultOf(edge) : ""; !fault.empty()) return fault;
  }
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (std::string fault = triangle.IsLive() ? FaultOf(triangle, mesh.box) : ""; !fault.empty()) return fault;
  }
  return "";
}
