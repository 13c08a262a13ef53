// How high material still stands where a milling tool has passed, seen from above. Only ground that was cut is kept, in
// small tiles, so it costs as much as the toolpath is long, however large the stock is.
//
//   CutGround ground(stockTop, ToolFoot(tool, stockTop - lowest));
//   ground.WatchOnly(places);  // much faster, where it is known what will be asked
//   ground.Cut(from, to);
//   if (ground.TipAt(place) > z) ...  // coming straight down there, the tool meets material before it is at z
//   ground.Leave(place);              // faster again, where no more will be asked
#pragma once

#include <array>
#include <optional>
#include <span>
#include <unordered_map>

#include "cfiles/toolpath/tools/MTOOL.h"

// The underside of a tool, up to the greatest depth to which it is sunk.
class ToolFoot {
 public:
  ToolFoot(const MillToolRecord &millTool, double depth);

  double Reach() const { return reach; }
  // The height of the underside above the tip, at a distance from the axis within reach.
  double HeightAt(double distance) const;
  // A faster estimate of HeightAt, which is never higher.
  double LeastHeightAt(double squaredDistance) const {
    return least[static_cast<std::size_t>(std::min(squaredDistance * leastPerSquare, least.size() - 1.0))];
  }

 private:
  const MillToolRecord &tool;
  double reach;
  std::array<double, 128> least;  // by the square of the distance
  double leastPerSquare = 0;
};

class CutGround {
 public:
  CutGround(double top, const ToolFoot &toolFoot);

  double Top() const { return top; }
  double CellSize() const { return cell; }

  // Makes the cuts much faster, if TipAt will only be asked about these places: anywhere else all will seem to stand.
  // Call this before the first cut.
  void WatchOnly(std::span<const Vec3> places);
  // Ends the watch on a place about which no more will be asked. A place that was given to WatchOnly twice is left
  // twice.
  void Leave(const Vec3 &place);
  // Cuts along a straight move of the tip.
  void Cut(const Vec3 &from, const Vec3 &to);

  // The height at which the tip stops when the tool comes straight down. Material that is thinner than a cell may be
  // missed.
  double TipAt(const Vec3 &place);

 private:
  static constexpr int kTileCells = 32;
  using Tile = std::array<float, kTileCells * kTileCells>;

  void CutPending();
  void CutPiece(const Vec3 &from, const Vec3 &to);
  // Calls `visit(place, height)` for every cell within `around` of the box between two points. Tiles for which `tileAt`
  // gives null are left out.
  template <class TileAt, class Visit>
  void ForEachCell(const Vec3 &a, const Vec3 &b, double around, TileAt &&tileAt, Visit &&visit) const;
  // Calls `visit(key)` for every tile that a question about a place looks at.
  template <class Visit>
  void ForEachTileAt(const Vec3 &place, Visit &&visit) const;

  const double top;
  const ToolFoot foot;
  const double cell;
  Tile uncut;
  std::unordered_map<std::int64_t, Tile> tiles;
  std::optional<std::unordered_map<std::int64_t, int>> watched;  // by how many places; none: all are
  unsigned pieceCount = 0;
  std::optional<std::pair<Vec3, Vec3>> pending;  // level moves shorter than half a cell are cut as one
};
