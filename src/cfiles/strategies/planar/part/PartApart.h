// Material of the part that stands apart from the curves of an operation, such as the rim of a pocket round the boss
// that is profiled, or an unselected boss in a pocket. It must not be cut, even where it is lower than the curves.
//
// The following doesn't stand apart, and may be cut:
// - What hangs together with a curve: a drafted wall, a web that the tool has to cut through, and all of a pocket that
//   the model lacks.
// - Ground that is no higher than the ground beside the curve.
// - What lies round a curve that is drawn off the part, unless the cut ends on the ground there, or it stands on lower
//   ground of the part.
// Each curve decides this only in its own pocket, and only for what stands above its own last level. In a pocket the
// curves round that have no say.
#pragma once

#include <functional>

#include "cfiles/mesh/TRI.h"
#include "cfiles/strategies/planar/PlanarRun.h"

// On which side of a curve an operation cuts, and whether the tool also runs out over the curve, as in facing. If it
// doesn't, what stands on the curve or just behind it is the curve's own wall, and never stands apart.
struct CutBeside {
  bool onLeft = true;
  bool goesOver = false;
  const Trace *pocket = nullptr;  // in which an island stands
};

// Appends what stands apart as triangles, and fills in the `groundBeside` and the `sparesLowTop` of the run's curves.
// The search looks as closely as a fraction of the tool's radius, and overlooks no rib that is wider than 1 mm or 0.04
// inch, unless the curves take up more than 4 square metres. Fails as GBUFF_Build does.
Status path25_FindPartApart(const std::function<CutBeside(const Trace &)> &cutBeside, PlanarRun &run,
                            std::vector<Triangle> &apart);

// Where a tool clears areas: inside the outermost curves but for their islands, also out over these curves, or round
// them and in their islands.
enum class AreaCut { Inside, OverEdges, Outside };

// The same for curves that bound areas.
Status path25_FindPartApartInAreas(AreaCut cut, PlanarRun &run, std::vector<Triangle> &apart);
