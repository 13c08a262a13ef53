// The same job once more, as the engine has not seen it.
#pragma once

#include "cfiles/strategies/job/MillJob.h"

// Turns and moves it into OddFrame, with the angles of its cuts, and converts it to the other unit. A box stock becomes
// the box around the turned one.
void PlaceOddly(MillJob &job);
