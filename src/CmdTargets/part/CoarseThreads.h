// The coarse threads: metric ones, and those in inches (UNC).
#pragma once

#include "CmdTargets/part/UnitMode.h"

// That of the thread with this diameter. Between two threads it is that of the nearer one in the part's own system; the
// other system counts only where the diameter is just one of its own, as M6 in inches.
double threads_CoarsePitch(double diameter, UnitMode units);
