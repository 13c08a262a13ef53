// What geometries and curve sets ask of the NURBS bridge. There is no NURBS library yet: whatever would make or use a
// record gives NurbsFailed, so there is never one to free.
#pragma once

#include "cfiles/base/bbox.h"
#include "cfiles/base/bslist.h"
#include "cfiles/base/status.h"

struct CurveSet;
struct Geom;
struct Mesh;
struct NestNode;
struct NurbsCurveRecord;
struct NurbsFace;
struct NurbsImportRecord;  // a surface body; it owns its faces
struct NurbsWorkRecord;

Status NlibInterface_CreateWorkRecord(NurbsWorkRecord *&record);
// Gives every face of the geometry that has none its mesh.
Status NlibInterface_FacetAllFaces(double tolerance, Geom &geom);
// The mesh of the regions, each with its islands, in the plane of a flat box around them.
Status NlibInterface_CreatePlanarFace(double tolerance, const List<NestNode> &regions, const BoundingBox &box,
                                      Owned<Mesh> &mesh);
// Adds a trace to the set for each of its curve records.
Status NlibInterface_StrokeCurveSetCurves(double tolerance, CurveSet &set);

// All take null.
void NlibInterface_FreeCurveRecord(NurbsCurveRecord *record);
void NlibInterface_EndWorkRecord(NurbsWorkRecord *record);
void NlibInterface_FreeImportRecord(NurbsImportRecord *record);
