// Questions to a finished mesh: what kind an edge is, how a corner is shaded, counts, and where the mesh lies.
#pragma once

#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/trace.h"

// An edge worth drawing: a boundary, or a crease of about 41 to 139 degrees between the normals.
bool mesh_IsFeatureEdge(const MeshEdge &edge);
bool mesh_IsFeatureVertex(const MeshVertex &vertex);

// Whether a tool from above can touch the edge on its own: anything but a valley. In doubt it can.
bool mesh_IsExposedEdge(const MeshEdge &edge);

// Whether it lies below a triangle of its neighbours, as in a pit or on a saddle. A tool from above, being convex, then
// meets one of its edges first. In doubt it does not.
bool mesh_IsSunkenVertex(const MeshVertex &vertex);

// Whether one of its faces has next to no width, as those have that fill a T-joint. Their normals mean nothing.
bool mesh_BordersOnNeedle(const MeshEdge &edge);

// The unit direction to the left of the edge, seen from above; zero for an upright edge.
Vec3 mesh_LeftOfEdge(const MeshEdge &edge);

// The normal with which a corner of the triangle is shaded: the mean over the faces there that meet it smoothly.
Vec3 mesh_SmoothVertexNormal(const MeshVertex &vertex, const MeshTriangle &triangle);

struct TriangleCounts {
  int total = 0;  // the deleted ones included
  int facingDown = 0;
  int deleted = 0;
};
TriangleCounts mesh_CountTriangles(const Mesh &mesh);

// The box of the live triangles in the frame's own coordinates.
BoundingBox mesh_BBoxInFrame(const CoordFrame &frame, const Mesh &mesh);

// Whether, seen along the frame's z axis, no vertex lies outside the closed boundary, which is given in the world.
bool mesh_IsInsideTrace(const CoordFrame &frame, const Trace &boundary, const Mesh &mesh);
