// Joining loose curves end to end, whatever their directions, up to where they branch: for imported drawings, engraving
// and picking a chain.
//
// Ends meet within the tolerance (at least kPointTolerance), in space. A seam keeps both its points. Pieces that are
// no longer than the tolerance take no part and move to the end of their list.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/trace.h"

// Replaces the pieces by one trace, in a new node, for each chain. Open chains come first, from their free ends.
void tracegraph_ResolveCrossings(double tolerance, TraceList &pieces);

// Copies the chain that starts with `trace`, one of the pieces: forwards, or backwards when nothing meets its end.
// `joined` becomes that one copy and `used` the pieces in it, which the list still owns. Both become empty when the
// trace takes no part.
void tracegraph_ChainThroughTrace(double tolerance, const Trace &trace, TraceList &pieces, TraceList &joined,
                                  PtrArray<Trace> &used);
