// Whether the straight move between two tool positions cuts into the part.
//
// Samples can't tell: a post that only just reaches under the tool's rim slips between any two. So the move is tried
// against every element whose tip segment it meets, each at its exact worst place.
#pragma once

#include <optional>

#include "cfiles/contact/drop/TPOS.h"

// The position between `from` and `to`, both dropped through this index, whose tip lies highest above the straight
// move; none unless that is more than `tolerance`. Between two that touch nothing it is any that touches the part.
// The first and last half tolerance of the move, seen from above, are not looked at: there a wall may be cut that
// little, however high it is. So what is found splits the move into two that are shorter by at least as much.
std::optional<ToolPosition> TPOS_FindDeepestCut(const MillToolRecord &tool, const ToolPosition &from,
                                                const ToolPosition &to, double tolerance, Geom &geom,
                                                TipSegmentIndex &index);
