// Why an operation has no toolpath, in the words of its sheet.
#pragma once

#include <string>

#include "cfiles/machining/mop.h"

// What to do about a status, where its own text can't know it; else empty.
std::string notoolpath_AdviceOn(Status status, const MopRecord &record, bool hasPart);
