/*
 * Keeps a triangle mesh of the stock up to date by redoing just the tiles that edits have reached.
 * Update compares each tile's edit count with the one its patch remembers, builds new vertex trees
 * where they differ, then joins the vertices around each crossing into facets. Facets borrow
 * vertices from the tiles below, so those trees must be ready first. Tiles that are redone get a
 * new stamp, which tells them from unchanged ones.
 */
#include "kits/simkit/surface/Surface.h"

#include <utility>

#include "kits/simkit/stock/Shares.h"

namespace simkit {
namespace {

constexpr double kMergeWithin = 0.05;  // cells
constexpr int kFewestTiles = 8;        // for each thread

std::uint64_t NextStamp() {
  static std::uint64_t last = 0;
  return ++last;
}

// Counter-clockwise, seen from the empty node.
std::array<Int3, 4> CellsAround(const CutEdge &edge) {
  const int axis = AxisOf(edge.way);
  // Even entries of kSteps point backwards, so the cells lie at or below the edge's lower node.
  // For +x they are that node's cell, then one less in y, in y and z, and in z.
  Int3 first = kSteps[(axis + 1) % 3 * 2], second = kSteps[(axis + 2) % 3 * 2];
  if (SignOf(edge.way) < 0) std::swap(first, second);
  return {edge.low, edge.low + first, edge.low + first + second, edge.low + second};
}

void PaintBands(const NodeGrid &grid, Int3 tile, const Comparison &comparison, std::vector<CutEdge> &edges) {
  for (CutEdge &edge : edges) {
    // Read before the colour gives way to the band's number. Painting comes before the tree is
    // built, so blocks merge only within one band.
    const bool isRawSide = edge.colour == kUncutColour && edge.normal.z <= 0;
    edge.colour = comparison.BandOf(grid.ToWorld(ToPoint(tile * kTileNodes) + edge.point), isRawSide);
  }
}

}  // namespace

// Whether a vertex of the tile's facets may be new. The facets reach into the cells of the tiles below it.
bool Surface::HasNewVertices(const NodeGrid &grid, Int3 tile) const {
  for (int octant = 0; octant < 8; ++octant) {
    const Int3 near = tile - Octant(octant);
    if (grid.Holds(near) && patches[grid.SlotOf(near)].madeNow) return true;
  }
  return false;
}

void Surface::Join(const NodeGrid &grid, Int3 tile, const CutEdge &edge, RgbColor colour,
                   std::vector<StockFacet> &facets) const {
  const std::array<Int3, 4> cells = CellsAround(edge);
  std::array<const Vec3 *, 4> vertices;
  for (int k = 0; k < 4; ++k)
    vertices[k] = &patches[grid.SlotOf(tile + (cells[k] >> kTileShift))].tree.VertexOf(cells[k]);
  if (vertices[0] == vertices[1] && vertices[2] == vertices[3]) return;
  if (vertices[0] == vertices[3] && vertices[1] == vertices[2]) return;

  std::array<FloatVec3, 4> corners;
  std::array<double, 4> offPlane;
  for (int k = 0; k < 4; ++k) {
    const Int3 step = cells[k] >> kTileShift;
    corners[k] = Narrowed(grid.ToWorld(ToPoint((tile + step) * kTileNodes) + *vertices[k]));
    offPlane[k] = Dot(edge.normal, ToPoint(step * kTileNodes) + *vertices[k] - edge.point);
  }
  // Each sum is twice the offset of a diagonal's middle from the crossing's plane, and the closer
  // diagonal splits the quad. Offsets of 0.3, 0, 0.3, 0 give 0.6 and 0, so start is 1 and the
  // triangles are 1-2-3 and 3-0-1.
  const int start = std::abs(offPlane[0] + offPlane[2]) <= std::abs(offPlane[1] + offPlane[3]) ? 0 : 1;
  for (const int k : {start, start + 2}) {
    const FloatVec3 &a = corners[k], &b = corners[(k + 1) % 4], &c = corners[(k + 2) % 4];
    if (a != b && b != c && c != a) facets.push_back({{a, b, c}, Narrowed(edge.normal), colour});
  }
}

void Surface::MakeVertices(const NodeGrid &grid, double tolerance, std::span<const CutEdge> edges, Patch &patch) {
  if (patch.madeNow) patch.tree = {edges, std::min(kMergeWithin, tolerance / grid.cell)};
}

void Surface::MakeFacets(const NodeGrid &grid, Int3 tile, std::span<const CutEdge> edges,
                         std::span<const RgbColor> palette) {
  static thread_local std::vector<StockFacet> facets;  // kept for its capacity
  facets.clear();
  for (const CutEdge &edge : edges) {
    // Edges gathered from the upper neighbours are left to the tile that holds their lower node,
    // so none is drawn twice.
    if (edge.low >> kTileShift == Int3{}) Join(grid, tile, edge, palette[edge.colour], facets);
  }
  patches[grid.SlotOf(tile)].facets = std::vector(facets);
}

// The tiles whose facets have changed since the last call.
std::vector<Int3> Surface::FindChanges(const NodeGrid &grid) {
  std::vector<Int3> changed;
  patches.resize(grid.SlotCount());
  grid.ForEachTile([&](Int3 tile) {
    Patch &patch = patches[grid.SlotOf(tile)];
    const std::uint32_t edits = grid.EditsOf(tile);
    patch.madeNow = std::exchange(patch.edits, edits) != edits;
    // The tiles below have been done already: the grid gives them first.
    if (HasNewVertices(grid, tile)) changed.push_back(tile);
  });
  return changed;
}

std::span<const StockTile> Surface::Update(const NodeGrid &grid, double tolerance, const Comparison *comparison,
                                           int threads) {
  const std::vector<Int3> changed = FindChanges(grid);
  const auto edgesOf = [&](Int3 tile) -> const std::vector<CutEdge> & {
    static thread_local std::vector<CutEdge> edges;
    GatherEdges(grid, tile, edges);
    if (comparison) PaintBands(grid, tile, *comparison, edges);
    return edges;
  };
  const std::span<const RgbColor> palette = comparison ? comparison->colours : grid.palette;
  const auto patchOf = [&](Int3 tile) -> Patch & { return patches[grid.SlotOf(tile)]; };

  // A comparison remembers its last nearest face without a lock, so it gets one thread. Otherwise
  // 20 changed tiles allow 2 threads, and fewer than 16 stay with the caller.
  threads = comparison ? 1 : std::min(threads, int(changed.size()) / kFewestTiles);
  if (threads > 1) {
    const int count = int(changed.size());
    // Shares end in no fixed order, so all trees are finished before the first facet looks into a
    // neighbour's.
    ShareOut(count, threads, [&](int k) {
      if (patchOf(changed[k]).madeNow) MakeVertices(grid, tolerance, edgesOf(changed[k]), patchOf(changed[k]));
    });
    ShareOut(count, threads, [&](int k) { MakeFacets(grid, changed[k], edgesOf(changed[k]), palette); });
  } else {
    for (const Int3 tile : changed) {
      const std::vector<CutEdge> &edges = edgesOf(tile);
      MakeVertices(grid, tolerance, edges, patchOf(tile));
      MakeFacets(grid, tile, edges, palette);
    }
  }
  // Stamps are drawn here, after the shares have ended, as their counter is not atomic.
  for (const Int3 tile : changed) patchOf(tile).stamp = NextStamp();

  shown.clear();
  for (const Patch &patch : patches) {
    if (!patch.facets.empty()) shown.push_back({patch.stamp, patch.facets});
  }
  return shown;
}

}  // namespace simkit
