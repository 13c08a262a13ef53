// Fewer points for the same shape, and softer corners.
#pragma once

#include <functional>

#include "cfiles/trace/trace.h"

// Whether `candidate` may go, given the points that would then be neighbours. An empty function allows all.
using RemovalFilter =
    std::function<bool(const TracePoint &candidate, const TracePoint &previous, const TracePoint &next)>;

// Drops points of straight runs while all that were dropped stay within the tolerance (3D) of the line that replaces
// them; an arc that stays as close to its chord becomes that chord, and a circle without a radius loses its interior
// points. The first and last point always stay. Arcs that stay keep all their points.
void trace_Simplify(double tolerance, const RemovalFilter &mayRemove, Trace &trace);
inline void trace_Simplify(double tolerance, Trace &trace) { trace_Simplify(tolerance, {}, trace); }

// Also frees the nodes that have no points.
void trace_SimplifyTraceList(double tolerance, const RemovalFilter &mayRemove, TraceList &list);
inline void trace_SimplifyTraceList(double tolerance, TraceList &list) { trace_SimplifyTraceList(tolerance, {}, list); }

// For polylines: the first point, the middle of every line, the last point. Up to three points are only copied.
Owned<Trace> trace_SmoothOnce(const Trace &trace);
// Smooths twice, and replaces the trace.
void trace_SmoothByMidpoints(Owned<Trace> &trace);
