// Pockets whose walls a profile may be meant to finish.
#pragma once

#include <set>

#include "CmdTargets/part/PartModel.h"

// The pockets among the curves of a profile: the places of their rims, and of the islands in them.
struct ClearedPockets {
  std::set<int> rims, islands;
};

// Finds the pockets among the curves of a profile that a pocketing from the same side clears: as deep as the profile
// goes, or nearly so. It doesn't matter at which heights the curves were drawn, nor whether the pocketing stands before
// the profile or has a toolpath yet. The curves must be in the frame of the profile's toolpath.
ClearedPockets pockets_FindCleared(const TraceList &curves, const MopRecord &profile, const PartModel &part);
