#include "kits/simkit/cut/Carver.h"

#include <numbers>

#include "cfiles/base/host/StockScene.h"
#include "kits/simkit/cut/CrossingBatch.h"

namespace simkit {
namespace {

constexpr double kRough = 0.25;  // cells

// The nodes of a brick's layer.
constexpr float kLayerX[] = {0, 1, 2, 3, 0, 1, 2, 3, 0, 1, 2, 3, 0, 1, 2, 3};
constexpr float kLayerY[] = {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3};
constexpr int kLayerBit[] = {1, 2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 8192, 16384, 32768};

// A brick's tangent, as a function of the grid's points.
struct Plane {
  double atOrigin;
  Vec3 gradient;

  double At(const Vec3 &point) const { return atOrigin + Dot(gradient, point); }
};

// A cube of nodes within a tile, and the first of its run of bricks.
struct Block {
  Int3 corner;
  int size, firstBrick;

  double Radius() const { return (size - 1) / 2.0; }
  Vec3 Centre() const { return ToPoint(corner) + Vec3{Radius(), Radius(), Radius()}; }
  int BrickCount() const { return size * size * size / 64; }
  int EndBrick() const { return firstBrick + BrickCount(); }
  Block Half(int octant) const {
    return {corner + Octant(octant) * (size / 2), size / 2, firstBrick + octant * BrickCount() / 8};
  }
};

struct ClearedNodes {
  Int3 brick;
  std::uint64_t nodes;
  Plane plane;
};

// The nodes of the brick that lie under the plane. They are tested layer by layer, sixteen at a time, which the
// compiler does side by side.
std::uint64_t NodesUnder(const Plane &plane, Int3 corner) {
  constexpr float kRounding = 1e-5f;
  const FloatVec3 step = Narrowed(plane.gradient);
  const float limit = float(kInside - plane.At(ToPoint(corner))) + kRounding;
  std::uint64_t under = 0;
  for (int z = 0; z < kBrickNodes; ++z) {
    int layer = 0;
    for (int bit = 0; bit < 16; ++bit)
      layer |= -(step.x * kLayerX[bit] + step.y * kLayerY[bit] < limit - step.z * z) & kLayerBit[bit];
    under |= std::uint64_t(layer) << 16 * z;
  }
  return under;
}

// The solid nodes of the brick that lie within the sweep.
std::uint64_t NodesInside(const Sweep &sweep, const Plane &plane, Int3 brick, std::uint64_t solid) {
  const Int3 corner = brick * kBrickNodes;
  const std::uint64_t suspects = solid & NodesUnder(plane, corner);
  static thread_local constinit std::array<Vec3, 64> points{};  // static, or they would be zeroed for every brick
  static thread_local constinit std::array<Tangent, 64> tangents{};
  int count = 0;
  ForEachBit(suspects, [&](int bit) { points[count++] = ToPoint(corner) + kBrickPoints[bit]; });
  sweep.AtEach(std::span(points).first(count), tangents);
  std::uint64_t inside = 0;
  const Tangent *next = tangents.data();
  ForEachBit(suspects, [&](int bit) { inside |= std::uint64_t(next++->distance < kInside) << bit; });
  return inside;
}

// Finds the material that a sweep meets. `Work` gets blocks that lie inside with all their neighbours, and the bricks
// that the sweep may have a part in. Those that it takes unasked are not compared with the sweep, which takes longest.
template <class Work>
class SweepWalk {
 public:
  SweepWalk(const Sweep &swept, const BoundingBox &reach, const TileRange &tiles, NodeGrid &stock)
      : sweep(swept), range(tiles), grid(stock) {
    for (int axis = 0; axis < 3; ++axis) {
      const double last = grid.Tiles()[axis] * kTileNodes - 1;
      low[axis] = int(std::clamp(reach.min[axis], 0.0, last));
      high[axis] = int(std::clamp(reach.max[axis] + 1, 0.0, last));
      range.low[axis] = std::max(range.low[axis], low[axis] >> kTileShift);
      range.high[axis] = std::min(range.high[axis], high[axis] >> kTileShift);
    }
  }

 protected:
  void Walk() {
    ForEachPlace(range.low, range.high, [&](Int3 tile) { WalkTile(tile); });
  }

  void WalkWhole(const Block &tile) { WalkBlock(tile, sweep.At(tile.Centre(), kRough)); }

  bool HasMaterial(const Block &block) const {
    return grid.TileAt(block.corner >> kTileShift)->HasSolid(block.firstBrick, block.BrickCount());
  }

  // The crossings of the brick. Use them only until the grid is edited: that gives a shared tile up, and another thread
  // may do so, too.
  const std::vector<Crossing> &CrossingsOf(Int3 brick) const {
    return grid.TileAt(TileOfBrick(brick))->crossings[BrickIndex(brick)];
  }

  const Sweep &sweep;
  TileRange range;
  NodeGrid &grid;

 private:
  Work &ToWork() { return static_cast<Work &>(*this); }

  void WalkTile(Int3 place) {
    if (!grid.TileAt(place)) return;
    const Block whole{place * kTileNodes, kTileNodes, 0};
    if (!ToWork().TakeUnasked(whole)) WalkWhole(whole);
    if (grid.TileAt(place)->IsEmpty()) grid.SetTile(place, nullptr);
  }

  bool MayMeet(const Block &block) const {
    const Int3 &corner = block.corner;
    return corner.x <= high.x && corner.y <= high.y && corner.z <= high.z && corner.x + block.size > low.x &&
           corner.y + block.size > low.y && corner.z + block.size > low.z;
  }

  void WalkBlock(const Block &block, const Tangent &atCentre) {
    const auto &[distance, gradient] = atCentre;
    const double x = std::abs(gradient.x), y = std::abs(gradient.y), z = std::abs(gradient.z);
    // The block's crossings and neighbours lie up to one cell outside it.
    const double swing = block.Radius() * (x + y + z) + std::max(x, std::max(y, z));
    if (distance - swing >= kInside) return;
    if (distance + swing < kInside && HoldsWithNeighbours(block)) return ToWork().TakeBlock(block);
    if (block.size > kBrickNodes) return WalkHalves(block);
    ToWork().TakeBrick(block.corner >> kBrickShift, {distance - Dot(gradient, block.Centre()), gradient});
  }

  void WalkHalves(const Block &block) {
    std::array<Block, 8> halves;
    std::array<Vec3, 8> centres;
    std::array<Tangent, 8> tangents;
    int count = 0;
    for (int octant = 0; octant < 8; ++octant) {
      const Block &half = halves[count] = block.Half(octant);
      centres[count] = half.Centre();
      count += ToWork().HasMaterial(half) && MayMeet(half) && !ToWork().TakeUnasked(half);
    }
    sweep.AtEach(std::span(centres).first(count), tangents);
    for (int k = 0; k < count; ++k) WalkBlock(halves[k], tangents[k]);
  }

  // The sweep is convex, so it holds what lies between points that it holds.
  bool HoldsWithNeighbours(const Block &block) const {
    for (int octant = 0; octant < 8; ++octant) {
      if (!sweep.Holds(ToPoint(block.corner + Octant(octant) * (block.size + 1) - Int3{1, 1, 1}))) return false;
    }
    return true;
  }

  Int3 low, high;  // the nodes that the sweep or an edge into it may reach
};

// Finds what a sweep clears in the next slab, as far as it exposes nodes of this one. The other thread may be ahead or
// behind, so nothing is read there: a node is solid if its neighbour on this side is, and has no crossing towards it.
class SweepBeyond : SweepWalk<SweepBeyond> {
 public:
  SweepBeyond(const Sweep &swept, const BoundingBox &reach, const TileRange &next, Way wayThere, NodeGrid &stock,
              std::vector<ClearedNodes> &found)
      : SweepWalk(swept, reach, next, stock), way(wayThere), cleared(found) {}

  void Run() {
    ForEachPlace(range.low, range.high, [&](Int3 tile) {
      if (grid.TileAt(tile - kSteps[way])) WalkWhole({tile * kTileNodes, kTileNodes, 0});
    });
  }

 private:
  friend SweepWalk;

  static constexpr bool TakeUnasked(const Block &) { return false; }
  static void TakeBlock(const Block &) {}

  // Whether the block has material beside it in this slab. Only a block at the face between the slabs can have any.
  bool HasMaterial(const Block &block) const {
    const Int3 here = block.corner - kSteps[way] * block.size, tile = here >> kTileShift;
    return tile != block.corner >> kTileShift &&
           grid.TileAt(tile)->HasSolid(BrickIndex(here >> kBrickShift), block.BrickCount());
  }

  void TakeBrick(Int3 brick, const Plane &plane) {
    const Int3 here = brick - kSteps[way];
    const Tile &tile = *grid.TileAt(TileOfBrick(here));
    std::uint64_t joined = tile.solid[BrickIndex(here)];
    for (const Crossing &crossing : tile.crossings[BrickIndex(here)])
      joined &= ~(std::uint64_t(crossing.way == way) << crossing.bit);
    const std::uint64_t inside = NodesInside(sweep, plane, brick, NodesBefore(Opposite(way), 0, joined));
    if (inside) cleared.push_back({brick, inside, plane});
  }

  const Way way;
  std::vector<ClearedNodes> &cleared;
};

// Takes one sweep out of a slab. First it clears the nodes inside and moves the crossings inside; then, when it is
// known which nodes stay, it gives new crossings to those next to the cleared ones.
class SweepCut : SweepWalk<SweepCut> {
 public:
  SweepCut(const Sweep &swept, const BoundingBox &within, int colourIndex, const TileRange &tiles, NodeGrid &stock)
      : SweepWalk(swept, within, tiles, stock), reach(within), slab(tiles), batch(swept, colourIndex, stock) {}

  bool Run() {
    cleared.clear();
    Walk();
    for (Way way = 0; way < kWays; ++way) LookBeyond(way);
    for (const ClearedNodes &gone : cleared) Expose(gone);
    return batch.Finish() || tookSome;
  }

 private:
  friend SweepWalk;

  static constexpr bool TakeUnasked(const Block &) { return false; }

  // Takes a whole block. Its neighbours go too, so no surface appears.
  void TakeBlock(const Block &block) {
    Tile &tile = grid.Edit(block.corner >> kBrickShift);
    for (int index = block.firstBrick; index < block.EndBrick(); ++index) {
      tile.SetSolid(index, 0);
      tile.crossings[index] = std::vector<Crossing>();
    }
    tookSome = true;
  }

  void TakeBrick(Int3 brick, const Plane &plane) {
    const std::uint64_t inside = NodesInside(sweep, plane, brick, grid.SolidAt(brick));
    if (inside) Clear({brick, inside, plane});
    MoveCrossings(brick, plane);
  }

  void Clear(const ClearedNodes &gone) {
    const int index = BrickIndex(gone.brick);
    Tile &tile = grid.Edit(gone.brick);
    tile.SetSolid(index, tile.solid[index] & ~gone.nodes);
    std::erase_if(tile.crossings[index], [&](const Crossing &crossing) { return gone.nodes >> crossing.bit & 1; });
    if (tile.solid[index] == 0) tile.crossings[index] = std::vector<Crossing>();
    cleared.push_back(gone);
    tookSome = true;
  }

  void MoveCrossings(Int3 brick, const Plane &plane) {
    const Plane local{plane.At(ToPoint(brick * kBrickNodes)), plane.gradient};
    const int count = int(CrossingsOf(brick).size());
    for (int first = 0; first < count; first += 64) {
      const std::vector<Crossing> &crossings = CrossingsOf(brick);
      std::uint64_t under = 0;
      for (int k = std::min(first + 64, count) - 1; k >= first; --k)
        under = under << 1 | (local.At(crossings[k].InBrick()) < kInside);
      ForEachBit(under, [&](int k) {  // adding one may edit
        batch.Add(CrossingBatch::Age::Old, brick, first + k, CrossingsOf(brick)[first + k]);
      });
    }
  }

  // New crossings are kept in the order of the walk, which must not depend on the slabs.
  void LookBeyond(Way way) {
    const int axis = AxisOf(way), next = SignOf(way) > 0 ? slab.high[axis] + 1 : slab.low[axis] - 1;
    if (next < 0 || next >= grid.Tiles()[axis]) return;
    TileRange beyond = slab;
    beyond.low[axis] = beyond.high[axis] = next;
    const std::size_t count = cleared.size();
    SweepBeyond(sweep, reach, beyond, way, grid, cleared).Run();
    if (cleared.size() == count) return;
    std::ranges::sort(cleared, {}, [&](const ClearedNodes &gone) {
      return std::pair(grid.SlotOf(TileOfBrick(gone.brick)), BrickIndex(gone.brick));
    });
  }

  void Expose(const ClearedNodes &gone) {
    for (Way way = 0; way < kWays; ++way) {
      AddCrossings(gone.brick, NodesBefore(way, gone.nodes, 0), way, gone.plane);
      AddCrossings(gone.brick - kSteps[way], NodesBefore(way, 0, gone.nodes), way, gone.plane);
    }
  }

  void AddCrossings(Int3 brick, std::uint64_t nodes, Way way, const Plane &plane) {
    if (!nodes || !slab.Holds(TileOfBrick(brick))) return;
    nodes &= grid.SolidAt(brick);
    if (!nodes) return;
    std::vector<Crossing> &crossings = grid.Edit(brick).crossings[BrickIndex(brick)];
    const double perFall = 1 / std::max(-Dot(plane.gradient, kDirections[way]), kExact);
    const Plane local{plane.At(ToPoint(brick * kBrickNodes)), plane.gradient};
    ForEachBit(nodes, [&](int bit) {
      const double guess = std::min(std::max(local.At(kBrickPoints[bit]) * perFall, 0.0), 1.0);
      const Crossing crossing{.place = float(guess), .bit = std::uint16_t(bit), .way = std::uint16_t(way)};
      crossings.push_back(crossing);
      batch.Add(CrossingBatch::Age::New, brick, int(crossings.size()) - 1, crossing);
    });
  }

  const BoundingBox &reach;
  const TileRange &slab;
  CrossingBatch batch;
  bool tookSome = false;
  static inline thread_local std::vector<ClearedNodes> cleared;  // kept for its capacity
};

// Only colours the surface that lies inside. A tool that stood there before the move may leave it unnoticed. On a short
// move that is nearly all, and has its colour but for what was cut since.
class SweepTouch : SweepWalk<SweepTouch> {
 public:
  SweepTouch(const Sweep &swept, const Sweep &atStart, const BoundingBox &reach, int colourIndex, const TileRange &slab,
             NodeGrid &stock)
      : SweepWalk(swept, reach, slab, stock), start(atStart), colour(colourIndex) {}

  bool Run() {
    Walk();
    return touchedMore;
  }

 private:
  friend SweepWalk;

  bool TakeUnasked(const Block &block) {
    constexpr int kFewBricks = 8;
    if (block.BrickCount() <= kFewBricks && !HasSurface(block)) return true;
    // The distance changes no faster than the point moves.
    const double toNeighbours = (block.Radius() + 1) * std::numbers::sqrt3;
    if (start.At(block.Centre(), kExact).distance + toNeighbours >= kInside) return false;
    Colour(block);
    return true;
  }

  bool HasSurface(const Block &block) const {
    const auto first = grid.TileAt(block.corner >> kTileShift)->crossings.begin() + block.firstBrick;
    return std::any_of(first, first + block.BrickCount(), [](const auto &crossings) { return !crossings.empty(); });
  }

  void TakeBlock(const Block &block) {
    for (int index = block.firstBrick; index < block.EndBrick() && !touchedMore; ++index)
      TakeBrick(BrickAt(block, index), {kInside - 1, {}});
    Colour(block);
  }

  void Colour(const Block &block) {
    const auto hasColour = [&](const Crossing &crossing) { return crossing.colour == colour; };
    for (int index = block.firstBrick; index < block.EndBrick(); ++index) {
      if (std::ranges::all_of(grid.TileAt(block.corner >> kTileShift)->crossings[index], hasColour)) continue;
      for (Crossing &crossing : grid.Edit(BrickAt(block, index)).crossings[index]) crossing.colour = colour;
    }
  }

  static Int3 BrickAt(const Block &block, int index) {
    return (block.corner >> kTileShift) * kTileBricks + BrickOfIndex(index);
  }

  void TakeBrick(Int3 brick, const Plane &plane) {
    const int count = int(CrossingsOf(brick).size());
    for (int k = 0; k < count; ++k) {
      const Crossing crossing = CrossingsOf(brick)[k];
      const Vec3 point = crossing.Point(brick);
      const bool hasColour = crossing.colour == colour;
      if (plane.At(point) >= kInside || (hasColour && (touchedMore || start.Holds(point)))) continue;
      if (!sweep.Holds(point) || !sweep.Holds(point + kDirections[crossing.way] * (1 - crossing.place))) continue;
      touchedMore = touchedMore || !start.Holds(point);
      if (!hasColour) grid.Edit(brick).crossings[BrickIndex(brick)][k].colour = colour;
    }
  }

  const Sweep &start;
  const int colour;
  bool touchedMore = false;
};

}  // namespace

bool Carve(const Stroke &stroke, const TileRange &slab, NodeGrid &grid) {
  const auto &[piece, move, reach, spared, colour, onlyTouches] = stroke;
  const Int3 one{1, 1, 1};
  if (!bbox_Overlaps(reach, {ToPoint(slab.low * kTileNodes - one), ToPoint((slab.high + one) * kTileNodes)}))
    return false;
  const Sweep sweep(*piece, move, spared, grid);
  if (!onlyTouches) return SweepCut(sweep, reach, colour, slab, grid).Run();
  const Sweep atStart(*piece, {move.from, move.from, move.axis}, spared, grid);
  return SweepTouch(sweep, atStart, reach, colour, slab, grid).Run();
}

}  // namespace simkit
