// Curves inside the part, as those that were drawn on the construction plane of a part that reaches above it. They are
// painted over the part, and seem to lie on its face.
#pragma once

#include "cfiles/base/status.h"

struct PlanarRun;

// After a run that got nowhere, or whose lines end early: says how far the part stands above most of its curves, on
// both their sides, in place of what has kept the tool off there. A curve at the foot of a wall has one side free.
// Fails as GRID_Update does.
Status path25_TellBuriedCurves(PlanarRun &run);
