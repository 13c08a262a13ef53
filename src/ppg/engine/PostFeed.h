// Feeds. Each is scaled to the output, rounded, and then kept within the limits of the definition.
#pragma once

#include "ppg/engine/PostRun.h"

// Ends rapid motion; a feed of -1 begins it. Gives whether the feed has to be written. A feed outside the limits is
// remarked on in the listing and counts as a warning.
bool post_SetFeedrate(PostRun &run, const PostClFeedrate &feedrate);

// After `run.file.speedShare` has changed. Gives whether the feed has to be written.
bool post_SetFeedsAgain(PostRun &run);

// The highest feed, for definitions that make rapid moves with one.
void post_SetRapidFeed(PostRun &run);

// [PLUNGE_FEED] and its like.
void post_SetFeedClass(PostRun &run, const PostClFeedClass &feedClass);

// [ROTATION_FEEDVALUE], in the units of the output.
void post_SetRotaryFeed(PostRun &run, double feed);
void post_InitRotationFeed(PostRun &run);

// A feed of the CL program by the minute, scaled and rounded; and a feed of the output within the limits. Without units
// it counts in that of the lengths.
double post_ScaledFeed(const PostRun &run, double feed, std::string_view units = {});
double post_LimitedFeed(const PostDefinition &definition, double feed);

// Tells the user where a limit has made a difference.
void post_NoteLimit(PostRun &run, const char *what, double wanted, double written, const char *consequence = "");
