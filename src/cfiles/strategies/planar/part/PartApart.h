// What of the part stands apart from the curves of an operation: the rim of a pocket round the boss that is profiled,
// or a boss in a pocket that no one has selected. No cut is meant for that, also where it is lower than the curves.
//
// What hangs together with a curve is meant: a drafted wall, a web that the tool has to cut through, and all of a
// pocket that the model lacks. So is ground that is no higher than beside the curve, and what lies round a curve that
// is drawn off the part, unless the cut ends on the ground there. Each curve says so only of its own pocket, and of
// what stands above its own last level.
#pragma once

#include <functional>

#include "cfiles/mesh/TRI.h"
#include "cfiles/strategies/planar/PlanarRun.h"

// On which side of a curve an operation cuts, and whether the tool also runs out over the curve, as that of a face
// does. Then the curve makes nothing beyond it part of the cut.
struct CutBeside {
  bool onLeft = true;
  bool goesOver = false;
  const Trace *pocket = nullptr;  // in which an island stands
};

// Fills in the `groundBeside` of the run's curves, too. It looks as closely as a fraction of the tool's radius, and
// overlooks no rib that is wider than 1 mm or 0.04 inch, unless the curves take up more than 4 square metres. Fails as
// GBUFF_Build does.
Status path25_FindPartApart(const std::function<CutBeside(const Trace &)> &cutBeside, PlanarRun &run,
                            std::vector<Triangle> &apart);
// For curves that bound areas, which are cut.
Status path25_FindPartApartInAreas(bool goesOverEdges, PlanarRun &run, std::vector<Triangle> &apart);
