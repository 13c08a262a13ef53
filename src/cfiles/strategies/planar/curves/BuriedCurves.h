// Curves that lie inside the part, such as those drawn on the construction plane of a part that reaches above it. The
// view paints them over the part, so they seem to lie on its face.
#pragma once

#include "cfiles/base/status.h"

struct PlanarRun;

// Tells the user how far the part stands above most of the run's curves, if it does so on both sides of them: a curve
// at the foot of a wall has one side free. Call it after a run that cut nothing, or whose lines end early. The remark
// replaces those on what has kept the tool off. Fails as GRID_Update does.
Status path25_TellBuriedCurves(PlanarRun &run);
