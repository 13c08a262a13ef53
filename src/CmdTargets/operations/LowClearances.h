// After the user has chosen another clearance for the next operations: those that are there may cross lower, through
// the very clamps for which he has lifted it. So he may give it to them, too.
#pragma once

#include "CmdTargets/part/PartModel.h"

// `before` is what the next operation started from until then. It asks only when the new height lifts an operation, and
// lowers none, and then tells how many of them still skim below it. An absolute height is meant for what counts from
// the same zero.
void clearances_OfferHigher(MachiningDefaults before, PartModel &part);
