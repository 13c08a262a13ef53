// Roughs one area of one level, from its border to linked motion.
#pragma once

#include "cfiles/strategies/field/FieldAreas.h"
#include "cfiles/strategies/roughing/RoughWork.h"

// Appends to the run's toolpath, behind a marker if the level is another than the last, and lowers the material. What
// has no room to be entered stays, and is no failure. Fails as the projector and the patterns do; Aborted.
Status path_RoughArea(RoughWork &work, const FieldArea &area);
