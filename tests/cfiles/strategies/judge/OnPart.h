// Measures of moves against the part's triangles, besides the simulated cut:
//
//   sunk    how far a tip lies below where the brute-force drop stops a tool that is thinner by the tolerance all round
//   ontop   as `left`, but only of the stock that stands on the part
//   onlevel as `left`, but only where the tool stands on a level face, and has room to move
//   rise    the height that feed moves gain and lose again without a retract; 0 where every pass is level or falls
//   jumps   how often they go up a wall and down again within less than the tool's radius, as where a chord grazes it
#pragma once

#include "cfiles/contact/bruteforce.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/strategies/judge/Shape.h"

// With its surface moved out, or in; its tip lies that much lower.
BruteForceDrop DropOfGrown(const MillToolRecord &tool, double by, Soup part);

WantedShape OverPartOnly(WantedShape shape, const Geom &part);
WantedShape OnLevelFacesOnly(WantedShape shape, double allowance, const MillToolRecord &tool, const Geom &part);

void MeasureOnPart(const ShapeSpec &spec, const Geom &part, const MillToolRecord &tool, std::span<const Move> moves,
                   Measures &measures);
