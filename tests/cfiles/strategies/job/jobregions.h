// The figures of a job's `region` statement. The closed ones run counter-clockwise, unless their points say otherwise.
//
//   rect X0 Y0 X1 Y1 [CORNER_RADIUS]
//   circle X Y RADIUS
//   star X Y POINTS OUTER INNER
//   polygon X Y X Y ...       closed; `via X Y` before a point makes an arc to it
//   line X Y X Y ...          the same, open
//   random RADIUS SEED        about the origin: lines and arcs, often a narrow neck, and up to three islands;
//                             with `oriented` these run clockwise
//   plate RADIUS GAP SEED     the same with an L, T, U, arrow, kite or rectangle, whose islands stand half to one and a
//                             half of the gap from an edge or from each other, often with a sharp corner
//
// Each may end in `z HEIGHT`, then in `from X Y`, near which it begins, and then in `reversed`.
#pragma once

#include "cfiles/strategies/job/Words.h"
#include "cfiles/trace/trace.h"
#include "support/random.h"

TraceList TakeFigure(Words &words);

// The outer boundary comes first. No two come closer than a hundredth of the radius.
TraceList RandomRegion(Random &random, double radius);

TraceList RandomPlate(Random &random, double radius, double gap);
