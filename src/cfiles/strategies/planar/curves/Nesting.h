// Of two boundaries that cross, nobody can tell whether one is an island that must stay or an area that must go.
#pragma once

#include "cfiles/trace/regions/tracenest.h"

struct PlanarRun;

// SelfIntersecting when a boundary reaches, by more than the tolerance, out of one that the tree has around it or into
// another. Boundaries may touch, and the islands of a region may overlap.
Status path25_CheckNesting(const NestTree &tree, double tolerance);

// Whether two do so of which one also reaches out of the box, as a clamp reaches beyond the block. On 3 axes islands
// may not overlap, either: there the tool goes into what both leave out.
bool path_StraysBeyond(const BoundingBox &box, const NestTree &tree, double tolerance);

// Of curves that are profiled, each with the tool on its left: asks about closed ones that cross or touch, were
// drawn at one height, and are both cut round their outside. There each of them is cut off the other.
void path25_DoubtCrossings(const PlanarRun &run);
