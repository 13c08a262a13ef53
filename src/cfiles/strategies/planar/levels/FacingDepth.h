// A facing that goes below its curve. All that stands above the curve comes off anyway: who types how much that is
// loses it twice, and finds all other curves too high. A step that is faced takes the tool over its edge, into what
// lies beside it.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// Asks where one without "Top (T)" has a depth, but not
// - where one of its curves holds others, as the floor round bosses or clamps does;
// - on a part into which it doesn't go, as from a curve on the raw top;
// - on a drawing whose block lies within the face, widened by the mill's radius, and isn't higher, while no other curve
//   in view is above the new floor.
// Fails as the projection does.
Status path25_DoubtFacingDepth(const PlanarRun &run);
