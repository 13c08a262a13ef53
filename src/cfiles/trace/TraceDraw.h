// No program runs this.
//
// Shows the traces that a strategy is working on, until the view's next repaint. A trace has a mark at its start.
#pragma once

#include "cfiles/base/host/display.h"
#include "cfiles/trace/trace.h"

void tracedraw_DrawTrace(DisplayColor color, const Trace &trace);
void tracedraw_DrawTraceList(DisplayColor color, const TraceList &list);
inline void tracedraw_DrawTraceDefault(const Trace &trace) { tracedraw_DrawTrace(DisplayColor::White, trace); }
inline void tracedraw_DrawTraceListDefault(const TraceList &list) {
  tracedraw_DrawTraceList(DisplayColor::White, list);
}

// Red where a point has kPointClass1, else yellow.
void tracedraw_DrawTraceByClass(const Trace &trace);
void tracedraw_DrawTraceListByClass(const TraceList &list);

// In white, the paths of the points' second and third positions, where the tool touches; not the trace itself.
void tracedraw_DrawContactPath(const Trace &trace);
