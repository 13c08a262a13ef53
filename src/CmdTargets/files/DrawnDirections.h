// Which way the closed curves of a drawing run. Profiles go by that, but nobody drew it: loose lines and arcs are
// joined whatever their directions, and circles always run anticlockwise.
#pragma once

#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/trace/trace.h"

// Turns the level closed curves so that they run as those of solids do, seen from above: outlines anticlockwise,
// openings in them clockwise, and parts in the openings anticlockwise again. A curve lies in another one only if all of
// it does, at the same height. The attributes are in the order of the curves.
//
// Steps of a hole: a circle in a circular opening with the same centre is an opening, too, and no part.
//
// Copies that nearly lie on each other run the same way.
//
// Frames round the sheet: the curves in them run as if there were no frame.
//
// Curves with a gap of at most 2 % of their length run as if they were closed, and stay open. Such a curve may be an
// engraved line if it lies in another one: then the curves in it run as if it weren't there.
void part_DirectDrawnCurves(const ImportAttributes &attributes, TraceList &curves);
