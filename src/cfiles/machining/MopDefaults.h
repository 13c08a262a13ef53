// The values that an operation's sheet shows the first time it is used.
#pragma once

#include "cfiles/machining/MopParams.h"

MopCutParams mop_HorizontalRoughingCutDefaults(bool metric);
// Also those of pocketing, facing and re-machining.
MopEntryExitParams mop_RoughingEntryExitDefaults(bool metric);
