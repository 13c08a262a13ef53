// NURBS faces as meshes, within about a tolerance in the part's unit. Start here; the folder's other subjects are the
// quadtree behind it (NLIBQuadtree.h), faces from loose loops (NlibFaces.h) and trims that are given in space
// (NlibProject.h).
//
// Each face is faceted by itself, so neighbours leave cracks of up to the tolerance between them. Whatever takes long
// gives Aborted on cancel.
#pragma once

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/regions/tracenest.h"

// Adds a mesh for each face of the geometry, in their order, and links the two. Only cancel ends the run, and the
// meshes made so far stay. A face that fails gets no mesh, is logged, and counts in Geom::missingFaces; one without an
// area gets none either, but is not missing.
Status NlibInterface_FacetAllFaces(double tolerance, Geom &geom);
inline Status geom_FacetSurfaces(double tolerance, Geom &geom) { return NlibInterface_FacetAllFaces(tolerance, geom); }

// The mesh of one face, linked with it. Degenerate when it has no area.
Status NlibInterface_FacetFace(double tolerance, NurbsFace &face, Owned<Mesh> &mesh);

// Makes one mesh, facing up, of the areas of the tree's top nodes, less their islands. The box is flat, at the height
// of the face, and encloses the areas.
Status NlibInterface_CreatePlanarFace(double tolerance, const NestTree &regions, const BoundingBox &box,
                                      Owned<Mesh> &mesh);

// The closed body above such a face, up to the height `top`. Areas inside islands are moved to the top level of the
// tree first.
Status geom_CreateExtrudedStock(double top, double tolerance, NestTree &regions, const BoundingBox &box,
                                Owned<Geom> &geom);

// The steps.

// Closed polylines of the parameter plane: the outer loop counter-clockwise, the holes clockwise. Loops without an area
// are left out, and all with the outer one. BadArgument for an edge that lies in space.
Status NlibInterface_BuildTrimLoops(double tolerance, const NurbsFace &face, TraceList &loops);
// Appends the polyline of a curve of the parameter plane, composite or not, within the surface's range.
Status NlibInterface_StrokeTrimCurve(double tolerance, const NlibSurface &surface, const NurbsCurveRecord &record,
                                     Trace &loop);
void NlibInterface_ClampTrimPoints(const NlibSurface &surface, Trace &trace);
// Facets the face with the kit's tessellator, which takes loops that cross.
Status NlibInterface_TessellateFace(double tolerance, const NurbsFace &face, Owned<Mesh> &mesh);
