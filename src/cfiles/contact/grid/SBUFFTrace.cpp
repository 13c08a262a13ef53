/*
 * Links the crossings on a height grid's column and row lines into contours by walking from cell
 * to cell. A walk asks `next` for the way out of its cell, hands that crossing to `append` and
 * steps over the side on which it lies. If the forward walk doesn't come round to the start, a
 * second one sets out from there the other way, and the two are joined. The rings are shared by
 * all walks and used up by them: a crossing taken into a chain is gone, which is how walks and the
 * search for starts come to an end.
 */
#include "cfiles/contact/grid/SBUFFTrace.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/grid/SBUFFScan.h"

namespace {

struct SideFacts {
  CellSide side, opposite;
  GridNode from, to;  // its ends, counted from the cell
  GridNode beyond;    // the neighbouring cell, likewise
};

// The sides run counterclockwise from the bottom. This order decides which crossing comes first in
// a cell, and so which wins among equals and which one a trace starts from.
constexpr SideFacts kSides[] = {
    {CellSide::Bottom, CellSide::Top, {0, 0}, {1, 0}, {0, -1}},
    {CellSide::Right, CellSide::Left, {1, 0}, {1, 1}, {1, 0}},
    {CellSide::Top, CellSide::Bottom, {1, 1}, {0, 1}, {0, 1}},
    {CellSide::Left, CellSide::Right, {0, 1}, {0, 0}, {-1, 0}},
};

GridNode operator+(GridNode a, GridNode b) { return {a.column + b.column, a.row + b.row}; }

// There is one cell fewer than there are grid lines each way, since a cell is named by its lower
// left node.
bool IsCell(const ToolHeightGrid &grid, GridNode cell) {
  return cell.column >= 0 && cell.column < grid.columns - 1 && cell.row >= 0 && cell.row < grid.rows - 1;
}

// The crossings on the sides of a cell, one side after the other, and on each in the order of its ring.
std::vector<CellCrossing> CrossingsOfCell(CrossingRings &columnRings, CrossingRings &rowRings, GridNode cell) {
  std::vector<CellCrossing> crossings;
  PtrArray<TraceNode> found;
  for (const SideFacts &facts : kSides) {
    Trace *ring;
    SBUFFTrace_EdgeCrossings(columnRings, rowRings, cell + facts.from, cell + facts.to, ring, found);
    for (TraceNode *node : found) crossings.push_back({cell, facts.side, node, ring});
  }
  return crossings;
}

const Vec3 &PositionOf(const CellCrossing &crossing) { return crossing.node->data.position; }

// The crossing whose position costs least; the first of equals.
std::optional<CellCrossing> Cheapest(const std::vector<CellCrossing> &crossings, auto &&cost) {
  const auto best = std::min_element(crossings.begin(), crossings.end(), [&](const auto &a, const auto &b) {
    return cost(PositionOf(a)) < cost(PositionOf(b));
  });
  return best == crossings.end() ? std::nullopt : std::optional(*best);
}

// Moves the cursor to the first ring before `end` that holds a crossing.
bool SeekCrossings(const CrossingRings &rings, int end, int &cursor) {
  // There may be fewer rings than grid lines. The cursor never goes back, which is right as long
  // as rings only lose crossings.
  end = std::min(end, rings.size());
  while (cursor < end && rings[cursor].empty()) ++cursor;
  return cursor < end;
}

Status Concatenate(Owned<Trace> tail, Owned<Trace> &head) {
  ring_Concat(std::move(tail), *head);
  return Status::Ok;
}

// One tracing run. The two public entries differ in `next`, the rule that picks the way out of a
// cell, and in whether the closing test can be switched off.
struct Tracer {
  const ToolHeightGrid &grid;
  bool closingTest;
  std::function<std::optional<CellCrossing>(GridNode cell, const TracePoint &current)> next;
  CrossingAppend append;
  ChainJoin join;

  Status TraceAll(CrossingRings &columnRings, CrossingRings &rowRings, TraceList &contours) {
    if (!append) append = SBUFFTrace_AppendCrossing;
    if (!join) join = Concatenate;
    // Chains gather here first, so a failure on the way leaves `contours` as it was, though the
    // rings have already lost crossings.
    TraceList traced;
    int rowCursor = 0, columnCursor = 0;
    while (const auto start = SBUFFTrace_FindStart(grid, columnRings, rowRings, rowCursor, columnCursor)) {
      Owned<Trace> chain;
      QX_TRY(TraceFrom(*start, chain));
      trace_AppendToList(std::move(chain), traced);
    }
    bslist_AppendList(std::move(traced), contours);
    return Status::Ok;
  }

  // A walk stands in a cell, or nowhere once it has left the grid.
  using Place = std::optional<GridNode>;

  // Takes the crossing by value because the step overwrites its cell and side.
  Place Beyond(CellCrossing crossing) const {
    return SBUFFTrace_StepCell(grid, crossing.cell, crossing.side) ? Place(crossing.cell) : Place();
  }

  // On return `place` tells how the walk ended: it holds the cell in which no way on was found, or
  // nothing when the walk left the grid.
  Status Walk(TracePoint current, Place &place, Owned<Trace> &chain) const {
    while (const auto crossing = place ? next(*place, current) : std::nullopt) {
      // Copied before `append`, which may take the node out of its ring; the next choice still
      // needs this point.
      current = crossing->node->data;
      QX_TRY(append(*crossing->ring, crossing->node, chain));
      place = Beyond(*crossing);
    }
    return Status::Ok;
  }

  // The last cells of a grid may reach beyond its box, where nothing was sampled.
  bool IsInside(const Place &place) const {
    return place && grid.HasColumn(place->column + 1) && grid.HasRow(place->row + 1);
  }

  Status TraceFrom(const CellCrossing &start, Owned<Trace> &chain) const {
    const TracePoint first = start.node->data;
    // The start lies on the side between these two cells, so one walk sets out into each.
    Place ahead = start.cell, behind = Beyond(start);
    Owned<Trace> forward;
    QX_TRY(append(*start.ring, start.node, forward));
    QX_TRY(Walk(first, ahead, forward));
    // The start is already taken, so a walk that comes round stops in the cell behind it, with
    // nothing left to cross. Starting on the bottom of cell (4, 7), that is cell (4, 6).
    const bool isLoop = ahead && ahead == behind && forward && ring_Count(*forward) > 2;
    if (!isLoop) QX_TRY(Walk(first, behind, chain));

    // The backward walk leads away from the start. Turned round it leads up to it, and the forward
    // part, which begins with the start itself, follows on.
    if (chain) ring_Reverse(*chain);
    if (!chain) std::swap(chain, forward);
    if (forward) QX_TRY(join(std::move(forward), chain));
    // A loop is closed without further tests. Other chains must have stopped at both ends within
    // the sampled area, as one that runs off the grid is rightly open.
    if (chain && (isLoop || (IsInside(ahead) && IsInside(behind) && NearlyCloses(*chain))))
      ring_Append(*chain, chain->front());
    return Status::Ok;
  }

  bool NearlyCloses(const Trace &chain) const {
    return SBUFFScan_EndsNearStart(chain) && (!closingTest || SBUFFScan_EndsBehindStart(chain));
  }
};

}  // namespace

Status SBUFFTrace_TraceContours(bool closingTest, const ToolHeightGrid &grid, CrossingRings &columnRings,
                                CrossingRings &rowRings, const CrossingAppend &append, const ChainJoin &join,
                                TraceList &contours) {
  const auto next = [&](GridNode cell, const TracePoint &current) {
    return SBUFFTrace_NextCrossing(grid, columnRings, rowRings, cell, current);
  };
  return Tracer{grid, closingTest, next, append, join}.TraceAll(columnRings, rowRings, contours);
}

Status SBUFFTrace_TraceContoursWithDistance(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                            CrossingRings &rowRings, const CrossingDistance &distance,
                                            const CrossingAppend &append, const ChainJoin &join, TraceList &contours) {
  const auto next = [&](GridNode cell, const TracePoint &current) {
    return SBUFFTrace_NextCrossingByDistance(grid, columnRings, rowRings, distance, cell, current);
  };
  return Tracer{grid, true, next, append, join}.TraceAll(columnRings, rowRings, contours);
}

// Moves the node itself from ring to chain. Any other append must also take the crossing out of
// its ring, or the search for starts would find it again without end.
Status SBUFFTrace_AppendCrossing(Trace &ring, TraceNode *crossing, Owned<Trace> &chain) {
  if (!chain) chain = ring_Create<TracePoint>();
  ring_LinkNode(ring_Unlink(crossing, ring.used), chain->used);
  return Status::Ok;
}

bool SBUFFTrace_EdgeCrossings(CrossingRings &columnRings, CrossingRings &rowRings, GridNode a, GridNode b, Trace *&ring,
                              PtrArray<TraceNode> &found) {
  // Two nodes of one column bound a side on that column's line. The right side of cell (4, 7) runs
  // from (5, 7) to (5, 8), so it is looked up in column ring 5 at row 7.
  const bool ofColumn = a.column == b.column;
  CrossingRings &rings = ofColumn ? columnRings : rowRings;
  const int line = ofColumn ? a.column : a.row;
  const auto along = ofColumn ? &GridNode::row : &GridNode::column;
  const int wanted = std::min(a.*along, b.*along);
  array_ClearPtrs(found);
  ring = rings.HasIndex(line) ? &rings[line] : nullptr;
  if (!ring) return false;
  for (TraceNode &node : ring->used) {
    const int place = SBuff_NodeOf(node.data).*along;
    // Stopping here relies on the ring being sorted by rising place along its line.
    if (place > wanted) break;
    if (place == wanted) array_AppendPtr(&node, found);
  }
  return !found.empty();
}

std::optional<CellCrossing> SBUFFTrace_FindStart(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                 CrossingRings &rowRings, int &rowCursor, int &columnCursor) {
  GridNode cell;
  // Rows are emptied first, then columns. The last line of either is left out because no cell
  // begins there.
  if (SeekCrossings(rowRings, grid.rows - 1, rowCursor)) {
    cell = {SBuff_NodeOf(rowRings[rowCursor].front()).column, rowCursor};
  } else if (SeekCrossings(columnRings, grid.columns - 1, columnCursor)) {
    cell = {columnCursor, SBuff_NodeOf(columnRings[columnCursor].front()).row};
  } else {
    return {};
  }
  // Not empty: the crossing that chose the cell lies on its bottom side, or on its left one when a
  // column was searched.
  return CrossingsOfCell(columnRings, rowRings, cell).front();
}

// On success `cell` and `side` name the same grid side as seen from the neighbour: (4, 7) and
// Right become (5, 7) and Left. On failure both stay as they are.
bool SBUFFTrace_StepCell(const ToolHeightGrid &grid, GridNode &cell, CellSide &side) {
  for (const SideFacts &facts : kSides) {
    if (facts.side != side || !IsCell(grid, cell) || !IsCell(grid, cell + facts.beyond)) continue;
    cell = cell + facts.beyond;
    side = facts.opposite;
    return true;
  }
  return false;
}

std::optional<CellCrossing> SBUFFTrace_NextCrossing(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                    CrossingRings &rowRings, GridNode cell, const TracePoint &current) {
  if (!IsCell(grid, cell)) return {};
  const std::vector<CellCrossing> crossings = CrossingsOfCell(columnRings, rowRings, cell);
  const Vec3 &here = current.position;
  if (crossings.size() <= 2) return Cheapest(crossings, [&](const Vec3 &there) { return Distance(here, there); });
  // With more than two to choose from, nearness could jump to another contour, so the best aligned
  // with the way to `secondPosition` wins. For direction (1, 0), a crossing towards (0.8, 0.6)
  // costs -0.8 and beats one towards (0, 1), which costs 0. Without a direction all cost the same
  // and the first is taken.
  const Vec3 direction = UnitOrZero(current.secondPosition - here, kZeroTolerance);
  return Cheapest(crossings,
                  [&](const Vec3 &there) { return -Dot(UnitOrZero(there - here, kZeroTolerance), direction); });
}

std::optional<CellCrossing> SBUFFTrace_NextCrossingByDistance(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                              CrossingRings &rowRings, const CrossingDistance &distance,
                                                              GridNode cell, const TracePoint &current) {
  if (!IsCell(grid, cell)) return {};
  const std::vector<CellCrossing> crossings = CrossingsOfCell(columnRings, rowRings, cell);
  const Vec3 &here = current.position;
  if (crossings.size() % 2 == 1) return Cheapest(crossings, [&](const Vec3 &there) { return distance(here, there); });
  // None are left, or an even number above two: the walk ends here.
  if (crossings.size() != 2) return {};
  const Vec3 &first = PositionOf(crossings[0]), &second = PositionOf(crossings[1]);
  const double toFirst = distance(here, first), between = distance(first, second), toSecond = distance(second, here);
  // The shortest of the three distances tells which two points belong together. With 3 to the
  // first, 1 between them and 4 to the second, the two are a pair of their own and the walk ends;
  // with 3, 4 and 1 it goes on to the second.
  if (toFirst <= between && toFirst <= toSecond) return crossings[0];
  return between <= toSecond ? std::nullopt : std::optional(crossings[1]);
}
