/*
 * Splits the grid into slabs one tile thick, shares them out among threads and merges their
 * answers stroke by stroke. Each slab takes all strokes in order, without waiting for the others.
 * A single thread gets the whole grid as one slab.
 */
#include "kits/simkit/cut/Slabs.h"

#include "kits/simkit/stock/Shares.h"

namespace simkit {
namespace {

// Slabs of the grid, one tile thick, that hold all strokes. They lie across the axis along which the strokes go
// farthest within the grid.
std::vector<TileRange> SlabsFor(std::span<const Stroke> strokes, const NodeGrid &grid) {
  BoundingBox reach;
  for (const Stroke &stroke : strokes) reach = bbox_Union(reach, stroke.reach);
  Int3 first, count;
  for (int axis = 0; axis < 3; ++axis) {
    const auto tileAt = [&](double node) { return int(std::clamp(node / kTileNodes, 0.0, grid.Tiles()[axis] - 1.0)); };
    first[axis] = tileAt(reach.min[axis]);
    count[axis] = tileAt(reach.max[axis] + 1) - first[axis] + 1;
  }
  // Of equal counts the earlier axis wins: 3, 5 and 5 tiles give y, so five slabs, each full in x
  // and z.
  const int across = count.x >= std::max(count.y, count.z) ? 0 : count.y >= count.z ? 1 : 2;
  std::vector<TileRange> slabs(count[across], grid.AllTiles());
  for (TileRange &slab : slabs) slab.low[across] = slab.high[across] = first[across]++;
  return slabs;
}

}  // namespace

std::vector<bool> CarveAll(std::span<const Stroke> strokes, int threads, NodeGrid &grid) {
  const std::vector<TileRange> slabs = threads > 1 ? SlabsFor(strokes, grid) : std::vector{grid.AllTiles()};
  // Each slab has its own flags: the bits of one bool vector share words, so threads writing them
  // would race.
  std::vector<std::vector<bool>> tookThere(slabs.size(), std::vector<bool>(strokes.size()));
  ShareOut(int(slabs.size()), threads, [&](int slab) {
    for (std::size_t k = 0; k < strokes.size(); ++k) tookThere[slab][k] = Carve(strokes[k], slabs[slab], grid);
  });
  std::vector<bool> took(strokes.size());
  for (const std::vector<bool> &there : tookThere) {
    for (std::size_t k = 0; k < took.size(); ++k) took[k] = took[k] || there[k];
  }
  return took;
}

}  // namespace simkit
