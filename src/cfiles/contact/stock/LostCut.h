// What an operation loses when an earlier one is deleted or made anew.
#pragma once

#include "cfiles/machining/mop.h"

// Whether `before` has cut from above where the tool of `later` goes, and `after` in its place would leave more
// material there. `after` is null when nothing takes that place. True also when this can't be told.
bool stock_LosesCut(const MopRecord &before, const MopRecord *after, const MopRecord &later);
