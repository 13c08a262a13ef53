// What triangles cover, seen from above.
#pragma once

#include "cfiles/mesh/TRI.h"
#include "cfiles/passes/leads/CurveIndex.h"

struct CoveredArea {
  TraceList outlines;  // a region
  CurveIndex index{outlines};
  double size = 0;
};

// The area that triangles cover above a height. Cracks between them don't count as holes.
CoveredArea path25_AreaAbove(double height, const std::vector<Triangle> &triangles, double tolerance);

bool path25_IsInRegion(const Vec3 &point, const TraceList &region);
