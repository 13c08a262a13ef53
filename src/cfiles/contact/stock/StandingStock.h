// The stock that is still standing before an operation, seen from above: what the part was given, without what earlier
// operations have cut from the same side. Links and ways down ask it how low a tool is sure to move through air.
//
//   StandingStock standing;
//   QX_TRY(standing_Follow({stock, part, frame}, earlierOperations, standing));
//   const double height = standing_LowestTip(standing, tool, from, to);
//
// It errs upwards: a place counts as cut only when the tool has covered all of it. So a layer that is thinner than a
// cell may seem to stand on beside a wall. Where that misleads, a pointwise one has the true height at each node.
#pragma once

#include <functional>
#include <span>

#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/mop.h"

struct StandingStock {
  HeightMap map;           // without nodes when no stock is known
  bool pointwise = false;  // chosen before the first call of standing_Follow

  // What the map shows, so that only the rest must be cut.
  struct Cut {
    ObjectId toolpath = 0, tool = 0;
    std::uint64_t edits = 0;
    friend bool operator==(const Cut &, const Cut &) = default;
  };
  ObjectId stock = 0;
  BoundingBox block;
  std::vector<Cut> cuts;

  bool IsKnown() const { return !map.heights.empty(); }
};

// A piece of the stock, seen from above, in cells of its own. Without a box it is all of it.
struct StandingWindow {
  BoundingBox box;
  double cellSize = 0;
};

// Part and stock are given in the frame. For a PartOffset the part's mesh offsets are overwritten.
struct StandingSource {
  const StockRecord *stock = nullptr;  // null: none is known
  Geom *part = nullptr;
  CoordFrame frame;
  BoundingBox block;      // without a stock it counts as one, unless it is empty
  StandingWindow window;  // what it shows is unknown for a PartOffset
};

// Those without a toolpath, those from another side and those that make holes have cut nothing. Aborted.
Status standing_Follow(const StandingSource &source, std::span<const MopRecord *const> earlier,
                       StandingStock &standing);

// Makes the pointwise stock before an operation, or a window of it.
using StandingPointsFinder = std::function<Status(const StandingWindow &window, StandingStock &points)>;

// Takes the moves of a tool out of the stock. The points of a smooth path are thinned out on the way.
class StandingCutter {
 public:
  // Without a figure it cuts nothing.
  StandingCutter(const std::optional<ToolFigure> &tool, StandingStock &standing);
  ~StandingCutter() { Lift(); }
  StandingCutter(const StandingCutter &) = delete;

  void GoTo(const Vec3 &tip);
  // The next point begins another path.
  void Lift();

 private:
  bool Reaches(const Vec3 &from, const Vec3 &to) const;
  bool FollowsChordTo(const Vec3 &tip) const;
  void CutTo(const Vec3 &tip);

  HeightMap &map;
  const double thinning;             // how far a point may lie from the chord that replaces it
  std::optional<ToolFigure> figure;  // narrowed to what surely covers a whole cell, unless it is cut pointwise
  std::vector<Vec3> path;            // since the last cut
};

// What of a tool may touch the stock.
struct StandingTool {
  ToolFigure flutes;                // a disc for a tool that has no figure
  std::optional<ToolFigure> shank;  // a disc, where it is wider than the flutes
  double shankHeight = 0;           // above the tip
};
StandingTool standing_ToolOf(const MillToolRecord &tool);

// Above it the tool surely touches nothing on a level way, also with its sides; -DBL_MAX where nothing stands.
double standing_LowestTip(const StandingStock &standing, const StandingTool &tool, const Vec3 &from, const Vec3 &to);

// The height up to which all that lies under the middle of a tool still stands, where that is most on its way.
double standing_CoreTop(const StandingStock &standing, double toolRadius, const Vec3 &from, const Vec3 &to);
inline double standing_CoreTop(const StandingStock &standing, double toolRadius, const Vec3 &place) {
  return standing_CoreTop(standing, toolRadius, place, place);
}
// The top of what surely stands somewhere under a tool, more than a cell within its rim; -DBL_MAX where nothing does.
double standing_TopUnder(const StandingStock &standing, double toolRadius, const Vec3 &place);
