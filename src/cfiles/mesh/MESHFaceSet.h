// Meshes from face sets: a table of vertices, and three of their numbers for each triangle. Neighbours are found by
// number, not by position, and the mesh comes out finished.
//
// A reader whose format repeats the corners lets a FaceSet number them:
//
//   FaceSet faces;
//   while (...) MESHFaceSet_AddCorners({a, b, c}, faces);
//   QX_TRY(MESHFaceSet_CreateMesh(name, std::move(faces), mesh));
#pragma once

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/near/pointhash.h"

using VertexNumbers = ElemArray<std::int32_t>;

// A triangle keeps the orientation of its triple. Left out, and counted in Mesh::leftOut, are triples with a number
// twice or outside the table, and those that repeat a triangle in the same rotation. An edge records its first two
// triangles; further ones only refer to it. Only the positions of the vertices count.
// BadArgument when either array is empty.
Status MESHFaceSet_CreateMesh(std::string_view name, const VertexNumbers &triples, ElemArray<MeshVertex> vertices,
                              Owned<Mesh> &mesh);
Status MESHFaceSet_CreateMeshFromPoints(std::string_view name, const ElemArray<Vec3> &points,
                                        const VertexNumbers &triples, Owned<Mesh> &mesh);

// Null when the two are not joined.
MeshEdge *MESHFaceSet_FindEdge(const MeshVertex &a, const MeshVertex &b);

// A face set that is being collected.
struct FaceSet {
  explicit FaceSet(int expectedTriangles = 0);  // knowing it only saves time

  PointHash points;
  VertexNumbers triples;
  int leftOut = 0;  // this and the next pass to the mesh
  bool cutShort = false;

  static constexpr std::size_t kRecentSlots = 16384;
  std::vector<int> recent = std::vector<int>(kRecentSlots);  // numbers lately given out, by a hash of the point
};

// The number of the oldest point within kPointTolerance on each axis, or else of the new one.
int mesh_FindOrAddPoint(FaceSet &faces, const Vec3 &point);

// A triangle whose numbers can't be read is left out, and the part has a hole there that nobody sees.
void MESHFaceSet_NoteUnreadable(FaceSet &faces);
// Notes one with a coordinate that is not finite.
void MESHFaceSet_AddCorners(const Triangle &corners, FaceSet &faces);

// BadArgument when no triangle with an area is left.
Status MESHFaceSet_CreateMesh(std::string_view name, FaceSet faces, Owned<Mesh> &mesh);
