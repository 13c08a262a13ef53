// The way through one CL program: each record goes to the routine of its kind, and each move writes its blocks, in the
// order tool change, spindle, coolant, then the hole or the move.
#pragma once

#include "ppg/engine/PostRun.h"

// Writes the start code and all of the program, whose records are used up.
void post_TranslateProgram(PostRun &run, PostClProgram &program);

void post_WriteStartCode(PostRun &run);
void post_WriteEndCode(PostRun &run);
