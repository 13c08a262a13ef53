/*
 * Turns a solid into the tiles of a node grid, and supplies two such solids, a box and a field of
 * heights. A grid is laid out around a box, then visited tile by tile. TileColumns reads the solid
 * as upright columns of bits, one node wider than the tile all round, and MakeTile derives from
 * them the solid nodes and a crossing wherever a solid node has an empty neighbour. Equal tiles
 * are shared between places, by hash in general and by position for a box.
 */
#include "kits/simkit/stock/GridBuilder.h"

#include <map>
#include <unordered_map>

namespace simkit {
namespace {

// Unlike each other, so that diagonals miss the nodes too. A sheet's one layer lies low, below most pockets.
constexpr Vec3 kShareOffFaces{0.371, 0.293, 0.137};
constexpr int kColumnBits = kTileNodes + 2;

// The nodes of a tile and those next to it.
class TileColumns {
 public:
  TileColumns(const SolidSource &source, Int3 tile) {
    ForEachPlace({-1, -1, -1}, {kTileNodes, kTileNodes, -1}, [&](Int3 node) {
      const std::uint64_t column = source.Column(tile * kTileNodes + node) & kAll;
      columns[node.y + 1][node.x + 1] = column;
      some |= column;
      every &= column;
    });
  }

  bool IsEmpty() const { return some == 0; }
  bool IsFull() const { return every == kAll; }
  // The column of the tile's height that begins at this node, which is at most one step off its bottom layer.
  std::uint32_t From(Int3 node) const { return std::uint32_t(columns[node.y + 1][node.x + 1] >> (node.z + 1)); }

 private:
  static constexpr std::uint64_t kAll = (std::uint64_t(1) << kColumnBits) - 1;
  std::uint64_t columns[kColumnBits][kColumnBits];
  std::uint64_t some = 0, every = kAll;
};

Crossing UncutCrossing(const SolidSource &source, Int3 node, Way way) {
  const SolidSource::Exit exit = source.Leave(node, way);
  Crossing crossing{.place = float(std::clamp(exit.place, 0.0, 1.0))};
  crossing.bit = BitOfNode(node);
  crossing.way = way;
  crossing.SetNormal(exit.normal);
  return crossing;
}

void AddColumn(const SolidSource &source, const TileColumns &columns, Int3 tilePlace, Int3 foot, Tile &tile) {
  ForEachBit(columns.From(foot), [&](int z) {
    const Int3 node{foot.x, foot.y, z};
    tile.solid[BrickIndex(node >> kBrickShift)] |= std::uint64_t(1) << BitOfNode(node);
  });
  for (Way way = 0; way < kWays; ++way) {
    // The step lines each node up with its neighbour. If the nodes 0 to 4 are solid and 5 is
    // empty, 11111 against 01111 leaves 10000 for the way up: node 4 gets the crossing.
    ForEachBit(columns.From(foot) & ~columns.From(foot + kSteps[way]), [&](int z) {
      const Int3 node = tilePlace * kTileNodes + Int3{foot.x, foot.y, z};
      tile.crossings[BrickIndex(node >> kBrickShift)].push_back(UncutCrossing(source, node, way));
    });
  }
}

// Null when it has no material.
std::shared_ptr<Tile> MakeTile(const SolidSource &source, const TileColumns &columns, Int3 place) {
  if (columns.IsEmpty()) return nullptr;
  auto tile = std::make_shared<Tile>();
  ForEachPlace({}, {kTileNodes - 1, kTileNodes - 1, 0},
               [&](Int3 foot) { AddColumn(source, columns, place, foot, *tile); });
  for (int index = 0; index < kBricksInTile; ++index) tile->SetSolid(index, tile->solid[index]);
  return tile->IsEmpty() ? nullptr : tile;
}

// Hands out one tile for all that are equal.
class TilePool {
 public:
  std::shared_ptr<Tile> Shared(std::shared_ptr<Tile> tile) {
    if (!tile) return nullptr;
    std::shared_ptr<Tile> &known = byHash[Hash(*tile)];
    // On a clash of hashes the newer tile takes the entry. That costs some sharing but mixes up no
    // tiles, since the comparison decides.
    if (!known || *known != *tile) known = std::move(tile);
    return known;
  }

 private:
  static std::uint64_t Hash(const Tile &tile) {
    std::uint64_t hash = 0;
    const auto mix = [&](std::uint64_t word) { hash = std::rotl((hash ^ word) * 0x9E3779B97F4A7C15u, 29); };
    for (int index = 0; index < kBricksInTile; ++index) {
      mix(tile.solid[index]);
      for (const Crossing &crossing : tile.crossings[index]) mix(std::bit_cast<std::uint32_t>(crossing.place));
    }
    return hash;
  }

  std::unordered_map<std::uint64_t, std::shared_ptr<Tile>> byHash;
};

class BoxSource : public SolidSource {
 public:
  BoxSource(const BoundingBox &world, const NodeGrid &grid)
      : box{grid.FromWorld(world.min), grid.FromWorld(world.max)} {}

  std::uint64_t Column(Int3 first) const override {
    return bbox_ContainsPoint2D(ToPoint(first), box) ? NodesBetween(box.min.z, box.max.z, first.z) : 0;
  }
  Exit Leave(Int3 node, Way way) const override {
    const int axis = AxisOf(way);
    return {SignOf(way) > 0 ? box.max[axis] - node[axis] : node[axis] - box.min[axis], kDirections[way]};
  }

  // A tile that is like this one: along an axis, all that no face comes near are like the third.
  Int3 Twin(Int3 tile) const {
    // LayOutGrid puts the lower face just before the second tile, so the third is the first whose
    // lower neighbours are solid too. A later one matches it while the node just past its end
    // still lies inside the box.
    for (int axis = 0; axis < 3; ++axis) {
      if (tile[axis] > 2 && (tile[axis] + 1) * kTileNodes < box.max[axis]) tile[axis] = 2;
    }
    return tile;
  }

 private:
  BoundingBox box;
};

class HeightSource : public SolidSource {
 public:
  HeightSource(const BoundingBox &world, int columnCount, std::span<const float> all, const NodeGrid &onGrid)
      : grid(onGrid), box{grid.FromWorld(world.min), grid.FromWorld(world.max)}, heights(all), columns(columnCount) {}

  std::uint64_t Column(Int3 first) const override { return NodesBetween(box.min.z, Top(ToPoint(first)), first.z); }

  Exit Leave(Int3 node, Way way) const override {
    const Vec3 from = ToPoint(node);
    if (way == kDown) return {from.z - box.min.z, -kAxisZ};
    const double place = way == kUp ? Top(from) - from.z : PlaceOfSlope(from, kDirections[way]);
    return {place, Normal(from + kDirections[way] * place)};
  }

 private:
  double Top(const Vec3 &point) const {
    if (!bbox_ContainsPoint2D(point, box)) return box.min.z;
    const int rows = int(heights.size()) / columns;
    const double u = (point.x - box.min.x) / bbox_Size(box).x * (columns - 1);
    const double v = (point.y - box.min.y) / bbox_Size(box).y * (rows - 1);
    // On the far edge u is columns - 1, and the cap keeps i + 1 a valid column. With 5 columns, u
    // = 4 gives i = 3 and a share of 1.
    const int i = std::min(int(u), columns - 2), j = std::min(int(v), rows - 2);
    const auto inRow = [&](int row) {
      return std::lerp<double>(heights[row * columns + i], heights[row * columns + i + 1], u - i);
    };
    return std::min((std::lerp(inRow(j), inRow(j + 1), v - j) - grid.origin.z) / grid.cell, box.max.z);
  }

  double PlaceOfSlope(const Vec3 &from, const Vec3 &direction) const {
    constexpr double kCloseEnough = 1e-3;
    double place = 0;
    // Nine steps, from 0.5 down to 1/512, keep the last place found below the surface. For a slope
    // at 0.3 they refuse 0.5, take 0.25 and refuse 0.375. Outside the box Top falls to the bottom,
    // so walls are found the same way.
    for (double step = 0.5; step > kCloseEnough; step /= 2) {
      if (Top(from + direction * (place + step)) > from.z) place += step;
    }
    return place;
  }

  Vec3 Normal(const Vec3 &point) const {
    // The fall over one cell, centred on the point. A surface that sinks by 0.5 per cell along x
    // gives (0.5, 0, 1), which is not of unit length.
    const auto fall = [&](const Vec3 &along) { return Top(point - along / 2) - Top(point + along / 2); };
    return {fall(kAxisX), fall(kAxisY), 1};
  }

  const NodeGrid &grid;
  BoundingBox box;
  std::span<const float> heights;
  int columns;
};

}  // namespace

bool IsSoundBox(const BoundingBox &box) {
  constexpr double kThinnestShare = 1e-10;  // of its size and place: what doubles can still put a node into
  const Vec3 size = bbox_Size(box);
  const double reach = Length(box.min) + Length(box.max);
  // A NaN or an infinity fails the first comparison, a flat or inside-out box the second.
  return reach < FLT_MAX && std::min({size.x, size.y, size.z}) > kThinnestShare * reach;
}

NodeGrid LayOutGrid(const BoundingBox &box, int cellsAlong) {
  const Vec3 size = bbox_Size(box);
  const double cell =
      std::max(std::max(size.x, size.y) / std::clamp(cellsAlong, 1, kMostCellsAlong), size.z / kMostCellsAlong);
  Vec3 origin;
  Int3 tiles;
  for (int axis = 0; axis < 3; ++axis) {
    // Puts node kTileNodes a small share above the lower face. On a side thinner than a cell the
    // share is of that side, so the node still lies inside.
    origin[axis] = box.min[axis] + kShareOffFaces[axis] * std::min(cell, size[axis]) - kTileNodes * cell;
    // A side of 10 cells in x ends 9.629 cells past node kTileNodes, so ten nodes are solid and
    // firstEmpty is kTileNodes + 10. Its tile is part of the grid, which leaves room for the
    // crossings.
    const int firstEmpty = int((box.max[axis] - origin[axis]) / cell) + 1;
    tiles[axis] = firstEmpty / kTileNodes + 1;
  }
  return {origin, cell, tiles};
}

std::uint64_t NodesBetween(double low, double high, int first) {
  const auto below = [&](double z) {
    // The bits of the nodes lower than z. For a column from 10, low 11.3 and high 13.6 give 0011
    // and 1111, which leaves the nodes 12 and 13. The clamp keeps the shift within the column.
    return (std::uint64_t(1) << int(std::ceil(std::clamp<double>(z - first, 0, kColumnBits)))) - 1;
  };
  return below(high) & ~below(low);
}

void FillFrom(const SolidSource &source, NodeGrid &grid) {
  TilePool pool;
  std::shared_ptr<Tile> full;
  grid.ForEachTile([&](Int3 place) {
    const TileColumns columns(source, place);
    // Full means that the neighbours are solid too, so the tile has no crossings and nothing in it
    // depends on its place. The first one made serves for all, without hashing.
    if (columns.IsFull() && !full) full = MakeTile(source, columns, place);
    grid.SetTile(place, columns.IsFull() ? full : pool.Shared(MakeTile(source, columns, place)));
  });
}

void FillWithBox(const BoundingBox &box, NodeGrid &grid) {
  const BoxSource source(box, grid);
  std::map<Int3, std::shared_ptr<Tile>> made;
  grid.ForEachTile([&](Int3 place) {
    const auto [entry, isNew] = made.try_emplace(source.Twin(place));
    // Null is a valid result, for a tile without material, so isNew and not the pointer tells
    // whether the entry was made.
    if (isNew) entry->second = MakeTile(source, TileColumns(source, place), place);
    grid.SetTile(place, entry->second);
  });
}

void FillBelowHeights(const BoundingBox &box, int columns, std::span<const float> heights, NodeGrid &grid) {
  FillFrom(HeightSource(box, columns, heights, grid), grid);
}

}  // namespace simkit
