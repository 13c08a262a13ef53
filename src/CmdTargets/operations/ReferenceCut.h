// What a new re-machining takes for the cut before it: as what it starts, in its sheet all can be changed.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The kind, and for a profile the side, of the operation before it that has cut most of its regions, or copies of them;
// among several such of the last. Without one all stays. The side is that on which its toolpath runs: the part may have
// told it, and a copy may run the other way.
void reference_Propose(const PartModel &part, MopRecord &record);
