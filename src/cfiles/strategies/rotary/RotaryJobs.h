// What lies between an operation and the drivers of Path4.h. The table turns about the machine's primary centre: about
// X where that is the primary axis, else about Y.
#pragma once

#include "cfiles/strategies/Job.h"

// With QRX_DORETRACT_TABLEROTATE=1 the tool first goes to where tools are changed.
Status job_RotateTable(Job &job);

// BadArgument without a part; fails as proj_CreateOrUpdate does.
Status job_FinishRotary(Job &job);
// The regions are its curves. `tool` stands for the operation's, which may be one for holes. To project them it needs a
// part, and says so with NoToolpath; fails as proj_CreateOrUpdate does.
Status job_EngraveRotary(const MillToolRecord &tool, Job &job);
