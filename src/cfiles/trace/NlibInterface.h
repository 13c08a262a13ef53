// What geometries and curve sets ask of the NURBS bridge. There is no NURBS library yet: whatever would make or use a
// record gives NurbsFailed, so there is never one to free.
#pragma once

#include "cfiles/base/status.h"

struct Geom;
struct NurbsFace;
struct NurbsImportRecord;  // a surface body; it owns its faces
struct NurbsWorkRecord;

Status NlibInterface_CreateWorkRecord(NurbsWorkRecord *&record);
// Gives every face of the geometry that has none its mesh.
Status NlibInterface_FacetAllFaces(double tolerance, Geom &geom);

// Both take null.
void NlibInterface_EndWorkRecord(NurbsWorkRecord *record);
void NlibInterface_FreeImportRecord(NurbsImportRecord *record);
