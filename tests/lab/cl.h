// Toolpaths in and out of lab's files.
#pragma once

#include <string>

#include "cfiles/toolpath/cls.h"

// CL text (*.cls, *.apt), else G-code.
Owned<ClsToolpath> lab_ReadToolpath(const std::string &path);

// By the ending: CL text (*.cls), a desktop mill's program (*.prn) or a picture from above and from the side (*.svg).
void lab_WriteToolpath(const ClsToolpath &toolpath, const std::string &path);

// Unless its MODE line says inches.
bool lab_IsMetric(const ClsToolpath &toolpath);
