// The pitches of taps: those of the coarse threads, metric ones and those in inches (UNC), and what a name tells.
#pragma once

#include <optional>
#include <string>

#include "CmdTargets/part/UnitMode.h"

// That of the thread with this diameter. Between two threads it is that of the nearer one in the part's own system; the
// other system counts only where the diameter is just one of its own, as M6 in inches.
double threads_CoarsePitch(double diameter, UnitMode units);

// "10-32", "1/8-27 NPT" and "M10x1" name their threads. None where the number is another one, as the length in "M6-20".
// A pipe thread without a number, as "1/4 NPT" or "G1/4", is that of the diameter, which is the thread's own: 13.7 mm.
std::optional<double> threads_NamedPitch(std::string name, double diameter, UnitMode units);
