// New operations that still have the feeds of another tool. These break thin mills, and burn wide ones in steel.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The value of MopFeedsSpeeds::loadedDiameter after feeds were loaded for this tool. Tapered mills and center drills
// don't cut with their own diameter: for these the diameter counts that was typed in Load Feeds/Speeds.
double leftoverfeeds_LoadedDiameter(const ToolEntry &tool, double typed);

// Call this after Set Feeds/Speeds, so that nobody is asked about typed values. A typed speed counts for all tools, and
// clears the surface speed. A typed feed counts for this tool and wider ones.
void leftoverfeeds_NoteTyped(const MopFeedsSpeeds &before, const ToolEntry *tool, MopFeedsSpeeds &feeds);

// The feeds that the cutting data give for the operation's own tool. None unless it is a milling or drilling whose
// feeds were loaded for another tool and are far too high for its own. Typed values are never too high.
std::optional<MopFeedsSpeeds> leftoverfeeds_FindOwn(const MopRecord &op, const PartModel &part);

// Fills in `loadedDiameter` for an operation that was saved before there was one, if its spindle speed is exactly what
// its surface speed gives for its tool.
void leftoverfeeds_RecallLoadedDiameter(UnitMode units, MopRecord &op);

// Offers a new operation the feeds of leftoverfeeds_FindOwn. If it goes on with the tool of the operation before it, it
// gets the feeds of that one without a question. Returns the feeds with which the next operation begins, because it may
// have the other tool again; none if it begins with those of `op`. After a No the user isn't asked until feeds are
// loaded again.
std::optional<MopFeedsSpeeds> leftoverfeeds_Offer(PartModel &part, MopRecord &op);
