// Feeds. Each is scaled to the output, rounded, and then kept within the limits of the definition.
#pragma once

#include "ppg/engine/PostRun.h"

// Ends rapid motion; a feed of -1 begins it. Gives whether the feed has to be written. A feed outside the limits is
// remarked on in the listing and counts as a warning.
bool post_SetFeedrate(PostRun &run, const PostClFeedrate &feedrate);

// The highest feed, for definitions that make rapid moves with one.
void post_SetRapidFeed(PostRun &run);

// [PLUNGE_FEED] and its like.
void post_SetFeedClass(PostRun &run, const PostClFeedClass &feedClass);

void post_InitRotationFeed(PostRun &run);

// A feed of the CL program, scaled and rounded; and a feed of the output within the limits.
double post_ScaledFeed(const PostRun &run, double feed);
double post_LimitedFeed(const PostDefinition &definition, double feed);
