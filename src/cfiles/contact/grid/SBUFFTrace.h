// Chains the crossings of a ToolHeightGrid into contours, walking from cell to cell. The crossings move out of the
// rings and become the points of the chains.
//
//   QX_TRY(SBUFFTrace_TraceContours(false, grid, grid.columnRings, grid.rowRings, {}, {}, contours));
//
// A contour that comes back to its start is closed, and one that leaves the grid is open. One that just ends, within
// three cells of its start, is closed too; with the closing test only if it ends behind its start (SBUFFScan.h).
#pragma once

#include <functional>
#include <optional>

#include "cfiles/contact/grid/SBuff.h"

enum class CellSide { Bottom = 1, Right = 2, Top = 3, Left = 4 };

// Must take the crossing out of its ring, and make the chain if that is null. Empty: SBUFFTrace_AppendCrossing.
using CrossingAppend = std::function<Status(Trace &ring, TraceNode *crossing, Owned<Trace> &chain)>;
// Puts the tail's points behind the head's. Empty: ring_Concat.
using ChainJoin = std::function<Status(Owned<Trace> tail, Owned<Trace> &head)>;
using CrossingDistance = std::function<double(const Vec3 &a, const Vec3 &b)>;

// Appends the contours to `contours`, which stays as it was if a callback fails.
Status SBUFFTrace_TraceContours(bool closingTest, const ToolHeightGrid &grid, CrossingRings &columnRings,
                                CrossingRings &rowRings, const CrossingAppend &append, const ChainJoin &join,
                                TraceList &contours);
// The same, always with the closing test. It chooses each next crossing by SBUFFTrace_NextCrossingByDistance.
Status SBUFFTrace_TraceContoursWithDistance(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                            CrossingRings &rowRings, const CrossingDistance &distance,
                                            const CrossingAppend &append, const ChainJoin &join, TraceList &contours);

// The steps of the walk.

Status SBUFFTrace_AppendCrossing(Trace &ring, TraceNode *crossing, Owned<Trace> &chain);

// Fills `found` with the crossings between two neighbouring nodes; false when there are none. `ring` is the one that
// was searched, null when there is no such ring.
bool SBUFFTrace_EdgeCrossings(CrossingRings &columnRings, CrossingRings &rowRings, GridNode a, GridNode b, Trace *&ring,
                              PtrArray<TraceNode> &found);

// A crossing that is still in its ring, as a cell sees it.
struct CellCrossing {
  GridNode cell;
  CellSide side = CellSide::Bottom;
  TraceNode *node = nullptr;
  Trace *ring = nullptr;
};

// Searches the rows, then the columns, but for the last of each. The cursors start at 0 and pass over empty rings.
std::optional<CellCrossing> SBUFFTrace_FindStart(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                 CrossingRings &rowRings, int &rowCursor, int &columnCursor);

// Goes through a side into the next cell, and names the side from there; false when either cell is outside the grid.
bool SBUFFTrace_StepCell(const ToolHeightGrid &grid, GridNode &cell, CellSide &side);

// The crossing by which the contour leaves the cell: of two the nearer, of more the one that lies most in the contour's
// direction at `current`.
std::optional<CellCrossing> SBUFFTrace_NextCrossing(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                    CrossingRings &rowRings, GridNode cell, const TracePoint &current);
// The same, but always the nearest crossing, as measured by `distance`. There is none if the cell has two that are
// nearer to each other than to `current`, or an even number above two: such crossings belong to each other.
std::optional<CellCrossing> SBUFFTrace_NextCrossingByDistance(const ToolHeightGrid &grid, CrossingRings &columnRings,
                                                              CrossingRings &rowRings, const CrossingDistance &distance,
                                                              GridNode cell, const TracePoint &current);
