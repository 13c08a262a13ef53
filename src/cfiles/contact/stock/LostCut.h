// What an operation misses when one before it goes, or is made anew.
#pragma once

#include "cfiles/machining/mop.h"

// Whether `before` has cut from above where the tool of `later` goes, and `after` leaves more standing there; null for
// nothing. Also when that can't be told.
bool stock_LosesCut(const MopRecord &before, const MopRecord *after, const MopRecord &later);
