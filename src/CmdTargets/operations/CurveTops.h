// Where the depth of a 2.5-axis operation counts from at a place, when no top is typed.
#pragma once

#include "cfiles/machining/mop.h"

// Returns the highest point of the curve round the place, seen from above; of the innermost if there are several. Where
// none runs round it, it is the nearest one. If islands count, that is the height of the highest island in the curve,
// if that stands higher. All heights, and the place, are in the frame. Without a curve it is the height of the place.
double curvetop_At(const Vec3 &place, bool countIslands, const CoordFrame &frame, const MopRegions &curves);
