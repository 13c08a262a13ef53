// The border of an area that is to be roughed. At a wall the part or a region stops the tool; beyond an open side
// there is no material.
#pragma once

#include "cfiles/strategies/field/AreaBorder.h"
#include "cfiles/strategies/roughing/RoughWork.h"

struct RoughBorder : AreaRegion {
  TraceList walls, openSides;  // copies of its stretches
  TraceList deepPasses;        // what would take more than a step at once, taken out of the region's pass lists

  // Null when the area has no room.
  NestNode *Region() const { return tree.head; }
};

// Fails as path_TraceArea does.
Status path_TraceRoughBorder(RoughWork &work, const FieldArea &area, RoughBorder &border);

// A pass along an open side cuts nothing: takes such stretches out of the region's pass lists, which fall apart there.
void path_CutOpenStretches(const RoughWork &work, RoughBorder &border);
void path_TakeDeepPasses(const RoughWork &work, RoughBorder &border);
// What had to be lifted over the part, for it comes steeply down again. False when there was nothing.
bool path_TakeRisesOut(const RoughWork &work, RoughBorder &border);
