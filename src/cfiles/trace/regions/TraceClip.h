// Keeping what lies inside a region or on its boundaries, seen from above. A region is a node with its children, the
// islands. The pieces keep the heights of their trace.
//
// `records` is work space.
#pragma once

#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/tracenest.h"

// Replaces the records by the crossings with the outer boundary, then with each island.
void trace_FindRegionIntersections(const TraceListNode &node, const NestNode &region, const NestTree &islands,
                                   ElemArray<TraceIntersection> &records);

// Appends the pieces, in new nodes; a trace that meets no boundary is copied with all the data of its node.
void trace_ClipByRegion(const TraceListNode &node, const NestNode &region, ElemArray<TraceIntersection> &records,
                        TraceList &pieces);

// Replaces every trace by its pieces; the region is measured only once. A null region leaves the list as it is.
void trace_ClipTraceListByRegion(ElemArray<TraceIntersection> &records, const NestNode *region, TraceList &list);
