// The vertices of one tile's cells. A block of cells whose crossings agree on a point has one vertex for all of them.
// Lengths are in cells, from the tile's first node.
#pragma once

#include <span>

#include "kits/simkit/stock/NodeGrid.h"

namespace simkit {

// A crossing, unpacked.
struct CutEdge {
  Vec3 point, normal;
  Int3 low;  // the lower of its nodes
  Way way;
  int colour;
};

// Replaces `edges` with all that belong to a cell of the tile.
void GatherEdges(const NodeGrid &grid, Int3 tile, std::vector<CutEdge> &edges);

class CellTree {
 public:
  CellTree() = default;
  // A block is merged if a point lies within `tolerance` of the planes of all its crossings.
  CellTree(std::span<const CutEdge> edges, double tolerance);

  // For a cell that one of the edges belongs to; only its place within a tile counts.
  const Vec3 &VertexOf(Int3 cell) const {
    int link = root;
    for (int level = kTileShift - 1; link >= 0; --level) {
      link = branches[link][(cell.x >> level & 1) | (cell.y >> level & 1) << 1 | (cell.z >> level & 1) << 2];
    }
    return vertices[~link];
  }

 private:
  class Builder;

  // A link is the number of a branch, or the complement of that of a vertex.
  int root = 0;
  std::vector<std::array<int, 8>> branches;
  std::vector<Vec3> vertices;
};

}  // namespace simkit
