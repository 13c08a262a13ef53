// Toolpaths in and out of lab's files.
#pragma once

#include <string>

#include "cfiles/toolpath/cls.h"

// CL text (*.cls, *.apt), else G-code.
Owned<ClsToolpath> lab_ReadToolpath(const std::string &path);

// By the ending: CL text (*.cls), a desktop mill's program (*.prn) or a picture from above and from the side (*.svg).
void lab_WriteToolpath(const ClsToolpath &toolpath, const std::string &path);

// A copy in which the cycles that CL text has left as keywords are records again, so that their holes are drilled.
Owned<ClsToolpath> lab_WithCycleRecords(const ClsToolpath &toolpath);
