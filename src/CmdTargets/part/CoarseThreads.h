// The pitch of a tap: that of the coarse thread with its diameter, metric or in inches (UNC), or the one that its name
// tells.
#pragma once

#include <optional>
#include <string>

#include "CmdTargets/part/UnitMode.h"

// The pitch of the coarse thread with this diameter. Between two threads the nearer one of the part's own system
// counts. A diameter that only the other system has, as that of M6 in inches, gets the pitch of that system.
double threads_CoarsePitch(double diameter, UnitMode units);

// The pitch that the name of a tap tells, as "10-32", "1/8-27 NPT" and "M10x1" do. None when the name has no pitch: the
// number in "M6-20" is a length. For a pipe thread without a number, as "1/4 NPT" or "G1/4", the pitch follows from the
// diameter, which must be that of the thread itself: 13.7 mm.
std::optional<double> threads_NamedPitch(std::string name, double diameter, UnitMode units);
