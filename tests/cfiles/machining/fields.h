// The parameter blocks of an operation, reached by byte offset as the part file has them. The blocks are named cut,
// entry, clearance, feeds, hole, holeaux and rotate.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/machining/mop.h"

bool IsBlockName(std::string_view word);

// "cut 280 1" or "entry 384 0.5": the field at that offset says whether it takes a double or an int32. False when the
// block is absent, or no field there takes the value.
bool SetField(std::string_view assignment, MopBlocks &blocks);

// The assignments, separated by "; ", that would make `after` of `before`. Bits count, not values.
std::string ChangedFields(const MopBlocks &before, const MopBlocks &after);

// Lengths and feeds, as for another unit. Angles, shares, times and what is "not set" stay.
void ScaleLengths(double factor, MopType type, MopBlocks &blocks);
