// Whether the move between two radial tool positions cuts into the part.
//
// It is the move that a machine makes: the station along the axis, the angle about it and the tip's distance from it
// all change at a steady rate. Samples can't tell, as a post that only just reaches under the tool's rim slips between
// any two; so the room that the tool sweeps is searched for triangles.
#pragma once

#include <optional>

#include "cfiles/contact/drop/TPOS.h"
#include "cfiles/contact/projection/proj.h"
#include "cfiles/contact/rotary/RotaryAxis.h"

// A share of the move, between 0 and 1, at which it cuts, or all but does. None when it cuts nowhere deeper than the
// mean tolerance of the projection, which is in collision mode. An invalid position counts as lying on the axis.
std::optional<double> TPOS_FindRadialCut(const Projection &projection, const RotaryAxis &axis, const ToolPosition &from,
                                         const ToolPosition &to);
