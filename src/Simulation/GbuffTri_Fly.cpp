/*
 * Turns a height map into triangles, for a text STL or for the view. Both ways clamp the range to
 * the map and walk it in patches of two by two cells, handing each triangle to a callback that
 * writes or draws it. Drawing also splits the range into tiles and gives each a fingerprint, by
 * which the display can tell whether its kept picture still holds. Nothing is stored between
 * calls.
 */
#include "Simulation/GbuffTri_Fly.h"

#include <bit>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/display.h"
#include "cfiles/mesh/meshstl.h"

namespace {

// With a map tolerance of 0.05, three nodes count as straight if they bend by less than 0.005.
constexpr double kFlatShareOfTolerance = 0.1;
constexpr double kLeastWallHeight = 0.001;
constexpr int kTileCells = 64;  // even, so that no patch is parted

// Calls `emit(a, b, c)` with the nodes of each triangle of the patch around m, counter-clockwise. North is +y.
void TriangulatePatch(const HeightMap &map, MapNode m, auto &emit) {
  const auto at = [&](int east, int north) { return MapNode{m.i + east, m.j + north}; };
  const MapNode nw = at(-1, 1), n = at(0, 1), ne = at(1, 1), w = at(-1, 0), e = at(1, 0);
  const MapNode sw = at(-1, -1), s = at(0, -1), se = at(1, -1);
  const auto isFlat = [&](MapNode p, MapNode middle, MapNode q) {
    return GbuffTri_IsFlat(map, p, middle, q, kFlatShareOfTolerance * map.tolerance);
  };
  // Splits a quad along the diagonal from `from` to `to`. `left` must lie to the left of that
  // direction and `right` to its right, or the triangles would face into the material.
  const auto quad = [&](MapNode from, MapNode to, MapNode left, MapNode right) {
    emit(from, to, left);
    emit(from, right, to);
  };

  // A middle node on the rim may be left out only where the rim is straight there. The
  // neighbouring patch may still use that node, and a bent edge would open a gap between the two.
  const bool northFlat = isFlat(nw, n, ne), southFlat = isFlat(sw, s, se);
  const bool rimFlat = northFlat && southFlat && isFlat(ne, e, se) && isFlat(nw, w, sw);
  if (rimFlat && isFlat(nw, m, se)) return quad(nw, se, ne, sw);
  if (rimFlat && isFlat(sw, m, ne)) return quad(sw, ne, nw, se);

  // With a flat rim but neither diagonal flat, the middle stands out as a bump or a dent, so all
  // eight triangles are needed. Otherwise a straight middle row lets each half be simplified by
  // itself: two triangles where its outer edge is flat, else four.
  const bool inHalves = !rimFlat && isFlat(w, m, e);
  if (inHalves && northFlat) {
    quad(nw, e, ne, w);
  } else {
    quad(nw, m, n, w);
    quad(n, e, ne, m);
  }
  if (inHalves && southFlat) {
    quad(w, se, e, sw);
  } else {
    quad(w, s, m, sw);
    quad(m, se, e, s);
  }
}

// The centres are every second node: nodes 0 to 4 give centres 1 and 3. Stopping before the last
// column and row keeps the neighbours of each centre in range.
void Triangulate(const HeightMap &map, const NodeRange &range, auto &&emit) {
  for (int i = range.firstColumn + 1; i < range.lastColumn; i += 2) {
    for (int j = range.firstRow + 1; j < range.lastRow; j += 2) TriangulatePatch(map, {i, j}, emit);
  }
}

NodeRange WithinMap(const HeightMap &map, const NodeRange &range) {
  // The zero range has no cells, so callers emit nothing for an empty map.
  if (map.heights.empty()) return {};
  return {std::max(range.firstColumn, 0), std::min(range.lastColumn, map.nx - 1), std::max(range.firstRow, 0),
          std::min(range.lastRow, map.ny - 1)};
}

CellMark MarkAt(const HeightMap &map, MapNode node) {
  return map.cellFlags.empty() ? CellMark::Untouched : GBUFF_MarkOf(map.cellFlags[map.IndexOf(node)]);
}

// One marked corner decides at once. Otherwise the lowest corners of both sorts are compared:
// uncut at 10 and cut at 8 is a wall and counts as cut, while equal heights count as uncut. The
// starting values settle the pure cases: with no cut corner the difference is hugely negative,
// with only cut corners hugely positive.
StockColorClass ColorOf(const Triangle &corners, const std::array<CellMark, 3> &marks) {
  double lowestCut = DBL_MAX, lowestUncut = DBL_MAX;
  for (int k = 0; k < 3; ++k) {
    if (marks[k] == CellMark::CutByMarkedMove) return StockColorClass::Marked;
    double &lowest = marks[k] == CellMark::Cut ? lowestCut : lowestUncut;
    lowest = std::min(lowest, corners[k].z);
  }
  return lowestUncut - lowestCut > kLeastWallHeight ? StockColorClass::Cut : StockColorClass::Uncut;
}

// A hash of all that the picture of a tile depends on.
std::uint64_t Fingerprint(const HeightMap &map, const NodeRange &tile) {
  std::uint64_t hash = 0;
  const auto mix = [&](std::uint64_t word) { hash = std::rotl((hash ^ word) * 0x9E3779B97F4A7C15u, 29); };
  for (const double value : {map.X(tile.firstColumn), map.X(tile.lastColumn), map.Y(tile.firstRow), map.Y(tile.lastRow),
                             map.floorZ, map.tolerance})
    mix(std::bit_cast<std::uint64_t>(value));
  for (int i = tile.firstColumn; i <= tile.lastColumn; ++i) {
    for (int j = tile.firstRow; j <= tile.lastRow; ++j)
      mix(std::uint64_t(MarkAt(map, {i, j})) << 32 | std::bit_cast<std::uint32_t>(map.Height({i, j})));
  }
  return hash;
}

}  // namespace

Status GbuffTri_WriteStl(OutputFile &file, const HeightMap &map, const NodeRange &range) {
  file.WriteLine("SOLID");
  Triangulate(map, WithinMap(map, range),
              [&](MapNode a, MapNode b, MapNode c) { GbuffTri_WriteFacet(file, map, a, b, c); });
  file.WriteLine("ENDSOLID");
  return file.status();
}

// Slots are numbered in walking order, so a tile keeps its slot only while the range stays the
// same. Neighbouring tiles share their border nodes: 130 cells give columns 0 to 64, 64 to 128 and
// 128 to 130.
void GbuffTri_Draw(const HeightMap &map, const NodeRange &range) {
  const NodeRange all = WithinMap(map, range);
  int slot = 0;
  for (int i = all.firstColumn; i < all.lastColumn; i += kTileCells) {
    for (int j = all.firstRow; j < all.lastRow; j += kTileCells) {
      const NodeRange tile{i, std::min(i + kTileCells, all.lastColumn), j, std::min(j + kTileCells, all.lastRow)};
      display_DrawKept(slot++, Fingerprint(map, tile), [&] {
        Triangulate(map, tile, [&](MapNode a, MapNode b, MapNode c) { GbuffTri_DrawTriangle(map, a, b, c); });
      });
    }
  }
}

// Compares the two rises: heights 1.0, 1.2 and 1.4 bend by 0, but 1.0, 1.2 and 1.2 by 0.2. The
// comparison is strict, so a threshold of zero is never met.
bool GbuffTri_IsFlat(const HeightMap &map, MapNode p, MapNode m, MapNode q, double threshold) {
  const double middle = map.Height(m);
  return std::abs((middle - map.Height(p)) - (map.Height(q) - middle)) < threshold;
}

void GbuffTri_WriteFacet(OutputFile &file, const HeightMap &map, MapNode a, MapNode b, MapNode c) {
  // One corner above the floor is enough to keep the triangle, so walls that reach down to the
  // floor are written.
  if (std::max({map.Height(a), map.Height(b), map.Height(c)}) <= map.FloorHeight()) return;
  const Triangle corners{map.Point(a), map.Point(b), map.Point(c)};
  if (Vec3 normal; tri_Normal(corners[0], corners[1], corners[2], normal))
    mesh_WriteStlAsciiFacet(file, normal + Vec3{}, corners);  // the sum turns -0 into 0
}

// The top is drawn if any corner is above the floor, with lower corners lifted to it. The bottom
// needs all three above it, so none is drawn under a wall's foot.
void GbuffTri_DrawTriangle(const HeightMap &map, MapNode a, MapNode b, MapNode c) {
  const double solidFrom = map.FloorHeight() + kPointTolerance;
  const auto [lowest, highest] = std::minmax({map.Height(a), map.Height(b), map.Height(c)});
  if (highest < solidFrom) return;
  const auto top = [&](MapNode n) { return Vec3{map.X(n.i), map.Y(n.j), std::max<double>(map.Height(n), map.floorZ)}; };
  GbuffTri_SelectColor(top(a), top(b), top(c), MarkAt(map, a), MarkAt(map, b), MarkAt(map, c));
  if (lowest < solidFrom) return;
  const auto bottom = [&](MapNode n) { return Vec3{map.X(n.i), map.Y(n.j), map.floorZ}; };
  display_SetStockColorClass(StockColorClass::Uncut);
  // The corners go round the other way, so that this triangle faces down.
  display_DrawTriangleFlat(bottom(a), bottom(c), bottom(b));
}

void GbuffTri_SelectColor(const Vec3 &a, const Vec3 &b, const Vec3 &c, CellMark markA, CellMark markB, CellMark markC) {
  display_SetStockColorClass(ColorOf({a, b, c}, {markA, markB, markC}));
  display_DrawTriangleFlat(a, b, c);
}
