// The narrow strokes and the corners of a carving: the tool runs along the medial axis, as deep as its flanks allow.
#pragma once

#include "cfiles/passes/engraving/Carving.h"

// Appends a pass for each connected part of the axis on which the tool has room. It begins at the shallowest end and
// goes back through its own groove from one branch to the next. Inside the curves it also crosses the floors, where it
// takes the ridge that the last level leaves in the middle and in the corners.
void TraceUncut_ProjectEngraveOffsets(const Carving &carving, const VorDiagram &diagram, TraceList &passes);
