// Level lines by the tool-height grid, for tests, benchmarks and lab.
#pragma once

#include "cfiles/contact/grid/SBUFFTrace.h"

// The borders, at height z, of the area in which the tip can stand that low, within the projection's mean tolerance.
// A whole contour may be missed if it slips between the nodes of the grid.
Status TraceLevel(Projection &projection, double z, double step, TraceList &contours);
