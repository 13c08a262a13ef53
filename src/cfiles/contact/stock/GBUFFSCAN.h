// The top of a geometry as a height map: every node gets the highest point of the triangles above it.
#pragma once

#include <functional>
#include <optional>

#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/geom.h"

// Fills the heights of the map, if it has any, and sets its floor and its box in z. Upright triangles play no part. No
// node falls through a crack between two meshes that is at most twice the general tolerance wide.
void GBUFFSCAN_RasteriseGeom(const Geom &geom, HeightMap &map);

// Where a line enters and leaves a triangle, seen from above. The points lie on the triangle.
struct TriangleCrossing {
  double lowest = DBL_MAX, highest = -DBL_MAX;  // 0 at the start of the line, 1 at its end
  Vec3 lowestPoint, highestPoint;
};
std::optional<TriangleCrossing> GBUFFSCAN_CrossTriangle(const Triangle &triangle, const Vec3 &start, const Vec3 &end);

// Nodes of a row or column. Both ends are included; empty when first > last.
struct NodeSpan {
  int first = 0, last = -1;
};
// The nodes of the map between two points along axis 0 (x) or 1 (y).
NodeSpan GBUFFSCAN_NodeSpan(int axis, const HeightMap &map, const Vec3 &a, const Vec3 &b);

// Calls `visit` with the index of each node within `reach` of a way, seen from above, and its distance from that.
void GBUFFSCAN_ForEachNodeNear(const Vec3 &from, const Vec3 &to, double reach, const HeightMap &map,
                               const std::function<void(std::size_t node, double distance)> &visit);

// The same, but only for nodes with a height for which `matters(height)` holds. This is asked first, since it costs far
// less than the distance.
template <class Matters, class Visit>
void GBUFFSCAN_ForEachNodeNear(const Vec3 &from, const Vec3 &to, double reach, const HeightMap &map, Matters &&matters,
                               Visit &&visit) {
  const auto nodesNear = [&](int axis, const Vec3 &a, const Vec3 &b) {
    BoundingBox box = cv_BoxOfTwoPoints(a, b);
    bbox_ExpandBy(box, reach);
    return GBUFFSCAN_NodeSpan(axis, map, box.min, box.max);
  };
  const auto pointAt = [&](double x) { return Lerp(from, to, std::clamp((x - from.x) / (to.x - from.x), 0.0, 1.0)); };
  const bool runsAlongY = std::abs(to.x - from.x) <= reach;
  const NodeSpan columns = nodesNear(0, from, to), allRows = nodesNear(1, from, to);
  for (int i = columns.first; i <= columns.last; ++i) {
    const double x = map.X(i);
    const NodeSpan rows = runsAlongY ? allRows : nodesNear(1, pointAt(x - reach), pointAt(x + reach));
    for (int j = rows.first; j <= rows.last; ++j) {
      const std::size_t node = map.IndexOf({i, j});
      if (!matters(map.heights[node])) continue;
      const double distance = cv_ClosestPointOnSegment2D({x, map.Y(j), 0}, from, to).distance;
      if (distance <= reach) visit(node, distance);
    }
  }
}
