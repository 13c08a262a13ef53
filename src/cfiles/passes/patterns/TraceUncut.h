// What the passes of a pattern would leave standing, and the way into wall passes that are cut with compensation.
#pragma once

#include "cfiles/passes/patterns/tracepocket.h"

// Compensation. A boundary pass is one whose trace has the motion code kBoundaryPass. The tool leaves it on the line on
// which it came, so only one that goes all round a wall can have compensation.

// For a border, or a pass along it.
bool TraceUncut_CanBeCompensated(const Trace &border);

// Puts a straight connection before every such pass that opens a list, from the side away from the part's curves. The
// pass then starts where there is room for that.
void TraceUncut_JoinBoundaryPasses(const TraceList &curves, NestTree &tree);
// The connection before each such pass that ends a list switches the compensation on.
void TraceUncut_SetBoundaryLinkCodes(CutDirection direction, NestTree &tree);
// The boundary passes that have none in the end, for want of room.
int TraceUncut_CountUncompensated(const NestTree &tree);

// Spurs: detours from a pass round what lies farther than the values' radius from all passes.

enum class SpurKinds {
  Middles = 1,  // and necks: between passes of one level
  Corners = 2,  // between two levels
  Both = 3,
};

// A spur leaves from the last of the passes beside it. Without a region, only what lies between two passes is cut.
Status TraceUncut_AddSpurs(SpurKinds kinds, const PatternValues &values, const NestNode *region,
                           std::span<PassTreeNode *const> passes);
// Both kinds, for the offset passes of every region, once they are in order. `reach` stands for the radius.
Status TraceUncut_CleanPocketRest(PatternValues values, double reach, NestTree &tree);
