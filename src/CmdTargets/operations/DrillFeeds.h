// Drills that were left with the feed of a mill, which breaks thin ones.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Asks about a new drilling that has the feeds of a milling before it, and goes in by so much a turn as only wide
// drills stand. What was set for the drill is right, and so is what an earlier drilling had before that milling: wood
// takes it.
void drillfeeds_Doubt(const MopRecord &drilling, const PartModel &part);
