// The order in which the levels of several regions are cut, and their passes as CL motion with placeholders.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/curves/InnerFirst.h"

// The levels of each region, or of each profile.
using RegionLevels = std::vector<ZLevels>;

// Which of several equally high regions comes next when they are cut level by level:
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

// Sorts the levels into runs: one for each region, or a single one that goes from the highest level of all regions
// down. Profiles that are finished apart may need several of these, so that no outline is cut before the windows in it
// are finished.
RegionLevels path25_OrderLevels(const RunOrder &order, RegionLevels regions);

// Writes run by run, then fits arcs if the block asks for them. The finishing passes of a level come right after it or,
// if the block asks for that, after its whole run. With `keepCompensation`, cutter compensation may stay on from one
// level of a run to the next.
Status path25_WriteRuns(RegionLevels runs, bool keepCompensation, PlanarRun &run);

// Orders the levels and writes them, for the drivers that clear areas.
Status path25_WriteLevels(RegionLevels regions, PlanarRun &run);
