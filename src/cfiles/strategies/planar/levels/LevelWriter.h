// The order in which the levels of several regions are cut, and their passes as CL motion with placeholders.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/curves/InnerFirst.h"

// The levels of each region, or of each profile.
using RegionLevels = std::vector<ZLevels>;

// Of regions that are equally high when they are cut level by level:
enum class LevelTurn {
  Back,   // the one that the tool is in goes first: A1 B1 B2 A2
  Round,  // always the same: A1 B1 A2 B2
};

struct RunOrder {
  bool regionFirst = false;
  LevelTurn turn = LevelTurn::Back;
  const InnerFirst *innerFirst = nullptr;  // for profiles: it knows their curves
  bool finishesApart = false;              // each run when all of it is roughed
};

// Whether there is anything to write.
bool path25_HasPasses(const NestTree &nest);

// Lines the levels up in runs: a run for each region, or one of them all from the highest down. Where profiles are
// finished apart there are more, so that no outline is cut before the windows in it are finished.
RegionLevels path25_OrderLevels(const RunOrder &order, RegionLevels regions);

// Writes run by run, each level's finishing passes right after it or, by the block, after its run; then fits arcs if
// the block asks for them. With `keepCompensation` that may stay on from one level of a run to the next.
Status path25_WriteRuns(RegionLevels runs, bool keepCompensation, PlanarRun &run);

// Both, for the drivers that clear areas.
Status path25_WriteLevels(RegionLevels regions, PlanarRun &run);
