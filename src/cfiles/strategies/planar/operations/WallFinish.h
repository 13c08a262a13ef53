// The finishing passes of advanced pocketing: along all walls of a level, from the stock that roughing has left down to
// `finishStock`.
#pragma once

#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/levels/AreaLevels.h"

// Works out the step-over of the finishing passes (path_ComputeStepover). BadStepover, also if the block gives neither
// a distance nor a percentage.
Status path25_ComputeFinishStepover(const MopCutParams &cut, const MillToolRecord &tool, double &stepover);

struct WallFinish {
  PatternValues values;
  SidePasses passes;
};

// Plans the finishing passes from the values of the roughing. BadStepover.
Status path25_PlanWallFinish(const PatternValues &roughing, const PlanarRun &run, WallFinish &finish);

// Fills the level's finishing nest: a node for each loop of the last pass.
Status path25_MakeWallFinish(const WallFinish &finish, PlanarRun &run, const AreaWalls &walls, ZLevel &level);

// Removes needless finishing loops from a level whose walls are finished from a lower one. A loop stays if it runs
// somewhere where nothing was roughed, as in a slot that is wider than the tool by less than the stock on both sides:
// the lower level alone would cut through solid metal there.
//
// In corners all loops go a little beyond the roughed ground. That counts only if it is more than the stock and half
// the tool's radius, as in a very sharp corner.
Status path25_DropRoughedLoops(const PlanarRun &run, const AreaWalls &walls, ZLevel &level);
