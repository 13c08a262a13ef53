// Curves above each other: the flat areas of a part outline the rim and the floor of a pocket, the top and the foot of
// a boss. Seen from above they are one line, or a wall apart.
#pragma once

#include "cfiles/trace/trace.h"

struct PlanarRun;

// Of curves that run on one line, within the tolerance, only the highest stays. Of closed ones at one height that run
// the same way round, as where an outline was drawn twice, that is the last.
void path25_KeepHighest(double tolerance, TraceList &curves);

// Closed curves at the two ends of a drafted wall, a chamfer or a fillet of the part become one: it runs as the lower
// does, where the wall keeps the tool off, and is as high as the upper.
Status path25_JoinWallEnds(PlanarRun &run, TraceList &curves);

// For closed curves that bound areas: asks the part about those that lie at other heights than the ones around them.
// Where it stands higher inside an island than around it, the island's curve is raised to its top. Where a curve is
// only the edge of something lower, or of a step on the way up a boss, it goes.
Status path25_SettleIslands(PlanarRun &run, TraceList &curves);
