// A page of lettering, parted into figures that can be carved each by itself: that takes linear time, and one letter
// is finished before the next begins.
#pragma once

#include "cfiles/passes/engraving/Carving.h"

// From closed curves. Inside them a figure is an outer curve with its islands; outside, all curves that the tool can
// touch at once, with those that lie between them. The figures come from the left, always the nearest next, with their
// outer curves counter-clockwise and their islands clockwise.
std::vector<TraceList> TraceUncut_RelateEngraveNests(const Carving &carving, TraceList curves);
