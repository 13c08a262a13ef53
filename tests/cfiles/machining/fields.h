// The parameter blocks of an operation as text: blocks and fields go by their names in MopFields.cpp.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/machining/mop.h"

bool IsBlockName(std::string_view word);

// "cut cutAngle 45" or "entry linkClearance 0.5". A number in place of the name is the field's place in the part file,
// for whoever compares bytes. False when the block is absent, or no field there takes the value.
bool SetField(std::string_view assignment, MopBlocks &blocks);

// The assignments, separated by "; ", that would make `after` of `before`, with the names that `type` has for them.
// Bits count, not values.
std::string ChangedFields(const MopBlocks &before, const MopBlocks &after, MopType type);

// The names of the fields that don't say about the same in both units, separated by blanks: lengths and feeds may
// differ by a factor of 3 after conversion, others not at all.
std::string FieldsOffUnit(MopBlocks inches, MopBlocks millimetres, MopType type);

// Lengths and feeds, as for another unit. Angles, shares, times and what is "not set" stay.
void ScaleLengths(double factor, MopType type, MopBlocks &blocks);
