// Drills that were left with the feed of a mill, which breaks thin ones.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Asks about a new drilling that still has the feeds of an earlier milling, if the drill goes in so far at each turn
// that only a wide one would stand it. Feeds that were set for the drill aren't doubted, nor those that an earlier
// drilling had before that milling: wood takes them.
void drillfeeds_Doubt(const MopRecord &drilling, const PartModel &part);
