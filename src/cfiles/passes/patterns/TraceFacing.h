// The pattern for a region that is open on some or all sides: passes round what stands in it, one step-over apart, from
// the air towards the walls. Without a wall they follow the border, from the outside in, and come in sideways from it.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"

// Replaces the region's pass lists; a step-over below kPointTolerance makes none, nor does a failure. Passes that end
// on an open side are open. BadStepover for one that makes too many passes; Aborted.
Status TraceFacing_MakeFacingPasses(const PatternValues &values, NestNode &region);

// How far a pattern reaches out over the open sides depends on the walls. This puts passes along all those sides before
// the others, and no level below with other walls reaches farther.
void TraceFacing_FollowOpenSides(CutDirection direction, NestTree &tree);
