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

void NodeGrid::NoteEdit(Int3 tile, Int3 reachBelow) {
  ForEachPlace(tile - reachBelow, tile, [&](Int3 touched) {
    if (Holds(touched)) ++edits[SlotOf(touched)];
  });
}

void NodeGrid::SetTile(Int3 tile, std::shared_ptr<Tile> content) {
  slots[SlotOf(tile)] = std::move(content);
  NoteEdit(tile, {1, 1, 1});
}

Tile &NodeGrid::Edit(Int3 brick) {
  std::shared_ptr<Tile> &tile = slots[SlotOf(TileOfBrick(brick))];
  if (tile.use_count() > 1) tile = std::make_shared<Tile>(*tile);
  NoteEdit(TileOfBrick(brick), {brick.x % kTileBricks == 0, brick.y % kTileBricks == 0, brick.z % kTileBricks == 0});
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
