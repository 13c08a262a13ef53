/*
 * Answers two questions about a point seen from above: how high the part is there, and whether one
 * given triangle covers it, and on which edge.
 */
#include "cfiles/contact/drop/SPOS.h"

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kLeastTwiceArea = 1e-6;

std::optional<Vec3> PointOver(const Vec3 &point, const MeshTriangle &triangle) {
  const Triangle c = mesh_GetTriangleCorners(triangle);
  if (tri_TwiceAreaXY(c[0], c[1], c[2]) < kLeastTwiceArea || !tri_ContainsPointXY(point, c)) return std::nullopt;
  return tri_PlaneHeightAt(point, c[0], triangle.normal);
}

}  // namespace

std::optional<Vec3> SPOS_PartHeightAt(const Vec3 &point, Grid &grid) {
  const MeshMark mark = geom_NextMark(*grid.geom);
  std::optional<Vec3> highest;
  grid.triangles.ForEachNear(celllists_Circle(point, 0), [&](MeshTriangle &triangle) {
    // A triangle may be met more than once in the lists. The fresh mark lets it be tested only the
    // first time.
    if (!triangle.IsLive() || std::exchange(triangle.mark, mark) == mark) return;
    const std::optional<Vec3> over = PointOver(point, triangle);
    if (over && (!highest || over->z >= highest->z)) highest = over;
  });
  return highest;
}

std::optional<PlaceInTriangle> tri_LocatePointInMeshTriangle(const Vec3 &point, const MeshTriangle &triangle) {
  if (!triangle.IsLive()) return std::nullopt;
  const Triangle c = mesh_GetTriangleCorners(triangle);
  PlaceInTriangle place;
  double sum = 0;  // of the triangles from the point to the edges: from outside they cover more than the whole
  for (MeshEdge *edge : triangle.edges) {
    const double area = tri_TwiceAreaXY(edge->Start(), edge->End(), point);
    // For corners (0,0), (2,0), (0,2) and the point (1,1) the areas are 2, 0 and 2: their sum
    // equals the whole, 4, and the second edge is named. At a corner the first matching edge is
    // kept.
    if (area <= kZeroTolerance && !place.edge) place.edge = edge;
    sum += area;
  }
  return sum <= tri_TwiceAreaXY(c[0], c[1], c[2]) + kPointTolerance ? std::optional(place) : std::nullopt;
}
