// Takes what a tool passes through out of a grid, or colours what it touches.
//
// Several threads may do so at the same time: each carves all strokes in a range of tiles, a slab, and sees nothing
// beyond it. The grid comes out the same as from one slab that is the whole grid.
#pragma once

#include "kits/simkit/cut/Stroke.h"

namespace simkit {

// Whether anything was taken within the slab, or touched that the tool did not touch at the start.
bool Carve(const Stroke &stroke, const TileRange &slab, NodeGrid &grid);

}  // namespace simkit
