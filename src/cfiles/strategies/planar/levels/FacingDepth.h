// Facings that go below their curve. What stands above the curve comes off anyway. If the user types its height as the
// depth, or twice its height below "Top (T)", that much is cut off twice, and all other curves are then too high. If a
// step is faced, the tool runs over its edge, into what lies beside it.
#pragma once

#include "cfiles/strategies/planar/PlanarRun.h"

// Asks when a facing has a depth and ends below its highest curve as that was drawn, but not if
// - one of its curves holds others, as the outline of a floor round bosses or clamps does;
// - it doesn't go into the part, as from a curve on the raw top;
// - there is no part, and the depth is measured from "Top (T)"; or
// - there is no part, the block lies within the face, widened by the mill's radius, and isn't higher than the face, and
//   no other curve in view is above the new floor.
// Fails as the projection does.
Status path25_DoubtFacingDepth(const PlanarRun &run);
