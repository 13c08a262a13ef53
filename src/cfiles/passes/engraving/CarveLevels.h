// One level of a carving: the curves beside the outline, which make the walls, and the floor between them.
#pragma once

#include "cfiles/passes/engraving/Carving.h"

// Appends passes that run from a wall to the middle, so close that a pointed tool leaves ridges of a quarter of `step`,
// the way down from the level above. Outside the curves only what they enclose gets a floor.
Status TraceUncut_ProjectEngraveRest(const Carving &carving, const VorDiagram &diagram, double z, double step,
                                     TraceList &passes);
