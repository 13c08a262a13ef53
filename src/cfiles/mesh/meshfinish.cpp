// mesh_Finish: from loose triangles to shared vertices and edges.
#include <algorithm>

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// For each vertex the one that takes its place, or itself.
std::vector<MeshVertex *> FindSurvivors(Mesh &mesh) {
  // A closed triangle mesh has about half as many vertices as triangles, which gives the expected
  // number of places.
  PointHash places = GRID_CreateHashTable(mesh.triangles.size() / 2);
  std::vector<MeshVertex *> atPlace, survivors;
  survivors.reserve(mesh.vertices.size());
  for (MeshVertex &vertex : mesh.vertices) {
    const int place = vertex.IsLive() ? places.FindOrAdd(vertex.position) : PointHash::kNone;
    // A place seen for the first time gets the next free index, which equals the size of atPlace.
    // So the first live vertex at a place survives, and it is its own survivor: no chain of
    // replacements can arise.
    if (place == std::ssize(atPlace)) atPlace.push_back(&vertex);
    survivors.push_back(place == PointHash::kNone ? &vertex : atPlace[place]);
  }
  return survivors;
}

// Moves every list into a new pool, with room behind it for the edges of the vertices that will be merged into it.
void WidenEdgeLists(const std::vector<MeshVertex *> &survivors, Mesh &mesh) {
  // A merged vertex keeps space for its own list, and its survivor gets the same amount again. If
  // vertex 4 with 2 edges goes into vertex 0 with 3, room is 2 and 5, and total is 3 + 2 * 2 = 7.
  std::vector<int> room(mesh.vertices.size());
  std::size_t total = 0;
  for (int i = 0; i < mesh.vertices.size(); ++i) {
    const int count = mesh.vertices[i].edgeCount, heir = mesh_IndexOf(*survivors[i], mesh);
    room[i] += count;
    if (heir != i) room[heir] += count;
    total += heir != i ? 2 * count : count;
  }
  std::vector<MeshEdge *> pool(total);
  MeshEdge **next = pool.data();
  for (MeshVertex &vertex : mesh.vertices) {
    // Edges() still reads the old pool here, so the copy must come before edgeList is turned to
    // the new one.
    std::ranges::copy(vertex.Edges(), next);
    vertex.edgeList = std::exchange(next, next + room[mesh_IndexOf(vertex, mesh)]);
  }
  // Only now may the old pool go. Moving the vector keeps its buffer, so the lists just set stay
  // valid.
  mesh.incidencePool.elements = std::move(pool);
}

// Needs the room made by WidenEdgeLists, since it appends without a check. An edge that ran
// between the two vertices ends up with the survivor at both ends, which is how
// DeleteCollapsedEdges knows it.
void MergeVertex(MeshVertex &vertex, MeshVertex &survivor) {
  for (MeshEdge *edge : vertex.Edges()) {
    std::ranges::replace(edge->vertices, &vertex, &survivor);
    survivor.edgeList[survivor.edgeCount++] = edge;
  }
  vertex.flags |= MeshVertex::kMerged;
}

void GRID_MergeMeshVertices(Mesh &mesh) {
  const std::vector<MeshVertex *> survivors = FindSurvivors(mesh);
  WidenEdgeLists(survivors, mesh);
  for (int i = 0; i < mesh.vertices.size(); ++i) {
    if (survivors[i] != &mesh.vertices[i]) MergeVertex(mesh.vertices[i], *survivors[i]);
  }
}

// Once the triangle on a collapsed edge is dead, its other two edges join the same two vertices.
// MergeDuplicateEdges can then make one of them, which connects the neighbours on either side.
void DeleteCollapsedEdges(Mesh &mesh) {
  for (MeshEdge &edge : mesh.edges) {
    if (edge.vertices[0] != edge.vertices[1]) continue;
    edge.flags |= MeshEdge::kDeleted;
    for (MeshTriangle *triangle : edge.triangles) {
      if (triangle) triangle->flags |= MeshTriangle::kDeleted;
    }
  }
}

// Only turning is evened out, not direction: (7, 2, 5) becomes (2, 5, 7), but (2, 7, 5) stays
// different, so both sides of a sheet are kept. Among equal corners the sort goes by address, and
// the first one remains.
void DeleteRepeatedTriangles(Mesh &mesh) {
  using Corners = std::array<int, 3>;  // turned so that the lowest comes first
  std::vector<std::pair<Corners, MeshTriangle *>> sorted;
  sorted.reserve(mesh.triangles.size());
  for (MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
    Corners corners{mesh_IndexOf(*p, mesh), mesh_IndexOf(*q, mesh), mesh_IndexOf(*r, mesh)};
    std::ranges::rotate(corners, std::ranges::min_element(corners));
    sorted.emplace_back(corners, &triangle);
  }
  std::ranges::sort(sorted);
  for (std::size_t i = 1; i < sorted.size(); ++i) {
    if (sorted[i].first == sorted[i - 1].first) sorted[i].second->flags |= MeshTriangle::kDeleted;
  }
}

// False when the two have more live triangles than one edge can hold.
bool MergeEdge(MeshEdge &twin, MeshEdge &survivor) {
  const int held = mesh_CountLiveTriangles(survivor);
  // Each edge may bring at most one live triangle, so the survivor's two slots suffice.
  if (held == 2 || mesh_CountLiveTriangles(twin) == 2) return false;
  for (MeshTriangle *triangle : twin.triangles) {
    if (!mesh_IsLiveTriangle(triangle)) continue;
    mesh_AttachTriangle(*triangle, survivor);
    std::ranges::replace(triangle->edges, &twin, &survivor);
  }
  twin.flags |= MeshEdge::kDeleted;
  return true;
}

// Each pair of vertices is dealt with at its first, whose list names the twins from the oldest on.
void MergeDuplicateEdges(Mesh &mesh) {
  // Indexed by the far vertex and not cleared from one vertex to the next. An entry may therefore
  // stem from an earlier vertex, which the isTwin test finds out.
  std::vector<MeshEdge *> openEdgeTo(mesh.vertices.size());
  for (MeshVertex &vertex : mesh.vertices) {
    if (!vertex.IsLive()) continue;
    for (MeshEdge *edge : vertex.Edges()) {
      const MeshVertex &other = *edge->OtherVertex(vertex);
      if (!edge->IsLive() || &other < &vertex) continue;
      MeshEdge *&open = openEdgeTo[mesh_IndexOf(other, mesh)];
      const bool isTwin = open && open->OtherVertex(other) == &vertex;
      // An edge that can't be merged becomes the open one for those after it. Of four twins with
      // one triangle each, the second joins the first, the third opens anew and the fourth joins
      // the third.
      if (!isTwin || !MergeEdge(*edge, *open)) open = edge;
    }
  }
}

void DeleteUnusedEdges(Mesh &mesh) {
  for (MeshEdge &edge : mesh.edges) {
    if (mesh_CountLiveTriangles(edge) == 0) edge.flags |= MeshEdge::kDeleted;
  }
}

}  // namespace

// The order matters. Later steps compare vertices by identity, so these are merged first.
// Collapsed and repeated triangles must be dead before edges are merged, or they would count
// against the two that an edge can hold. Edges left without live triangles are known only after
// that.
void mesh_Finish(Mesh &mesh) {
  mesh.freeSlots = 0;
  GRID_MergeMeshVertices(mesh);
  DeleteCollapsedEdges(mesh);
  DeleteRepeatedTriangles(mesh);
  MergeDuplicateEdges(mesh);
  DeleteUnusedEdges(mesh);
  mesh_UpdateNormalsAndBox(mesh);
  mesh_MarkAll(mesh);
}
