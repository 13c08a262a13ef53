/*
 * Takes a text of unknown encoding as UTF-8 if it is valid from end to end, and as code page 1252
 * otherwise. One bad sequence decides for the whole text; plain ASCII passes unchanged.
 */
#include "cfiles/base/text/anytext.h"

#include <bit>

#include "cfiles/base/text/text.h"

namespace {

// 0 when none stands there.
std::size_t FirstCharacterLength(std::string_view text) {
  constexpr unsigned kLeastOfLength[] = {0, 0, 0x80, 0x800, 0x10000}, kMost = 0x10FFFF, kSurrogates = 0xD800 >> 11;
  const unsigned lead = static_cast<unsigned char>(text[0]);
  const std::size_t length = std::countl_one(static_cast<unsigned char>(lead));
  if (length == 0) return 1;
  if (length == 1 || length > 4 || length > text.size()) return 0;
  unsigned point = lead & (0x7F >> length);
  for (const unsigned char byte : text.substr(1, length - 1)) {
    if (byte >> 6 != 2) return 0;
    point = point << 6 | (byte & 0x3F);
  }
  // Refuses a point written longer than needed, such as C0 80 for 0, and D800 to DFFF, which all
  // give 0x1B when shifted by 11.
  return point < kLeastOfLength[length] || point > kMost || point >> 11 == kSurrogates ? 0 : length;
}

bool IsUtf8(std::string_view text) {
  while (!text.empty()) {
    const std::size_t length = FirstCharacterLength(text);
    if (length == 0) return false;
    text.remove_prefix(length);
  }
  return true;
}

}  // namespace

// "caf" with a final E9 is not UTF-8, since E9 announces three bytes and only one is left.
std::string anytext_ToUtf8(std::string_view text) { return IsUtf8(text) ? std::string(text) : text_Cp1252ToUtf8(text); }
