// Boundaries that cross. Nobody can tell whether one of them is an island that must stay or an area that must go.
#pragma once

#include "cfiles/trace/regions/tracenest.h"

struct PlanarRun;

// SelfIntersecting if a boundary reaches, by more than the tolerance, out of one that is around it in the tree, or into
// any other. Boundaries may touch, and the islands of a region may overlap.
Status path25_CheckNesting(const NestTree &tree, double tolerance);

// Whether a boundary that reaches out of the box, as that of a clamp reaches beyond the block, crosses any other in
// this way. Islands that overlap count here, too, for on 3 axes the tool would go into the area that they share.
bool path_StraysBeyond(const BoundingBox &box, const NestTree &tree, double tolerance);

// Asks when two profiled curves cross or touch that are closed, were drawn at one height, and are both cut round their
// outside: on its way round one part the tool then cuts into the other. The curves must have the tool on their left.
void path25_DoubtCrossings(const PlanarRun &run);
