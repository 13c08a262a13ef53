// Curves from a finished mesh: chosen edges, chained end to end into polylines. A chain starts along the first edge not
// yet used, goes on with the earliest edge at its end, and stops when it is back at its start or nothing goes on. Round
// a flat area it keeps to the edges that begin there.
//
// The chains are appended to the list, and then all its traces are cleaned of elements without length.
#pragma once

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/trace.h"

enum class EdgeCurves : std::int32_t {
  Boundary = 1,  // edges with one triangle
  Feature = 2,   // those and the creases: mesh_IsFeatureEdge
};

void mesh_ExtractEdgeCurves(EdgeCurves kind, const Mesh &mesh, TraceList &list);

// Outlines that go apart from the others: those of triangles with this mark.
struct MarkedOutlines {
  MeshMark mark;
  TraceList list;
};

// The outlines, outer and inner, of the connected triangles that face along the frame's z axis or against it; null is
// the world's frame. They run as the triangles beside them do: seen against the normal, outer ones anticlockwise and
// holes clockwise. That is from outside the part, unless insideout.h marks the triangles. An outline that would touch
// itself comes as several loops.
void mesh_ExtractFlatAreaBoundaries(const CoordFrame *frame, const Mesh &mesh, TraceList &list,
                                    MarkedOutlines *marked = nullptr);
