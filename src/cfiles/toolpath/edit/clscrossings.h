// Edits that leave material where a toolpath's crossings have had none: the crossings go up, the cuts stay.
#pragma once

#include <functional>

#include "cfiles/toolpath/cls.h"

// For a toolpath that was just edited. Crossings, the moves at rapid or transfer speed, go up to their least height
// where they are lower now, and so does the height above a hole at which its feed begins.
// Where a cut began or ended at the height of a crossing, the tool plunges and retracts straight at its feeds for
// these. `leastHeight` takes the height that a crossing has now; after a toolpath was lowered it gives the height that
// the crossing had. Toolpaths of a rotary axis are left alone.
void cls_KeepCrossingsUp(const std::function<double(double)> &leastHeight, ClsToolpath &toolpath);
