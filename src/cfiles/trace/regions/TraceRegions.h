// From the curves that a user has picked to boundaries that a strategy can rely on: closed, level, without needless
// points, and each curve free of crossings with itself. Crossings between different curves stay, also within a boundary
// that is joined from them.
#pragma once

#include "cfiles/trace/regions/TraceTwins.h"
#include "cfiles/trace/trace.h"

struct PrepareOptions {
  bool keepOpen = false;           // what can't be closed comes back open, and is no failure
  bool keepSelfCrossings = false;  // they are not looked for
  bool keepHeights = false;        // else each region lies at its greatest height
  bool keepEmptyElements = false;  // those without length

  DoubleHeights doubles = DoubleHeights::Same;  // of closed curves that count once, unless `keepOpen`
};

// Makes regions of copies of the curves. Arcs that look otherwise from above, as tilted ones do, become lines. Pieces
// are joined where their ends are within 0.001, and a last gap up to that or Tolerance::General is closed. The curves
// are simplified with `tolerance`, unless it is 0; loops of a self-crossing curve go when they are shorter than it or
// smaller than its square. BadArgument for an empty list, OpenLoop when a curve stays open.
Status trace_PrepareRegions(const PrepareOptions &options, double tolerance, const TraceList &list, TraceList &regions);

// For curves that may stay open: copies, rounded, simplified and joined. BadArgument for an empty list.
Status trace_PrepareCurves(double tolerance, const TraceList &list, TraceList &curves);

// Moves a trace to a height. Arcs that look otherwise from above, as tilted ones do, become lines.
void trace_LayFlat(double height, Trace &trace);

// Cuts a trace where it crosses itself, and appends the closed loops that are at least `minLength` long and its square
// large. When there is none, the trace itself moves to `loops`, and `trace` is null.
void trace_ResolveSelfIntersections(double minLength, Owned<Trace> &trace, TraceList &loops);

// Replaces a trace that crosses itself by the longest of its loops and open runs.
void trace_KeepLongestLoop(Owned<Trace> &trace);
void trace_KeepLongestLoopInList(TraceList &list);
