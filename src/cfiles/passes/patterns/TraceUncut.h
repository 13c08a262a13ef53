// What the passes of a pattern would leave standing, and the way into wall passes that are cut with compensation.
#pragma once

#include "cfiles/passes/patterns/tracepocket.h"

// Compensation. A boundary pass is one whose trace has the motion code kBoundaryPass; it ends its list.

// Puts a straight connection before every boundary pass that opens a list, from the side away from the part's curves.
// The list before it, if it ends there, goes out on the same line.
void TraceUncut_JoinBoundaryPasses(const TraceList &curves, NestTree &tree);
// The connection before each boundary pass switches the compensation on.
void TraceUncut_SetBoundaryLinkCodes(CutDirection direction, NestTree &tree);

// Spurs: detours from a pass round what lies farther than the reach from all passes.

enum class SpurKinds {
  Middles = 1,  // and necks: between passes of one level
  Corners = 2,  // between two levels
  Both = 3,
};

// A spur leaves from the last of the passes beside it. Without a region, only what lies between two passes is cut.
Status TraceUncut_AddSpurs(SpurKinds kinds, double reach, const NestNode *region,
                           std::span<PassTreeNode *const> passes);
// Both kinds, for the offset passes of every region, once they are in order.
Status TraceUncut_CleanPocketRest(double reach, double stepover, NestTree &tree);
