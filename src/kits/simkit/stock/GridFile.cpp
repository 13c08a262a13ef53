/*
 * Writes a grid as its layout, its palette, the different tiles and a tile number for each place,
 * and reads it back in that order. Both directions rely on the same sequence of fields and on the
 * same visiting order of ForEachTile, since the numbers carry no positions. Much of the reading is
 * checking: values are held to their ranges as they come in, and once the tiles lie in place
 * IsSound compares solid nodes with crossings, across the borders of bricks and tiles.
 */
#include "kits/simkit/stock/GridFile.h"

#include <set>
#include <unordered_map>

#include "cfiles/base/files/archive.h"

namespace simkit {
namespace {

constexpr std::uint32_t kSignature = 0x314B5351;  // "QSK1"
constexpr std::int32_t kNoTile = -1;
constexpr std::uint64_t kAllNodes = ~std::uint64_t(0);
// The low six bits of a key are the node in its brick, the next three the way, the rest the
// colour. Node 5, way 3 and colour 2 make 5 + 192 + 1024 = 1221.
constexpr int kWayShift = 6, kColourShift = 9;

// Every brick begins with one of these bytes. Most are no more than that.
enum class BrickForm : std::uint8_t { Empty = 0, Buried = 1, AtSurface = 2 };

// A crossing as it lies in the file. All crossings of a brick are written in one go, for there are many.
struct StoredCrossing {
  float place;
  std::array<std::int16_t, 3> packedNormal;
  std::uint16_t key;
};
// Without padding, the bytes written in bulk are laid out as ReadCrossing takes them field by
// field: 4 for the place, 3 times 2 for the normal and 2 for the key.
static_assert(sizeof(StoredCrossing) == 12);

void WriteCrossings(const std::vector<Crossing> &crossings, OutputFile &file) {
  // Shared by all calls, so one thread at a time may write.
  static std::vector<StoredCrossing> stored;  // kept for its capacity
  stored.clear();
  for (const Crossing &crossing : crossings) {
    const std::uint16_t key = crossing.bit | crossing.way << kWayShift | crossing.colour << kColourShift;
    stored.push_back({crossing.place, crossing.packedNormal, key});
  }
  file.Write({reinterpret_cast<const char *>(stored.data()), stored.size() * sizeof(StoredCrossing)});
}

void WriteBrick(std::uint64_t solid, const std::vector<Crossing> &crossings, OutputFile &file) {
  if (solid == 0) return archive_Write(BrickForm::Empty, file);
  if (solid == kAllNodes && crossings.empty()) return archive_Write(BrickForm::Buried, file);
  archive_WriteAll(file, BrickForm::AtSurface, std::uint32_t(solid), std::uint32_t(solid >> 32),
                   std::uint16_t(crossings.size()));
  WriteCrossings(crossings, file);
}

Status ReadCrossing(InputFile &file, int colours, Crossing &crossing) {
  auto &[x, y, z] = crossing.packedNormal;
  std::uint16_t key;
  QX_TRY(archive_ReadAll(file, crossing.place, x, y, z, key));
  crossing.bit = key % (1 << kWayShift);
  crossing.way = key % (1 << kColourShift) >> kWayShift;
  crossing.colour = key >> kColourShift;
  // The comparisons with 0 and 1 turn away a NaN as well. BrickIsSound later uses the way as an
  // index, so it must be in range from here on.
  const bool sound = crossing.place >= 0 && crossing.place <= 1 && crossing.way < kWays && crossing.colour < colours;
  return sound ? Status::Ok : Status::ReadFailed;
}

Status ReadBrick(InputFile &file, int colours, int index, Tile &tile) {
  BrickForm form;
  QX_TRY(archive_Read(form, file));
  if (form == BrickForm::Buried) tile.SetSolid(index, kAllNodes);
  // The enum can hold any byte, and those above AtSurface are refused here. An empty brick needs
  // no call, as the tile is new.
  if (form != BrickForm::AtSurface) return form < BrickForm::AtSurface ? Status::Ok : Status::ReadFailed;
  std::uint32_t low, high;
  std::uint16_t count;
  QX_TRY(archive_ReadAll(file, low, high, count));
  QX_TRY(archive_CheckCount(count, sizeof(Crossing), file));
  tile.SetSolid(index, std::uint64_t(high) << 32 | low);
  tile.crossings[index].resize(count);
  for (Crossing &crossing : tile.crossings[index]) QX_TRY(ReadCrossing(file, colours, crossing));
  return Status::Ok;
}

Status ReadLayout(InputFile &file, NodeGrid &grid) {
  std::uint32_t signature;
  Vec3 origin;
  double cell;
  Int3 tiles;
  QX_TRY(archive_ReadAll(file, signature, origin, cell, tiles.x, tiles.y, tiles.z));
  const auto [fewest, most] = std::minmax({tiles.x, tiles.y, tiles.z});
  // Refuses a cell that is zero, negative or NaN, and a grid whose far nodes would leave the range
  // of float.
  const bool placed = cell > FLT_MIN && Length(origin) + 2 * cell * kMostCellsAlong < FLT_MAX;
  if (signature != kSignature || !placed || fewest < 1 || most > kMostTilesAlong) return Status::ReadFailed;
  grid = {origin, cell, tiles};
  return Status::Ok;
}

Status ReadPalette(InputFile &file, std::vector<RgbColor> &palette) {
  int count;
  QX_TRY(archive_ReadCount(count, sizeof(RgbColor), file));
  if (count <= kUncutColour || count > kMostColours) return Status::ReadFailed;
  palette.resize(count);
  for (RgbColor &colour : palette) QX_TRY(archive_ReadAll(file, colour.red, colour.green, colour.blue));
  return Status::Ok;
}

Status ReadTiles(InputFile &file, int colours, std::vector<std::shared_ptr<Tile>> &tiles) {
  int count;
  // A brick takes at least its form byte, so a tile can't be shorter than kBricksInTile bytes.
  QX_TRY(archive_ReadCount(count, kBricksInTile, file));
  for (; count > 0; --count) {
    Tile &tile = *tiles.emplace_back(std::make_shared<Tile>());
    for (int index = 0; index < kBricksInTile; ++index) QX_TRY(ReadBrick(file, colours, index, tile));
  }
  return Status::Ok;
}

Status ReadSlots(InputFile &file, const std::vector<std::shared_ptr<Tile>> &tiles, NodeGrid &grid) {
  bool sound = true;
  grid.ForEachTile([&](Int3 place) {
    std::int32_t number;
    sound = sound && archive_Read(number, file) == Status::Ok && number >= kNoTile && number < std::ssize(tiles);
    if (sound && number != kNoTile) grid.SetTile(place, tiles[number]);
  });
  return sound ? Status::Ok : Status::ReadFailed;
}

// Exactly one crossing on each edge from a solid to an empty node, and no edge that leaves the grid.
bool BrickIsSound(const NodeGrid &grid, Int3 brick, std::uint64_t solid, const std::vector<Crossing> &crossings) {
  std::array<std::uint64_t, kWays> missing;
  int count = 0;
  for (Way way = 0; way < kWays; ++way) {
    const Int3 next = brick + kSteps[way];
    // With nothing solid here and all solid there, NodesBefore gives the nodes on the face towards
    // that way.
    if (!grid.Holds(TileOfBrick(next)) && (solid & NodesBefore(way, 0, kAllNodes))) return false;
    missing[way] = solid & ~NodesBefore(way, solid, grid.SolidAt(next));
    count += std::popcount(missing[way]);
  }
  for (const Crossing &crossing : crossings) missing[crossing.way] &= ~(std::uint64_t(1) << crossing.bit);
  // Equal counts alone would let a doubled crossing stand in for a lacking one. With three edges
  // and crossings on the first, the first and the second, the counts agree but the third edge
  // stays in missing.
  return count == std::ssize(crossings) && missing == decltype(missing){};
}

bool IsSound(const NodeGrid &grid) {
  using Surroundings = std::array<std::pair<const Tile *, bool>, kWays + 1>;
  // A tile shared by many places needs one check for each different set of neighbours. The flag
  // tells an empty place in the grid from one beyond its border.
  std::set<Surroundings> checked;
  bool sound = true;
  grid.ForEachTile([&](Int3 place) {
    const Tile *tile = grid.TileAt(place);
    Surroundings around;
    around.back().first = tile;
    for (Way way = 0; way < kWays; ++way)
      around[way] = {grid.TileAt(place + kSteps[way]), grid.Holds(place + kSteps[way])};
    if (!tile || !checked.insert(around).second) return;
    for (int index = 0; sound && index < kBricksInTile; ++index)
      sound = BrickIsSound(grid, place * kTileBricks + BrickOfIndex(index), tile->solid[index], tile->crossings[index]);
  });
  return sound;
}

}  // namespace

Status WriteGrid(const NodeGrid &grid, OutputFile &file) {
  std::unordered_map<const Tile *, std::int32_t> numbers{{nullptr, kNoTile}};
  std::vector<const Tile *> different;
  grid.ForEachTile([&](Int3 place) {
    // The number is taken before the tile is appended, so it is its index. Places with the tiles
    // A, none, B, A get 0, -1, 1, 0.
    if (numbers.emplace(grid.TileAt(place), different.size()).second) different.push_back(grid.TileAt(place));
  });

  archive_WriteAll(file, kSignature, grid.origin, grid.cell, grid.Tiles().x, grid.Tiles().y, grid.Tiles().z);
  archive_WriteCount(grid.palette.size(), file);
  for (const RgbColor colour : grid.palette) archive_WriteAll(file, colour.red, colour.green, colour.blue);
  archive_WriteCount(different.size(), file);
  for (const Tile *tile : different) {
    for (int index = 0; index < kBricksInTile; ++index) WriteBrick(tile->solid[index], tile->crossings[index], file);
  }
  grid.ForEachTile([&](Int3 place) { archive_Write(numbers[grid.TileAt(place)], file); });
  return file.status();
}

Status ReadGrid(InputFile &file, NodeGrid &grid) {
  // Filled apart, so that a failure leaves the caller's grid as it was.
  NodeGrid read;
  std::vector<std::shared_ptr<Tile>> tiles;
  QX_TRY(ReadLayout(file, read));
  QX_TRY(ReadPalette(file, read.palette));
  QX_TRY(ReadTiles(file, int(read.palette.size()), tiles));
  QX_TRY(ReadSlots(file, tiles, read));
  if (!IsSound(read)) return Status::ReadFailed;
  grid = std::move(read);
  return Status::Ok;
}

}  // namespace simkit
