// Inverse time, for cuts in which the table turns.
//
// Machines don't agree on what F means there: many count it along X, Y and Z alone as soon as one of them moves, and a
// ring whose height changes by a hair is then cut at many times its feed. So where the definition has a code for it,
// these moves are written with the number of times that they would fit into a minute, which all machines understand in
// one way. The tool then goes over the part at the programmed feed. The mode lasts until something else is to be
// written.
#pragma once

#include "ppg/engine/PostRotary.h"

// Writes a move with a tool axis, in inverse time if it is a cut.
void post_WriteTimedMove(PostRun &run, const PostToolAxisMove &move, const std::function<void()> &write);

// Before anything else.
void post_EndInverseTime(PostRun &run);
