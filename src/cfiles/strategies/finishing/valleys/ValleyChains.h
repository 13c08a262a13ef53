// From the points at which the rows and columns of a grid cross valleys to the valleys' lines. Points are chained by
// the faces that they touch, not by nearness alone: where three faces meet, three lines end close together.
#pragma once

#include "cfiles/strategies/finishing/valleys/ValleyLines.h"

// Whether two points that look the same way touch much the same faces, side for side.
bool valley_AreAlike(const ValleyPoint &a, const ValleyPoint &b);

// The points may look either way. Where a line turns a corner, its tip is estimated from the two legs. Aborted.
Status valley_Chain(std::vector<ValleyPoint> points, double step, double tolerance, std::vector<ValleyLine> &lines);
