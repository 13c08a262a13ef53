// Curves that lie deep inside a bar, for what is drawn lies in the plane of the axis: engraving on the 4th axis would
// go straight down to them, or lay them onto the part as mere lines.
#pragma once

#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/strategies/Job.h"

// Asks when even the outermost of the curves over the bar lies more than 2 mm, or 0.08 inch, below the part; without
// one, below the largest cylinder that fits into the stock. Where an earlier mill has been down to it, as on a flat,
// all is right. When curves are projected, their depth doesn't matter: it asks for those in a plane with the axis that
// are more than a line along or across it.
void job_DoubtDeepCurves(const RotaryAxis &axis, const TraceList &curves, const Job &job);
