/*
 * Finds the lowest height of a map within regions bounded by traces. Each boundary edge notes the
 * columns where it crosses the rows of nodes, and each row is then searched between pairs of
 * crossings. The result is only ever lowered, so the caller sets its starting value and can carry
 * it through several regions.
 */
#include "cfiles/contact/stock/GBUFFSCAN2D.h"

#include "cfiles/base/geometry/bs.h"

namespace {

// A point off the map counts for the nearest node on its border. The count must be at least 1.
int NearestIndex(double distance, double spacing, int count) {
  return int(std::clamp(bs_Round(distance / spacing), 0.0, count - 1.0));
}

int NearestColumn(const HeightMap &map, double x) { return NearestIndex(x - map.box.xMin, map.dx, map.nx); }

MapNode NearestNode(const HeightMap &map, const Vec3 &point) {
  return {NearestColumn(map, point.x), NearestIndex(point.y - map.box.yMin, map.dy, map.ny)};
}

// The columns at which the boundaries cross each row.
using RowCrossings = std::vector<std::vector<int>>;

// Without its upper row, so that a corner which the boundary passes through counts once.
void AddEdge(const HeightMap &map, const Vec3 &a, const Vec3 &b, RowCrossings &rows) {
  const auto [lower, upper] = a.y < b.y ? std::pair(a, b) : std::pair(b, a);
  const MapNode start = NearestNode(map, lower);
  // From (0, 0) to (4, 2) with cells of 1 the step is 2, so rows 0 and 1 get columns 0 and 2, and
  // row 2 is left to the next edge. A level edge adds nothing.
  const double rise = upper.y - lower.y, xStep = rise > kZeroTolerance ? (upper.x - lower.x) * map.cellSize / rise : 0;
  const int upperRow = NearestNode(map, upper).j;
  for (int row = start.j; row < upperRow; ++row)
    rows[row].push_back(NearestColumn(map, map.X(start.i) + (row - start.j) * xStep));
}

void LowerAlongRow(const HeightMap &map, int row, std::vector<int> &crossings, double &lowest) {
  std::sort(crossings.begin(), crossings.end());
  // Crossings 7, 2, 9, 4 sort into the pairs 2 to 4 and 7 to 9; columns 5 and 6 lie outside.
  for (std::size_t k = 1; k < crossings.size(); k += 2) {
    for (int column = crossings[k - 1]; column <= crossings[k]; ++column)
      lowest = std::min<double>(lowest, map.Height({column, row}));
  }
}

}  // namespace

void GBUFFSCAN2D_RegionMinHeight(const NestNode &region, const HeightMap &map, double &lowest) {
  if (!region.boundary || region.boundary->empty() || map.heights.empty()) return;
  RowCrossings rows(map.ny);
  for (const Trace *boundary : tracenest_RegionBoundaries(region, region.children)) {
    if (!boundary) continue;
    for (const TraceNode &node : boundary->used) {
      // The next of every node is followed, so the boundary has to be closed.
      AddEdge(map, node.data.position, node.next->data.position, rows);
      // Corners are looked up on their own, since AddEdge drops upper rows and level edges. Even a
      // region smaller than a cell thus gets a height.
      lowest = std::min<double>(lowest, map.Height(NearestNode(map, node.data.position)));
    }
  }
  for (int row = 0; row < map.ny; ++row) LowerAlongRow(map, row, rows[row], lowest);
}

void GBUFFSCAN2D_NestMinHeight(const NestNode &region, const HeightMap &map, double &lowest) {
  for (const NestNode *node = &region; node;) {
    GBUFFSCAN2D_RegionMinHeight(*node, map, lowest);
    // Each turn goes down two levels, along the first child both times.
    const NestNode *island = bslist_GetFirst(node->children);
    node = island ? bslist_GetFirst(island->children) : nullptr;
  }
}
