// Before the table turns: is the rotary axis where a machine can have it, and on it the part and a bar? The user is
// asked where it is not, unless QRX_NOROTARYAXISCHECK is set. These say whether to go on.
#pragma once

#include "cfiles/base/objectid.h"

class PartModel;
struct MachineRecord;

// Of the 4th axis.
bool rotary_IsSameAxis(const MachineRecord &a, const MachineRecord &b);
// When the part's rotary axis or the place where tools are changed is no longer that of `before`, the operations that
// depend on it go out of date; only those with the id `since` or a later one.
void rotary_OutdateWhatTurns(const MachineRecord &before, ObjectId since, PartModel &part);
// After the part's machine has been changed for good: the same for all, and the views are told.
void rotary_FollowMachine(const MachineRecord &before, PartModel &part);

bool rotary_AcceptsAxis(const PartModel &part);
// The same, but a machine with three axes gets a fourth without a question: through the middle of the part, along its
// longer side.
bool rotary_CheckAxis(PartModel &part);
bool rotary_CheckPartOnAxis(const PartModel &part);
// Only where the table stands still while the tool cuts: what turns the bar under the tool approaches clear of it.
bool rotary_CheckBarOnAxis(const PartModel &part);
