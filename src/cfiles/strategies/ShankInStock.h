// The shank of a mill in what earlier operations have left standing. Drivers keep it off the part alone: what stands on
// top of that is for the user to cut first.
#pragma once

#include "cfiles/contact/stock/StandingStock.h"

struct ShankQuestion {
  const ClsToolpath &toolpath;
  const MillToolRecord &tool;
  // Errs upwards: where the shank touches none of it, no pointwise one is made. Null is for an operation that is shown
  // the stock; it may only meet a shank that is wider than the flutes.
  const StandingStock *standing = nullptr;
  const StandingPointsFinder &findPoints;
  double least = 0;  // what goes less deep counts as nothing
};

// How deep the shank goes into the stock on the toolpath, from the side or from below, whichever is less. Aborted.
Status path_FindShankInStock(const ShankQuestion &question, double &deepest);
