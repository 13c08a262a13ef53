// Finds where a mill falls into the stock: it goes down more steeply than 45 degrees, with metal under its middle.
#pragma once

#include "cfiles/strategies/Job.h"

// Asks the user when a facing falls into the stock, which it should enter from the side, or a mill whose inserts don't
// cut in its middle. Call this when the toolpath of a 2 1/2-axis operation is complete. Without a stock nothing is
// asked, nor for threads: they are milled in drilled holes, and the standing stock doesn't show these. Aborted.
Status job_DoubtFalls(const MillToolRecord &tool, Job &job);
