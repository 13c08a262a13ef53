// Wide mills that were left with the speed of a thinner one, which burns them in steel.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Offers a new milling what the same cutting data give for its tool, if it still has what Load Feeds/Speeds has given
// for that of an earlier one, and this is more than twice too fast even for carbide. What was typed is meant, and so is
// what was asked about before.
void millspeeds_Offer(PartModel &part, MopRecord &milling);
