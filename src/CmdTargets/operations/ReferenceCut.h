// What a new re-machining takes for the cut before it: as what it starts, in its sheet all can be changed.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The kind of the last operation that has cut all its regions, or copies of them, unless that has cut others round or
// in them, too: without those the kind would cut elsewhere. Else a profile, on the left where each region was last cut
// on its left. Its toolpath tells that: the part may have decided, and a copy may run the other way. When nothing is
// sure it is a profile on the right, which is right for a drawing with its outline.
void reference_Propose(const PartModel &part, MopRecord &record);
