// What an operation loses when an earlier one is deleted or made anew.
#pragma once

#include "cfiles/machining/mop.h"

// Whether the tool of `later` goes where `before` has cut from above, and would meet more material there with `after`
// in its place. `after` is null when nothing takes that place. True also when this can't be told.
bool stock_LosesCut(const MopRecord &before, const MopRecord *after, const MopRecord &later);
