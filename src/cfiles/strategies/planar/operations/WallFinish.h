// The finishing passes of advanced pocketing: along all walls of a level, from the stock that roughing has left down to
// `finishStock`.
#pragma once

#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/levels/AreaLevels.h"

// A distance, or a percentage of the tool's flat end. BadStepover.
Status path25_ComputeFinishStepover(const MopCutParams &cut, const MillToolRecord &tool, double &stepover);

struct WallFinish {
  PatternValues values;
  SidePasses passes;
};

// From the values of the roughing. BadStepover.
Status path25_PlanWallFinish(const PatternValues &roughing, const PlanarRun &run, WallFinish &finish);

// Fills the level's finishing nest: a node for each loop of the last pass.
Status path25_MakeWallFinish(const WallFinish &finish, PlanarRun &run, const AreaWalls &walls, ZLevel &level);
