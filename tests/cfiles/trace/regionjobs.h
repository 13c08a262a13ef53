// Whole jobs on a list of curves, put together from the engine's steps as a strategy would: for `lab trace`, the hard
// cases of tests/cfiles/regions.txt and the benchmarks. Each replaces the list by its result.
#pragma once

#include <map>

#include "cfiles/trace/trace.h"

// With the general tolerance.
Status PrepareAll(TraceList &list);

// Each curve at its own crossings, then at those with the others.
Status SplitAll(TraceList &list);

// Depth first, with the closed ones oriented by their level, which is 0 at the top. Doubles go.
std::map<const Trace *, int> NestAll(TraceList &list);

// Raw; to the right for a negative distance.
void OffsetAll(double distance, TraceList &list);

// Keeps what lies in any region of the boundaries, region by region. OpenLoop unless these can be closed.
Status ClipAll(const TraceList &boundaries, TraceList &list);

// A trace for each chain of passes over the regions of the list. The passes run along the x axis of `axes` and advance
// along its y axis; those of a region begin half a step inside its box.
Status ZigzagAll(double step, const Matrix3 &axes, TraceList &list);

// Turned about z.
Matrix3 AxesAtDegrees(double degrees);
