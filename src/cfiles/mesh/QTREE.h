// A tree of rectangular cells over the parameter range of a surface, from which the surface is faceted.
//
//   Owned<QuadCell> root = QTREE_CreateRoot(range);
//   QX_TRY(QTREE_RefineForTraces(*root, trimLoops));
//   QX_TRY(QTREE_Subdivide(*root));
//   QX_TRY(QTREE_NumberCorners(*root, pointCount, parameters));
//   QX_TRY(QTREE_TriangulateLeaves(*root, triangleCount, triples));
//
// Corners and children are numbered counter-clockwise from the lower left; side i runs from corner i to the next.
// Neighbours are found by the shape of the tree, so cells that face each other with the same side must be split at the
// same place. A routine that takes a root gives BadArgument for a cell with a parent.
#pragma once

#include <array>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/geometry/bbox.h"
#include "cfiles/trace/trace.h"

enum class QuadSide { South = 0, East = 1, North = 2, West = 3 };
inline constexpr QuadSide kQuadSides[] = {QuadSide::South, QuadSide::East, QuadSide::North, QuadSide::West};

inline constexpr std::int32_t kUnnumbered = -1;

struct QuadCell;
void QTREE_Free(QuadCell *&cell);

struct QuadCell {
  static constexpr auto kFree = &QTREE_Free;

  Vec3 centre;                                   // where it is split
  double up = 0, down = 0, left = 0, right = 0;  // from there to the sides
  std::array<std::int32_t, 4> corners{kUnnumbered, kUnnumbered, kUnnumbered, kUnnumbered};
  QuadCell *parent = nullptr;
  std::array<QuadCell *, 4> children{};  // owned; a half stands at both its corners
};

// Borrowed from the tree.
using QuadCells = PtrArray<QuadCell>;

Owned<QuadCell> QTREE_CreateRoot(const BoundingBox &range);

// One cell. A null cell is neither a leaf nor split; a cell of four quarters is split both ways.

bool QTREE_IsLeaf(const QuadCell *cell);
bool QTREE_IsSplitX(const QuadCell *cell);
bool QTREE_IsSplitY(const QuadCell *cell);
inline QuadCell *QTREE_GetChild(int position, const QuadCell *cell) {
  return cell ? cell->children[position] : nullptr;
}
Vec3 QTREE_GetCorner(int corner, const QuadCell &cell);

// Across a side.

// The cell that has the same side; null at the border, and where a leaf with a longer side lies there.
QuadCell *QTREE_Neighbour(QuadSide side, const QuadCell &cell);
// The leaves of that neighbour that touch the side, counter-clockwise round the cell.
QuadCells QTREE_GetNeighbours(QuadSide side, const QuadCell &cell);
int QTREE_CountSideLeaves(QuadSide side, const QuadCell &cell);

// The whole tree.

Status QTREE_CountCells(const QuadCell &root, int &count);
// Depth first.
Status QTREE_GetLeaves(QuadCell &root, QuadCells &leaves);

// Halves the leaf around each trace until its box is cut, so that no loop hides inside one leaf. A trace that is
// outside, or not inside one leaf, is passed over. BadArgument for an empty list.
Status QTREE_RefineForTraces(QuadCell &root, const TraceList &traces);

// How many leaves may touch one side of a leaf: 1 or 2. With 1 every split runs on through the whole range.
inline constexpr int kMaxSideLeaves = 2;
// Splits leaves until none has more. Aborted on cancel.
Status QTREE_Subdivide(QuadCell &root, int maxSideLeaves = kMaxSideLeaves);

// Gives the corners of the leaves one number for each place. `points` holds x and y of one after the other.
Status QTREE_NumberCorners(QuadCell &root, int &count, ElemArray<double> &points);

// Triangles, once the tree is subdivided and numbered: counter-clockwise, three numbers each, and without cracks.
// BadArgument for a cell that is no leaf, or one with more than two leaves along a side.

// Bit i of the mask is set where two leaves touch side i; the other numbers are kUnnumbered.
Status QTREE_SideMidpoints(const QuadCell &leaf, unsigned &mask, std::array<std::int32_t, 4> &numbers);
// BadArgument unless exactly two touch it.
Status QTREE_SideMidpoint(QuadSide side, const QuadCell &leaf, Vec3 &point);
// Appends.
Status QTREE_TriangulateLeaf(const QuadCell &leaf, int &count, ElemArray<std::int32_t> &triples);
Status QTREE_TriangulateLeaves(QuadCell &root, int &count, ElemArray<std::int32_t> &triples);
