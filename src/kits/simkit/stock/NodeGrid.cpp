#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

void Crossing::SetNormal(const Vec3 &outwards) {
  constexpr double kShortest = 1e-9;
  const double length = Length(outwards);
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
  const auto known = std::find(palette.begin() + kUncutColour + 1, palette.end(), colour);
  if (known != palette.end()) return int(known - palette.begin());
  if (palette.size() < kMostColours) palette.push_back(colour);
  return int(palette.size()) - 1;
}

// `below` has a bit for each axis along which the tile before this one is touched too.
void NodeGrid::NoteEdit(Int3 tile, int below) {
  below &= (tile.x > 0) | (tile.y > 0) << 1 | (tile.z > 0) << 2;
  ++edits[SlotOf(tile)];
  for (int octant = below; octant; octant = (octant - 1) & below) ++edits[SlotOf(tile - Octant(octant))];
}

void NodeGrid::SetTile(Int3 tile, std::shared_ptr<Tile> content) {
  slots[SlotOf(tile)] = std::move(content);
  NoteEdit(tile, 0b111);
}

Tile &NodeGrid::Edit(Int3 brick) {
  std::shared_ptr<Tile> &tile = slots[SlotOf(TileOfBrick(brick))];
  if (tile.use_count() > 1) tile = std::make_shared<Tile>(*tile);
  NoteEdit(TileOfBrick(brick),
           (brick.x % kTileBricks == 0) | (brick.y % kTileBricks == 0) << 1 | (brick.z % kTileBricks == 0) << 2);
  return *tile;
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
