/*
 * Changes the stock's tiles and counts those changes, so that a reader can tell which tiles to
 * rebuild. Edit gives a shared tile its own copy before a write and SetTile replaces a whole one;
 * both raise a counter of that tile, and EditsOf sums the counters over a tile and its upper
 * neighbours. Solid nodes go through SetSolid, which keeps the bits of the occupied bricks in
 * step.
 */
#include "kits/simkit/stock/NodeGrid.h"

#include <atomic>

namespace simkit {

void Crossing::SetNormal(const Vec3 &outwards) {
  constexpr double kShortest = 1e-9;
  const double length = Length(outwards);
  // The comparisons also fail for NaN and infinity, which then take the edge's direction.
  const Vec3 scaled = length > kShortest && length < DBL_MAX ? outwards * (kUnit / length) : kDirections[way] * kUnit;
  packedNormal = {std::int16_t(scaled.x), std::int16_t(scaled.y), std::int16_t(scaled.z)};
}

void Tile::SetSolid(int index, std::uint64_t nodes) {
  const std::uint64_t bit = std::uint64_t(1) << index % 64;
  solid[index] = nodes;
  occupied[index / 64] = nodes ? occupied[index / 64] | bit : occupied[index / 64] & ~bit;
}

NodeGrid::NodeGrid(const Vec3 &firstNode, double cellSize, Int3 tileCounts)
    : origin(firstNode), cell(cellSize), tiles(tileCounts), slots(tiles.x * tiles.y * tiles.z), edits(slots.size()) {}

int NodeGrid::ColourIndex(RgbColor colour) {
  // Skips the uncut entry, so a cut in that same colour still gets an index of its own.
  const auto known = std::find(palette.begin() + kUncutColour + 1, palette.end(), colour);
  if (known != palette.end()) return int(known - palette.begin());
  if (palette.size() < kMostColours) palette.push_back(colour);
  return int(palette.size()) - 1;
}

void NodeGrid::SetTile(Int3 tile, std::shared_ptr<Tile> content) {
  slots[SlotOf(tile)] = std::move(content);
  ++edits[SlotOf(tile)][0b111];
}

Tile &NodeGrid::Edit(Int3 brick) {
  const int slot = SlotOf(TileOfBrick(brick));
  std::shared_ptr<Tile> &tile = slots[slot];
  if (tile.use_count() > 1) tile = std::make_shared<Tile>(*tile);
  std::atomic_thread_fence(std::memory_order_acquire);  // another thread may have copied it just before
  // Brick (8, 3, 16) lies on the lower x and z faces of its tile, so it raises counter 0b101.
  ++edits[slot][(brick.x % kTileBricks == 0) | (brick.y % kTileBricks == 0) << 1 | (brick.z % kTileBricks == 0) << 2];
  return *tile;
}

std::uint32_t NodeGrid::EditsOf(Int3 tile) const {
  std::uint32_t count = 0;
  for (int octant = 0; octant < 8; ++octant) {
    const Int3 near = tile + Octant(octant);
    if (!Holds(near)) continue;
    // Visits the masks that contain every bit of the octant: for 5 these are 5 and 7.
    for (int faces = octant; faces < 8; faces = (faces + 1) | octant) count += edits[SlotOf(near)][faces];
  }
  return count;
}

BoundingBox NodeGrid::Bounds() const {
  BoundingBox box;
  ForEachTile([&](Int3 place) {
    const Tile *tile = TileAt(place);
    for (int index = 0; tile && index < kBricksInTile; ++index) {
      for (const Crossing &crossing : tile->crossings[index])
        bbox_AddPoint(box, crossing.Point(place * kTileBricks + BrickOfIndex(index)));
    }
  });
  return bbox_IsValid(box) ? BoundingBox{ToWorld(box.min), ToWorld(box.max)} : box;
}

}  // namespace simkit
