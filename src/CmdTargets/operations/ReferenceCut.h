// The cut before a new re-machining, as its sheet first proposes it. The user can change all of it there.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Fills in the kind of that cut, and for a profile its side.
//
// Kind: that of the last operation that has cut all regions of the re-machining, or copies of them. If that has also
// cut other curves round, in or close to them, its kind would cut elsewhere without these curves: then a profile is
// proposed, as when there is no such operation.
//
// Side: the left if each region was last cut on its left. The toolpaths tell that, since a profile may have taken its
// side from the part, and a copy may run the other way. Otherwise it is the right, which suits a drawing with its
// outline.
void reference_Propose(const PartModel &part, MopRecord &record);
