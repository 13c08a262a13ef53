/*
 * Writes meshes to an archive and reads them back in three layouts. V1 and V2 store the whole
 * structure, deleted elements included, with slot numbers in place of pointers, and differ only in
 * how a position is written. V3 keeps just the corners and faces of the live triangles and leaves
 * it to MESHFaceSet_CreateMesh to build the mesh again. The V1 and V2 readers size the three
 * element arrays first and then fill vertices, edge lists, edges and triangles in that order,
 * since the records refer to slots of arrays that must no longer move.
 */
#include "cfiles/mesh/mesharchive.h"

#include <algorithm>

#include "cfiles/base/files/archive.h"
#include "cfiles/mesh/MESHFaceSet.h"

namespace {

using Index = std::int32_t;
constexpr Index kNoIndex = -1;

constexpr int kFloatPointBytes = 3 * sizeof(float);
constexpr int kLeastVertexBytes = kFloatPointBytes + 2 * sizeof(Index);
constexpr int kEdgeBytes = 6 * sizeof(Index);
constexpr int kTriangleBytes = 4 * sizeof(Index) + sizeof(Vec3);
constexpr int kFaceBytes = 3 * sizeof(Index);

// Flags that mean nothing outside a running program. With one of a search set, no search would find the element.
constexpr std::uint32_t kPassingVertexFlags =
    MeshVertex::kOwnsEdgeList | MeshVertex::kVisited | MeshVertex::kOffsetSearched;
constexpr std::uint32_t kPassingEdgeFlags = MeshEdge::kSilhouette | MeshEdge::kVisited | MeshEdge::kOffsetSearched;
constexpr std::uint32_t kPassingTriangleFlags = MeshTriangle::kVisited | MeshTriangle::kOffsetSearched;

// Writing.

void WriteHead(OutputFile &file, const Mesh &mesh) {
  archive_WriteText(mesh.name, kArchiveNameBytes, file);
  archive_WriteFlag(mesh.metric, file);
}

void WriteFloatPoint(OutputFile &file, const Vec3 &point) {
  archive_WriteAll(file, static_cast<float>(point.x), static_cast<float>(point.y), static_cast<float>(point.z));
}

void mesharchive_WriteVertexV1(OutputFile &file, const MeshVertex &vertex) {
  archive_WriteAll(file, vertex.position, vertex.edgeCount, vertex.flags);
}

void mesharchive_WriteVertexV2(OutputFile &file, const MeshVertex &vertex) {
  WriteFloatPoint(file, vertex.position);
  archive_WriteAll(file, vertex.edgeCount, vertex.flags);
}

// The lists follow one another without separators; the reader cuts them by the edge counts stored
// with the vertices. Counts of 2 and 3 give a total of 5, then two indices for the first vertex
// and three for the second.
void WriteEdgeLists(OutputFile &file, const Mesh &mesh) {
  std::int64_t total = 0;
  for (const MeshVertex &vertex : mesh.vertices) total += vertex.edgeCount;
  archive_WriteCount(total, file);
  for (const MeshVertex &vertex : mesh.vertices) {
    for (const MeshEdge *edge : vertex.Edges()) archive_Write(mesh_IndexOf(*edge, mesh), file);
  }
}

void mesharchive_WriteEdge(OutputFile &file, const MeshEdge &edge, const Mesh &mesh) {
  for (const MeshVertex *vertex : edge.vertices) archive_Write(mesh_IndexOf(*vertex, mesh), file);
  // Occupied slots move to the front: with an empty first slot and triangle 7 in the second, the
  // record holds 1, 7, -1. A deleted triangle still occupies its slot and is written.
  Index count = 0, triangles[] = {kNoIndex, kNoIndex};
  for (const MeshTriangle *triangle : edge.triangles) {
    if (triangle) triangles[count++] = mesh_IndexOf(*triangle, mesh);
  }
  archive_WriteAll(file, count, triangles[0], triangles[1], edge.flags & ~MeshEdge::kSilhouette);
}

void mesharchive_WriteTriangle(OutputFile &file, const MeshTriangle &triangle, const Mesh &mesh) {
  for (const MeshEdge *edge : triangle.edges) archive_Write(mesh_IndexOf(*edge, mesh), file);
  archive_WriteAll(file, triangle.normal, triangle.flags);
}

Status WriteStructure(OutputFile &file, const Mesh &mesh, void (*writeVertex)(OutputFile &, const MeshVertex &)) {
  WriteHead(file, mesh);
  archive_WriteAll(file, mesh.vertices.size(), mesh.edges.size(), mesh.triangles.size());
  for (const MeshVertex &vertex : mesh.vertices) writeVertex(file, vertex);
  WriteEdgeLists(file, mesh);
  for (const MeshEdge &edge : mesh.edges) mesharchive_WriteEdge(file, edge, mesh);
  for (const MeshTriangle &triangle : mesh.triangles) mesharchive_WriteTriangle(file, triangle, mesh);
  return file.status();
}

// For each vertex slot its number among the corners of live triangles, or kNoIndex.
std::vector<Index> NumberCorners(const Mesh &mesh) {
  // The first pass marks used slots with 0, the second replaces each mark by a running number.
  // With slots 0, 2 and 4 of five in use, the result is 0, -1, 1, -1, 2.
  std::vector<Index> numbers(mesh.vertices.size(), kNoIndex);
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    for (const MeshVertex *vertex : mesh_GetTriangleVertices(triangle)) numbers[mesh_IndexOf(*vertex, mesh)] = 0;
  }
  Index next = 0;
  for (Index &number : numbers) {
    if (number != kNoIndex) number = next++;
  }
  return numbers;
}

void mesharchive_WriteFaceV3(OutputFile &file, const MeshTriangle &triangle, const Mesh &mesh,
                             const std::vector<Index> &numbers) {
  // V3 stores no normals, so the order of the three numbers alone carries the orientation.
  for (const MeshVertex *vertex : mesh_GetTriangleVertices(triangle)) {
    archive_Write(numbers[mesh_IndexOf(*vertex, mesh)], file);
  }
}

// Reading.

Status Require(bool sound) { return sound ? Status::Ok : Status::ReadFailed; }

Status ReadHead(InputFile &file, std::string &name, bool &metric) {
  QX_TRY(archive_ReadText(name, kArchiveNameBytes, file));
  return archive_ReadFlag(metric, file);
}

Status ReadFloatPoint(InputFile &file, Vec3 &point) {
  float x = 0, y = 0, z = 0;
  QX_TRY(archive_ReadAll(file, x, y, z));
  point = {x, y, z};
  return Require(IsFinite(point));
}

template <class Element>
Status PointTo(Index index, ElemArray<Element> &elements, Element *&pointer) {
  QX_TRY(Require(elements.HasIndex(index)));
  pointer = &elements[index];
  return Status::Ok;
}

template <class Element>
Status ReadPointer(InputFile &file, ElemArray<Element> &elements, Element *&pointer) {
  Index index = kNoIndex;
  QX_TRY(archive_Read(index, file));
  return PointTo(index, elements, pointer);
}

Status ReadVertexTail(InputFile &file, MeshVertex &vertex) {
  QX_TRY(archive_ReadCount(vertex.edgeCount, sizeof(Index), file));
  QX_TRY(archive_Read(vertex.flags, file));
  // The mask is 0x2 + 0x8 + 0x10 = 0x1a, so stored flags of 0x13 keep only kMerged.
  vertex.flags &= ~kPassingVertexFlags;
  return Status::Ok;
}

Status mesharchive_ReadVertexV1(InputFile &file, MeshVertex &vertex) {
  QX_TRY(archive_Read(vertex.position, file));
  QX_TRY(Require(IsFinite(vertex.position)));
  return ReadVertexTail(file, vertex);
}

Status mesharchive_ReadVertexV2(InputFile &file, MeshVertex &vertex) {
  QX_TRY(ReadFloatPoint(file, vertex.position));
  return ReadVertexTail(file, vertex);
}

// Reads the edges of a vertex. The pool must have its room already, as vertices point into it.
Status ReadEdgeList(InputFile &file, MeshVertex &vertex, Mesh &mesh) {
  vertex.edgeList = mesh.incidencePool.end();
  // The count read with the vertex says how many indices to take; it restarts at 0 and grows only
  // with those accepted. In a mesh of 10 edges, the indices 4, 99, 6 leave a list of two. The bad
  // one is still consumed, which keeps the file in step for the next vertex.
  for (int left = std::exchange(vertex.edgeCount, 0); left > 0; --left) {
    Index index = kNoIndex;
    QX_TRY(archive_Read(index, file));
    if (!mesh.edges.HasIndex(index)) continue;
    array_Append(&mesh.edges[index], mesh.incidencePool);
    ++vertex.edgeCount;
  }
  return Status::Ok;
}

Status ReadEdgeLists(InputFile &file, Mesh &mesh) {
  int total = 0;
  QX_TRY(archive_ReadCount(total, sizeof(Index), file));
  std::int64_t sum = 0;
  for (const MeshVertex &vertex : mesh.vertices) sum += vertex.edgeCount;
  // Once the sum matches, the reservation covers every append to come, so the pool does not move
  // under the vertices' list pointers. The sum is 64 bits wide, as counts that each fit an int may
  // together exceed it.
  QX_TRY(Require(sum == total));
  array_Reserve(mesh.incidencePool, total);
  for (MeshVertex &vertex : mesh.vertices) QX_TRY(ReadEdgeList(file, vertex, mesh));
  return Status::Ok;
}

Status mesharchive_ReadEdge(InputFile &file, MeshEdge &edge, Mesh &mesh) {
  for (MeshVertex *&vertex : edge.vertices) QX_TRY(ReadPointer(file, mesh.vertices, vertex));
  Index count = 0, triangles[2] = {};
  QX_TRY(archive_ReadAll(file, count, triangles[0], triangles[1], edge.flags));
  edge.flags &= ~kPassingEdgeFlags;
  QX_TRY(Require(count >= 0 && count <= std::ssize(triangles)));
  // Only the first count entries are looked at, so the -1 in an unused place is not taken for a
  // bad index, and that slot stays null.
  for (int slot = 0; slot < count; ++slot) QX_TRY(PointTo(triangles[slot], mesh.triangles, edge.triangles[slot]));
  return Status::Ok;
}

// Edges 0-1, 1-2, 2-3 pass the first test but have four distinct vertices: the third edge does not
// fit the corners that mesh_GetTriangleVertices derives from the first two. Meant for live
// triangles, as the vertex count of a deleted one is 0 and tests nothing.
bool IsClosed(const MeshTriangle &triangle) {
  std::array<MeshVertex *, 6> distinct;
  return mesh_HasTraversalOrder(triangle) && mesh_CollectTriangleVertices(triangle, distinct) <= 3;
}

Status mesharchive_ReadTriangle(InputFile &file, MeshTriangle &triangle, Mesh &mesh) {
  for (MeshEdge *&edge : triangle.edges) QX_TRY(ReadPointer(file, mesh.edges, edge));
  QX_TRY(archive_ReadAll(file, triangle.normal, triangle.flags));
  triangle.flags &= ~kPassingTriangleFlags;
  // A deleted triangle may have any normal and shape, but its edge indices had to be in range like
  // those of a live one.
  return Require(!triangle.IsLive() || (IsFinite(triangle.normal) && IsClosed(triangle)));
}

Status ReadCountsAndMakeRoom(InputFile &file, Mesh &mesh) {
  int vertices = 0, edges = 0, triangles = 0;
  QX_TRY(archive_ReadCount(vertices, kLeastVertexBytes, file));
  QX_TRY(archive_ReadCount(edges, kEdgeBytes, file));
  QX_TRY(archive_ReadCount(triangles, kTriangleBytes, file));
  if (vertices == 0 || edges == 0 || triangles == 0) return Status::BadArgument;
  mesh.vertices.elements.resize(vertices);
  mesh.edges.elements.resize(edges);
  mesh.triangles.elements.resize(triangles);
  return Status::Ok;
}

// The box is not in the file. This one covers every vertex that is not merged, whether a live
// triangle uses it or not, whereas mesh_UpdateNormalsAndBox goes by triangles.
BoundingBox BoxOfLiveVertices(const Mesh &mesh) {
  BoundingBox box;
  for (const MeshVertex &vertex : mesh.vertices) {
    if (vertex.IsLive()) bbox_AddPoint(box, vertex.position);
  }
  return box;
}

// Edges must be read before triangles, because IsClosed compares the vertices of a triangle's
// edges. The caller's mesh is replaced only at the end, so a failure leaves it as it was.
Status ReadStructure(InputFile &file, Status (*readVertex)(InputFile &, MeshVertex &), Owned<Mesh> &mesh) {
  Owned<Mesh> made = MakeOwned<Mesh>();
  QX_TRY(ReadHead(file, made->name, made->metric));
  QX_TRY(ReadCountsAndMakeRoom(file, *made));
  for (MeshVertex &vertex : made->vertices) QX_TRY(readVertex(file, vertex));
  QX_TRY(ReadEdgeLists(file, *made));
  for (MeshEdge &edge : made->edges) QX_TRY(mesharchive_ReadEdge(file, edge, *made));
  for (MeshTriangle &triangle : made->triangles) QX_TRY(mesharchive_ReadTriangle(file, triangle, *made));
  made->box = BoxOfLiveVertices(*made);
  made->id = NextObjectId();
  mesh = std::move(made);
  return Status::Ok;
}

Status mesharchive_ReadFaceV3(InputFile &file, const ElemArray<MeshVertex> &vertices, VertexNumbers &triples) {
  for (int corner = 0; corner < 3; ++corner) {
    QX_TRY(archive_Read(array_Append(kNoIndex, triples), file));
    QX_TRY(Require(vertices.HasIndex(triples.back())));
  }
  return Status::Ok;
}

Status ReadFaceSet(InputFile &file, ElemArray<MeshVertex> &vertices, VertexNumbers &triples) {
  int vertexCount = 0, faceCount = 0;
  QX_TRY(archive_ReadCount(vertexCount, kFloatPointBytes, file));
  QX_TRY(archive_ReadCount(faceCount, kFaceBytes, file));
  // No faces at all is accepted, with or without vertices; faces without vertices have nothing to
  // refer to.
  if (faceCount > 0 && vertexCount == 0) return Status::BadArgument;
  vertices.elements.resize(vertexCount);
  for (MeshVertex &vertex : vertices) QX_TRY(ReadFloatPoint(file, vertex.position));
  triples.elements.reserve(std::size_t{3} * faceCount);
  for (int face = 0; face < faceCount; ++face) QX_TRY(mesharchive_ReadFaceV3(file, vertices, triples));
  return Status::Ok;
}

}  // namespace

Status mesharchive_WriteV1(OutputFile &file, const Mesh &mesh) {
  return WriteStructure(file, mesh, mesharchive_WriteVertexV1);
}

Status mesharchive_WriteV2(OutputFile &file, const Mesh &mesh) {
  return WriteStructure(file, mesh, mesharchive_WriteVertexV2);
}

Status mesharchive_WriteV3(OutputFile &file, const Mesh &mesh) {
  // Corners are derived from the first two edges and have no order unless these share a vertex, so
  // such a mesh is refused before anything is written.
  const auto isTorn = [](const MeshTriangle &face) { return face.IsLive() && !mesh_HasTraversalOrder(face); };
  if (std::ranges::any_of(mesh.triangles, isTorn)) return Status::BadArgument;
  const std::vector<Index> numbers = NumberCorners(mesh);
  WriteHead(file, mesh);
  // For the numbers 0, -1, 1, -1, 2 this is 5 - 2 = 3 corners. Their positions follow in slot
  // order, the order of the numbering, so number 0 is the first position written.
  archive_WriteCount(std::ssize(numbers) - std::ranges::count(numbers, kNoIndex), file);
  archive_WriteCount(std::ranges::count_if(mesh.triangles, &MeshTriangle::IsLive), file);
  for (const MeshVertex &vertex : mesh.vertices) {
    if (numbers[mesh_IndexOf(vertex, mesh)] != kNoIndex) WriteFloatPoint(file, vertex.position);
  }
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive()) mesharchive_WriteFaceV3(file, triangle, mesh, numbers);
  }
  return file.status();
}

Status mesharchive_ReadV1(InputFile &file, Owned<Mesh> &mesh) {
  return ReadStructure(file, mesharchive_ReadVertexV1, mesh);
}

Status mesharchive_ReadV2(InputFile &file, Owned<Mesh> &mesh) {
  return ReadStructure(file, mesharchive_ReadVertexV2, mesh);
}

Status mesharchive_ReadV3(InputFile &file, Owned<Mesh> &mesh) {
  std::string name;
  bool metric = false;
  ElemArray<MeshVertex> vertices;
  VertexNumbers triples;
  QX_TRY(ReadHead(file, name, metric));
  QX_TRY(ReadFaceSet(file, vertices, triples));
  if (triples.empty()) {
    // A mesh without live triangles is written with no faces and comes back as null with Ok, so
    // callers must test the pointer as well as the status.
    mesh.reset();
    return Status::Ok;
  }
  QX_TRY(MESHFaceSet_CreateMesh(name, triples, std::move(vertices), mesh));
  mesh->metric = metric;
  return Status::Ok;
}
