// JoinedDirections: which way a closed curve runs that was joined from pieces. A profile is cut on the side that
// follows from it, so an outline runs on when notches and lugs are drawn into it.
#pragma once

#include "cfiles/trace/trace.h"

// Turns a closed joined curve round when more than half of its length comes from pieces that run against it. `gap` is
// how far joining may have moved a piece.
// - Pieces that are cut into the curve have no say against others. The curve stays as it is where a good part of the
//   others runs with it, as a hole that a slot has widened.
// - A single line or arc that makes no more than half of the curve itself turns nothing: whoever draws an outline of
//   lines and arcs draws each any way round, and fillets run as they come.
void joins_KeepDirections(const std::vector<const Trace *> &pieces, double gap, TraceList &joined);
