// Reverse post milling: a machine program becomes the toolpath of an operation.
#pragma once

#include "cfiles/strategies/Job.h"

// Reads the file that the cut block names, CL text by the ending .cls or .apt and else G-code, and warns the user of
// lines that were lost. If the block asks for it and there is a part, the program is laid onto that
// (path_ReversePostMilling); else it is taken as it is. What CL text lacks of unit, tool and speed comes from the
// operation. UnreadableProgram, or what the readers say; NoToolpath with a remark on the reason.
Status job_ReversePost(Job &job);
