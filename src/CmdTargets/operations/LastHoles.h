// New holes that become as deep as the last ones, which another drill may have made.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Doubts a depth that the user left as it was proposed, if the last holes with this drill were less deep. The proposed
// depth may be that of another drill's holes.
void lastholes_DoubtDepth(const MopRecord &record, const PartModel &part);
