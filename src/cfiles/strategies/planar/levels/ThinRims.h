// Thin rims: material that stands higher beside the tool than a level may be deep, but is so thin that it lies under no
// large part of the tool. The margin of a block round a tall wall is one. A little of it may be nibbled away at any
// depth.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

struct RimLimit {
  double depth = 0;    // up to which all is a usual cut
  double section = 0;  // across the way, of what may stand above that
};

// Finds the depth of the thickest rim beyond the limit on a run's first moves, or 0. `standing` errs upwards beside
// walls, so the stock is looked at closely where it seems to have a rim. Fails as the search for its points does.
Status path25_FindThinRim(const RimLimit &limit, const StandingStock &standing, const PlanarRun &run, double &depth);
