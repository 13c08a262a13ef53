// Boundaries that cross. Nobody can tell whether one of them is an island that must stay or an area that must go.
#pragma once

#include "cfiles/trace/regions/tracenest.h"

struct PlanarRun;

// SelfIntersecting if a boundary reaches, by more than the tolerance, out of one that is around it in the tree, or into
// any other. Boundaries may touch, and the islands of a region may overlap.
Status path25_CheckNesting(const NestTree &tree, double tolerance);

// Whether two boundaries cross like that, and one of them also reaches out of the box, as a clamp reaches beyond the
// block. This is for 3 axes, where islands may not overlap, either: the tool would go into the area that they share.
bool path_StraysBeyond(const BoundingBox &box, const NestTree &tree, double tolerance);

// Asks if closed curves that are profiled cross or touch, were drawn at one height, and are both cut round their
// outside: then the tool cuts into one part on its way round the other. The curves must have the tool on their left.
void path25_DoubtCrossings(const PlanarRun &run);
