// Whole lists of traces: dropping the small ones, searching, ordering; and lists of such lists (groups).
#pragma once

#include <optional>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/trace/trace.h"

// Filters. They keep the order and free what they drop.

// Keeps the traces that are closed in XY and whose area is above the minimum and not above the maximum.
void trace_FilterTraceListByArea(double minArea, std::optional<double> maxArea, TraceList &list);
// Keeps a trace closed in XY whose area is above `minArea`, and any other whose length is above `minLength`.
void trace_RemoveSmallTraces(double minLength, double minArea, TraceList &list);

// Searches. Of equally good traces the earliest wins.

// Exactly the same positions in the same order; flags play no part.
bool trace_HasSamePositions(const Trace &a, const Trace &b);
bool trace_ListContainsEqual(const Trace &trace, const TraceList &list);

// Whether it crosses or touches any trace of the list, in XY.
bool trace_IntersectsTraceList(const Trace &trace, const TraceList &list);

// The trace with the end nearest to the point (3D), and whether its start is strictly nearer than its end.
// NullReference for an empty list.
Status trace_FindNearestEndTrace(const Vec3 &point, const TraceList &list, TraceListNode *&node, bool &startIsNearer);

// The trace whose box reaches furthest towards -x, and its last point. AlgorithmFailed for an empty list.
Status trace_FindLeftmostTrace(const TraceList &list, TraceListNode *&node, Vec3 &endPoint);

// Reorders the list: after the head, or the leftmost trace, always the one that starts nearest (3D) to where the last
// one ended. Nothing is joined or reversed.
void trace_ChainByNearestStart(bool startAtLeftmost, TraceList &list);

// Groups.

// Makes the first group if there is none.
void trace_AppendToLastGroup(Owned<TraceListNode> node, List<TraceListHolder> &groups);
// NullReference when there is no group.
Status trace_GetGroupListBoundingBox(const List<TraceListHolder> &groups, BoundingBox &box);
// Moves the traces of all groups, then appends copies of them to `copies`.
void trace_TranslateGroupsAndCopy(const Vec3 &vector, List<TraceListHolder> &groups, TraceList &copies);
