// One mesh inside a binary file, in three layouts. All begin with the name (129 bytes) and the unit flag.
//
//   V1   the whole structure, dead elements too, with indices for pointers:
//          the counts of vertices, edges and triangles
//          each vertex     double x, y, z; the number of its edges; flags
//          the sum of those numbers, and the edges of one vertex after the other
//          each edge       two vertices; the number of its triangles; two triangles, -1 for none; flags
//          each triangle   three edges; the normal as doubles; flags
//   V2   the same with float coordinates
//   V3   a face set: the counts of vertices and faces, float x, y, z of each vertex, three vertices of each face
//
// Counts and indices are int32. The readers give ReadFailed for a file that ends early, a count that it cannot hold, an
// index outside its array, a number that is not finite, and a live triangle whose edges do not close.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/mesh/mesh.h"

// How many bytes the name of a mesh or a geometry takes, the closing zero included.
inline constexpr int kArchiveNameBytes = 129;

Status mesharchive_WriteV1(OutputFile &file, const Mesh &mesh);
Status mesharchive_WriteV2(OutputFile &file, const Mesh &mesh);
// Only the live triangles and their vertices. BadArgument, before the first byte, when one has no traversal order.
Status mesharchive_WriteV3(OutputFile &file, const Mesh &mesh);

// BadArgument when a count is 0. An edge that a vertex lists but the mesh lacks is dropped from that list.
Status mesharchive_ReadV1(InputFile &file, Owned<Mesh> &mesh);
Status mesharchive_ReadV2(InputFile &file, Owned<Mesh> &mesh);
// Null when there are no faces; BadArgument for faces without vertices.
Status mesharchive_ReadV3(InputFile &file, Owned<Mesh> &mesh);
