// Closing traces that are nearly closed, and opening them again. The tests and the gap are in TraceMeasure.h.
// A trace that is one nearly full arc is snapped shut as two arcs.
#pragma once

#include "cfiles/trace/trace.h"

// Ok when all are; AlgorithmFailed when one is open, NullReference for an empty list.
Status trace_AreAllClosedXY(const TraceList &list);

// Moves the last point onto the first, in z too, where they are within the tolerance seen from above.
void trace_SnapClose(double tolerance, Trace &trace);
void trace_SnapCloseTraceList(double tolerance, TraceList &list);

// Makes the last point a whole copy of the first where the trace is closable: its ends are within the tolerance in
// space, it is not straight, and it is longer than twice the tolerance.
void trace_SnapClose3D(double tolerance, Trace &trace);
void trace_SnapClose3DTraceList(double tolerance, TraceList &list);
// Closes the closable traces so, and moves them behind those of `closed`. Both lists keep their order.
void trace_ExtractClosableTraces(double tolerance, TraceList &list, TraceList &closed);

// Appends a copy of the first point, unless the trace is closed in XY.
void trace_CloseXY(Trace &trace);
// Removes the last point of a trace that is closed in XY, unless it is the only one.
void trace_RemoveClosingPoint(Trace &trace);
