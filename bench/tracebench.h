// What the benchmarks of traces and of regions share.
#pragma once

#include <stdexcept>

#include "cfiles/trace/TraceMake.h"
#include "growth.h"

inline constexpr double kSize = 1000;

inline void Require(bool rightResult) {
  if (!rightResult) throw std::logic_error("a benchmark's result is wrong");
}

// A bulge of 0 adds a line. Any other adds an arc through a point beside the middle of the chord,
// off by bulge times its length, to the right if positive: 0.5 on a chord of 10 is 5 off, a half
// circle. The trace must already have a point to start from.
inline void AppendElement(Trace &trace, const Vec3 &end, double bulge) {
  const Vec3 start = trace_LastPosition(trace);
  if (bulge != 0) trace_AppendPoint(trace, Midpoint(start, end) + RightOf(end - start) * bulge, kPointArcInterior);
  trace_AppendPoint(trace, end);
}
