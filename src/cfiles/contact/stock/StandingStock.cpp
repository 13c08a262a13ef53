/*
 * Keeps a height map of what earlier operations have left and answers questions about heights in
 * it. standing_Update comes first: it builds the uncut map from the stock or block, then sends
 * each operation's toolpath through a StandingCutter, which lowers the map's nodes. The list of
 * cuts kept beside the map lets a later call add only what is new. The query functions read that
 * map without changing it, and each gives -DBL_MAX where it finds nothing standing.
 */
#include "cfiles/contact/stock/StandingStock.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/CutEngine.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/curves/cv.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// The first is the node count that sets the usual cell size, the second the limit handed to
// GBUFF_FinestCell.
constexpr double kUsualNodes = 2e5, kMostNodes = 4e6;
constexpr double kLeastCellsInTool = 4;  // across its radius
// In points. Every new point is checked against all that wait in the path, so without a limit the
// work would grow with the square of the path's length.
constexpr std::size_t kLongestThinned = 100;

// In cells.
constexpr double kThinning = 0.25, kPointwiseThinning = 0.1;
// Half the diagonal of a square cell is 0.707 of its side, so 0.75 reaches past the corner.
constexpr double kToCorner = 0.75;  // from the middle of a cell
constexpr double kNextNode = 1.5;   // from the last node on the stock to its farthest edge

// Fine enough for the smallest tool, as far as that is cheap.
double CellSizeFor(const BoundingBox &box, double smallestRadius) {
  // A box of 200 by 100 gives sqrt(20000 / 2e5) = 0.316. With a smallest radius of 1, a quarter of
  // it, 0.25, is finer and wins, unless the node limit asks for more.
  const double area = bbox_Size(box).x * bbox_Size(box).y;
  const double cell = std::min(std::sqrt(area / kUsualNodes), smallestRadius / kLeastCellsInTool);
  return std::max(cell, GBUFF_FinestCell(kMostNodes, box));
}

// The radius of the thinnest tool. A tapered tool counts where it is widest: nothing fits into the tip of its groove,
// so the tip needs no finer cells.
double SmallestRadius(std::span<const MopRecord *const> cutting) {
  // Stays DBL_MAX when nothing cuts, and then the area alone decides the cell size.
  double smallest = DBL_MAX;
  for (const MopRecord *op : cutting) smallest = std::min(smallest, MTOOL_LargestRadius(*op->tool->mill));
  return smallest;
}

ObjectId IdOf(const StockRecord *stock) { return stock ? stock->id : 0; }
// A given stock takes precedence over the block. The block is then recorded as empty, so that a
// change in it doesn't cause a new map.
BoundingBox BlockOf(const StandingSource &source) { return source.stock ? BoundingBox{} : source.block; }

// No map where the window shows nothing.
Status MakeWindow(const StandingSource &source, const BoundingBox &box, Owned<HeightMap> &map) {
  const auto &[window, cell] = source.window;
  if (!bbox_Overlaps2D(box, window)) return Status::Ok;
  // Only the plan view is clipped to the window. The heights stay those of the whole box.
  const BoundingBox seen{{std::max(box.min.x, window.min.x), std::max(box.min.y, window.min.y), box.min.z},
                         {std::min(box.max.x, window.max.x), std::min(box.max.y, window.max.y), box.max.z}};
  if (!source.stock) return GBUFF_CreateBox(seen, {}, {cell / 10, cell}, map);
  if (!source.stock->mesh) return Status::Ok;
  map = MakeOwned<HeightMap>();
  return GBUFF_Build(kMapHeights, source.stock->mesh.get(), nullptr, GBUFF_BoxFromBounds(seen), box.min.z, cell,
                     kPointTolerance, *map);
}

// Leaves the map null, with Ok, when there is nothing to make it from: a cell size within the
// point tolerance for a block, or a stock with neither a mesh nor a part and a positive offset.
Status MakeWhole(const StandingSource &source, const BoundingBox &box, double cell, Owned<HeightMap> &map) {
  if (!source.stock) {
    if (cell > kPointTolerance) return GBUFF_CreateBox(box, {}, {cell / 10, cell}, map);
  } else if (source.stock->mesh) {
    return GBUFF_CreateFromGeom(kMapHeights, *source.stock->mesh, cell, map);
  } else if (source.part && source.stock->offset > 0) {
    return GBUFF_CreateOffsetStock(*source.part, source.stock->offset, {cell / 10, cell}, map);
  }
  return Status::Ok;
}

// Forgets all earlier cuts, so the caller must cut every operation again. The source is recorded
// only once the map has been made: after a failure the stock's id is still 0, and the next call
// sees a difference and tries again.
Status MakeUncut(const StandingSource &source, std::span<const MopRecord *const> cutting, StandingStock &standing) {
  standing = {.pointwise = standing.pointwise};
  const BoundingBox box = source.stock ? source.stock->box : source.block;
  if (!bbox_IsValid(box)) return Status::Ok;
  Owned<HeightMap> map;
  QX_TRY(source.window.cellSize > 0 ? MakeWindow(source, box, map)
                                    : MakeWhole(source, box, CellSizeFor(box, SmallestRadius(cutting)), map));
  if (map) standing.map = std::move(*map);
  standing.map.part = {};
  standing.stock = IdOf(source.stock);
  standing.block = BlockOf(source);
  return Status::Ok;
}

// Whether an operation mills with its tool upright in a frame. Drills don't count, for they open a way only for a
// thinner tool.
bool CutsFromAbove(const MopRecord &op, const CoordFrame &frame) {
  // The functions that work on the filtered operations dereference toolpath, tool and mill
  // unchecked, so these tests must stay here.
  return op.toolpath && op.tool && op.tool->mill && !mop_IsFourthAxis(op) &&
         bs_PointsEqualTol(op.toolpath->msys.axes.z, frame.axes.z, kPointTolerance);
}

// The edit count makes a changed toolpath differ from its earlier self, although its id is the
// same.
StandingStock::Cut CutOf(const MopRecord &op) {
  return {op.toolpath->id, Tool_Record(*op.tool).id, op.toolpath->editCount};
}

// The figure with which a tool cuts the stock. A face mill clears all that its head reaches, so it counts as a disc.
// What stands higher than the head is the lip over a T-slot, and stays.
std::optional<ToolFigure> FigureOf(const ToolEntry &tool) {
  if (tool.mill->shape != MillToolShape::Face) return CutEngine_FigureOf(tool);
  ToolFigure disc = TPOS_Disc(tool.mill->radius);
  disc.headHeight = MTOOL_HeadHeight(*tool.mill) + bs_GetTolerance(Tolerance::General);
  return disc;
}

// Walks the toolpath and brings each tip from the toolpath's own frame through world coordinates
// into the frame of the map. The last stretch is cut when `cutter` is destroyed on return.
Status CutOperation(const MopRecord &op, const CoordFrame &frame, StandingStock &standing) {
  StandingCutter cutter(FigureOf(*op.tool), standing);
  CLSStepper stepper = CLSStepper_Create(*op.toolpath);
  for (Vec3 tip; CLSStepper_NextPoint(stepper, tip);) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const Vec3 place = ToLocal(frame, ToWorld(op.toolpath->msys, tip));
    // Lifting first makes this point the start of a new path, so the transfer move itself cuts
    // nothing.
    if (stepper.isTransfer) cutter.Lift();
    cutter.GoTo(place);
  }
  // Entered only after the walk has reached the end, because an entry makes later calls skip the
  // operation.
  standing.cuts.push_back(CutOf(op));
  return Status::Ok;
}

// Radii may come out at zero or below. The constructor of StandingCutter drops the figure when its
// top radius does.
ToolFigure Narrowed(ToolFigure tool, double by) {
  for (double *radius : {&tool.flatRadius, &tool.sideRadius, &tool.topRadius}) *radius -= by;
  return tool;
}

// For each standing node in reach, takes the tip height at which the tool's underside would just
// touch it, and keeps the highest. Nodes at the floor count as empty. Skipping nodes that are no
// higher than `lowest` relies on HeightAt never being negative.
double LowestTip(const StandingStock &standing, const ToolFigure &figure, const Vec3 &from, const Vec3 &to) {
  const HeightMap &map = standing.map;
  const double doubt = kNextNode * map.cellSize, reach = figure.topRadius + doubt;
  double lowest = -DBL_MAX;
  GBUFFSCAN_ForEachNodeNear(
      from, to, reach, map, [&](float height) { return height > lowest && height > map.FloorHeight(); },
      [&](std::size_t node, double distance) {
        // The node is treated as 1.5 cells nearer than it is. With cells of 0.2, a node at
        // distance 1.0 is tested against the figure at 0.7, where a rounded tool is lower and so
        // must stay higher.
        lowest = std::max(lowest, map.heights[node] - figure.HeightAt(std::max(distance - doubt, 0.0)));
      });
  return lowest;
}

}  // namespace

// Goes on from the present map only if its cuts are the beginning of the new list. With A, B cut
// and A, B, C wanted, only C is cut. With A, C wanted, the lists part at the second entry, so the
// map is made anew and both are cut. Frame, part and window are not compared: a standing stock
// belongs to one of each.
Status standing_Update(const StandingSource &source, std::span<const MopRecord *const> earlier,
                       StandingStock &standing) {
  std::vector<const MopRecord *> cutting;
  std::ranges::copy_if(earlier, std::back_inserter(cutting),
                       [&](const MopRecord *op) { return CutsFromAbove(*op, source.frame); });
  const auto known =
      std::ranges::mismatch(standing.cuts, cutting, {}, {}, [](const MopRecord *op) { return CutOf(*op); });
  const bool sameStock = standing.stock == IdOf(source.stock) && standing.block == BlockOf(source);
  if (!sameStock || known.in1 != standing.cuts.end()) {
    QX_TRY(MakeUncut(source, cutting, standing));
  }
  if (!standing.IsKnown()) return Status::Ok;
  // After MakeUncut the list of cuts is empty, so this starts with the first operation.
  for (std::size_t i = standing.cuts.size(); i < cutting.size(); ++i) {
    QX_TRY(CutOperation(*cutting[i], source.frame, standing));
  }
  return Status::Ok;
}

StandingCutter::StandingCutter(const std::optional<ToolFigure> &tool, StandingStock &standing)
    : map(standing.map), thinning((standing.pointwise ? kPointwiseThinning : kThinning) * map.cellSize) {
  if (tool) figure = standing.pointwise ? *tool : Narrowed(*tool, kToCorner * map.cellSize + thinning);
  if (figure && figure->topRadius <= 0) figure.reset();
}

// Holds points back while one chord can stand for them. After (0,0), (1,0), (2,0), the point (2,1)
// would leave (1,0) too far from the chord. So the segment from (0,0) to (2,0) is cut, and (2,0)
// begins the next stretch.
void StandingCutter::GoTo(const Vec3 &tip) {
  if (!figure || (!path.empty() && path.back() == tip)) return;
  if (!path.empty() && !Reaches(path.back(), tip)) Lift();
  if (path.size() > 1 && !FollowsChordTo(tip)) CutTo(path.back());
  path.push_back(tip);
}

// A path of a single point has no segment and cuts nothing.
void StandingCutter::Lift() {
  if (path.size() > 1) CutTo(path.back());
  path.clear();
}

// Whether the tool may meet the stock on a move. A move beside the map or above the stock needs no thinning.
bool StandingCutter::Reaches(const Vec3 &from, const Vec3 &to) const {
  BoundingBox swept = cv_BoxOfTwoPoints(from, to);
  bbox_ExpandBy(swept, figure->topRadius);
  const bool isBeside = swept.min.x > map.box.xMax || swept.max.x < map.box.xMin || swept.min.y > map.box.yMax ||
                        swept.max.y < map.box.yMin;
  return !isBeside && std::min(from.z, to.z) <= map.box.zMax;
}

// Checks all waiting points again each time, since the chord turns with every new end.
bool StandingCutter::FollowsChordTo(const Vec3 &tip) const {
  if (path.size() > kLongestThinned) return false;
  return std::ranges::all_of(
      path, [&](const Vec3 &point) { return cv_ClosestPointOnSegment(point, path.front(), tip).distance <= thinning; });
}

void StandingCutter::CutTo(const Vec3 &tip) {
  // Where points were dropped, the chord may run below the true path by up to `thinning`. Raising
  // it by that much keeps the cut from going too deep. With only two points the chord is the path
  // itself.
  const Vec3 lift = kAxisZ * (path.size() > 2 ? thinning : 0);
  CutEngine_CutSegment(*figure, path.front() + lift, tip + lift, CellMark::Cut, map);
  path.assign(1, tip);
}

StandingTool standing_ToolOf(const MillToolRecord &tool) {
  StandingTool made{.flutes = TPOS_FigureOf(tool).value_or(TPOS_Disc(MTOOL_LargestRadius(tool)))};
  if (!MTOOL_IsShankWidest(tool, DBL_MAX)) return made;
  made.shank = TPOS_Disc(MTOOL_ShankRadius(tool));
  made.shankHeight = tool.fluteLength;
  return made;
}

// The shank's result is the height for its lower end, and the tip is `shankHeight` below that.
// Metal 10 high under a shank that starts 25 up lets the tip go down to -15.
double standing_LowestTip(const StandingStock &standing, const StandingTool &tool, const Vec3 &from, const Vec3 &to) {
  const double lowest = LowestTip(standing, tool.flutes, from, to);
  if (!tool.shank) return lowest;
  return std::max(lowest, LowestTip(standing, *tool.shank, from, to) - tool.shankHeight);
}

// Samples places along the way, takes the lowest node around each, and returns the highest of
// these. With radius 4, cells of 0.5 and a way of 10, there are 3 steps, so 4 places, each looking
// 2 around itself.
double standing_CoreTop(const StandingStock &standing, double toolRadius, const Vec3 &from, const Vec3 &to) {
  if (!standing.IsKnown()) return -DBL_MAX;
  const HeightMap &map = standing.map;
  const double longestStep = std::max(toolRadius, map.cellSize), reach = std::max(toolRadius / 2, map.cellSize);
  const double steps = std::ceil(DistanceXY(from, to) / longestStep);
  // A way may be far longer than the map is wide. Only places near its middle can show anything.
  const BoundingBox box = GBUFF_BoundsFromBox(map.box);
  const double around = LengthXY(bbox_Size(box)) / 2 + 2 * reach;
  const Foot nearest = cv_ClosestPointOnSegment2D(bbox_Centre(box), from, to);
  if (nearest.distance > around) return -DBL_MAX;
  // Limits the samples to the stretch near the map. With radius 4, a way of 1000 has 250 steps. If
  // `around` is 54, that is 14 steps to either side, so a foot at the middle gives steps 111 to
  // 140, or 30 places instead of 251.
  const double stepsAround = std::ceil(steps > 0 ? around / DistanceXY(from, to) * steps : 0);
  const double first = std::max(std::floor(nearest.t * steps) - stepsAround, 0.0);
  const double count = std::min(steps - first, 2 * stepsAround + 1);
  double highest = -DBL_MAX;
  for (int i = 0; i <= count; ++i) {
    const Vec3 place = steps > 0 ? Lerp(from, to, (first + i) / steps) : from;
    double lowest = DBL_MAX;
    GBUFFSCAN_ForEachNodeNear(
        place, place, reach, map, [&](float height) { return height < lowest; },
        [&](std::size_t node, double) { lowest = map.heights[node]; });
    // `lowest` is still DBL_MAX when no node was in reach, and such a place must not count as
    // metal.
    if (lowest < DBL_MAX) highest = std::max(highest, lowest);
  }
  return highest;
}

// Asks standing_CoreTop with radius 0 at each promising node, which gives the lowest height within
// a cell of it. A single high node among lower ones therefore doesn't count.
double standing_TopUnder(const StandingStock &standing, double toolRadius, const Vec3 &place) {
  const HeightMap &map = standing.map;
  const double floor = map.FloorHeight();
  double highest = floor;
  GBUFFSCAN_ForEachNodeNear(
      place, place, toolRadius - map.cellSize, map, [&](float height) { return height > highest; },
      [&](std::size_t node, double) {
        // Nodes are stored column by column, so the index is i * ny + j.
        const Vec3 spot = map.Point({static_cast<int>(node / map.ny), static_cast<int>(node % map.ny)});
        highest = std::max(highest, standing_CoreTop(standing, 0, spot));
      });
  return highest > floor ? highest : -DBL_MAX;
}
