// The shank of a mill in what earlier operations have left standing. Drivers keep it off the part alone: what stands on
// top of that is for the user to cut first.
#pragma once

#include <functional>

#include "cfiles/contact/stock/StandingStock.h"

// How deep the shank goes into the stock on a toolpath, from the side or from below, whichever is less; 0 where that is
// not worth a word. `standing` errs upwards: where the shank touches none of it, `findPoints` isn't asked for a
// pointwise one. Null is for an operation that is shown the stock; it may only meet a shank that is wider than the
// flutes. Aborted.
Status path_FindShankInStock(const ClsToolpath &toolpath, const MillToolRecord &tool, const StandingStock *standing,
                             const std::function<Status(const StandingStock *&points)> &findPoints, double &deepest);
