// Pockets whose walls a profile may be meant to finish.
#pragma once

#include <set>

#include "CmdTargets/part/PartModel.h"

// Which of a profile's curves, by their places, a pocketing from the same side clears on their inside, at least as deep
// as the profile goes. Islands aren't among them. It doesn't matter at which heights the curves were drawn, nor whether
// the pocketing stands before the profile or has a toolpath yet. The curves are in the frame of the profile's.
std::set<int> pockets_FindCleared(const TraceList &curves, const MopRecord &profile, const PartModel &part);
