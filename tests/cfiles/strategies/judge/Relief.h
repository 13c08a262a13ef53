// Heights over a grid, by which a cut stock is compared with the part that it should be, or with another cut of it.
#pragma once

#include <span>
#include <vector>

#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/judge/Needles.h"

struct Relief {
  int columns = 0;
  std::vector<double> heights;  // row by row; -HUGE_VAL where there is nothing
  bool isRound = false;         // the last row meets the first
};

// A skin no thicker than this at the bottom is nothing.
Relief ReliefOf(const Needles &stock, double skin = 0);
// The upper side of a part, at the places of these needles.
Relief ReliefOf(const Soup &part, const Needles &places);

// Takes out what lies beside the part, where stock may stay. Holes through the part remain.
void IgnoreAround(Relief &part);

// How far heights lie outside those that the other relief has in the same cell and its neighbours, so a wall may stand
// a cell to the side. Above 0 is more material than there should be.
struct Misfit {
  double most = 0, least = 0;
  double share = 0;  // of the cells, how many are off by more than the tolerance
  int closed = 0;    // cells with something where all around there should be nothing, as in a hole that was forgotten
  int open = 0;      // and the other way round
};
Misfit Compare(const Relief &made, const Relief &wanted, double tolerance);
