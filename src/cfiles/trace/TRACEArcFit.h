// Polylines back to arcs, in place: a run of four or more points that follows a circle becomes one arc through three of
// them, a closed run a full circle. The points and the middles of the lines between them may lie twice the tolerance
// off the circle, so a coarse polygon stays one. The ends of a run keep their records; arcs that a trace has stay.
#pragma once

#include "cfiles/trace/trace.h"

struct ArcFitLimits {
  double tolerance = 0;
  double minArcLength = 0;  // shorter arcs stay lines
  // For curves of which something is known. 0 stands for any.
  double pointTolerance = 0;  // of the points alone, where they are more exact than the lines between them
  double lineRatio = 0;       // a line so many times as long as all others of its run ends that
};

void TRACEArcFit_FitTrace(const ArcFitLimits &limits, Trace &trace);
void TRACEArcFit_FitArcsInList(const ArcFitLimits &limits, TraceList &list);
