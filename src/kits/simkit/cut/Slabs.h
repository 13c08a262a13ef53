// Carves many strokes on several threads.
#pragma once

#include "kits/simkit/cut/Carver.h"

namespace simkit {

// In their order, on up to so many threads, of which each takes one slab after the other. Says of each stroke whether
// it took anything, as Carve does.
std::vector<bool> CarveAll(std::span<const Stroke> strokes, int threads, NodeGrid &grid);

}  // namespace simkit
