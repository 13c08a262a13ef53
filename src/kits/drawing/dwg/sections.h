// The sections of a DWG file that its geometry and its unit need, unpacked. All here throws OdError.
#pragma once

#include <cstring>

#include "kits/drawing/reading.h"

enum class Release { R13, R14, R2000, R2004, R2007, R2010, R2013, R2018 };

struct DwgSections {
  Release release{};
  int codePage = kUsualCodePage;
  std::string objects, map, classes, templates, header;
};
DwgSections ReadSections(std::string file);

// $INSUNITS; 0 when the header is missing or damaged, or names none.
int ReadInsertionUnits(const DwgSections &sections);

// To at most `size` bytes.
std::string Unpack2004(std::string_view packed, std::size_t size);
std::string Unpack2007(std::string_view packed, std::size_t size);

std::uint16_t DwgCrc(std::string_view bytes);

// Whole bytes, none beyond the end.
inline std::string_view Piece(std::string_view bytes, std::uint64_t at, std::uint64_t size) {
  RequireSound(at <= bytes.size() && size <= bytes.size() - at);
  return bytes.substr(at, size);
}

template <class Number>
Number NumberAt(std::string_view bytes, std::uint64_t at) {
  Number number;
  std::memcpy(&number, Piece(bytes, at, sizeof number).data(), sizeof number);
  return number;
}

template <class Number = std::uint8_t>
Number Take(std::string_view &bytes) {
  const Number number = NumberAt<Number>(bytes, 0);
  bytes.remove_prefix(sizeof number);
  return number;
}
