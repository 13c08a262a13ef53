// How a finishing toolpath goes down into what roughing has left.
#pragma once

#include "cfiles/strategies/PathRun.h"

// For the linked toolpath. Straight down into the stock, and where a cut falls deep into solid metal, the tool takes
// the engage feed. A remark tells of the deepest such fall: down more than half the mill's width, and more than a step
// of the roughing. Nothing without a stock; Aborted.
Status path_SlowWayDown(PathRun &run);
