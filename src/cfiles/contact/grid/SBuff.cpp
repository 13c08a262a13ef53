/*
 * Samples tool heights at the nodes of a square grid, and files the crossings that the caller
 * makes of them into a ring for each row and column. SBuff_Init has to go first, for the two ways
 * of filling the rings only append. One drops the tool on the nodes and projects just the edges
 * that the caller's test picks; the other projects whole lines. A failure or an abort ends either
 * at once.
 */
#include "cfiles/contact/grid/SBuff.h"

#include "cfiles/base/host/appsup.h"

namespace {

void Reset(CrossingRings &rings, int count) {
  while (rings.size() < count) array_Append({}, rings);
  // Rings past the count are emptied too, so a small grid after a large one keeps no old
  // crossings.
  for (Trace &ring : rings) ring_Clear(ring);
}

// Gives a position without contact a tip as well, so that tests can compare heights alone.
ToolPosition WithTip(ToolPosition position) {
  if (!position.valid) position.tip = {position.query.x, position.query.y, kTipZOffThePart};
  return position;
}

Status PollCancel() { return appsup_CheckAbort() ? Status::Aborted : Status::Ok; }

// Drops the tool on all nodes of a grid, and projects the edges between them that need a look. Each row and each column
// is prepared once: the edges of a column that need a look wait until the rows are done.
class Sampler {
 public:
  Sampler(LineProjector &lineProjector, ToolHeightGrid &sampled, const EdgeTest &edgeTest, const EdgeCallback &onEdge)
      : projector(lineProjector), grid(sampled), test(edgeTest), callback(onEdge), waitingRows(sampled.columns) {}

  Status Run() {
    for (int row = 0; grid.HasRow(row); ++row) QX_TRY(SampleRow(row));
    for (int column = 0; grid.HasColumn(column); ++column) QX_TRY(FinishColumn(column));
    return Status::Ok;
  }

 private:
  // The callers end the line one step beyond the last node. It serves the drops and stretches
  // until the next call replaces it.
  Status Prepare(GridNode from, GridNode to) {
    QX_TRY(PollCancel());
    proj_SetLine(grid.Place(from), grid.Place(to), projector);
    return proj_PrepareLine(projector);
  }

  ToolPosition PositionAt(GridNode node) {
    ToolPosition position{.query = grid.Place(node)};
    if (!projector.TouchesNothing()) proj_DropAtPoint(projector, position);
    return WithTip(position);
  }

  Status LookAtEdge(GridNode from, GridNode to, Trace &ring) {
    // The projector's callback appends to this same array, so the previous edge's positions have
    // to go first.
    array_Clear(grid.positions);
    QX_TRY(proj_ProjectStretch(grid.Place(from), grid.Place(to), projector));
    return callback(from, grid.positions, ring);
  }

  Status SampleRow(int row) {
    QX_TRY(Prepare({0, row}, {grid.columns, row}));
    std::swap(below, current);
    current.clear();
    for (int column = 0; grid.HasColumn(column); ++column) {
      current.push_back(PositionAt({column, row}));
      if (column > 0 && test(current[column - 1], current[column]))
        QX_TRY(LookAtEdge({column - 1, row}, {column, row}, grid.rowRings[row]));
    }
    // At row 0 `below` is empty and nothing is compared. At row 3, an edge up from row 2 is filed
    // as 2, its lower node. The rows come in ascending order, so each column's edges do too.
    for (std::size_t column = 0; column < below.size(); ++column) {
      if (test(below[column], current[column])) waitingRows[column].push_back(row - 1);
    }
    return Status::Ok;
  }

  Status FinishColumn(int column) {
    // A column without such edges is spared the preparation, but an abort is still noticed.
    if (waitingRows[column].empty()) return PollCancel();
    QX_TRY(Prepare({column, 0}, {column, grid.rows}));
    for (const int row : waitingRows[column])
      QX_TRY(LookAtEdge({column, row}, {column, row + 1}, grid.columnRings[column]));
    return Status::Ok;
  }

  LineProjector &projector;
  ToolHeightGrid &grid;
  const EdgeTest &test;
  const EdgeCallback &callback;
  std::vector<ToolPosition> below, current;   // two rows of nodes
  std::vector<std::vector<int>> waitingRows;  // of each column
};

// Collects the crossings along a row if the ends have the same row, or else along a column.
Status CollectAlong(GridNode from, GridNode to, LineProjector &projector, ElemArray<TracePoint> &crossings,
                    ToolHeightGrid &grid, const CrossingExtractor &extract) {
  QX_TRY(PollCancel());
  proj_SetLine(grid.Place(from), grid.Place(to), projector);
  QX_TRY(proj_ProjectLine(projector));
  QX_TRY(PollCancel());
  array_Clear(crossings);
  QX_TRY(extract(crossings));
  const bool isRow = from.row == to.row;
  for (TracePoint &crossing : crossings) {
    // Cutting off the fraction gives the lower node: with a step of 2, a crossing 5 along a row
    // has 5 / 2 = 2.5 and belongs to column 2.
    const Vec3 way = crossing.position - grid.box.min;
    SBuff_SetNode(isRow ? GridNode{int(way.x / grid.dx), from.row} : GridNode{from.column, int(way.y / grid.dy)},
                  crossing);
    ring_Append(isRow ? grid.rowRings[from.row] : grid.columnRings[from.column], crossing);
  }
  return Status::Ok;
}

}  // namespace

void SBuff_Free(ToolHeightGrid *&grid) { delete std::exchange(grid, nullptr); }

Status SBuff_Init(std::uint32_t flags, const Projection &projection, double step, const BoundingBox &box,
                  ToolHeightGrid &grid) {
  const Vec3 size{bbox_Size(box).x, bbox_Size(box).y, step};
  if (!projection.geom || !projection.tool || !(step > kZeroTolerance) || !IsFinite(size) || size.x < 0 || size.y < 0)
    return Status::BadArgument;
  // Counted as doubles, so that a huge box fails the limit instead of overflowing int. With a step
  // of 3, a width of 10 gives 3 + 1 = 4 columns, the last at 9. A width of 11 gives 5, the last at
  // 12, which HasColumn leaves out. Nothing is written before this check, so a refused call leaves
  // the grid as it was.
  const double columns = bs_Round(size.x / step) + 1, rows = bs_Round(size.y / step) + 1;
  if (!(columns <= kMaxGridLines && rows <= kMaxGridLines)) return Status::OutOfMemory;
  grid.box = box;
  grid.dx = grid.dy = step;
  grid.columns = static_cast<int>(columns);
  grid.rows = static_cast<int>(rows);
  grid.tolerance = projection.tolerances.Mean();
  array_Clear(grid.positions);
  Reset(grid.columnRings, grid.columns);
  Reset(grid.rowRings, grid.rows);
  // Without the flag, the second rings keep what they hold.
  if (flags & kWithSecondRings) {
    Reset(grid.secondColumnRings, grid.columns);
    Reset(grid.secondRowRings, grid.rows);
  }
  return Status::Ok;
}

Status SBuff_ProcessRows(Projection &projection, ToolHeightGrid &grid, const EdgeTest &test,
                         const EdgeCallback &callback) {
  const auto append = [&](const ToolPosition &position) {
    array_Append(WithTip(position), grid.positions);
    return Status::Ok;
  };
  Owned<LineProjector> projector;
  QX_TRY(proj_CreateLineProjector(projection, append, {}, projector));
  return Sampler(*projector, grid, test, callback).Run();
}

Status SBuff_CollectCrossings(LineProjector &projector, ElemArray<TracePoint> &crossings, ToolHeightGrid &grid,
                              const CrossingExtractor &extract) {
  for (int row = 0; grid.HasRow(row); ++row)
    QX_TRY(CollectAlong({0, row}, {grid.columns, row}, projector, crossings, grid, extract));
  for (int column = 0; grid.HasColumn(column); ++column)
    QX_TRY(CollectAlong({column, 0}, {column, grid.rows}, projector, crossings, grid, extract));
  return Status::Ok;
}
