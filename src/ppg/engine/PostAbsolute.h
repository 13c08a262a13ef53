// Absolute stretches in an incremental program.
//
// After a tool change or a cycle the post can't know where the machine stands, so increments from there go astray. A
// tool-change or cycle macro therefore may write the definition's absolute code in a line with X, Y or Z. Coordinates
// are then absolute from that macro to the end of the next move, after which the incremental code is written again.
// So one definition serves both modes. In an absolute program none of these routines does anything.
#pragma once

#include "ppg/engine/PostRun.h"

// Before the target is set that `macro` is going to write.
void post_BeginAbsoluteFor(PostRun &run, const PostLines &macro);

// After `macro` was written: takes back an incremental code that it has ended with.
void post_StayAbsoluteAfter(PostRun &run, const PostLines &macro);

// After a move.
void post_EndAbsolute(PostRun &run);
