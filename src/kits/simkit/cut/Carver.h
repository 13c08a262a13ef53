// Takes what a tool passes through out of a grid, or colours what it touches.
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

// The tip goes straight and the axis turns evenly. Whether anything was taken, or touched that the tool did not touch
// at the start; nothing is on a move that is not finite.
bool Carve(std::span<const ToolPiece> tool, const ToolPlace &from, const ToolPlace &to, const CutStyle &style,
           NodeGrid &grid);

}  // namespace simkit
