// A stock's grid, and the cuts into it that wait to be made together.
#pragma once

#include "kits/simkit/LiKit.h"
#include "kits/simkit/cut/Stroke.h"

namespace simkit {

class CutGrid {
 public:
  CutGrid() = default;
  CutGrid(NodeGrid uncut) : grid(std::move(uncut)) {}

  double CellSize() const { return grid.cell; }

  // The cut is made at the latest when somebody asks for the grid. If it takes anything, the event is raised then,
  // unless it is empty.
  void Note(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
            const LiEvent &clash);

  // With all cuts so far.
  NodeGrid &Latest();

 private:
  void MakeCuts(int threads);

  NodeGrid grid;
  std::vector<Stroke> strokes;   // that wait
  std::vector<LiEvent> clashes;  // one for each
  double effort = 0;             // of all, in square cells
};

}  // namespace simkit
