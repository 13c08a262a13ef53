// The clearance of existing operations, after the user has chosen another one for the next operations. Existing ones
// may cross lower, through the very clamps for which he has lifted it: so he is asked whether they get it, too.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Offers the new clearance to the operations that would cross higher with it; all others keep theirs. `before` has the
// values from before the choice: a clearance that has stayed the same isn't offered. An absolute height is offered only
// to operations that count from the same zero as the next one. The question also tells how many of the operations still
// pass below the clearance between their cuts.
void clearances_OfferHigher(MachiningDefaults before, PartModel &part);
