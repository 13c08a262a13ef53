// Checks before the table turns: is the rotary axis where a machine can have it, and do the part and a bar lie on it?
// If not, the user is asked whether to go on, unless QRX_NOROTARYAXISCHECK is set. The functions that accept or check
// return whether to go on.
#pragma once

#include "cfiles/base/objectid.h"

class PartModel;
struct MachineRecord;

// Whether two machines have their 4th axis in the same place and direction.
bool rotary_IsSameAxis(const MachineRecord &a, const MachineRecord &b);
// Puts the operations out of date that depend on the rotary axis or on the place where tools are changed, if the part's
// machine has another one than `before`. Operations with an id below `since` stay as they are.
void rotary_OutdateWhatTurns(const MachineRecord &before, ObjectId since, PartModel &part);
// Call this after the part's machine has been changed for good: it does the same for all operations, and tells the
// views.
void rotary_FollowMachine(const MachineRecord &before, PartModel &part);

bool rotary_AcceptsAxis(const PartModel &part);
// Asks as rotary_AcceptsAxis does, but gives a machine with three axes a fourth without a question: through the middle
// of the part, along its longer side.
bool rotary_CheckAxis(PartModel &part);
bool rotary_CheckPartOnAxis(const PartModel &part);
// Call this only where the table stands still while the tool cuts. Operations that turn the bar under the tool approach
// clear of it, wherever it lies.
bool rotary_CheckBarOnAxis(const PartModel &part);
