// The distance from curves by brute force, and regions to try it on.
#pragma once

#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/figures.h"

// Looks at every element.
class CurveDistance {
 public:
  explicit CurveDistance(const std::vector<const Trace *> &traces);
  explicit CurveDistance(const TraceList &list) : CurveDistance(trace_TracesOf(list)) {}

  // Seen from above; DBL_MAX without a curve.
  double operator()(const Vec3 &point) const;

 private:
  std::vector<FittedCurveXY> curves;
};

// Whether an odd number of the closed traces lie round the point.
bool IsInRegion(const Vec3 &point, const TraceList &region);

// A star of lines and arcs, 60 to 100 wide, then up to four islands in it that touch neither it nor each other; turned
// and moved.
TraceList RandomPocket(Random &random);

// The pocket of the benchmarks: a wavy wall of that many points, then 16 wavy islands of a tenth as many.
TraceList WavyPocket(int points, bool withIslands = true);
