// The stock: one bit for each node of a grid, and a crossing on each edge that leads from a solid to an empty node.
//
// A brick is 4 x 4 x 4 nodes in one word, a tile 8 x 8 x 8 bricks. Equal tiles are shared until one is cut, so a copy
// of a grid is cheap. The outermost nodes are always empty. Lengths are in cells unless they are called the world's.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/geometry/bbox.h"

namespace simkit {

// The place of a node, a brick or a tile.
struct Int3 {
  int x = 0, y = 0, z = 0;

  constexpr int &operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr int operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  friend constexpr auto operator<=>(const Int3 &, const Int3 &) = default;
};

constexpr Int3 operator+(Int3 a, Int3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Int3 operator-(Int3 a, Int3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Int3 operator*(Int3 a, int factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
constexpr Int3 operator>>(Int3 a, int bits) { return {a.x >> bits, a.y >> bits, a.z >> bits}; }
constexpr Vec3 ToPoint(Int3 a) { return {double(a.x), double(a.y), double(a.z)}; }
// The place of one of the eight parts of a halved cube, or of a cell's corners: 0 or 1 along each axis.
constexpr Int3 Octant(int number) { return {number & 1, number >> 1 & 1, number >> 2}; }

// Both ends included; x runs fastest.
void ForEachPlace(Int3 low, Int3 high, auto &&visit) {
  for (int z = low.z; z <= high.z; ++z) {
    for (int y = low.y; y <= high.y; ++y) {
      for (int x = low.x; x <= high.x; ++x) visit(Int3{x, y, z});
    }
  }
}

void ForEachBit(std::uint64_t word, auto &&visit) {
  for (; word; word &= word - 1) visit(std::countr_zero(word));
}

// A direction along an edge: -x, +x, -y, +y, -z, +z.
using Way = int;
inline constexpr int kWays = 6;
inline constexpr Way kDown = 4, kUp = 5;
constexpr int AxisOf(Way way) { return way >> 1; }
constexpr int SignOf(Way way) { return way & 1 ? 1 : -1; }
constexpr Way Opposite(Way way) { return way ^ 1; }
inline constexpr Int3 kSteps[kWays] = {{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}};
inline constexpr Vec3 kDirections[kWays] = {-kAxisX, kAxisX, -kAxisY, kAxisY, -kAxisZ, kAxisZ};

// Bricks.

inline constexpr int kBrickNodes = 4, kBrickShift = 2;
constexpr Int3 NodeOfBit(int bit) { return {bit & 3, bit >> 2 & 3, bit >> 4}; }
inline constexpr std::array<Vec3, 64> kBrickPoints = [] {
  std::array<Vec3, 64> points;
  for (int bit = 0; bit < 64; ++bit) points[bit] = ToPoint(NodeOfBit(bit));
  return points;
}();
constexpr int BitOfNode(Int3 node) { return (node.x & 3) | (node.y & 3) << 2 | (node.z & 3) << 4; }

// The nodes of a brick whose neighbour in that way is among the `own`, or among those of the `next` brick there.
constexpr std::uint64_t NodesBefore(Way way, std::uint64_t own, std::uint64_t next) {
  constexpr std::uint64_t kLowFaces[] = {0x1111111111111111, 0x000F000F000F000F, 0xFFFF};
  const int near = 1 << 2 * AxisOf(way), far = 3 * near;
  const std::uint64_t low = kLowFaces[AxisOf(way)], high = low << far;
  return SignOf(way) > 0 ? (own & ~low) >> near | (next & low) << far : (own & ~high) << near | (next & high) >> far;
}

// Where the surface meets an edge; kept with the solid node.
struct Crossing {
  static constexpr double kUnit = 32767;

  float place = 0;  // from the solid node, 0 to 1
  std::array<std::int16_t, 3> packedNormal{};
  std::uint16_t bit : 6 = 0, way : 3 = 0, colour : 7 = 0;

  Vec3 InBrick() const { return kBrickPoints[bit] + kDirections[way] * place; }
  Vec3 Point(Int3 brick) const { return ToPoint(brick * kBrickNodes) + InBrick(); }
  Vec3 Normal() const { return ToPoint({packedNormal[0], packedNormal[1], packedNormal[2]}) * (1 / kUnit); }
  // The normal may have any length. One without a direction is taken to point along the edge.
  void SetNormal(const Vec3 &outwards);
  friend bool operator==(const Crossing &, const Crossing &) = default;
};

// Tiles.

// From `low` to `high`, both included; there may be none.
struct TileRange {
  Int3 low, high;

  bool Holds(Int3 tile) const {
    return low.x <= tile.x && tile.x <= high.x && low.y <= tile.y && tile.y <= high.y && low.z <= tile.z &&
           tile.z <= high.z;
  }
};

inline constexpr int kTileNodes = 32, kTileShift = 5, kTileBricks = 8, kBricksInTile = 512;

// Numbers the bricks of a tile so that each of its halves, quarters and eighths is one run. Takes any brick's place.
constexpr int BrickIndex(Int3 brick) {
  constexpr int kSpread[] = {0, 1, 8, 9, 64, 65, 72, 73};
  return kSpread[brick.x & 7] | kSpread[brick.y & 7] << 1 | kSpread[brick.z & 7] << 2;
}
constexpr Int3 BrickOfIndex(int index) {
  return Octant(index & 7) + Octant(index >> 3 & 7) * 2 + Octant(index >> 6) * 4;
}
constexpr Int3 TileOfBrick(Int3 brick) { return brick >> (kTileShift - kBrickShift); }

struct Tile {
  std::array<std::uint64_t, kBricksInTile> solid{};
  std::array<std::uint64_t, kBricksInTile / 64> occupied{};  // a bit for each brick that has a solid node
  std::array<std::vector<Crossing>, kBricksInTile> crossings;

  void SetSolid(int index, std::uint64_t nodes);
  bool IsEmpty() const { return occupied == decltype(occupied){}; }
  // In a run of 1, 8, 64 or all bricks.
  bool HasSolid(int first, int count) const {
    return count == kBricksInTile || (occupied[first / 64] >> first % 64 << (64 - count)) != 0;
  }
  friend bool operator==(const Tile &, const Tile &) = default;
};

inline constexpr int kMostCellsAlong = 2000, kMostTilesAlong = 64;
inline constexpr int kUncutColour = 0, kMostColours = 128;

class NodeGrid {
 public:
  NodeGrid() = default;
  // Without material.
  NodeGrid(const Vec3 &firstNode, double cellSize, Int3 tileCounts);

  Vec3 origin;  // in the world, as the cell's size
  double cell = 1;
  std::vector<RgbColor> palette{RgbColor{}};  // of the crossings

  Vec3 ToWorld(const Vec3 &point) const { return origin + point * cell; }
  Vec3 FromWorld(const Vec3 &point) const { return (point - origin) / cell; }
  // Enters a new colour; when the palette is full, the last has to do.
  int ColourIndex(RgbColor colour);

  Int3 Tiles() const { return tiles; }
  int SlotCount() const { return int(slots.size()); }
  int SlotOf(Int3 tile) const { return (tile.z * tiles.y + tile.y) * tiles.x + tile.x; }
  bool Holds(Int3 tile) const {
    return unsigned(tile.x) < unsigned(tiles.x) && unsigned(tile.y) < unsigned(tiles.y) &&
           unsigned(tile.z) < unsigned(tiles.z);
  }
  TileRange AllTiles() const { return {{}, tiles - Int3{1, 1, 1}}; }
  void ForEachTile(auto &&visit) const { ForEachPlace({}, AllTiles().high, visit); }

  // Null for one without material, and outside the grid.
  const Tile *TileAt(Int3 tile) const { return Holds(tile) ? slots[SlotOf(tile)].get() : nullptr; }
  std::uint64_t SolidAt(Int3 brick) const {
    const Tile *tile = TileAt(TileOfBrick(brick));
    return tile ? tile->solid[BrickIndex(brick)] : 0;
  }

  void SetTile(Int3 tile, std::shared_ptr<Tile> content);
  // The brick's tile, which has material, no longer shared and about to be changed in that brick. Threads may edit at
  // the same time, each in tiles of its own.
  Tile &Edit(Int3 brick);
  // Rises whenever a crossing changes that belongs to one of the tile's cells. A cell is known by its lowest node.
  std::uint32_t EditsOf(Int3 tile) const;

  // The box of all crossings, in the world; empty without material.
  BoundingBox Bounds() const;

 private:
  Int3 tiles;
  std::vector<std::shared_ptr<Tile>> slots;
  // How often each tile was edited, by the lower faces that the edits touched, a bit for each axis. The cells of the
  // tiles beyond these faces reach into the edited places.
  std::vector<std::array<std::uint32_t, 8>> edits;
};

}  // namespace simkit
