// The stock that is still standing before an operation, seen from above: what the part was given, without what earlier
// operations have cut from the same side. Links and ways down ask it how low a tool is sure to move through air.
//
//   StandingStock standing;
//   QX_TRY(standing_Update({stock, part, frame}, earlierOperations, standing));
//   const double height = standing_LowestTip(standing, tool, from, to);
//
// It errs upwards: a place counts as cut only when the tool has covered all of its cell. So beside a wall, a layer that
// is thinner than a cell may seem to be left. Where that misleads, use a pointwise stock, which has the true height at
// each node.
#pragma once

#include <functional>
#include <span>

#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/mop.h"

struct StandingStock {
  HeightMap map;           // without nodes when no stock is known
  bool pointwise = false;  // chosen before the first call of standing_Update

  // What the map shows already: the operations that were cut into it, and the stock or block that it was made from. The
  // next call of standing_Update only cuts the operations that are new.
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

// A piece of the stock, seen from above, in cells of its own size. Without a cell size it is the whole stock, whatever
// the box. With a cell size but without a box it shows nothing.
struct StandingWindow {
  BoundingBox box;
  double cellSize = 0;
};

// What the standing stock is made from. Part and stock must be given in the frame's coordinates. A stock of the kind
// PartOffset overwrites the offsets in the part's meshes.
struct StandingSource {
  const StockRecord *stock = nullptr;  // null: none is known
  Geom *part = nullptr;
  CoordFrame frame;
  BoundingBox block;      // without a stock it counts as one, unless it is empty
  StandingWindow window;  // what it shows is unknown for a PartOffset
};

// Brings the map up to date with the earlier operations. Those that have no toolpath, cut from another side or make
// holes are ignored. Aborted if the user cancels.
Status standing_Update(const StandingSource &source, std::span<const MopRecord *const> earlier,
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
  // Ends the path: the next point begins another.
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

// The height of the tip above which the tool, with its sides and shank, is sure to touch nothing on a level way;
// -DBL_MAX where nothing stands.
double standing_LowestTip(const StandingStock &standing, const StandingTool &tool, const Vec3 &from, const Vec3 &to);

// How high solid metal stands in the tool's way. At each place that is the height up to which all under the middle of
// the tool still stands; the highest place counts. -DBL_MAX beside the map.
double standing_CoreTop(const StandingStock &standing, double toolRadius, const Vec3 &from, const Vec3 &to);
inline double standing_CoreTop(const StandingStock &standing, double toolRadius, const Vec3 &place) {
  return standing_CoreTop(standing, toolRadius, place, place);
}
// The highest top that is sure to stand under a tool, more than a cell inside its rim; -DBL_MAX where nothing stands.
double standing_TopUnder(const StandingStock &standing, double toolRadius, const Vec3 &place);
