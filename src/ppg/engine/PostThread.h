// Threads on a lathe: a CYCLE/THREAD record and the records of its block.
//
// AUTOMATIC: one approach, the macro once at CYCLE/ON; the block ends with CYCLE/OFF.
// BOXCYCLE and SINGLEBLOCK: the macro at every GOTO between CYCLE/ON and CYCLE/OFF; the block ends with
// CYCLE/THREAD,END. A box cycle makes its own way back, so only the first approach is written.
#pragma once

#include <string>

#include "ppg/engine/PostRun.h"

// Takes the block off the front of `records`, writes it and gives true. Where the block has no end, or the definition
// no such cycle, it takes nothing and counts an error.
bool post_ThreadCycle(PostRun &run, const PostClThread &thread, List<PostClRecord> &records);

// After every CYCLE/THREAD record.
void post_EndThreadCycle(PostRun &run);

// For the later passes: of a line with a feed word only the other variables stay.
std::string post_DropFeedrateMacros(const PostMacroLine &line);
