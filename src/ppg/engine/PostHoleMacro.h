// What the macro of a hole cycle makes the machine do, judged by its lines. The controls differ:
//
//   G98 G81 X1. Y1. Z-9. R3.                drills there, and at each place behind it
//   MCALL CYCLE81(-9) | X1. Y1.             the first line only prepares the holes, and the places make them
//   G83 Y2. Z-14. | G79 X1. Y1.             so here, but each line calls the cycle for itself alone
//   CYCL DEF 200 Q201=-9 | L X1. Y1. M99    the same in other words
#pragma once

#include <string>

#include "ppg/engine/PostRun.h"

// All of these are about the active cycle.

// Whether the machine still has the cycle's code when the macro begins again.
bool post_CodeLasts(PostRun &run);

// Whether going to the place makes the hole, so that it must be written even where the tool already stands.
bool post_PlaceMakesHole(PostRun &run);

// Whether the next hole, if it is the same, takes no more than its place.
bool post_DrillsAtEachPlace(PostRun &run);

// What is written for such a hole.
std::string post_KeepCyclePositionMacros(const PostMacroLine &line);
