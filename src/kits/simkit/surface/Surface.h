// The triangles of a grid, by dual contouring: each crossing joins the vertices of its four cells. That is closed by
// construction: each side is run through as often forwards as backwards, though a few triangles may fold over.
#pragma once

#include "cfiles/base/host/StockScene.h"
#include "kits/simkit/surface/CellTree.h"
#include "kits/simkit/surface/Comparison.h"

namespace simkit {

// Serves one grid, and follows its cuts. After any other change, be it of colours or place, take a new one.
class Surface {
 public:
  // Flats are merged within `tolerance`, in the world's unit, or a twentieth of a cell if that is less. With a
  // comparison its bands replace the colours. Makes again only what was cut since the last call, on up to so many
  // threads.
  std::span<const StockTile> Update(const NodeGrid &grid, double tolerance, const Comparison *comparison, int threads);

 private:
  struct Patch {
    std::uint32_t edits = 0;  // the grid's count when the tree was made
    bool madeNow = false;
    CellTree tree;
    std::uint64_t stamp = 0;
    std::vector<StockFacet> facets;
  };

  std::vector<Int3> FindChanges(const NodeGrid &grid);
  bool HasNewVertices(const NodeGrid &grid, Int3 tile) const;
  static void MakeVertices(const NodeGrid &grid, double tolerance, std::span<const CutEdge> edges, Patch &patch);
  void MakeFacets(const NodeGrid &grid, Int3 tile, std::span<const CutEdge> edges, std::span<const RgbColor> palette);
  void Join(const NodeGrid &grid, Int3 tile, const CutEdge &edge, RgbColor colour,
            std::vector<StockFacet> &facets) const;

  std::vector<Patch> patches;  // by slot
  std::vector<StockTile> shown;
};

}  // namespace simkit
