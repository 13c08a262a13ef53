// Makes the grid of an uncut stock. Boxes and heights are in the world; MeshScan.h does the same for triangles.
#pragma once

#include <span>

#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

// Whether a box is finite and has a volume.
bool IsSoundBox(const BoundingBox &box);

// Returns an empty grid around a sound box, with `cellsAlong` cells along the longer of x and y. The cells are larger
// if a side of the box would have more than kMostCellsAlong.
//
// No node lies on a lower face of the box, and at least one layer of nodes lies inside, however thin the box is. The
// first layer inside begins the second tile, so the two faces of a sheet lie in different blocks and their triangles
// can grow large.
NodeGrid LayOutGrid(const BoundingBox &box, int cellsAlong);

void FillWithBox(const BoundingBox &box, NodeGrid &grid);

// Heights row by row, from corner to corner of the box; at least two columns and rows. The solid stands on its bottom.
void FillBelowHeights(const BoundingBox &box, int columns, std::span<const float> heights, NodeGrid &grid);

// What a grid is filled from, in the grid's own coordinates.
class SolidSource {
 public:
  struct Exit {
    double place;
    Vec3 normal;
  };

  virtual ~SolidSource() = default;
  // Which of the nodes from this one upwards are solid, as bits; the first kTileNodes + 2 count. It may lie outside.
  virtual std::uint64_t Column(Int3 first) const = 0;
  // For an edge from a solid to an empty node.
  virtual Exit Leave(Int3 node, Way way) const = 0;
};

// The bits of a column that begins at `first`, for the nodes from `low` up to, but without, `high`.
std::uint64_t NodesBetween(double low, double high, int first);

void FillFrom(const SolidSource &source, NodeGrid &grid);

}  // namespace simkit
