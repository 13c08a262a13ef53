// TransmitLayout: which values a node of some type has in the data, and where those that somebody needs are kept.
//
// Codes of values: u, n, w, d and t are whole numbers, f a real one, c a character, l a truth, p the index of a node, v
// and h a vector, i two numbers and b six.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "kits/transmit/Transmit.h"

inline constexpr int kTransmitFieldCount = static_cast<int>(XField::Values) + 1;

struct TransmitField {
  static constexpr int kOne = 0, kVariable = 1;  // of `count`; any other one is an array of so many

  char code = 'p';
  XField use = XField::None;  // None: nobody needs it
  std::int32_t count = kOne;

  int Numbers() const { return code == 'v' || code == 'h' ? 3 : code == 'i' ? 2 : code == 'b' ? 6 : 1; }
};

class TransmitLayout {
 public:
  // Where a field that is kept lies: among the node's links, or else among its numbers.
  struct Place {
    std::uint32_t offset = 0;
    std::uint8_t numbers = 0;  // that each item takes; 0: the type lacks the field
    char code = 0;
    std::int32_t count = 0;
  };

  TransmitLayout() = default;
  // With the last field a variable one, or none.
  TransmitLayout(XType type, std::vector<TransmitField> fields);

  XType Type() const { return type; }
  const std::vector<TransmitField> &Fields() const { return fields; }
  bool IsVariable() const { return !fields.empty() && fields.back().count == TransmitField::kVariable; }
  const Place &Of(XField field) const { return places[static_cast<std::size_t>(field)]; }

 private:
  XType type = XType::None;
  std::vector<TransmitField> fields;
  std::array<Place, kTransmitFieldCount> places{};
};

// The type's layout when layouts began to be written into the data; null for a type that is younger.
const std::vector<TransmitField> *transmit_BaseLayout(int type);
