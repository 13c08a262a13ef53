// Copying, joining and cleaning traces and their lists. A routine that takes an Owned<Trace> & frees the trace when
// only one point is left of it. Lists keep their order.
#pragma once

#include "cfiles/trace/trace.h"

// Without the motion code.
Owned<Trace> trace_Copy(const Trace &trace);
// The nodes keep all their data, and share their linked traces.
TraceList trace_CopyTraceList(const TraceList &list);

// Moves the tail's points behind the head's, then trace_RemoveDegenerateElements. A gap between them becomes a line.
// A null head becomes the tail.
void trace_Join(Owned<Trace> tail, Owned<Trace> &head);
// The same in constant time for two traces without degenerate elements: for chains of many pieces.
void trace_JoinCleaned(Owned<Trace> tail, Owned<Trace> &head);

// Removes every element without length, keeping its start point.
void trace_RemoveDegenerateElements(Owned<Trace> &trace);
// The same for a list; nodes without a trace go.
void trace_RemoveDegenerateElementsInList(TraceList &list);
// Frees the node at once, where ring_RemoveNode keeps it as a spare.
void trace_DeleteNode(TraceNode *node, Trace &trace);

// Whether it has no length.
bool trace_IsDegenerate(const Trace &trace);
void trace_RemoveDegenerateTraces(TraceList &list);
// Keeps those that are longer than `minLength`.
void trace_RemoveShortTraces(double minLength, TraceList &list);
// Move traces behind those of the second list: the degenerate ones; those that have a length and are closed in space.
void trace_SplitOffNullTraces(TraceList &list, TraceList &nullList);
void trace_SplitOffClosedTraces(TraceList &list, TraceList &closedList);

// The positions, to 9 decimals.
void trace_RoundCoordinates(Trace &trace);
void trace_RoundCoordinatesInList(TraceList &list);
void trace_OffsetZ(double dz, Trace &trace);
// Reverses each trace, not the list.
void trace_ReverseTraceList(TraceList &list);

// Replaces the flags of every point but for kPointArcInterior.
void trace_SetPointFlags(std::uint32_t flags, Trace &trace);
// 2 for a point with kPointClass2 that is no split point, else 1.
int trace_GetPointClass(const TracePoint &point);
