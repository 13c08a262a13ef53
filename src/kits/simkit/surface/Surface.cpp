#include "kits/simkit/surface/Surface.h"

namespace simkit {
namespace {

constexpr double kMergeWithin = 0.05;  // cells

std::uint64_t NextStamp() {
  static std::uint64_t last = 0;
  return ++last;
}

// Counter-clockwise, seen from the empty node.
std::array<Int3, 4> CellsAround(const CutEdge &edge) {
  const int axis = AxisOf(edge.way);
  Int3 first = kSteps[(axis + 1) % 3 * 2], second = kSteps[(axis + 2) % 3 * 2];
  if (SignOf(edge.way) < 0) std::swap(first, second);
  return {edge.low, edge.low + first, edge.low + first + second, edge.low + second};
}

void PaintBands(const NodeGrid &grid, Int3 tile, const Comparison &comparison, std::vector<CutEdge> &edges) {
  for (CutEdge &edge : edges) {
    const bool isRawSide = edge.colour == kUncutColour && edge.normal.z <= 0;
    edge.colour = comparison.BandOf(grid.ToWorld(ToPoint(tile * kTileNodes) + edge.point), isRawSide);
  }
}

}  // namespace

// A tile's facets reach into the cells of the tiles below it.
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
  const int start = std::abs(offPlane[0] + offPlane[2]) <= std::abs(offPlane[1] + offPlane[3]) ? 0 : 1;
  for (const int k : {start, start + 2}) {
    const FloatVec3 &a = corners[k], &b = corners[(k + 1) % 4], &c = corners[(k + 2) % 4];
    if (a != b && b != c && c != a) facets.push_back({{a, b, c}, Narrowed(edge.normal), colour});
  }
}

// The tiles come in an order in which those below are done first.
std::span<const StockTile> Surface::Update(const NodeGrid &grid, double tolerance, const Comparison *comparison) {
  patches.resize(grid.SlotCount());
  shown.clear();
  const std::span<const RgbColor> palette = comparison ? comparison->colours : grid.palette;
  std::vector<CutEdge> edges;
  std::vector<StockFacet> facets;
  grid.ForEachTile([&](Int3 tile) {
    Patch &patch = patches[grid.SlotOf(tile)];
    const std::uint32_t edits = grid.EditsOf(tile);
    patch.madeNow = patch.edits != edits;
    if (HasNewVertices(grid, tile)) {
      GatherEdges(grid, tile, edges);
      if (comparison) PaintBands(grid, tile, *comparison, edges);
      if (patch.madeNow) patch.tree = {edges, std::min(kMergeWithin, tolerance / grid.cell)};
      facets.clear();
      for (const CutEdge &edge : edges) {
        if (edge.low >> kTileShift == Int3{}) Join(grid, tile, edge, palette[edge.colour], facets);
      }
      patch.facets = std::vector(facets);
      patch.stamp = NextStamp();
      patch.edits = edits;
    }
    if (!patch.facets.empty()) shown.push_back({patch.stamp, patch.facets});
  });
  return shown;
}

}  // namespace simkit
