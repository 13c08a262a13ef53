/*
 * Builds, copies and updates the linked vertex, edge and triangle arrays of a mesh. Loose
 * triangles enter through mesh_Create and mesh_AddTriangle, which give each one its own three
 * vertices and three edges in arrays reserved beforehand, so that the pointers between them hold.
 * Edge lists are slices of one shared pool; mesh_PackEdgeLists rebuilds it, and mesh_Copy uses
 * that to detach a copy from its source. Deletion only sets a flag, so the queries further down
 * test for live elements.
 */
#include "cfiles/mesh/mesh.h"

#include <algorithm>
#include <climits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/MOFF.h"
#include "cfiles/trace/splines/NlibInterface.h"

namespace {

constexpr int kEdgeEndsPerTriangle = 6;

MeshVertex &AddLooseVertex(const Vec3 &position, Mesh &mesh) {
  bbox_AddPoint(mesh.box, position);
  return array_Append({position}, mesh.vertices);
}

MeshEdge &AddLooseEdge(MeshVertex &start, MeshVertex &end, MeshTriangle &triangle, Mesh &mesh) {
  return array_Append({{&start, &end}, {&triangle, nullptr}}, mesh.edges);
}

// The list is the address of its first entry plus a count, so the two appends must follow each
// other directly and the pool must not move.
void ListEdges(MeshVertex &vertex, MeshEdge &first, MeshEdge &second, Mesh &mesh) {
  vertex.edgeList = &array_Append(&first, mesh.incidencePool);
  array_Append(&second, mesh.incidencePool);
  vertex.edgeCount = 2;
}

// Turns pointers into one array into pointers to the same slots of another.
template <class Pointers, class Element>
void Repoint(Pointers &pointers, const ElemArray<Element> &from, ElemArray<Element> &to) {
  // The distance from the start of the old array is the slot number: a pointer to slot 5 there
  // becomes one to slot 5 here.
  for (Element *&pointer : pointers) {
    if (pointer) pointer = to.data() + (pointer - from.data());
  }
}

template <class Element>
void SetMarks(ElemArray<Element> &elements, MeshMark mark) {
  for (Element &element : elements) element.mark = mark;
}

void SetAllMarks(Mesh &mesh, MeshMark mark) {
  SetMarks(mesh.vertices, mark);
  SetMarks(mesh.edges, mark);
  SetMarks(mesh.triangles, mark);
  mesh.mark = mark;
}

void Delete(MeshTriangle &triangle, const Vec3 &normal) {
  triangle.flags |= MeshTriangle::kDeleted;
  triangle.normal = normal;
}

// For (0,0,0), (2,0,0), (0,2,0) the cross product is (0,0,4). Its length 4 is twice the area, and
// dividing by it gives the unit normal. Sides are compared squared, which saves the roots; an
// infinite or NaN result fails the test and deletes the triangle.
void UpdateNormal(MeshTriangle &triangle, const Triangle &corners) {
  const Vec3 first = corners[1] - corners[0], second = corners[2] - corners[1], normal = Cross(first, second);
  const double twiceArea = Length(normal);
  const bool hasSides = std::min(Dot(first, first), Dot(second, second)) > Square(kZeroTolerance);
  if (hasSides && twiceArea > kZeroTolerance && std::isfinite(twiceArea)) {
    triangle.normal = normal / twiceArea;
  } else {
    Delete(triangle, kAxisZ);
  }
}

}  // namespace

Mesh::Mesh() = default;
Mesh::~Mesh() {
  if (sourceFace) sourceFace->Unlink();
}

void mesh_Free(Mesh *&mesh) { delete std::exchange(mesh, nullptr); }

Owned<Mesh> mesh_Create(std::string_view name, int capacity) {
  // The pool's six entries per triangle are the largest product below, so this bound keeps all of
  // them within int. The default of 10000 reserves 60000 entries.
  if (capacity > INT_MAX / kEdgeEndsPerTriangle) throw std::bad_alloc();
  Owned<Mesh> mesh = MakeOwned<Mesh>();
  mesh->id = NextObjectId();
  mesh_SetName(*mesh, name);
  mesh->freeSlots = capacity > 0 ? capacity : kDefaultMeshCapacity;
  array_Reserve(mesh->triangles, mesh->freeSlots);
  array_Reserve(mesh->edges, 3 * mesh->freeSlots);
  array_Reserve(mesh->vertices, 3 * mesh->freeSlots);
  array_Reserve(mesh->incidencePool, kEdgeEndsPerTriangle * mesh->freeSlots);
  return mesh;
}

void mesh_SetName(Mesh &mesh, std::string_view name) { mesh.name = name.substr(0, Mesh::kMaxNameLength); }

Status mesh_AddTriangle(const Triangle &corners, const Vec3 &normal, Mesh &mesh) {
  if (mesh.freeSlots == 0) return Status::BadArgument;
  --mesh.freeSlots;
  MeshVertex &p = AddLooseVertex(corners[0], mesh);
  MeshVertex &q = AddLooseVertex(corners[1], mesh);
  MeshVertex &r = AddLooseVertex(corners[2], mesh);
  MeshTriangle &triangle = array_Append({.normal = normal}, mesh.triangles);
  MeshEdge &pq = AddLooseEdge(p, q, triangle, mesh);
  MeshEdge &qr = AddLooseEdge(q, r, triangle, mesh);
  MeshEdge &pr = AddLooseEdge(p, r, triangle, mesh);
  // The first two edges share q, so mesh_GetTriangleVertices returns p, q, r, although pr is
  // stored against that direction.
  triangle.edges = {&pq, &qr, &pr};
  ListEdges(p, pq, pr, mesh);
  ListEdges(q, pq, qr, mesh);
  ListEdges(r, qr, pr, mesh);
  return Status::Ok;
}

Status mesh_Copy(const Mesh &mesh, Owned<Mesh> &copy) {
  if (mesh.triangles.empty() || mesh.edges.empty() || mesh.vertices.empty()) return Status::BadArgument;
  Owned<Mesh> made = MakeOwned<Mesh>();
  made->name = mesh.name;
  made->metric = mesh.metric;
  made->box = mesh.box;
  made->vertices.elements = mesh.vertices.elements;
  made->edges.elements = mesh.edges.elements;
  made->triangles.elements = mesh.triangles.elements;
  // The copied vertices still point into the source's pool. Packing gives the copy a pool of its
  // own, whose entries name the source's edges until the next line redirects them; before packing
  // there would be nothing to redirect.
  mesh_PackEdgeLists(*made);
  Repoint(made->incidencePool, mesh.edges, made->edges);
  for (MeshEdge &edge : made->edges) {
    Repoint(edge.vertices, mesh.vertices, made->vertices);
    Repoint(edge.triangles, mesh.triangles, made->triangles);
  }
  for (MeshTriangle &triangle : made->triangles) Repoint(triangle.edges, mesh.edges, made->edges);
  SetAllMarks(*made, 0);
  copy = std::move(made);
  return Status::Ok;
}

void mesh_UpdateNormalsAndBox(Mesh &mesh) {
  BoundingBox box;
  for (MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    std::array<MeshVertex *, 6> distinct;
    // A triangle with fewer than three distinct corners is deleted before it reaches the box; one
    // with three corners but no area is deleted after they were added.
    if (mesh_CollectTriangleVertices(triangle, distinct) != 3) {
      Delete(triangle, {});
      continue;
    }
    const Triangle corners = mesh_GetTriangleCorners(triangle);
    for (const Vec3 &corner : corners) bbox_AddPoint(box, corner);
    UpdateNormal(triangle, corners);
  }
  mesh.box = box;
}

void mesh_MarkAll(Mesh &mesh) { SetAllMarks(mesh, kResetMark); }

void mesh_PackEdgeLists(Mesh &mesh) {
  std::size_t total = 0;
  for (const MeshVertex &vertex : mesh.vertices) total += vertex.edgeCount;
  // The new pool is filled before it replaces the old one, in which the lists being copied may
  // lie. Counts of 2, 3 and 2 put the lists at 0, 2 and 5. Moving the vector keeps its buffer, so
  // the new list pointers stay good.
  std::vector<MeshEdge *> pool(total);
  MeshEdge **next = pool.data();
  for (MeshVertex &vertex : mesh.vertices) {
    std::copy_n(vertex.edgeList, vertex.edgeCount, next);
    vertex.edgeList = std::exchange(next, next + vertex.edgeCount);
  }
  mesh.incidencePool.elements = std::move(pool);
}

bool mesh_HasTraversalOrder(const MeshTriangle &triangle) {
  const auto [a0, a1] = triangle.edges[0]->vertices;
  const auto [b0, b1] = triangle.edges[1]->vertices;
  return a0 == b0 || a0 == b1 || a1 == b0 || a1 == b1;
}

int mesh_CollectTriangleVertices(const MeshTriangle &triangle, std::array<MeshVertex *, 6> &vertices) {
  if (!triangle.IsLive()) return 0;
  int count = 0;
  for (const MeshEdge *edge : triangle.edges) {
    for (MeshVertex *vertex : edge->vertices) {
      if (std::count(vertices.begin(), vertices.begin() + count, vertex) == 0) vertices[count++] = vertex;
    }
  }
  return count;
}

BoundingBox mesh_TriangleBBox(const MeshTriangle &triangle) { return tri_Box(mesh_GetTriangleCorners(triangle)); }

Vec3 mesh_TriangleCentroid(const MeshTriangle &triangle) {
  const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
  return (p->position + q->position + r->position) * (1.0 / 3);
}

// A slot with a deleted triangle counts as free and is overwritten. The triangle's own edges are
// left for the caller to set.
bool mesh_AttachTriangle(MeshTriangle &triangle, MeshEdge &edge) {
  const auto slot = std::ranges::find_if_not(edge.triangles, mesh_IsLiveTriangle);
  if (slot == edge.triangles.end()) return false;
  *slot = &triangle;
  return true;
}

bool mesh_IsVertexUsed(const MeshVertex &vertex) {
  const auto isUsed = [](const MeshEdge *edge) { return edge->IsLive() && mesh_CountLiveTriangles(*edge) > 0; };
  return vertex.IsLive() && std::ranges::any_of(vertex.Edges(), isUsed);
}
