// The curves that a lead must keep clear of, measured once. Each question looks only at the elements near it.
// All is seen from above. The curves must outlive the index and stay as they are.
#pragma once

#include "cfiles/trace/near/ElementIndex.h"

class CurveIndex {
 public:
  explicit CurveIndex(const std::vector<const Trace *> &curves);
  explicit CurveIndex(const TraceList &curves) : CurveIndex(trace_TracesOf(curves)) {}

  struct Nearest {
    const MeasuredElement *element = nullptr;  // null when there are no curves
    CurvePoint foot;
    double distance = DBL_MAX;
  };
  Nearest NearestTo(const Vec3 &point) const;
  // Whether that is within a distance, which is found faster.
  bool IsWithin(double distance, const Vec3 &point) const;

  // Whether any point of the trace is nearer to a curve than the distance.
  bool IsNearer(const Trace &trace, double distance) const;
  // The curves to which a point of the trace is nearer than the distance, by their places in the list, ascending.
  std::vector<int> CurvesNearer(const Trace &trace, double distance) const;

 private:
  template <class Visit>
  void ForEachNearer(const Trace &trace, double distance, Visit &&visit) const;

  std::vector<MeasuredElement> elements;
  BoxIndex boxes;
};

// Whether a tool that needs the distance cuts into a curve on this trace. A lead begins on a pass, which lies just that
// far away, so it may come nearer by the tolerance. A tool that needs no more than that runs on the curves, or beyond
// them: then every trace touches.
bool TraceProfile_TouchesTrace(double distance, double tolerance, const Trace &trace, const CurveIndex &curves);
