// Mesh offsets: where the tip of one tool can stand, its axis along Z, while the tool rests on an element of a mesh.
//
// A triangle has a vector that moves it to those places; an edge that the tool can touch on its own has a rectangle
// around them, seen from above, and such a vertex a circle. The promise: wherever the tool is lowered onto the mesh,
// the element that stops it has a record that covers that place. Rectangles and circles may cover more.
//
// The records hang on the mesh, the grid (GRID.h) finds them by place, and the drop cutter evaluates them.
#pragma once

#include "cfiles/base/containers/darray.h"
#include "cfiles/mesh/mesh.h"

struct Geom;
struct MillToolRecord;

// Records point straight to their element's vertices: on a large part every step from triangle to edge to vertex is a
// wait for memory.
struct TriangleOffset {
  MeshTriangle *triangle = nullptr;
  Vec3 vector;  // from the contact point to the tip; zero for a deleted triangle
  std::array<MeshVertex *, 3> corners{};
};

// Seen from above and measured from the edge's start: s runs along the edge, w to its left.
struct EdgeOffset {
  MeshEdge *edge = nullptr;
  float s0 = 0, s1 = 0, w0 = 0, w1 = 0;
  std::array<MeshVertex *, 2> ends{};
};

struct VertexOffset {
  MeshVertex *vertex = nullptr;
  float x = 0, y = 0, radius = 0;

  Vec3 Centre() const { return {x, y, 0}; }
};

struct MeshOffsets {
  DArray<TriangleOffset> triangles;  // one for every slot of the mesh, in order
  DArray<EdgeOffset> edges;          // of the edges flagged kHasOffset
  DArray<VertexOffset> vertices;     // of the vertices flagged kHasOffset
  ObjectId id = 0;
  bool complete = false;  // false after a computation that failed or was cancelled; no grid takes such offsets
  double reach = 0;       // the tool's largest radius: no tip stands farther from the mesh, seen from above
  double depth = 0;       // no moved triangle lies farther below its own
};

// Computes the records into `offsets`, normally the mesh's own, which is made or used again; then it and the mesh get
// new ids. The tolerance bounds the steps in which the tool is rolled over an edge.
// BadTolerances unless that lies between 0 and twice the tool's largest radius; Aborted when the user cancels.
Status MOFF_OffsetMesh(double tolerance, const MillToolRecord &tool, Mesh &mesh, Owned<MeshOffsets> &offsets);

inline void MOFF_FreeOffsets(Owned<MeshOffsets> &offsets) { offsets.reset(); }

// The single records. Those of an edge and a vertex are false where the tool can't touch the element on its own.
Vec3 MOFF_TriangleOffset(const MillToolRecord &tool, const MeshTriangle &triangle);
// Also sets MeshEdge::kFolded on a folded edge.
[[nodiscard]] bool MOFF_EdgeOffset(double stepAngle, const MillToolRecord &tool, MeshEdge &edge, EdgeOffset &record);
// Goes by the flags of the vertex's edges, which must have been offset before.
[[nodiscard]] bool MOFF_VertexOffset(const MillToolRecord &tool, const MeshVertex &vertex, Vec3 &centre,
                                     double &radius);

struct OffsetTriangle {
  Triangle contacts;  // the triangle itself
  Triangle tips;      // moved by its vector
};

inline OffsetTriangle MOFF_TriangleOffsetPoints(const TriangleOffset &record) {
  const Triangle c{record.corners[0]->position, record.corners[1]->position, record.corners[2]->position};
  return {c, {c[0] + record.vector, c[1] + record.vector, c[2] + record.vector}};
}

// The corners (s0, w0), (s0, w1), (s1, w0), (s1, w1), at the height of the edge's start: the outline runs 0, 1, 3, 2.
std::array<Vec3, 4> MOFF_EdgeOffsetQuad(const EdgeOffset &record);

// Logs the memory that the offsets of all its meshes take.
void MOFF_LogStatistics(const Geom &geom);
