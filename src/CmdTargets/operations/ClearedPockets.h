// Pockets whose walls a profile may be meant to finish.
#pragma once

#include <set>

#include "CmdTargets/part/PartModel.h"

// The places of curves in a profile.
struct ClearedPockets {
  std::set<int> rims, islands;
};

// Pockets that a pocketing from the same side clears as deep as the profile goes, but for a bit on the floor. It
// doesn't matter at which heights the curves were drawn, nor whether the pocketing stands before the profile or has a
// toolpath yet. The curves are in the frame of the profile's.
ClearedPockets pockets_FindCleared(const TraceList &curves, const MopRecord &profile, const PartModel &part);
