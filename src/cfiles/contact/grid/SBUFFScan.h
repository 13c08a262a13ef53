// Mending the chains that SBUFFTrace.h gives: joining those whose ends meet, and closing those that come back.
#pragma once

#include "cfiles/trace/trace.h"

// Whether the chain has more than two points and a length above `distance`, and ends that near its start from above.
bool SBUFFScan_IsClosed(double distance, const Trace &chain);

// Whether a chain of more than two crossings ends within three cells of where it starts.
bool SBUFFScan_EndsNearStart(const Trace &chain);
// Whether it ends at its start or behind it, so that a closing line would lead on into the chain.
bool SBUFFScan_EndsBehindStart(const Trace &chain);

// Repeats the first point of every open chain for which both hold.
void SBUFFScan_CloseChains(TraceList &chains);

// Joins open chains whose ends lie within `limit`, seen from above: the nearest first, and of equally near ones the one
// with fewer points. Then those are closed that end within the limit of their own start.
void SBUFFScan_JoinOpenChains(double limit, TraceList &chains);
