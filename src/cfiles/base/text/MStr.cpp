/*
 * Trims, compares and splits 8-bit text by byte value. Bytes from 0x80 up are neither letters nor
 * white space here, so UTF-8 sequences pass whole. The functions that return a view point into the
 * caller's characters, which must outlive it.
 */
#include "cfiles/base/text/MStr.h"

#include <algorithm>

namespace {

bool IsSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

}  // namespace

bool MStr_CopyBefore(std::string_view text, char character, std::string &before) {
  const std::size_t place = text.find(character);
  if (place == text.npos) return false;
  before = text.substr(0, place);
  return true;
}

// When nothing but line ends is there, npos + 1 wraps to 0 and all goes.
void MStr_TrimNewline(std::string &text) { text.erase(text.find_last_not_of("\r\n") + 1); }

char MStr_Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

void MStr_ToUpper(std::string &text) { std::ranges::transform(text, text.begin(), MStr_Upper); }

bool MStr_EqualNoCase(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, MStr_Upper, MStr_Upper);
}

std::string_view MStr_Trimmed(std::string_view text) {
  while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsSpace(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view MStr_TakeWord(std::string_view &text) {
  const auto start = std::find_if_not(text.begin(), text.end(), IsSpace);
  const auto end = std::find_if(start, text.end(), IsSpace);
  // The white space after the word stays: " ab cd" gives "ab" and leaves " cd".
  text = {end, text.end()};
  return {start, end};
}

std::string_view MStr_TakeField(char separator, std::string_view &text) {
  const std::string_view field = text.substr(0, text.find(separator));
  // The minimum covers a missing separator. "a," and "a" both give "a" and leave nothing, so a
  // last empty field doesn't show.
  text.remove_prefix(std::min(field.size() + 1, text.size()));
  return field;
}

int bs_DirPartLength(std::string_view path) { return static_cast<int>(path.find_last_of("\\/") + 1); }

bool bs_HasExtension(std::string_view path, std::string_view extension) {
  // The size test comes first because the subtraction would wrap.
  return path.size() >= extension.size() && MStr_EqualNoCase(path.substr(path.size() - extension.size()), extension);
}
