// A toolpath has a helix or spiral twice: as its two records, for posts that take them, and as the moves beside them
// (clsbuild.h). CL text has only the records.
#pragma once

#include "cfiles/toolpath/cls.h"

// Puts the moves beside records that stand alone, within the part tolerance. Returns how many stay as they are, so that
// the tool goes straight: those without a start, an axis or an end, and those of more points than a program can have.
int cls_AddWindingMoves(ClsToolpath &toolpath);
