// Every field of the parameter blocks, by the name that its sheet gives it. The tests, the examples and `lab mill`
// write values by these names. The fields' places are those of the part file, which the compiler checks here.
//
//   cut roughDepth 12.5      its place in the block is 744, and it is a length
#pragma once

#include <span>
#include <string_view>

#include "cfiles/machining/MopCodes.h"

enum class MopFieldKind {
  Whole,   // an int32: a code, a switch or a count
  Length,  // a double in the part's unit, or a feed
  Real,    // any other double: an angle, a share, a time
};

struct MopField {
  std::string_view name;
  int offset = 0;
  MopFieldKind kind = MopFieldKind::Whole;
  std::span<const MopType> types;  // whose field has this name and kind; none: those that no other row names

  constexpr int Size() const { return kind == MopFieldKind::Whole ? 4 : 8; }
};

struct MopBlockFields {
  std::string_view block;
  std::span<const MopField> fields;
};

// The blocks `cut`, `entry`, `clearance`, `feeds`, `hole`, `holeaux` and `rotate`.
std::span<const MopBlockFields> mop_FieldTable();

// Null when there is no such field.
const MopField *mop_FieldNamed(std::span<const MopField> fields, std::string_view name);
const MopField *mop_FieldAt(std::span<const MopField> fields, int offset, MopType type);
