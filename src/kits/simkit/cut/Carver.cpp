#include "kits/simkit/cut/Carver.h"

#include <numbers>

#include "cfiles/base/bs.h"

namespace simkit {
namespace {

// All in cells.
constexpr double kInside = -0.002;  // so that a tool that comes back finds nothing
constexpr double kExact = 0.001, kRough = 0.25;
constexpr double kLastStep = 0.02;  // of Newton's, which is taken on trust
constexpr double kRimStep = 0.25, kFinestRimStep = 0.02;

constexpr double kFarthest = 1e12;
constexpr int kMostRootRounds = 20;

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

  int BrickCount() const { return size * size * size / 64; }
  Block Half(int octant) const {
    return {corner + Octant(octant) * (size / 2), size / 2, firstBrick + octant * BrickCount() / 8};
  }
};

struct ClearedNodes {
  Int3 brick;
  std::uint64_t nodes;
  Plane plane;
};

// One sweep. First it clears the nodes inside and moves the crossings inside; then, when it is known which nodes stay,
// it gives new crossings to those next to the cleared ones.
class SweepCut {
 public:
  SweepCut(const Sweep &swept, const BoundingBox &reach, int colourIndex, NodeGrid &stock)
      : sweep(swept), colour(colourIndex), grid(stock) {
    for (int axis = 0; axis < 3; ++axis) {
      const double last = grid.Tiles()[axis] * kTileNodes - 1;
      low[axis] = int(std::clamp(reach.min[axis], 0.0, last));
      high[axis] = int(std::clamp(reach.max[axis] + 1, 0.0, last));
    }
  }

  bool Run() {
    cleared.clear();
    ForEachPlace(low >> kTileShift, high >> kTileShift, [&](Int3 tile) { CutTile(tile); });
    for (const ClearedNodes &gone : cleared) Expose(gone);
    return tookSome;
  }

 private:
  void CutTile(Int3 place) {
    if (!grid.TileAt(place)) return;
    CutBlock({place * kTileNodes, kTileNodes, 0});
    if (grid.TileAt(place)->IsEmpty()) grid.SetTile(place, nullptr);
  }

  bool MayMeet(const Block &block) const {
    const Int3 &corner = block.corner;
    return corner.x <= high.x && corner.y <= high.y && corner.z <= high.z && corner.x + block.size > low.x &&
           corner.y + block.size > low.y && corner.z + block.size > low.z;
  }

  // The block's crossings and neighbours lie up to one cell outside it.
  void CutBlock(const Block &block) {
    const double half = (block.size - 1) / 2.0, reach = half * std::numbers::sqrt3 + 1;
    const Vec3 centre = ToPoint(block.corner) + Vec3{half, half, half};
    const bool isBrick = block.size == kBrickNodes;
    const auto [distance, gradient] = sweep.At(centre, isBrick ? kExact : kRough, reach);
    const Vec3 steep{std::abs(gradient.x), std::abs(gradient.y), std::abs(gradient.z)};
    if (distance - half * (steep.x + steep.y + steep.z) - std::max({steep.x, steep.y, steep.z}) >= kInside) return;
    if (distance + reach < kInside && HoldsWithNeighbours(block)) return ClearBlock(block);
    if (isBrick) return CutBrick(block.corner >> kBrickShift, {distance - Dot(gradient, centre), gradient});
    for (int octant = 0; octant < 8; ++octant) {
      const Block part = block.Half(octant);
      const Tile &tile = *grid.TileAt(block.corner >> kTileShift);
      if (tile.HasSolid(part.firstBrick, part.BrickCount()) && MayMeet(part)) CutBlock(part);
    }
  }

  // Its neighbours go too, so it exposes nothing.
  void ClearBlock(const Block &block) {
    Tile &tile = grid.Edit(block.corner >> kBrickShift);
    for (int index = block.firstBrick; index < block.firstBrick + block.BrickCount(); ++index) {
      tile.SetSolid(index, 0);
      tile.crossings[index] = std::vector<Crossing>();
    }
    tookSome = true;
  }

  void CutBrick(Int3 brick, const Plane &plane) {
    const std::uint64_t inside = NodesInside(brick, plane);
    if (inside) Clear({brick, inside, plane});
    MoveCrossings(brick, plane);
  }

  static std::uint64_t NodesUnder(const Plane &plane, Int3 corner) {
    const Vec3 &step = plane.gradient;
    const double atCorner = plane.At(ToPoint(corner)) - kInside;
    std::uint64_t under = 0;
    for (int row = 0; row < 16; ++row) {
      const double at = atCorner + step.y * (row & 3) + step.z * (row >> 2);
      const std::uint64_t four =
          (at < 0) | (at + step.x < 0) << 1 | (at + 2 * step.x < 0) << 2 | (at + 3 * step.x < 0) << 3;
      under |= four << 4 * row;
    }
    return under;
  }

  std::uint64_t NodesInside(Int3 brick, const Plane &plane) const {
    const Int3 corner = brick * kBrickNodes;
    std::uint64_t inside = 0;
    ForEachBit(grid.SolidAt(brick) & NodesUnder(plane, corner), [&](int bit) {
      inside |= std::uint64_t(IsInside(ToPoint(corner + NodeOfBit(bit)))) << bit;
    });
    return inside;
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
    const int index = BrickIndex(brick);
    const std::vector<Crossing> *seen = &grid.TileAt(TileOfBrick(brick))->crossings[index];
    std::vector<Crossing> *edited = nullptr;
    for (std::size_t k = 0; k < seen->size(); ++k) {
      const Vec3 point = (*seen)[k].Point(brick);
      if (plane.At(point) >= kInside) continue;
      const Tangent tangent = sweep.At(point, kExact, kInside);
      if (tangent.distance >= kInside || IsOnlyGrazed(brick, (*seen)[k])) continue;
      if (!edited) seen = edited = &grid.Edit(brick).crossings[index];
      Settle(brick, (*edited)[k].place, tangent, (*edited)[k]);
      tookSome = true;
    }
  }

  // A sharp tool may have passed between two nodes without a trace, and a later cut have put a crossing there. That
  // must be no clash when the tool comes back.
  bool IsOnlyGrazed(Int3 brick, Crossing crossing) const {
    crossing.place = 1;
    return sweep.IsShrunk() && !IsInside(crossing.Point(brick));
  }

  bool IsInside(const Vec3 &point) const { return sweep.At(point, kExact, kInside).distance < kInside; }

  // The sweep is convex, so it holds what lies between points that it holds.
  bool HoldsWithNeighbours(const Block &block) const {
    for (int octant = 0; octant < 8; ++octant) {
      if (!IsInside(ToPoint(block.corner + Octant(octant) * (block.size + 1) - Int3{1, 1, 1}))) return false;
    }
    return true;
  }

  void Expose(const ClearedNodes &gone) {
    for (Way way = 0; way < kWays; ++way) {
      AddCrossings(gone.brick, NodesBefore(way, gone.nodes, 0), way, gone.plane);
      AddCrossings(gone.brick - kSteps[way], NodesBefore(way, 0, gone.nodes), way, gone.plane);
    }
  }

  void AddCrossings(Int3 brick, std::uint64_t nodes, Way way, const Plane &plane) {
    if (nodes) nodes &= grid.SolidAt(brick);
    if (!nodes) return;
    std::vector<Crossing> &crossings = grid.Edit(brick).crossings[BrickIndex(brick)];
    const double fall = -Dot(plane.gradient, kDirections[way]);
    ForEachBit(nodes, [&](int bit) {
      Crossing crossing;
      crossing.bit = bit;
      crossing.way = way;
      const double guess = fall > 0 ? plane.At(crossing.Point(brick)) / fall : 0.5;
      crossing.place = float(std::clamp(guess, 0.0, 1.0));
      Settle(brick, 1, sweep.At(crossing.Point(brick), kExact), crossing);
      crossings.push_back(crossing);
    });
  }

  // Moves a crossing, at whose place `tangent` was taken, onto the surface of the sweep. That lies between its node and
  // the place `inner`: Newton's steps find it, or halving where they would leave the bracket.
  void Settle(Int3 brick, double inner, Tangent tangent, Crossing &crossing) const {
    const Vec3 node = ToPoint(brick * kBrickNodes + NodeOfBit(crossing.bit)), &direction = kDirections[crossing.way];
    double outer = 0, place = crossing.place;
    for (int round = 0; round < kMostRootRounds; ++round) {
      (tangent.distance > 0 ? outer : inner) = place;
      const double fall = -Dot(tangent.gradient, direction), step = fall > 0 ? tangent.distance / fall : DBL_MAX;
      if (std::abs(step) < kLastStep || inner - outer < kExact) {
        place = std::clamp(place + step, outer, inner);
        break;
      }
      const bool beyondNode = place + step <= 0 && outer == 0;  // from inside, steps overshoot
      place = beyondNode ? 0 : place + step > outer && place + step < inner ? place + step : (outer + inner) / 2;
      tangent = sweep.At(node + direction * place, kExact);
    }
    crossing.place = float(place);
    crossing.colour = colour;
    crossing.SetNormal(-tangent.gradient);
  }

  const Sweep &sweep;
  const int colour;
  NodeGrid &grid;
  Int3 low, high;  // the nodes that the sweep or an edge into it may reach
  bool tookSome = false;
  static inline std::vector<ClearedNodes> cleared;  // kept for its capacity
};

bool CarveMove(const ToolPiece &piece, const ToolMove &move, const CutStyle &style, NodeGrid &grid) {
  const BoundingBox box = Sweep::BoxOf(piece, move), reach{grid.FromWorld(box.min), grid.FromWorld(box.max)};
  if (!bbox_Overlaps(reach, {{}, ToPoint(grid.Tiles() * kTileNodes)})) return false;
  const Sweep sweep(piece, move, style.spared, grid);
  return SweepCut(sweep, reach, grid.ColourIndex(style.colour), grid).Run();
}

// Each step has the axis of its middle.
bool CarveTurning(const ToolPiece &piece, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                  NodeGrid &grid) {
  const Vec3 normal = Cross(from.axis, to.axis);
  const double angle = std::atan2(Length(normal), Dot(from.axis, to.axis));
  Vec3 pivot = UnitOrZero(normal, kZeroTolerance);
  if (pivot == Vec3{}) pivot = UnitOrZero(Cross(from.axis, std::abs(from.axis.y) < 0.5 ? kAxisY : kAxisZ));
  const double rimStep = std::clamp(style.rimStep / grid.cell, kFinestRimStep, kRimStep);
  const double rim = std::min<double>(piece.radius / grid.cell, kMostCellsAlong);
  const int steps = int(angle * rim / rimStep) + 1;
  bool tookSome = false;
  for (int step = 0; step < steps; ++step) {
    const auto tipAt = [&](double at) { return Lerp(from.tip, to.tip, at / steps); };
    const Vec3 axis = bs_RotateVector(from.axis, pivot, angle * (step + 0.5) / steps);
    tookSome |= CarveMove(piece, {tipAt(step), tipAt(step + 1), axis}, style, grid);
  }
  return tookSome;
}

bool IsWithinReach(const ToolPlace &place, const NodeGrid &grid) {
  return Length(grid.FromWorld(place.tip)) < kFarthest && IsFinite(place.axis);
}

}  // namespace

bool Carve(std::span<const ToolPiece> tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
           NodeGrid &grid) {
  if (grid.SlotCount() == 0 || !IsWithinReach(from, grid) || !IsWithinReach(to, grid)) return false;
  bool tookSome = false;
  for (const ToolPiece &piece : tool) {
    tookSome |= from.axis == to.axis ? CarveMove(piece, {from.tip, to.tip, to.axis}, style, grid)
                                     : CarveTurning(piece, from, to, style, grid);
  }
  return tookSome;
}

}  // namespace simkit
