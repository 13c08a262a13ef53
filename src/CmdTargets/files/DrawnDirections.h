// Which way the closed curves of a drawing run. Profiles go by that, but nobody drew it: loose lines and arcs are
// joined whatever their directions, and circles always run anticlockwise.
#pragma once

#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/trace/trace.h"

// Lets the level ones run as those of solids do, seen from above: outlines anticlockwise, openings in them clockwise,
// parts in the openings anticlockwise again. A circle in an opening that is a circle round the same centre is no part,
// but a step of one hole. Only what lies wholly in a curve of its own height is in it. Copies that nearly lie on each
// other run the same way, and frames round the sheet count as not there. The records are by position.
//
// A curve with a gap of at most 2 % of its length runs as if it were closed, and stays open. Inside another one it may
// be an engraved line, and what lies in it runs as if it weren't there.
void part_DirectDrawnCurves(const ImportAttributes &attributes, TraceList &curves);
