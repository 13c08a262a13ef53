// The tool-height grid finds the lines along which something changes as the tool moves over the part: its tip passes a
// Z level, say, or its contact jumps to another face. It drops the tool on a square grid, looks closely only at the
// edges where the caller sees a change, and keeps the crossings (crossings.h) that the caller makes of them.
//
//   QX_TRY(SBuff_Init(0, projection, step, box, grid));
//   QX_TRY(SBuff_ProcessRows(projection, grid, liesOnEitherSide, fileCrossing));
//   QX_TRY(SBUFFTrace_TraceContours(false, grid, grid.columnRings, grid.rowRings, {}, {}, contours));
//
// One grid serves one computation after the other. After a failure, Aborted too, the crossings so far stay.
#pragma once

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/grid/crossings.h"
#include "cfiles/contact/projection/projline.h"

// The tip height of a position that touches nothing: below every level.
inline constexpr double kTipZOffThePart = -1e9;
inline constexpr int kMaxGridLines = 1'000'000;

struct ToolHeightGrid;
void SBuff_Free(ToolHeightGrid *&grid);

struct ToolHeightGrid {
  static constexpr auto kFree = &SBuff_Free;

  BoundingBox box{{}, {}};
  double dx = 0, dy = 0;
  int columns = 0, rows = 0;
  double tolerance = 0;                             // the projection's mean
  ElemArray<ToolPosition> positions;                // along the edge that is being looked at
  CrossingRings columnRings, rowRings;              // they never get fewer
  CrossingRings secondColumnRings, secondRowRings;  // the caller's

  Vec3 Place(GridNode node) const { return {box.min.x + node.column * dx, box.min.y + node.row * dy, 0}; }
  // Whether it is sampled: the last of each may lie beyond the box.
  bool HasColumn(int column) const { return column < columns && Place({column, 0}).x <= box.max.x + kPointTolerance; }
  bool HasRow(int row) const { return row < rows && Place({0, row}).y <= box.max.y + kPointTolerance; }
};

inline constexpr std::uint32_t kWithSecondRings = 0x1;

// Lays nodes a step apart from the box's low corner, up to the one nearest its far side, and empties the rings.
// BadArgument for a step that is not above kZeroTolerance, an empty box or a projection without part or tool;
// OutOfMemory for more than kMaxGridLines columns or rows.
Status SBuff_Init(std::uint32_t flags, const Projection &projection, double step, const BoundingBox &box,
                  ToolHeightGrid &grid);

// Whether the edge from a to b, the higher column or row, needs a closer look.
using EdgeTest = std::function<bool(const ToolPosition &a, const ToolPosition &b)>;
// Is given the positions along such an edge, from its lower node on, and appends its crossings, tagged with that node,
// to the ring. One between a valid and an invalid position belongs at the valid one.
using EdgeCallback = std::function<Status(GridNode lowerNode, const ElemArray<ToolPosition> &positions, Trace &ring)>;

// The edges of all rows first, then those of the columns. Also fails as proj_CreateLineProjector does.
Status SBuff_ProcessRows(Projection &projection, ToolHeightGrid &grid, const EdgeTest &test,
                         const EdgeCallback &callback);

// Appends the crossings of the line that was just projected, in its order; the grid tags them.
using CrossingExtractor = std::function<Status(ElemArray<TracePoint> &crossings)>;

// Without nodes: projects each row and then each column as one line, a step beyond its last node. `crossings` is
// scratch space.
Status SBuff_CollectCrossings(LineProjector &projector, ElemArray<TracePoint> &crossings, ToolHeightGrid &grid,
                              const CrossingExtractor &extract);
