// The drivers that finish the part all over, or all of it that is steep or flat. They know no stock.
//
// Those that are shown another tool's projection (PathSetup.h) look at the part with it first, and leave the projection
// built for their own. All fail as path_Run and its steps do; NoToolpath when they find nothing to cut.
#pragma once

#include "cfiles/strategies/PathRun.h"

// Parallel lines, laid onto the part.
Status path_ParallelFinishing(const PathJob &job, ClsToolpath &toolpath);
// After those: lines across them, on the slopes where they lay far apart. Is shown a ball.
Status path_ParallelHillMachining(const PathJob &job, ClsToolpath &toolpath);

// The part's contours, level by level; optionally with offset passes on the shallow ground between them. A wall is
// finished before the next one, unless QRX_HFINISH_LEVELFIRST is set.
Status path_HorizontalFinishing(const PathJob &job, ClsToolpath &toolpath);
// The same contours where the part is steep. Is shown a ball.
Status path_HorizontalHillMachining(const PathJob &job, ClsToolpath &toolpath);

// A pattern on each face that is flatter than an angle. Is shown a tool with a corner.
Status path_PlateauMachining(const PathJob &job, ClsToolpath &toolpath);
// A pattern in each region, laid onto the part; or loops that keep the step-over along its surface.
Status path_PocketFinishing(const PathJob &job, ClsToolpath &toolpath);
