/*
 * Turns numbers into text and back, and 8-bit text into UTF-8 and back. Writing tries quick
 * whole-number arithmetic first and leaves to std::to_chars whatever that can't round with
 * certainty. Reading goes through Take, which moves the caller's view past the number only on
 * success; Parse builds on it and refuses anything left over but white space. Both directions of
 * the encoding rest on Utf8OfByte, so they can't disagree.
 */
#include "cfiles/base/text/text.h"

#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <new>

#include "cfiles/base/text/MStr.h"

namespace {

constexpr int kMaxDecimals = 30;
constexpr double kPowersOfTen[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};

// The value as a whole number of its last digit; none where the product's own rounding could decide that digit.
std::optional<std::uint64_t> ScaledDigits(double magnitude, int decimals) {
  constexpr double kLargest = 1e12, kDoubt = 1e-3;  // below kLargest the product is good to 1e-4
  if (decimals >= std::ssize(kPowersOfTen)) return std::nullopt;
  const double scaled = magnitude * kPowersOfTen[decimals];
  // Written as a negation so that NaN is turned away too, before the cast, which is undefined for
  // it.
  if (!(scaled < kLargest)) return std::nullopt;
  const auto whole = static_cast<std::int64_t>(scaled);
  const double rest = scaled - static_cast<double>(whole);
  // 1.236 with 2 decimals gives 123.6 and so 124, but 2.345 gives about 234.5: whether the double
  // lies above or below the half is lost in the product, so the slow way must decide.
  if (std::abs(rest - 0.5) < kDoubt) return std::nullopt;
  return whole + (rest > 0.5);
}

// Fills the buffer from its end: 5 with 2 decimals writes 5, 0, the point, and then the 0 that the
// do loop puts there even when no digits are left, which makes "0.05".
void AppendDigits(std::string &text, bool negative, std::uint64_t digits, int decimals) {
  char buffer[24];
  char *first = std::end(buffer);
  for (int i = 0; i < decimals; ++i, digits /= 10) *--first = static_cast<char>('0' + digits % 10);
  if (decimals > 0) *--first = '.';
  do *--first = static_cast<char>('0' + digits % 10);
  while (digits /= 10);
  if (negative) *--first = '-';
  text.append(first, std::end(buffer) - first);
}

locale_t PlainLocale() {
  static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
  return plain;
}

// from_chars calls a number too small for a double out of range, as it does one that is too large.
bool Underflows(std::string_view number) {
  // The copy is there because strtod_l needs a terminating zero, which a view into a longer text
  // doesn't have.
  return std::abs(strtod_l(std::string(number).c_str(), nullptr, PlainLocale())) < 1;
}

template <class Number>
std::optional<Number> Take(std::string_view &text) {
  const char *first = text.data(), *const last = first + text.size();
  while (first != last && MStr_Trimmed({first, 1}).empty()) ++first;
  // from_chars takes no plus sign, so it is skipped here, except in "+-5", which must stay no
  // number.
  if (last - first > 1 && first[0] == '+' && first[1] != '-') ++first;
  Number value = 0;
  const auto [end, error] = std::from_chars(first, last, value);
  const bool tiny = error == std::errc::result_out_of_range && Underflows({first, end});
  // A tiny number such as 1e-400 passes with the 0 that `value` started with. from_chars also
  // reads "inf" and "nan", hence the test for finite.
  if ((error != std::errc() && !tiny) || !std::isfinite(value)) return std::nullopt;
  text = {end, last};
  return value;
}

template <class Number>
std::optional<Number> Parse(std::string_view text) {
  // Take shortens this function's own copy of the view: "12.5" read as an int gives 12 and leaves
  // ".5", so there is no result.
  const std::optional<Number> value = Take<Number>(text);
  return MStr_Trimmed(text).empty() ? value : std::nullopt;
}

// The bytes 0x80..0x9F; all others, and the five that the code page leaves free, are their own code points.
constexpr char16_t kCp1252Specials[] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                        0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                        0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                        0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// Three bytes are enough, as no code point here goes beyond 0xFFFF: 0x80 stands for 0x20AC and
// becomes E2 82 AC.
std::string Utf8OfByte(unsigned char byte) {
  const unsigned point = byte >= 0x80 && byte < 0xA0 ? kCp1252Specials[byte - 0x80] : byte;
  const auto tail = [](unsigned bits) { return static_cast<char>(0x80 | (bits & 0x3F)); };
  if (point < 0x80) return {static_cast<char>(point)};
  if (point < 0x800) return {static_cast<char>(0xC0 | point >> 6), tail(point)};
  return {static_cast<char>(0xE0 | point >> 12), tail(point >> 6), tail(point)};
}

// Searches for the byte whose UTF-8 is this character, so it needs no second table that would have
// to match the first.
char ByteOfUtf8(std::string_view character) {
  if (static_cast<unsigned char>(character[0]) < 0x80) return character[0];
  for (int byte = 0x80; byte <= 0xFF; ++byte) {
    if (Utf8OfByte(byte) == character) return static_cast<char>(byte);
  }
  return '?';
}

// Needs at least one byte. The result is never 0, even for malformed text, or the loop in
// text_Utf8ToCp1252 would not end.
std::size_t FirstCharacterLength(std::string_view utf8) {
  std::size_t length = 1;
  while ((utf8[0] & 0x80) && length < utf8.size() && (utf8[length] & 0xC0) == 0x80) ++length;
  return length;
}

}  // namespace

void text_AppendFixed(std::string &text, double value, int decimals) {
  decimals = std::clamp(decimals, 0, kMaxDecimals);
  if (const auto digits = ScaledDigits(std::abs(value), decimals)) {
    return AppendDigits(text, std::signbit(value), *digits, decimals);
  }
  // The two bytes beyond the digits and decimals are for the sign and the point, 341 in all at
  // most.
  char buffer[312 + kMaxDecimals];  // the largest double has 309 digits
  text.append(buffer, std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr);
}

std::string text_Fixed(double value, int decimals) {
  std::string text;
  text_AppendFixed(text, value, decimals);
  return text;
}

std::string text_Format(const char *format, ...) {
  char *made = nullptr;
  // Changes the locale of this thread only, and it must be put back before anything here can
  // throw.
  const locale_t users = uselocale(PlainLocale());
  std::va_list arguments;
  va_start(arguments, format);
  const int length = vasprintf(&made, format, arguments);
  va_end(arguments);
  uselocale(users);
  if (length < 0) throw std::bad_alloc();
  // Making the string can throw, and the memory from vasprintf must be freed then too.
  const std::unique_ptr<char, void (*)(void *)> owner(made, std::free);
  return std::string(made, length);
}

std::optional<double> text_TakeDouble(std::string_view &text) { return Take<double>(text); }
std::optional<int> text_TakeInt(std::string_view &text) { return Take<int>(text); }
std::optional<double> text_ParseDouble(std::string_view text) { return Parse<double>(text); }
std::optional<int> text_ParseInt(std::string_view text) { return Parse<int>(text); }

std::string text_Cp1252ToUtf8(std::string_view text) {
  std::string utf8;
  for (const char byte : text) utf8 += Utf8OfByte(byte);
  return utf8;
}

std::string text_Utf8ToCp1252(std::string_view text) {
  std::string bytes;
  while (!text.empty()) {
    const std::size_t length = FirstCharacterLength(text);
    bytes += ByteOfUtf8(text.substr(0, length));
    text.remove_prefix(length);
  }
  return bytes;
}
