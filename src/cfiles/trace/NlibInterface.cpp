#include "cfiles/trace/NlibInterface.h"

Status NlibInterface_CreateWorkRecord(NurbsWorkRecord *&) { return Status::NurbsFailed; }
Status NlibInterface_FacetAllFaces(double, Geom &) { return Status::NurbsFailed; }
void NlibInterface_EndWorkRecord(NurbsWorkRecord *) {}
void NlibInterface_FreeImportRecord(NurbsImportRecord *) {}
