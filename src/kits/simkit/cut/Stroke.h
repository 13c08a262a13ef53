// A cut, broken down: each piece of the tool, on straight moves with a fixed axis.
#pragma once

#include <memory>

#include "kits/simkit/cut/Sweep.h"

namespace simkit {

// In the world; the axis is of unit length and points from the tip up.
struct ToolPlace {
  Vec3 tip, axis = kAxisZ;
};

// The lengths are in the world's unit.
struct CutStyle {
  RgbColor colour;
  double spared = 0;         // what lies no deeper in the tool stays
  double rimStep = DBL_MAX;  // while the axis turns, the rim moves no farther in one step, nor than a quarter cell
  bool onlyTouches = false;  // all stays
};

struct Stroke {
  std::shared_ptr<const ToolPiece> piece;
  ToolMove move;
  BoundingBox reach;  // in the grid
  double spared;
  int colour;  // in the grid's palette
  bool onlyTouches;
};

using ToolPieces = std::shared_ptr<const std::vector<ToolPiece>>;

// Adds those that come near the grid. The tip goes straight and the axis turns evenly; a move that is not finite has
// none.
void AddStrokes(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                NodeGrid &grid, std::vector<Stroke> &strokes);

}  // namespace simkit
