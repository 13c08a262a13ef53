// JoinedDirections: which way a closed curve runs that was joined from pieces. A profile is cut on the side that
// follows from it, so an outline runs on when notches and lugs are drawn into it.
#pragma once

#include "cfiles/trace/trace.h"

// Turns those of the joined curves round against which more than half of their pieces run. Pieces that are cut into the
// curve have no say against others, and it stays as it is where a good part of the rest runs with it, as a hole that a
// slot has widened. A single line or arc that makes no more than half itself turns nothing: whoever draws an outline of
// them draws each any way round, and fillets run as they come. `gap` is how far joining may have moved a piece.
void joins_KeepDirections(const std::vector<const Trace *> &pieces, double gap, TraceList &joined);
