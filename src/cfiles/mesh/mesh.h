// The triangle mesh: the surface on which the whole toolpath engine works.
//
// Vertices know their edges, edges their two vertices and up to two triangles, triangles their three edges. The three
// arrays never move or shrink once a mesh is built, so pointers to elements are good for its life. What is deleted or
// merged away stays in its slot with a flag, and stays in the lists of its neighbours: ask IsLive().
//
// There are two ways to a mesh: from corners that are numbered already, or can be as they come (MESHFaceSet.h, the
// leaner one), and from loose triangles:
//
//   Owned<Mesh> mesh = mesh_Create("Lid", 2);
//   QX_TRY(mesh_AddTriangle({a, b, c}, kAxisZ, *mesh));
//   QX_TRY(mesh_AddTriangle({a, c, d}, kAxisZ, *mesh));
//   mesh_Finish(*mesh);
//
// Only finished meshes are handed on. Questions are in meshquery.h, moves in meshtransform.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/containers/owned.h"
#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/objectid.h"
#include "cfiles/mesh/TRI.h"

struct MeshEdge;
struct MeshTriangle;
struct MeshOffsets;
class NurbsFace;

// A search that writes the geometry's current mark (geom_NextMark) into what it examines has nothing to clean up; one
// that uses a "visited" or "searched" flag must clear it again.
// Marks are wide because running out of them costs a walk over every element.
using MeshMark = std::uint32_t;
inline constexpr MeshMark kResetMark = 1;

// The flags' numbers are stored in files.
struct MeshVertex {
  enum Flag : std::uint32_t {
    kMerged = 0x1,  // another vertex took its place
    kVisited = 0x2,
    kHasOffset = 0x4,
    kOwnsEdgeList = 0x8,  // only in files; here every list lies in the mesh's pool
    kOffsetSearched = 0x10,
  };

  Vec3 position;
  MeshEdge **edgeList = nullptr;
  int edgeCount = 0;
  MeshMark mark = 0;
  std::uint32_t flags = 0;

  bool IsLive() const { return !(flags & kMerged); }
  std::span<MeshEdge *const> Edges() const { return {edgeList, static_cast<std::size_t>(edgeCount)}; }
};

struct MeshEdge {
  enum Flag : std::uint32_t {
    kDeleted = 0x1,
    kVisited = 0x2,
    kSilhouette = 0x4,  // not stored in files
    kHasOffset = 0x8,
    kOffsetSearched = 0x10,
    kFolded = 0x20,  // seen from above, its faces do not lie on opposite sides of it
  };

  std::array<MeshVertex *, 2> vertices{};
  std::array<MeshTriangle *, 2> triangles{};  // the second is null on a boundary; either may be a deleted one
  MeshMark mark = 0;
  std::uint32_t flags = 0;

  bool IsLive() const { return !(flags & kDeleted); }
  const Vec3 &Start() const { return vertices[0]->position; }
  const Vec3 &End() const { return vertices[1]->position; }
  MeshVertex *OtherVertex(const MeshVertex &vertex) const { return vertices[vertices[0] == &vertex]; }
  MeshTriangle *OtherTriangle(const MeshTriangle &triangle) const { return triangles[triangles[0] == &triangle]; }
};

struct MeshTriangle {
  enum Flag : std::uint32_t {
    kDeleted = 0x1,  // also one without area
    kVisited = 0x2,
    kOffsetSearched = 0x4,
  };

  std::array<MeshEdge *, 3> edges{};  // their order is the orientation, however each stores its vertices
  Vec3 normal;                        // of unit length while it is live; by the right-hand rule
  MeshMark mark = 0;
  std::uint32_t flags = 0;

  bool IsLive() const { return !(flags & kDeleted); }
};

struct Mesh;
void mesh_Free(Mesh *&mesh);

struct Mesh {
  static constexpr auto kFree = &mesh_Free;
  static constexpr int kMaxNameLength = 131;

  Mesh();
  ~Mesh();

  ObjectId id = 0;  // renewed by every change; a copy has 0 until it is changed
  std::string name;
  bool metric = false;
  ElemArray<MeshVertex> vertices;
  ElemArray<MeshEdge> edges;
  ElemArray<MeshTriangle> triangles;
  PtrArray<MeshEdge> incidencePool;  // the vertices' edge lists, one after the other
  Owned<MeshOffsets> offsets;        // for one tool; null until MOFF_OffsetMesh
  BoundingBox box{{}, {}};
  MeshMark mark = 0;
  NurbsFace *sourceFace = nullptr;  // the face that it shows, if any; not stored in files
  int freeSlots = 0;                // how many more triangles mesh_AddTriangle takes
  int leftOut = 0;                  // triangles of its source that got no slot: repeated, collapsed, not finite
  bool cutShort = false;            // its file is damaged or ends too early: more may be missing
  bool transformIgnored = false;    // its file moves, turns or scales something, and that was not followed
};

// Building from loose triangles.

inline constexpr int kDefaultMeshCapacity = 10000;

// With room for `capacity` triangles; the default for 0 or less.
Owned<Mesh> mesh_Create(std::string_view name, int capacity = 0);

// Cuts the name to Mesh::kMaxNameLength.
void mesh_SetName(Mesh &mesh, std::string_view name);

// Adds three vertices, three edges and the triangle. BadArgument, and nothing changes, when there is no room: a mesh
// that is finished, copied or read has none.
Status mesh_AddTriangle(const Triangle &corners, const Vec3 &normal, Mesh &mesh);

// Merges corners within kPointTolerance on each axis into the oldest; deletes collapsed, repeated and arealess
// triangles; lets neighbours share one edge (further bodies that touch along it keep theirs); updates normals and box.
void mesh_Finish(Mesh &mesh);

// The whole mesh.

// Without offsets and marks. BadArgument for a mesh without triangles, edges or vertices.
Status mesh_Copy(const Mesh &mesh, Owned<Mesh> &copy);

// Deletes the triangles that have no area; their corners still count for the box.
void mesh_UpdateNormalsAndBox(Mesh &mesh);

// Sets every mark to kResetMark.
void mesh_MarkAll(Mesh &mesh);

// For builders: moves the vertices' edge lists, wherever they lie, into a new pool without gaps.
void mesh_PackEdgeLists(Mesh &mesh);

inline BoundingBox mesh_GetBBox(const Mesh &mesh) { return mesh.box; }

inline int mesh_IndexOf(const MeshVertex &vertex, const Mesh &mesh) { return int(&vertex - mesh.vertices.data()); }
inline int mesh_IndexOf(const MeshEdge &edge, const Mesh &mesh) { return int(&edge - mesh.edges.data()); }
inline int mesh_IndexOf(const MeshTriangle &face, const Mesh &mesh) { return int(&face - mesh.triangles.data()); }

// One element.

// Whether the first two edges share a vertex, without which the corners have no order. Every builder sees to it; a
// reader that takes edges from a file must check it.
bool mesh_HasTraversalOrder(const MeshTriangle &triangle);

// Counter-clockwise, seen from where the normal points. Edge i joins vertex i and the next.
inline std::array<MeshVertex *, 3> mesh_GetTriangleVertices(const MeshTriangle &triangle) {
  const auto [a0, a1] = triangle.edges[0]->vertices;
  const auto [b0, b1] = triangle.edges[1]->vertices;
  if (a1 == b0 || a1 == b1) return {a0, a1, a1 == b0 ? b1 : b0};
  return {a1, a0, a0 == b0 ? b1 : b0};
}

inline Triangle mesh_GetTriangleCorners(const MeshTriangle &triangle) {
  const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
  return {p->position, q->position, r->position};
}

// The distinct vertices as its edges name them, which is not the traversal order. Returns how many: 0 for a deleted
// triangle, 3 for a live one.
int mesh_CollectTriangleVertices(const MeshTriangle &triangle, std::array<MeshVertex *, 6> &vertices);

inline Vec3 mesh_GetTriangleNormal(const MeshTriangle &triangle) { return triangle.normal; }
// The normal of the side that a tool from above meets.
inline Vec3 mesh_UpwardNormal(const MeshTriangle &face) { return face.normal.z < 0 ? -face.normal : face.normal; }
BoundingBox mesh_TriangleBBox(const MeshTriangle &triangle);
Vec3 mesh_TriangleCentroid(const MeshTriangle &triangle);

// For an edge's slots, which may be empty.
inline bool mesh_IsLiveTriangle(const MeshTriangle *triangle) { return triangle && triangle->IsLive(); }
inline int mesh_CountLiveTriangles(const MeshEdge &edge) {
  return mesh_IsLiveTriangle(edge.triangles[0]) + mesh_IsLiveTriangle(edge.triangles[1]);
}

// For builders: enters the triangle into the first slot that holds no live one; false when both do.
bool mesh_AttachTriangle(MeshTriangle &triangle, MeshEdge &edge);

// Whether it is live and a corner of a live triangle.
bool mesh_IsVertexUsed(const MeshVertex &vertex);
