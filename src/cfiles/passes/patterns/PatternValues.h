// The passes that clear an area. A pattern fills a region node, whose boundary and islands bound the tool's centre (see
// offsets/traceoffset.h), with pass lists (PassCodes.h). For climb milling what is still to be cut lies on the right.
//
//   tahcutpat.h    a pattern for all regions of a tree; ramps along a boundary. Drivers start here
//   vcut.h         parallel lines                        tracepocket.h   offsets of the walls
//   TraceFacing.h  offsets, from the air to the walls    tas.h, tar.h    a spiral, spokes
//   TraceUncut.h   what passes would leave standing, and the way into compensated ones
//   traceorder.h   rounded corners and smooth connections
//   LineReturns.h  the way back between lines that are all cut one way
#pragma once

#include <functional>
#include <optional>

#include "cfiles/machining/MopCodes.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/tracenest.h"

inline constexpr double kMostPassPoints = 1e7;  // no program could have as many

// What the user has chosen; each pattern reads what concerns it.
struct PatternValues {
  CutDirection direction = CutDirection::Climb;
  CutSide side{};        // where the pattern starts: Bottom or Top for lines, else Inside or Outside
  bool cleanup = false;  // lines, spirals and spokes: a last pass along the walls; offsets: spurs into the corners
  double stepover = 0;
  double tolerance = 0;
  double radius = 0;                   // that the tool clears, at least half the step-over
  double slack = 0;                    // offsets: what lies less beyond that may stay
  double angle = 0;                    // of lines, in radians
  std::optional<double> cornerRadius;  // of offsets
  double smallestCornerRadius = 0;     // as CornerRoundParams::secondRadius
  std::optional<BoundingBox> reach;    // spirals: no turn need lie outside, for there is nothing to cut
};

// The top-level nodes and, through their islands, the regions inside them, until one fails.
Status pattern_ForEachRegion(const NestTree &tree, const std::function<Status(NestNode &region)> &visit);

// Opens a new list with a pass, and returns the list.
TraceList &pattern_OpenList(Owned<TraceListNode> pass, List<TraceListHolder> &lists);
// A straight pass with the code kPassConnection.
Owned<TraceListNode> pattern_Connection(const Vec3 &from, const Vec3 &to);
// Where the tool stands after a list.
const Vec3 &pattern_EndOf(const TraceListHolder &list);

// For a point on that element of a border. Where a wall meets an open side it is on both.
bool pattern_IsOnOpenSide(const Vec3 &point, const TraceElement &element);
// Copies of the boundary and the islands, with their motion codes and the region on their left.
TraceList pattern_Borders(const NestNode &region);
// The stretches of those that are walls.
TraceList pattern_Walls(const NestNode &region);
// Ends a pattern whose cuts run from wall to wall: with `cleanup`, or when the region is so narrow that it has no cuts,
// every wall becomes a list of its own, kPassWall. A closed one starts where a cut has ended on it.
void pattern_AddWallPasses(const PatternValues &values, const NestNode &region, List<TraceListHolder> &lists);

// Tells, for many traces, whether they stay in a region or on its border. The region must not change meanwhile.
class RegionGuard {
 public:
  explicit RegionGuard(const NestNode &region);

  bool Holds(const Trace &trace) const;
  bool HoldsLine(const Vec3 &from, const Vec3 &to) const;

 private:
  CrossingIndex border;
  RegionClassifier area;
};
