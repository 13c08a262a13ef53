// The linear pattern: parallel cuts across a region, at most the step-over apart and evenly spread.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"

// Replaces what is in `lists` by the cuts across the region. Mixed cuts run to and fro, joined along the border. With
// Climb and Conventional all cuts run one way, each in a list of its own. The Bottom is to the right of the angle's
// direction. BadArgument for a step-over below kPointTolerance, BadStepover for one that makes too many cuts; Aborted.
Status vcut_HatchRegion(const PatternValues &values, const NestNode &region, List<TraceListHolder> &lists);
