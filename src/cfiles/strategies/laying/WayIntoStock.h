// How a finishing toolpath goes down into what roughing has left, and through it.
#pragma once

#include "cfiles/strategies/PathRun.h"

// For the linked toolpath. Straight down into the stock the tool takes the engage feed, and also where a cut falls
// deeper into solid metal than half the mill's width and a step of the roughing, or than the mill is wide. A remark
// tells of the deepest such fall; of one that is no deeper than a step, from twice the mill's width on. Or it tells of
// a deeper cut that leads on through solid metal, as in an open slot, also from twice the mill's width on. Nothing
// without a stock; Aborted.
Status path_SlowWayDown(PathRun &run);
