/*
 * Converts between UTF-8 and 16-bit units, one unit at a time. FromUtf8 takes units off the front
 * of its view until that is empty or the text is full; GetAnsi goes by way of GetUtf8.
 */
#include "cfiles/base/text/WideString.h"

#include <bit>

#include "cfiles/base/text/text.h"

namespace {

bool Continues(char byte) { return (byte & 0xC0) == 0x80; }

// Needs a text that isn't empty, and takes at least one byte, which lets the caller's loop end. A
// lead byte takes all continuation bytes behind it, so a wrong number of them gives one "?" for
// the whole run.
char16_t TakeUnit(std::string_view &text) {
  const unsigned char first = text.front();
  std::size_t length = 1;
  while (first >= 0xC0 && length < text.size() && Continues(text[length])) ++length;
  const std::size_t expected = first < 0x80 ? 1 : std::countl_one(first);
  // For C3 A9 the mask is 0x1F, which leaves 3; the next byte makes it 3 << 6 | 0x29, that is
  // 0xE9.
  char16_t unit = first < 0x80 ? first : first & 0x7F >> expected;
  for (const char byte : text.substr(1, length - 1)) unit = unit << 6 | (byte & 0x3F);
  text.remove_prefix(length);
  return length == expected && length <= 3 && !Continues(first) ? unit : u'?';
}

void AppendUtf8(char16_t unit, std::string &text) {
  constexpr char16_t kFirstHalves = 0xD800, kSecondHalves = 0xDC00, kAfterHalves = 0xE000;
  const auto sixBits = [unit](int shift) { return static_cast<char>(0x80 | (unit >> shift & 0x3F)); };
  if (unit < 0x80) {
    text += static_cast<char>(unit);
  } else if (unit < 0x800) {
    text += {static_cast<char>(0xC0 | unit >> 6), sixBits(0)};
  } else if (unit < kFirstHalves || unit >= kAfterHalves) {
    text += {static_cast<char>(0xE0 | unit >> 12), sixBits(6), sixBits(0)};
  } else if (unit < kSecondHalves) {
    // Only the first half of a pair writes, so a pair gives one "?".
    text += '?';
  }
}

}  // namespace

WideString WideString::FromUtf8(std::string_view text) {
  WideString wide;
  while (!text.empty() && wide.units.size() < kLongest) wide.units += TakeUnit(text);
  return wide;
}

std::string WideString::GetUtf8() const {
  std::string text;
  for (const char16_t unit : units) AppendUtf8(unit, text);
  return text;
}

std::string WideString::GetAnsi() const { return text_Utf8ToCp1252(GetUtf8()); }
