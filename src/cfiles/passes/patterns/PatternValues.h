// The passes that clear an area. A pattern fills a region node, whose boundary and islands bound the tool's centre (see
// offsets/traceoffset.h), with pass lists (PassCodes.h). For climb milling what is still to be cut lies on the right.
//
//   tahcutpat.h    a pattern for all regions of a tree; ramps along a boundary. Drivers start here
//   vcut.h         parallel lines                        tracepocket.h   offsets of the walls
//   TraceFacing.h  offsets, from the air to the walls    tas.h, tar.h    a spiral, spokes
//   TraceUncut.h   what passes would leave standing, and the way into compensated ones
//   traceorder.h   rounded corners and smooth connections
#pragma once

#include <functional>
#include <optional>

#include "cfiles/machining/MopCodes.h"
#include "cfiles/trace/tracenest.h"

// What the user has chosen; each pattern reads what concerns it.
struct PatternValues {
  CutDirection direction = CutDirection::Climb;
  CutSide side{};        // where the pattern starts: Bottom or Top for lines, else Inside or Outside
  bool cleanup = false;  // lines, spirals and spokes: a last pass along the walls; offsets: spurs into the corners
  double stepover = 0;
  double tolerance = 0;
  double radius = 0;                   // that the tool clears, at least half the step-over
  double angle = 0;                    // of lines, in radians
  std::optional<double> cornerRadius;  // of the offsets of a pocket
};

// The top-level nodes and, through their islands, the regions inside them, until one fails.
Status pattern_ForEachRegion(const NestTree &tree, const std::function<Status(NestNode &region)> &visit);

// Opens a new list with a pass, and returns the list.
TraceList &pattern_OpenList(Owned<TraceListNode> pass, List<TraceListHolder> &lists);
