// Measures of a whole toolpath. Arcs count as their hundred chords.
#pragma once

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/status.h"
#include "cfiles/toolpath/cls.h"

// In part units a minute. `cut` holds until the toolpath says otherwise, and for every class not named here; `transfer`
// is also the speed of RAPID.
struct ClsTimeFeeds {
  double cut = 0, engage = 0, transfer = 0, retract = 0;
};

// FEDRAT records in the other unit system are converted. A move at a feed of 0 or less takes no time, and a hole only
// that of the way to it.
Status cls_EstimateMachiningTime(bool metric, const ClsTimeFeeds &feeds, const ClsToolpath &toolpath, double &minutes);

// The box of all positions and arcs, in world coordinates; empty when there are none.
Status cls_GetBoundingBox(const ClsToolpath &toolpath, BoundingBox &box);

// The height of the highest position, in the toolpath's own frame; -DBL_MAX when there is none.
double cls_HighestZ(const ClsToolpath &toolpath);

enum class ClsAxisMode { Vertical = 301, Tilted = 302 };

// Whether the Z axis of the machining frame is the world's.
ClsAxisMode cls_AxisMode(const ClsToolpath &toolpath);
