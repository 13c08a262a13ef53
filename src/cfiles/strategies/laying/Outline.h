// Where a pass leaves the part: without this it would roll over the outline and run down the outer walls.
#pragma once

#include "cfiles/contact/drop/TPOS.h"

// Whether the tool, which is the projection's, rests on the part's outline and has gone more than `overhang` beyond it.
// On a slope it stands off its contact by itself. That does not count, or a strip along the outline would stay uncut.
bool path_OverhangsOutline(const ToolPosition &position, double overhang, const MillToolRecord &tool);
