// Where a pass leaves the part: without this it would roll over the outline and run down the outer walls.
#pragma once

#include "cfiles/contact/projection/projline.h"

// Whether the tool, which is the projection's, rests on the part's outline and has gone more than `overhang` beyond it.
// On a slope it stands off its contact by itself. That does not count, or a strip along the outline would stay uncut.
bool path_OverhangsOutline(const ToolPosition &position, double overhang, const MillToolRecord &tool);

// For a position that overhangs: whether something higher keeps the tool off the places up to a step-over nearer to the
// outline. Then only the passes out here reach the ledge that lies between the two. None is made for one that is
// narrower than `overhang`. Asks the projector, as Drops.h does.
bool path_ReachesLedge(const ToolPosition &position, double overhang, double stepover, LineProjector &projector);
