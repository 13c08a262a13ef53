// Curves above each other. The outlines of a part's flat areas are the rim and the floor of a pocket, or the top and
// the foot of a boss. Seen from above, two such curves run on one line, or a wall apart.
#pragma once

#include "cfiles/trace/trace.h"

struct PlanarRun;

// Keeps only the highest of the curves that run on one line, within the tolerance. Of closed curves at one height that
// run the same way round, as copies of an outline do, the last one stays.
void path25_KeepHighest(double tolerance, TraceList &curves);

// Joins the closed curves at the two ends of a drafted wall, a chamfer or a fillet into one. It runs along the lower
// end, where the wall keeps the tool off, and is as high as the upper end.
Status path25_JoinWallEnds(PlanarRun &run, TraceList &curves);

// Asks the part about the closed curves that bound areas, if they lie at other heights than the curves around them:
// - Islands: if the part stands higher inside a curve than around it, the curve is raised to the part's top there.
// - Edges: if a curve is only the edge of something lower, or of a step on the way up a boss, it is removed.
Status path25_SettleIslands(PlanarRun &run, TraceList &curves);
