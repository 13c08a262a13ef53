// Where whole traces lie against one closed trace, seen from above.
//
//   const TraceEnclosure enclosure(outline);
//   if (enclosure.Classify(hole) != Containment::Outside) ...no part of it lies outside...
//
// Unlike tracenest_IsInside, which goes by one point, it also tells where they cross.
#pragma once

#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"

class TraceEnclosure {
 public:
  // The trace must stay as it is meanwhile. What lies within `margin` of it is on it.
  explicit TraceEnclosure(const Trace &outer, double margin = kTouchTolerance);

  // Outside when any part of the trace is, OnBoundary when all of it is on the outer one, which it may touch otherwise.
  Containment Classify(const Trace &trace) const;
  Containment Classify(const Vec3 &point) const { return classifier.Classify(point); }
  // Whether parts of the trace are inside, and others outside.
  bool IsCrossedBy(const Trace &trace) const;

 private:
  TraceClassifier classifier;
  CrossingIndex crossings;
};
