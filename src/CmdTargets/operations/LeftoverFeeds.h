// Tools that were left with the feeds of another one, which break thin mills, and burn wide ones in steel.
#pragma once

#include "CmdTargets/part/PartModel.h"

// For MopFeedsSpeeds::loadedDiameter. Tapered mills and center drills cut with another width than their own: that which
// was typed.
double leftoverfeeds_LoadedDiameter(const ToolEntry &tool, double typed);

// After Set Feeds/Speeds: a typed speed is meant, whatever comes, and leaves no surface speed; a typed feed is meant
// for this tool and wider ones.
void leftoverfeeds_NoteTyped(const MopFeedsSpeeds &before, const ToolEntry *tool, MopFeedsSpeeds &feeds);

// What the cutting data give a milling or drilling that still has what Load Feeds/Speeds has given for another tool, if
// that is far too much for its own. None where it was typed, which is meant.
std::optional<MopFeedsSpeeds> leftoverfeeds_FindOwn(const MopRecord &op, const PartModel &part);

// Fills in `loadedDiameter` for an operation that was saved before there was one, if its spindle speed is exactly what
// its surface speed gives for its tool.
void leftoverfeeds_RecallLoadedDiameter(UnitMode units, MopRecord &op);

// Offers a new operation the feeds of leftoverfeeds_FindOwn. If it goes on with the tool of the operation before it, it
// gets the feeds of that one without a question. Returns the feeds with which the next operation begins, because it may
// have the other tool again; none if it begins with those of `op`. After a No the user isn't asked until feeds are
// loaded again.
std::optional<MopFeedsSpeeds> leftoverfeeds_Offer(PartModel &part, MopRecord &op);
