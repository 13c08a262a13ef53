#include "kits/simkit/cut/Slabs.h"

#include <atomic>
#include <future>

namespace simkit {
namespace {

// One tile thick, across the axis along which the strokes go farthest within the grid.
std::vector<TileRange> SlabsFor(std::span<const Stroke> strokes, const NodeGrid &grid) {
  BoundingBox reach;
  for (const Stroke &stroke : strokes) reach = bbox_Union(reach, stroke.reach);
  Int3 first, count;
  for (int axis = 0; axis < 3; ++axis) {
    const auto tileAt = [&](double node) { return int(std::clamp(node / kTileNodes, 0.0, grid.Tiles()[axis] - 1.0)); };
    first[axis] = tileAt(reach.min[axis]);
    count[axis] = tileAt(reach.max[axis] + 1) - first[axis] + 1;
  }
  const int across = count.x >= std::max(count.y, count.z) ? 0 : count.y >= count.z ? 1 : 2;
  std::vector<TileRange> slabs(count[across], grid.AllTiles());
  for (TileRange &slab : slabs) slab.low[across] = slab.high[across] = first[across]++;
  return slabs;
}

}  // namespace

std::vector<bool> CarveAll(std::span<const Stroke> strokes, int threads, NodeGrid &grid) {
  const std::vector<TileRange> slabs = threads > 1 ? SlabsFor(strokes, grid) : std::vector{grid.AllTiles()};
  std::atomic<std::size_t> next = 0;
  const auto work = [&] {
    std::vector<bool> took(strokes.size());
    for (std::size_t slab = next++; slab < slabs.size(); slab = next++) {
      for (std::size_t k = 0; k < strokes.size(); ++k) {
        if (Carve(strokes[k], slabs[slab], grid)) took[k] = true;
      }
    }
    return took;
  };
  std::vector<std::future<std::vector<bool>>> others;
  for (int k = 1; k < std::min(threads, int(slabs.size())); ++k) others.push_back(std::async(work));
  std::vector<bool> took = work();
  for (std::future<std::vector<bool>> &other : others) {
    const std::vector<bool> more = other.get();
    for (std::size_t k = 0; k < took.size(); ++k) took[k] = took[k] || more[k];
  }
  return took;
}

}  // namespace simkit
