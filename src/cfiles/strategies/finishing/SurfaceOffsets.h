// "3-D Offset": loops inside a region that lie a step-over apart along the surface, not seen from above.
#pragma once

#include "cfiles/strategies/field/Field.h"
#include "cfiles/strategies/laying/PassLayer.h"

inline constexpr float kOutsideRegion = -1;

// For every node of a field without gaps, how far it is from the region's border over the tips; kOutsideRegion for
// those outside. The way goes from node to node, and is up to 3 % too long. Aborted.
Status path_SurfaceDistance(const HeightMap &field, const NestNode &region, std::vector<float> &distances);

// Writes the border, laid, and the loops inside it. The layer has a miss height. It fills the phase of the progress
// bar.
Status path_CutSurfaceOffsets(const PassLayer &layer, const NestNode &region);
