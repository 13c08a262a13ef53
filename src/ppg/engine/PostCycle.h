// Canned cycles for holes. From a CYCLE record to CYCLE/OFF every GOTO writes the cycle's macro in place of a move.
#pragma once

#include <string>

#include "ppg/PostCycleKinds.h"
#include "ppg/engine/PostRun.h"

// A cycle for which the definition has no code or no macro counts as an error; its holes become plain moves.
// A peck that rounds to 0 or less is an error too.
void post_Cycle(PostRun &run, const PostClCycle &cycle);

// After every CYCLE record: writes the end of a cycle that has been switched off.
void post_EndCycle(PostRun &run);

inline bool post_IsCycleActive(const PostRun &run) { return run.Int(PostSlot::CyclType) != 0; }

// The feeds of the active cycle, for the present speed. A tap breaks at any other feed than speed times pitch, so where
// its macro would write another, that counts as an error.
void post_SetCycleFeeds(PostRun &run);

// Does what post_WriteToolChange does, for a macro that may go to the target: the macro is shown a rapid move to a safe
// height above the target.
int post_WriteToolChangeAboveHole(PostRun &run);

// To the last target at rapid, for a macro that has no word for the place and so drills where the tool is.
void post_GoOverHole(PostRun &run, bool toolChanged);

// The hole at the last target; only its position when it repeats the one before. A tap against the spindle
// counts as an error.
void post_WriteCycleBlock(PostRun &run, bool repeat);

// Where the next hole is the same at the same height, and its place is enough to drill it, removes the records before
// it, so that the cycle stays on, and gives true. Moves among them must be those that the cycle makes by itself.
bool post_OptimizeCycleRepeat(PostRun &run, List<PostClRecord> &records);

// Shared with the thread cycles

// Makes a cycle the active one; false, after post_RefuseCycle, when the definition doesn't have it.
bool post_StartCycle(PostRun &run, PostCycleType type);
void post_RefuseCycle(PostRun &run, const std::string &reason);
// The macro of the active cycle.
const PostLines &post_CycleLines(const PostRun &run);
// Back to straight moves, with code, feed and axes due again.
void post_LeaveCycle(PostRun &run);
