#include "cfiles/mesh/MESHFaceSet.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <set>

namespace {

using Corners = std::array<MeshVertex *, 3>;

// Calls `visit(i, j, k)` for every triple of three different numbers within the table.
template <class Visit>
void ForEachUsableTriple(const VertexNumbers &triples, int vertexCount, Visit &&visit) {
  for (int first = 0; first + 2 < triples.size(); first += 3) {
    const int i = triples[first], j = triples[first + 1], k = triples[first + 2];
    if (i != j && j != k && k != i && (i | j | k) >= 0 && std::max({i, j, k}) < vertexCount) visit(i, j, k);
  }
}

// Calls `visit(lower, higher)` with the numbers at the ends of each triangle's sides.
template <class Visit>
void ForEachSide(const VertexNumbers &triples, int vertexCount, Visit &&visit) {
  const auto side = [&](int a, int b) { visit(std::min(a, b), std::max(a, b)); };
  ForEachUsableTriple(triples, vertexCount, [&](int i, int j, int k) { side(i, j), side(j, k), side(k, i); });
}

// How many edges each vertex will have. Found on the numbers alone, which is cheap, so that the mesh's large arrays can
// be made once and of the right size.
std::vector<int> CountEdges(const VertexNumbers &triples, int vertexCount) {
  std::vector<int> next(vertexCount + 1);  // where a vertex's higher neighbours go; in the end, where they stop
  ForEachSide(triples, vertexCount, [&](int lower, int) { ++next[lower + 1]; });
  std::partial_sum(next.begin(), next.end(), next.begin());
  std::vector<int> neighbours(next.back());
  ForEachSide(triples, vertexCount, [&](int lower, int higher) { neighbours[next[lower]++] = higher; });

  std::vector<int> counts(vertexCount), lastJoinedTo(vertexCount, -1);
  for (int lower = 0, side = 0; lower < vertexCount; ++lower) {
    for (; side < next[lower]; ++side) {
      const int higher = neighbours[side];
      if (std::exchange(lastJoinedTo[higher], lower) != lower) ++counts[lower], ++counts[higher];
    }
  }
  return counts;
}

void MakeRoom(const VertexNumbers &triples, Mesh &mesh) {
  const std::vector<int> counts = CountEdges(triples, mesh.vertices.size());
  const std::size_t edgeEnds = std::accumulate(counts.begin(), counts.end(), std::size_t{0});
  array_Reserve(mesh.triangles, triples.size() / 3);
  array_Reserve(mesh.edges, static_cast<int>(edgeEnds / 2));
  array_Reserve(mesh.incidencePool, static_cast<int>(edgeEnds));
  mesh.incidencePool.elements.resize(edgeEnds);
  MeshEdge **list = mesh.incidencePool.data();
  for (int i = 0; i < mesh.vertices.size(); list += counts[i++]) mesh.vertices[i] = {mesh.vertices[i].position, list};
}

MeshEdge &FindOrAddEdge(MeshVertex &start, MeshVertex &end, Mesh &mesh) {
  if (MeshEdge *found = MESHFaceSet_FindEdge(start, end)) return *found;
  MeshEdge &edge = array_Append({{&start, &end}}, mesh.edges);
  for (MeshVertex *vertex : edge.vertices) vertex->edgeList[vertex->edgeCount++] = &edge;
  return edge;
}

Corners LowestFirst(Corners corners) {
  std::ranges::rotate(corners, std::ranges::min_element(corners));
  return corners;
}

bool HasCorners(const MeshTriangle *triangle, const Corners &corners) {
  if (!triangle) return false;
  const auto [p, q, r] = mesh_GetTriangleVertices(*triangle);
  const auto given = std::tie(corners[0], corners[1], corners[2]);
  return given == std::tie(p, q, r) || given == std::tie(q, r, p) || given == std::tie(r, p, q);
}

// Whether another triangle at this side has the same corners. `unrecorded` has the triangles that found one of their
// edges full, as they do where bodies touch.
bool IsRepeated(const Corners &corners, const MeshEdge &side, const std::set<Corners> &unrecorded) {
  return HasCorners(side.triangles[0], corners) || HasCorners(side.triangles[1], corners) ||
         (side.triangles[1] && unrecorded.contains(LowestFirst(corners)));
}

void MESHFaceSet_AddTriangle(const Corners &corners, Mesh &mesh, std::set<Corners> &unrecorded) {
  const auto [p, q, r] = corners;
  MeshEdge &first = FindOrAddEdge(*p, *q, mesh);
  if (IsRepeated(corners, first, unrecorded)) return;
  MeshTriangle &triangle =
      array_Append({{&first, &FindOrAddEdge(*q, *r, mesh), &FindOrAddEdge(*r, *p, mesh)}}, mesh.triangles);
  for (MeshEdge *edge : triangle.edges) {
    if (!mesh_AttachTriangle(triangle, *edge)) unrecorded.insert(LowestFirst(corners));
  }
}

// Gives live triangles the places at their edges that went to triangles without area. Otherwise an edge would not know
// the live triangle that came later, nor guard it.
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
  ElemArray<MeshVertex> &table = made->vertices;
  std::set<Corners> unrecorded;
  ForEachUsableTriple(triples, table.size(), [&](int i, int j, int k) {
    MESHFaceSet_AddTriangle({&table[i], &table[j], &table[k]}, *made, unrecorded);
  });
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

// The edge between the two vertices, or null. Both list the edge, and the shorter list keeps the hub of a fan from
// being searched over and over.
MeshEdge *MESHFaceSet_FindEdge(const MeshVertex &a, const MeshVertex &b) {
  for (MeshEdge *edge : (a.edgeCount <= b.edgeCount ? a : b).Edges()) {
    const auto [start, end] = edge->vertices;
    if ((start == &a && end == &b) || (start == &b && end == &a)) return edge;
  }
  return nullptr;
}

// A closed mesh has half as many vertices as triangles, an open one a few more.
FaceSet::FaceSet(int expectedTriangles) : points(GRID_CreateHashTable(expectedTriangles / 2 + expectedTriangles / 64)) {
  array_Reserve(triples, 3 * std::min(expectedTriangles, INT_MAX / 3));
}

// Most corners repeat, bit for bit, one that came a little earlier, so the recent points are tried first. No stored
// point is near another, so an equal one is the right one.
int mesh_FindOrAddPoint(FaceSet &faces, const Vec3 &point) {
  constexpr std::uint64_t kOddMultiplier = 0x9e3779b97f4a7c15;
  std::uint64_t hash = 0;
  for (const double coordinate : {point.x, point.y, point.z}) {
    hash = std::rotl((hash ^ std::bit_cast<std::uint64_t>(coordinate)) * kOddMultiplier, 16);
  }
  int &recent = faces.recent[hash % FaceSet::kRecentSlots];
  if (recent >= faces.points.size() || faces.points[recent] != point) recent = faces.points.FindOrAdd(point);
  return recent;
}

void MESHFaceSet_NoteUnreadable(FaceSet &faces) {
  ++faces.leftOut;
  faces.cutShort = true;
}

void MESHFaceSet_AddCorners(const Triangle &corners, FaceSet &faces) {
  if (!std::ranges::all_of(corners, IsFinite)) return MESHFaceSet_NoteUnreadable(faces);
  for (const Vec3 &corner : corners) array_Append(mesh_FindOrAddPoint(faces, corner), faces.triples);
}

Status MESHFaceSet_CreateMesh(std::string_view name, FaceSet faces, Owned<Mesh> &mesh) {
  ElemArray<MeshVertex> vertices = VerticesAt(faces.points);
  faces.points = GRID_CreateHashTable(0);  // its memory is needed now
  Owned<Mesh> made;
  QX_TRY(MESHFaceSet_CreateMesh(name, faces.triples, std::move(vertices), made));
  if (std::ranges::none_of(made->triangles, &MeshTriangle::IsLive)) return Status::BadArgument;
  made->leftOut += faces.leftOut;
  made->cutShort = faces.cutShort;
  mesh = std::move(made);
  return Status::Ok;
}
