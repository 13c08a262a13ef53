// The way down into material, to the start of a pass, by the run's entry block.
#pragma once

#include <optional>

#include "cfiles/strategies/PathRun.h"

// The passes to put before this one: a vertical line, which may be left out, or a ramp that stays in the region, clears
// the part and starts above `top`, the material's. A helix or a zigzag without room gives way to a ramp along the pass;
// none when that has no room either. Fails as the projector does.
Status path_MakeMaterialEntry(PathRun &run, const NestNode &region, const Trace &pass, double top,
                              std::optional<TraceList> &entry);
