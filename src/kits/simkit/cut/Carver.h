// Takes what a tool passes through out of a grid, or colours what it touches.
//
// A cut is broken down into strokes, which several threads may carve at the same time: each takes all of them in a
// range of tiles, a slab, and sees nothing beyond it. The grid comes out the same as from one slab that is the whole
// grid.
#pragma once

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

// One piece of a tool on a straight move with a fixed axis, which comes near the grid.
struct Stroke {
  std::shared_ptr<const ToolPiece> piece;
  ToolMove move;
  BoundingBox reach;  // in the grid
  double spared;
  int colour;
  bool onlyTouches;
};

using ToolPieces = std::shared_ptr<const std::vector<ToolPiece>>;

// Adds the strokes of a cut: the tip goes straight and the axis turns evenly. None for a move that is not finite.
void AddStrokes(const ToolPieces &tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
                NodeGrid &grid, std::vector<Stroke> &strokes);

// Whether anything was taken within the slab, or touched that the tool did not touch at the start. The slab borders on
// others only along one axis.
bool Carve(const Stroke &stroke, const TileRange &slab, NodeGrid &grid);

}  // namespace simkit
