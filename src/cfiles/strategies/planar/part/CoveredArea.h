// What triangles cover, seen from above.
#pragma once

#include "cfiles/mesh/TRI.h"
#include "cfiles/passes/leads/CurveIndex.h"

struct CoveredArea {
  TraceList outlines;  // a region
  CurveIndex index{outlines};
  double size = 0;
};

// Of what they have above a height. Cracks between them are left out.
CoveredArea path25_AreaAbove(double height, const std::vector<Triangle> &triangles, double tolerance);

bool path25_IsInRegion(const Vec3 &point, const TraceList &region);
