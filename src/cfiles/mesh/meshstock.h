// The simple meshes that the system builds itself: stocks, helper planes, patches and walls. All come finished.
//
// A geometry made here has one mesh, and its unit flag is not set.
#pragma once

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/trace.h"

// From a box, whose bounds may be swapped. A margin widens it on both sides in x and y, but in z only upwards.

// Closed, with outward normals.
Owned<Mesh> mesh_CreateBoxStock(const BoundingBox &box, const Vec3 &margin);
// Facing up: at the bottom of the box; at half its height.
Owned<Mesh> mesh_CreateBasePlane(const BoundingBox &box, const Vec3 &margin);
Owned<Mesh> mesh_CreatePartingPlane(const BoundingBox &box);

// The triangles 0 1 2 and 2 3 4 of an outline whose last point normally repeats the first.
Owned<Mesh> mesh_CreateQuad(const std::array<Vec3, 5> &points);

// The wall that the trace, taken as a polyline, sweeps along length x direction. It faces outwards when the trace runs
// counter-clockwise about that vector. Null for a trace without points.
Owned<Mesh> mesh_CreateExtrusion(const Trace &trace, const Vec3 &direction, double length);

// From the disc about `centre` to the one height x axis further, within the general tolerance inside the true
// cylinder. With outward normals. Degenerate unless the directions are perpendicular.
Status mesh_CreateCylinderStock(const Vec3 &centre, const Vec3 &xDirection, const Vec3 &axis, double height,
                                double radius, Owned<Mesh> &mesh);

// The same in a geometry. BadArgument when an extent as stored, plus its margin, is below kPointTolerance; the
// parting plane asks that only of x and y.
Status geom_CreateBoxStock(const BoundingBox &box, const Vec3 &margin, Owned<Geom> &geom);
Status geom_CreatePartingPlane(const BoundingBox &box, Owned<Geom> &geom);
Status geom_CreateCylinderStock(const Vec3 &centre, const Vec3 &xDirection, const Vec3 &axis, double height,
                                double radius, Owned<Geom> &geom);

// Makes one mesh of the face, a copy of it moved by `vector`, and the walls between their boundaries. If all of the
// face shows the same side, whichever that is, the normals point outwards. BadArgument when the face is empty.
Status geom_ExtrudeFace(const Mesh &face, const Vec3 &vector, Owned<Geom> &geom);

// Makes one mesh of the live triangles of all meshes. BadArgument when the meshes have no triangles at all, not even
// deleted ones.
Status geom_MergeMeshes(const Geom &geom, Owned<Mesh> &mesh);
