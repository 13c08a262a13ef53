// The "Top (T)" that a new operation takes over from the last one of its type. It may have been typed for a zero at
// another height, or on another side of the part.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The zero from which the heights of a new operation are measured.
HeightZero typedtop_ZeroOfNew(const PartModel &part);

// Switches off a "Top (T)" that was typed for a zero at another height: the cut would begin too high or too low.
void typedtop_DropOther(const PartModel &part, MopRecord &record);

// Doubts a "Top (T)" that was typed on a lower side of the part. typedtop_DropOther keeps it when the table turns, for
// a round bar is as high at each angle.
void typedtop_DoubtOfLowerSide(const MopRecord &record, const PartModel &part);
