// A round block with a hole down its middle, for what is asked about holes.
#pragma once

#include <vector>

#include "cfiles/mesh/shapes.h"

// The hole has another radius from piece to piece, from the top; where that is 0 the block is solid.
struct Bored {
  static constexpr double kBlock = 30, kStep = 3;  // the block's radius, and how high each piece is

  std::vector<double> radii;

  double HeightOf(std::size_t piece) const { return kStep * static_cast<double>(radii.size() - piece); }
  // The block stands on the XY plane, about the Z axis.
  Soup Triangles(int sides, double blockRadius = kBlock) const;
};
