// ClosestPointFinder: trace_FindClosestPoint for one trace and many points, as when the mouse follows a long curve.
//
//   const ClosestPointFinder finder(trace);  // once; the trace must stay as it is
//   const TraceFoot foot = finder.Find(mouse);
//
// It first compares the boxes of stretches, and then looks at the elements of the few that are near.
#pragma once

#include "cfiles/trace/near/TraceDistance.h"

class ClosestPointFinder {
 public:
  explicit ClosestPointFinder(const Trace &of);

  TraceFoot Find(const Vec3 &point) const;

 private:
  struct Stretch {
    TraceNode *start = nullptr;  // null for the first
    int firstIndex = 0;
    BoundingBox box;
  };

  void Search(const Stretch &stretch, const Vec3 &point, TraceFoot &best) const;

  const Trace *trace;
  std::vector<Stretch> stretches;
};
