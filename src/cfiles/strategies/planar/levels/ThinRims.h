// Material that stands higher beside the tool than a level may be, but so thin that it lies under no large part of it:
// what a block is larger than a tall wall, say. A little of it may be nibbled away at any depth.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

struct RimLimit {
  double depth = 0;    // up to which all is a usual cut
  double section = 0;  // across the way, of what may stand above that
};

// The depth of the thickest rim beyond the limit on a run's first moves, or 0. The stock is looked at closely only
// where it seems to have one, for it errs upwards beside walls. Fails as the search for its points does.
Status path25_FindThinRim(const RimLimit &limit, const StandingStock &standing, const PlanarRun &run, double &depth);
