// The wall below a profiled curve, as the tool meets it at one level.
#pragma once

#include "cfiles/trace/trace.h"

struct ProfileWall {
  const Trace &curve;
  const Trace *near = nullptr;  // the same, where it is one of several (ToolPlace::curve)
  double levelZ = 0;
  double partFrom = 0;         // only what the part has above that stands in the way
  double distance = 0;         // that the tool's centre keeps from the curve
  double highestDistance = 0;  // and from the highest curve of all, beside which it may be wider
  double allowance = 0;        // how much of them the tool itself does not need
  bool compensated = false;
};
