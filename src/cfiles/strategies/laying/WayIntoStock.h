// How a finishing toolpath goes down into what roughing has left, and through it.
#pragma once

#include "cfiles/strategies/PathRun.h"

// Slows the linked toolpath on its way into the stock. Does nothing without a stock; Aborted.
// - Straight down into the stock, the tool takes the engage feed.
// - A steep cut takes the engage feed, too, if it falls through more material than a step of the roughing. That step
//   counts as half the mill's width at least, and as the whole width at most.
// - A remark tells of the deepest fall into solid metal, if it is deeper than a step of the roughing. Here the step
//   counts as up to twice the mill's width.
// - If a cut leads on through solid metal, as in an open slot, deeper than any fall and than twice the mill's width,
//   the remark tells of that cut instead.
Status path_SlowWayDown(PathRun &run);
