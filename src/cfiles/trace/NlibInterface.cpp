/*
 * Answers each NURBS request with NurbsFailed and leaves the caller's arguments untouched, so they
 * still hold what they held before; the three functions that release records do nothing, whatever
 * they are given.
 */
#include "cfiles/trace/NlibInterface.h"

Status NlibInterface_CreateWorkRecord(NurbsWorkRecord *&) { return Status::NurbsFailed; }
Status NlibInterface_FacetAllFaces(double, Geom &) { return Status::NurbsFailed; }
Status NlibInterface_CreatePlanarFace(double, const List<NestNode> &, const BoundingBox &, Owned<Mesh> &) {
  return Status::NurbsFailed;
}
Status NlibInterface_StrokeCurveSetCurves(double, CurveSet &) { return Status::NurbsFailed; }
void NlibInterface_FreeCurveRecord(NurbsCurveRecord *) {}
void NlibInterface_EndWorkRecord(NurbsWorkRecord *) {}
void NlibInterface_FreeImportRecord(NurbsImportRecord *) {}
