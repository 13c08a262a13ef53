// Why an operation has no toolpath, in the words of its sheet.
#pragma once

#include <string>

#include "cfiles/machining/mop.h"

// Explains why a computation has failed with this status, or says what to do about it. Empty where the text of the
// status itself is enough.
std::string notoolpath_AdviceOn(Status status, const MopRecord &record, bool hasPart);
