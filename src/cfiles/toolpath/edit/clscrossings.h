// Lowering a toolpath: its cuts go down, and its crossings stay where they cleared the part.
#pragma once

#include <functional>

#include "cfiles/toolpath/cls.h"

// For a toolpath whose heights were just changed. Crossings, the moves at rapid or transfer speed, come back to their
// old height where they are lower now, and so does the height above a hole at which its feed begins.
// Where a cut began or ended at the height of a crossing, the tool plunges and retracts straight at its feeds for
// these. `oldHeight` gives the height that a new one had. Toolpaths of a rotary axis are left alone.
void cls_KeepCrossingsUp(const std::function<double(double)> &oldHeight, ClsToolpath &toolpath);
