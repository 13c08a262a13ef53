/*
 * Rasterises triangles into a height map, keeping the highest point at each node. Each triangle is
 * cut by the rows or columns of nodes that pass under it; GBUFFSCAN_CrossTriangle finds where such
 * a line enters and leaves, GBUFFSCAN_NodeSpan turns that into node numbers, and Raise stores the
 * interpolated heights. Since Raise never lowers a node, the order of the triangles has no effect
 * on the heights. When there are several meshes, a second pass lifts the nodes that lie in the
 * cracks between their borders.
 */
#include "cfiles/contact/stock/GBUFFSCAN.h"

#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cvX.h"

namespace {

// In cells: what rounding may have moved off a node still counts for it. Far from the origin that is no trifle, and a
// node on the side between two triangles would be left to neither.
constexpr double kSlack = 1e-6;

// The node `along` of the scan line `line`, which runs along `axis`.
MapNode NodeOfLine(int axis, int line, int along) { return axis == 0 ? MapNode{along, line} : MapNode{line, along}; }
Vec3 PlaceOf(const HeightMap &map, MapNode node) { return {map.X(node.i), map.Y(node.j), 0}; }

// The comparison is made in float, as the node stores it, and NaN fails it. The map must have
// heights.
void Raise(HeightMap &map, MapNode node, double z) {
  const float height = static_cast<float>(z);
  if (!(height > map.Height(node))) return;
  map.Height(node) = height;
  map.box.zMin = std::min(map.box.zMin, z);
  map.box.zMax = std::max(map.box.zMax, z);
}

void RaiseAlongLine(const Triangle &triangle, int axis, int line, HeightMap &map) {
  const int last = (axis == 0 ? map.nx : map.ny) - 1;
  const auto crossing = GBUFFSCAN_CrossTriangle(triangle, PlaceOf(map, NodeOfLine(axis, line, 0)),
                                                PlaceOf(map, NodeOfLine(axis, line, last)));
  if (!crossing) return;
  // Lowest and highest refer to the place along the line, not to z: q may well lie below p.
  const Vec3 &p = crossing->lowestPoint, &q = crossing->highestPoint;
  const double width = q[axis] - p[axis];
  const NodeSpan span = GBUFFSCAN_NodeSpan(axis, map, p, q);
  for (int along = span.first; along <= span.last; ++along) {
    const MapNode node = NodeOfLine(axis, line, along);
    // From p at x = 2, z = 0 to q at x = 6, z = 8, the node at x = 3 has a share of 0.25 and gets
    // z = 2. A line that only touches a corner has no width to divide by. The clamp keeps nodes
    // admitted by the slack from being extrapolated past the triangle.
    const double share = bs_IsEqual(width, 0) ? 0.5 : (PlaceOf(map, node)[axis] - p[axis]) / width;
    Raise(map, node, p.z + (q.z - p.z) * std::clamp(share, 0.0, 1.0));
  }
}

void RaiseUnderTriangle(const Triangle &triangle, HeightMap &map) {
  const BoundingBox box = tri_Box(triangle);
  // The lines run along the shorter side of the box: a triangle 2 wide and 10 high is scanned by
  // rows, which gives many short lines.
  const int axis = bbox_Size(box).y >= bbox_Size(box).x ? 0 : 1, across = 1 - axis;
  const NodeSpan lines = GBUFFSCAN_NodeSpan(across, map, box.min, box.max);
  for (int line = lines.first; line <= lines.last; ++line) RaiseAlongLine(triangle, axis, line, map);
}

// Triangles that face down pass as well; they do no harm, because Raise keeps whatever lies
// higher.
bool IsUpright(const MeshTriangle &triangle) { return std::abs(triangle.normal.z) < kZeroTolerance; }

// The faces of a CAD part are faceted one by one, and leave cracks between their meshes.
constexpr double kCrackTolerances = 2;

using NodeHeights = std::map<std::pair<int, int>, double>;

void NoteNodesBeside(const MeshEdge &edge, double reach, const HeightMap &map, NodeHeights &heights) {
  const Vec3 &a = edge.Start(), &b = edge.End(), margin{reach, reach};
  // The lines run across the edge, along the axis in which it extends less, so they meet it at 45
  // degrees or more. A node within reach of the edge is then at most 1.42 times the reach from the
  // crossing, and the doubled margin below finds it.
  const int axis = std::abs(b.x - a.x) >= std::abs(b.y - a.y) ? 1 : 0, across = 1 - axis;
  // The edge extends most along this axis, so equal ends mean that it is a mere point from above,
  // and the division below would be by zero.
  if (a[across] == b[across]) return;
  const BoundingBox box = cv_BoxOfTwoPoints(a, b);
  const NodeSpan lines = GBUFFSCAN_NodeSpan(across, map, box.min - margin, box.max + margin);
  for (int line = lines.first; line <= lines.last; ++line) {
    const double at = PlaceOf(map, NodeOfLine(axis, line, 0))[across];
    const Vec3 crossing = Lerp(a, b, (at - a[across]) / (b[across] - a[across]));
    const NodeSpan span = GBUFFSCAN_NodeSpan(axis, map, crossing - margin * 2, crossing + margin * 2);
    for (int along = span.first; along <= span.last; ++along) {
      const MapNode node = NodeOfLine(axis, line, along);
      const Foot foot = cv_ClosestPointOnSegment2D(PlaceOf(map, node), a, b);
      if (foot.distance > reach) continue;
      // A new entry starts at the lowest value, so the first height always replaces it; later
      // edges of the same mesh can only raise it.
      double &height = heights.try_emplace({node.i, node.j}, -DBL_MAX).first->second;
      height = std::max(height, Lerp(a, b, foot.t).z);
    }
  }
}

// A node beside the borders of two meshes is at least as high as the lower of them.
void BridgeCracks(const Geom &geom, HeightMap &map) {
  const double reach = kCrackTolerances * bs_GetTolerance(Tolerance::General);
  NodeHeights highest;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    // Gathered apart from the earlier meshes, so that two borders of one mesh, as at a slit, do
    // not bridge each other.
    NodeHeights own;
    for (const MeshEdge &edge : mesh->edges) {
      const bool isBorder = !edge.triangles[1] && mesh_IsLiveTriangle(edge.triangles[0]);
      if (isBorder && !IsUpright(*edge.triangles[0])) NoteNodesBeside(edge, reach, map, own);
    }
    for (const auto &[node, height] : own) {
      const auto [other, isFirst] = highest.try_emplace(node, height);
      // The earlier maximum must be read before it is updated. Borders at 5, 3 and 8 from three
      // meshes raise the node to 3, then to 5: the second highest of them all.
      if (!isFirst) Raise(map, {node.first, node.second}, std::min(height, other->second));
      other->second = std::max(height, other->second);
    }
  }
}

}  // namespace

void GBUFFSCAN_RasteriseGeom(const Geom &geom, HeightMap &map) {
  std::fill(map.heights.begin(), map.heights.end(), static_cast<float>(map.baseZ));
  map.box.zMin = DBL_MAX;
  map.box.zMax = -DBL_MAX;
  map.floorZ = geom.box.min.z;
  // The floor is set even for a map without heights, but Raise reads them and must not run.
  if (map.heights.empty()) return;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (triangle.IsLive() && !IsUpright(triangle)) RaiseUnderTriangle(mesh_GetTriangleCorners(triangle), map);
    }
  }
  if (geom_CountMeshes(geom) > 1) BridgeCracks(geom, map);
}

std::optional<TriangleCrossing> GBUFFSCAN_CrossTriangle(const Triangle &triangle, const Vec3 &start, const Vec3 &end) {
  TriangleCrossing result;
  for (int side = 0; side < 3; ++side) {
    const Vec3 &a = triangle[side], &b = triangle[(side + 1) % 3];
    // A side that is a point from above has no direction to intersect with.
    if (DotXY(b - a, b - a) <= kZeroTolerance) continue;
    const SegmentCrossings found = cvX_IntersectSegments2D(start, end, a, b);
    // The scan line counts as endless, so it may meet a side beyond its own ends; only the place
    // on the side is limited, just below. A side parallel to the line is skipped, and the other
    // two supply the ends.
    if (found.kind != SegmentRelation::Cross && found.kind != SegmentRelation::LinesCross) continue;
    const auto &[place, onLine, onSide] = found.at[0];
    if (onSide < -kZeroTolerance || onSide > 1 + kZeroTolerance) continue;
    const Vec3 point{place.x, place.y, Lerp(a, b, onSide).z};
    if (onLine < result.lowest) result.lowest = onLine, result.lowestPoint = point;
    if (onLine > result.highest) result.highest = onLine, result.highestPoint = point;
  }
  // If no side was met, lowest is still above highest. A single meeting sets both to the same
  // point.
  return result.lowest <= result.highest ? std::optional(result) : std::nullopt;
}

NodeSpan GBUFFSCAN_NodeSpan(int axis, const HeightMap &map, const Vec3 &a, const Vec3 &b) {
  const double origin = axis == 0 ? map.box.xMin : map.box.yMin, count = axis == 0 ? map.nx : map.ny;
  // With the origin at 0 and cells of 0.5, the way from 1.2 to 2.6 gives ceil(2.4) = 3 and
  // floor(5.2) = 5: the nodes at 1.5, 2 and 2.5.
  const double first = std::ceil((std::min(a[axis], b[axis]) - origin) / map.cellSize - kSlack);
  const double last = std::floor((std::max(a[axis], b[axis]) - origin) / map.cellSize + kSlack);
  // Clamped before the cast, so far-off points cannot overflow an int. A way before the map gives
  // 0 to -1 and one beyond it gives count to count - 1, both empty.
  return {int(std::clamp(first, 0.0, count)), int(std::clamp(last, -1.0, count - 1))};
}

// Even though every height matters here, the template reads it, so the map must have heights.
void GBUFFSCAN_ForEachNodeNear(const Vec3 &from, const Vec3 &to, double reach, const HeightMap &map,
                               const std::function<void(std::size_t node, double distance)> &visit) {
  GBUFFSCAN_ForEachNodeNear(
      from, to, reach, map, [](float) { return true; }, visit);
}
