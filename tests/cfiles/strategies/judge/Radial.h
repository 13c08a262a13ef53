// The judge of 4th-axis operations, whose cuts no upright needle can show. It follows the job's CL text as the machine
// does, with station, angle and radius changing steadily, and drops a tool towards the axis by brute force:
//
//   sunk       how far a tip lies below where a tool stops that is thinner by the tolerance all round
//   loose      how far the end of a cut lies above where one stops that is thicker by it
//   lean       by how much a tool axis fails to be the unit vector that leads from the rotary axis to the tip
//   clear      how far all rapid moves, and the last position, stay outside the part and the corners of the stock
//   transfer   the least radius of these
//   plunge     the least radius to which the tool goes at the plunge feed
//   passes     runs of cuts;  layers: different radii at which a cut ends, to a hundredth
//   cut        their length
//   turned     the degrees that they turn, either way;  turn: the same with their signs;  widest: the most in one move
//   top, bottom     the extremes of their radius;  low, high: of their station;  first, last: of their angle
//   start, end      the stations at which they begin and end
#pragma once

#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/strategies/judge/Shape.h"

Measures MeasureRadially(const MillJob &job, int operation, const ShapeSpec &spec);
