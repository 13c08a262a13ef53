#include "cfiles/mesh/MESHFaceSet.h"

#include <algorithm>

namespace {

using Corners = std::array<MeshVertex *, 3>;

// Calls `visit(corners)` for every triple of three different numbers within the table.
template <class Visit>
void ForEachUsableTriple(const VertexNumbers &triples, Mesh &mesh, Visit &&visit) {
  ElemArray<MeshVertex> &table = mesh.vertices;
  for (int first = 0; first + 2 < triples.size(); first += 3) {
    const int i = triples[first], j = triples[first + 1], k = triples[first + 2];
    if (i == j || j == k || k == i || !table.HasIndex(i) || !table.HasIndex(j) || !table.HasIndex(k)) continue;
    visit(Corners{&table[i], &table[j], &table[k]});
  }
}

// For the worst case, in which no edge is shared: each corner brings its vertex two edges.
void MakeRoom(const VertexNumbers &triples, Mesh &mesh) {
  for (MeshVertex &vertex : mesh.vertices) vertex = {vertex.position};
  int triangleCount = 0;
  ForEachUsableTriple(triples, mesh, [&](const Corners &corners) {
    ++triangleCount;
    for (MeshVertex *vertex : corners) vertex->edgeCount += 2;
  });
  array_Reserve(mesh.triangles, triangleCount);
  array_Reserve(mesh.edges, 3 * triangleCount);
  mesh.incidencePool.elements.resize(std::size_t{6} * triangleCount);
  MeshEdge **next = mesh.incidencePool.data();
  for (MeshVertex &vertex : mesh.vertices) {
    vertex.edgeList = next;
    next += std::exchange(vertex.edgeCount, 0);
  }
}

void GiveBackRoom(Mesh &mesh) {
  mesh_PackEdgeLists(mesh);
  std::vector<MeshEdge> exact = mesh.edges.elements;
  const auto repoint = [&](MeshEdge *&edge) { edge = &exact[mesh_IndexOf(*edge, mesh)]; };
  std::ranges::for_each(mesh.incidencePool, repoint);
  for (MeshTriangle &triangle : mesh.triangles) std::ranges::for_each(triangle.edges, repoint);
  mesh.edges.elements = std::move(exact);
}

MeshEdge &FindOrAddEdge(MeshVertex &start, MeshVertex &end, Mesh &mesh) {
  if (MeshEdge *found = MESHFaceSet_FindEdge(start, end)) return *found;
  MeshEdge &edge = array_Append({{&start, &end}}, mesh.edges);
  for (MeshVertex *vertex : edge.vertices) vertex->edgeList[vertex->edgeCount++] = &edge;
  return edge;
}

bool HasCorners(const MeshTriangle *triangle, const Corners &corners) {
  if (!triangle) return false;
  const auto [p, q, r] = mesh_GetTriangleVertices(*triangle);
  return corners == Corners{p, q, r} || corners == Corners{q, r, p} || corners == Corners{r, p, q};
}

void MESHFaceSet_AddTriangle(const Corners &corners, Mesh &mesh) {
  const auto [p, q, r] = corners;
  MeshEdge &first = FindOrAddEdge(*p, *q, mesh);
  if (HasCorners(first.triangles[0], corners) || HasCorners(first.triangles[1], corners)) return;
  MeshTriangle &triangle =
      array_Append({{&first, &FindOrAddEdge(*q, *r, mesh), &FindOrAddEdge(*r, *p, mesh)}}, mesh.triangles);
  for (MeshEdge *edge : triangle.edges) mesh_AttachTriangle(triangle, *edge);
}

// An edge whose slots went to triangles without area would not know the live one that came later, nor guard it.
void ReplaceDeletedNeighbours(Mesh &mesh) {
  if (std::ranges::all_of(mesh.triangles, &MeshTriangle::IsLive)) return;
  for (MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    for (MeshEdge *edge : triangle.edges) {
      if (std::ranges::count(edge->triangles, &triangle) == 0) mesh_AttachTriangle(triangle, *edge);
    }
  }
}

template <class Points>
ElemArray<MeshVertex> VerticesAt(const Points &points) {
  ElemArray<MeshVertex> vertices;
  array_Reserve(vertices, points.size());
  for (int i = 0; i < points.size(); ++i) array_Append({points[i]}, vertices);
  return vertices;
}

}  // namespace

Status MESHFaceSet_CreateMesh(std::string_view name, const VertexNumbers &triples, ElemArray<MeshVertex> vertices,
                              Owned<Mesh> &mesh) {
  if (triples.empty() || vertices.empty()) return Status::BadArgument;
  Owned<Mesh> made = MakeOwned<Mesh>();
  mesh_SetName(*made, name);
  made->vertices = std::move(vertices);
  MakeRoom(triples, *made);
  ForEachUsableTriple(triples, *made, [&](const Corners &corners) { MESHFaceSet_AddTriangle(corners, *made); });
  GiveBackRoom(*made);
  made->leftOut = triples.size() / 3 - made->triangles.size();
  mesh_UpdateNormalsAndBox(*made);
  ReplaceDeletedNeighbours(*made);
  mesh_MarkAll(*made);
  made->id = NextObjectId();
  mesh = std::move(made);
  return Status::Ok;
}

Status MESHFaceSet_CreateMeshFromPoints(std::string_view name, const ElemArray<Vec3> &points,
                                        const VertexNumbers &triples, Owned<Mesh> &mesh) {
  return MESHFaceSet_CreateMesh(name, triples, VerticesAt(points), mesh);
}

// Both list the edge, and the shorter list keeps the hub of a fan from being searched over and over.
MeshEdge *MESHFaceSet_FindEdge(const MeshVertex &a, const MeshVertex &b) {
  for (MeshEdge *edge : (a.edgeCount <= b.edgeCount ? a : b).Edges()) {
    const auto [start, end] = edge->vertices;
    if ((start == &a && end == &b) || (start == &b && end == &a)) return edge;
  }
  return nullptr;
}

// A closed mesh has half as many vertices as triangles.
FaceSet::FaceSet(int expectedTriangles) : points(GRID_CreateHashTable(expectedTriangles / 2)) {
  triples.elements.reserve(std::size_t{3} * std::max(expectedTriangles, 0));
}

int mesh_FindOrAddPoint(FaceSet &faces, const Vec3 &point) { return faces.points.FindOrAdd(point); }

void MESHFaceSet_AddCorners(const Triangle &corners, FaceSet &faces) {
  if (!std::ranges::all_of(corners, IsFinite)) {
    ++faces.leftOut;
    return;
  }
  for (const Vec3 &corner : corners) array_Append(mesh_FindOrAddPoint(faces, corner), faces.triples);
}

Status MESHFaceSet_CreateMesh(std::string_view name, FaceSet faces, Owned<Mesh> &mesh) {
  ElemArray<MeshVertex> vertices = VerticesAt(faces.points);
  faces.points = GRID_CreateHashTable(0);  // its memory is needed now
  Owned<Mesh> made;
  QX_TRY(MESHFaceSet_CreateMesh(name, faces.triples, std::move(vertices), made));
  if (std::ranges::none_of(made->triangles, &MeshTriangle::IsLive)) return Status::BadArgument;
  made->leftOut += faces.leftOut;
  mesh = std::move(made);
  return Status::Ok;
}
