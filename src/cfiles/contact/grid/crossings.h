// Crossings: the points at which a contour passes over the edges of a square grid.
//
// The edge from node (c, r) to (c + 1, r) belongs to row r, the one to (c, r + 1) to column c. A crossing is a
// TracePoint that is tagged with that node; from its position to its second position runs the contour.
#pragma once

#include <bit>

#include "cfiles/base/containers/array.h"
#include "cfiles/trace/trace.h"

// A node of the grid. It also stands for the cell of which it is the lower left corner.
struct GridNode {
  std::int32_t column = 0, row = 0;
  friend bool operator==(const GridNode &, const GridNode &) = default;
};

inline GridNode SBuff_NodeOf(const TracePoint &crossing) { return std::bit_cast<GridNode>(crossing.spare); }
inline void SBuff_SetNode(GridNode node, TracePoint &crossing) { crossing.spare = std::bit_cast<std::uint64_t>(node); }

// The crossings on the rows, a ring for each row in the order of the columns; or those on the columns, a ring for each
// column in the order of the rows.
using CrossingRings = ElemArray<Trace>;
