/*
 * Ground is stored as one height per square cell, in tiles that a hash map holds by column and
 * row; a tile that is absent reads as stock at full height. A move waits as pending, is then split
 * into pieces, and each piece lowers the cells under the foot. A question first cuts the pending
 * move, then takes the highest tip position at which some cell meets the foot. Cutting, asking and
 * watching share one walk over the grid, so they agree on which tiles a place touches.
 */
#include "cfiles/contact/stock/CutGround.h"

#include <algorithm>
#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

constexpr double kCellsPerReach = 16, kSliverShare = 0.05;
constexpr double kFarthestCell = 1e9;
constexpr std::size_t kMostTiles = 300'000;  // 1.2 GB; what is cut beyond them counts as standing
constexpr int kPiecesPerPoll = 1000;

double ReachAt(const MillToolRecord &tool, double depth) {
  double radius = tool.radius;
  const bool known = MTOOL_CutRadiusAtHeight(tool, std::max(depth, 0.0), radius) == Status::Ok;
  return known ? radius : MTOOL_LargestRadius(tool);
}

// The row goes through an unsigned type so that a negative one fills just the lower half: without
// it, the sign bits of row -1 would spill into the column.
std::int64_t KeyOf(int column, int row) { return std::int64_t{column} << 32 ^ static_cast<std::uint32_t>(row); }

}  // namespace

ToolFoot::ToolFoot(const MillToolRecord &millTool, double depth) : tool(millTool), reach(ReachAt(tool, depth)) {
  const double last = least.size() - 1.0;
  // Entries are evenly spaced in squared distance, which saves a root at each lookup. A quarter of
  // the squared reach gives 0.25 * 127 = 31.75, so entry 31, slightly nearer the axis; rounding
  // down keeps the estimate low as long as the underside doesn't fall outwards.
  for (std::size_t i = 0; i < least.size(); ++i) least[i] = HeightAt(reach * std::sqrt(i / last));
  if (reach > kPointTolerance) leastPerSquare = last / Square(reach);
}

double ToolFoot::HeightAt(double distance) const {
  double height = 0;
  // A shape without a known height counts as flat: only its width matters.
  const bool known = MTOOL_HeightAtRadius(tool, distance, height) == Status::Ok;
  return known ? std::max(height, 0.0) : 0;
}

CutGround::CutGround(double stockTop, const ToolFoot &toolFoot)
    : top(stockTop),
      foot(toolFoot),
      cell(std::max(foot.Reach() / kCellsPerReach, 5 * bs_GetTolerance(Tolerance::General))) {
  uncut.fill(static_cast<float>(top));
}

template <class TileAt, class Visit>
void CutGround::ForEachCell(const Vec3 &a, const Vec3 &b, double around, TileAt &&tileAt, Visit &&visit) const {
  const auto indexOf = [&](double position) {
    // Clamped before the cast, because a double outside the range of int has no defined result.
    return static_cast<int>(std::floor(std::clamp(position / cell, -kFarthestCell, kFarthestCell)));
  };
  // Rounds down for negative indices too, where plain division would round towards zero: -1 and
  // -32 belong to tile -1, -33 to tile -2.
  const auto tileOf = [](int index) { return index >= 0 ? index / kTileCells : (index + 1) / kTileCells - 1; };
  const int left = indexOf(std::min(a.x, b.x) - around), right = indexOf(std::max(a.x, b.x) + around);
  const int front = indexOf(std::min(a.y, b.y) - around), back = indexOf(std::max(a.y, b.y) + around);
  for (int column = tileOf(left); column <= tileOf(right); ++column) {
    for (int row = tileOf(front); row <= tileOf(back); ++row) {
      auto *tile = tileAt(KeyOf(column, row));
      if (!tile) continue;
      const int x0 = column * kTileCells, y0 = row * kTileCells;
      for (int i = std::max(left - x0, 0); i <= std::min(right - x0, kTileCells - 1); ++i) {
        for (int j = std::max(front - y0, 0); j <= std::min(back - y0, kTileCells - 1); ++j) {
          visit(Vec3{(x0 + i + 0.5) * cell, (y0 + j + 0.5) * cell, 0}, (*tile)[i * kTileCells + j]);
        }
      }
    }
  }
}

template <class Visit>
void CutGround::ForEachTileAt(const Vec3 &place, Visit &&visit) const {
  // Giving null for each tile makes the walk skip its cells, so only the keys are visited.
  const auto tileAt = [&](std::int64_t key) -> const Tile * {
    visit(key);
    return nullptr;
  };
  ForEachCell(place, place, foot.Reach(), tileAt, [](const Vec3 &, float) {});
}

void CutGround::WatchOnly(std::span<const Vec3> places) {
  watched.emplace();
  for (const Vec3 &place : places) {
    ForEachTileAt(place, [&](std::int64_t key) { ++(*watched)[key]; });
  }
}

void CutGround::Leave(const Vec3 &place) {
  ForEachTileAt(place, [&](std::int64_t key) {
    // Places may share a tile: with a count of 2, the first leave keeps it and the second frees
    // it. WatchOnly must have been called before.
    if (--(*watched)[key] > 0) return;
    watched->erase(key);
    tiles.erase(key);
  });
}

void CutGround::Cut(const Vec3 &from, const Vec3 &to) {
  const bool goesOn = pending && pending->second == from && pending->first.z == to.z && from.z == to.z &&
                      DistanceXY(pending->first, to) < cell / 2;
  if (goesOn) {
    pending->second = to;
  } else {
    // The older move has to be cut before its slot is taken; the new one waits for a later call.
    CutPending();
    pending = {from, to};
  }
}

void CutGround::CutPending() {
  if (!pending) return;
  const auto [from, to] = *std::exchange(pending, std::nullopt);
  if (std::min(from.z, to.z) >= top || appsup_IsAbortRequested()) return;
  // In pieces, since the box round a long slanting move is mostly empty.
  const double pieces = std::max(std::ceil(DistanceXY(from, to) / (2 * foot.Reach() + cell)), 1.0);
  for (int i = 0; i < pieces && tiles.size() < kMostTiles; ++i) {
    if (++pieceCount % kPiecesPerPoll == 0 && appsup_CheckAbort()) return;  // the caller asks too
    CutPiece(Lerp(from, to, i / pieces), Lerp(from, to, (i + 1) / pieces));
  }
}

void CutGround::CutPiece(const Vec3 &from, const Vec3 &to) {
  const Vec3 way = to - from;
  const double squared = DotXY(way, way);
  const float lowest = static_cast<float>(std::min(from.z, to.z));
  const auto tileAt = [&](std::int64_t key) {
    return watched && !watched->contains(key) ? nullptr : &tiles.try_emplace(key, uncut).first->second;
  };
  ForEachCell(from, to, foot.Reach(), tileAt, [&](const Vec3 &place, float &height) {
    if (height <= lowest) return;
    // The nearest point of the move in plan; a plunge has none, so its lower end counts.
    const double t = squared > 0 ? std::clamp(DotXY(place - from, way) / squared, 0.0, 1.0) : to.z < from.z;
    const Vec3 tip = from + way * t;
    const double distance = Square(place.x - tip.x) + Square(place.y - tip.y);
    // The cheap estimate spares most of the exact work: at height 5, with the tip at 4 and an
    // estimate of 1.2, nothing can be lowered.
    if (distance > Square(foot.Reach()) || height <= tip.z + foot.LeastHeightAt(distance)) return;
    height = std::min(height, static_cast<float>(tip.z + foot.HeightAt(std::sqrt(distance))));
  });
}

double CutGround::TipAt(const Vec3 &place) {
  CutPending();
  const double reach = foot.Reach() - kSliverShare * cell;
  double tip = -DBL_MAX;
  const auto tileAt = [&](std::int64_t key) {
    const auto found = tiles.find(key);
    return found == tiles.end() ? &uncut : &found->second;
  };
  ForEachCell(place, place, std::max(reach, 0.0), tileAt, [&](const Vec3 &at, float height) {
    const double distance = DistanceXY(at, place);
    // A foot smaller than a cell might reach no centre at all. Allowing one cell always includes
    // the cell below the place, whose centre is at most 0.71 cells away.
    if (distance > std::max(reach, cell)) return;
    tip = std::max(tip, height - foot.HeightAt(std::min(distance, foot.Reach())));
  });
  return tip;
}
