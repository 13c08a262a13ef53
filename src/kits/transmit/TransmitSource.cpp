/*
 * Takes one value after another off the front of the bytes, from text or from binary of either
 * byte order, which the constructor tells by the first characters. The bytes are viewed, not
 * copied, so they must outlive the source. After a failure the reads give 0 or nothing and take no
 * more, so callers may read on and ask once at the end.
 */
#include "kits/transmit/TransmitSource.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

constexpr std::string_view kHeaderStart = "**", kHeaderEnd = "**END_OF_HEADER";
constexpr double kNotSet = -3.14158e13;
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
// From this index on, binary data use two short numbers instead of one.
constexpr int kIndexBase = 32767;

std::string_view AfterHeader(std::string_view bytes) {
  if (!bytes.starts_with(kHeaderStart)) return bytes;
  // A header without its end leaves nothing, which the constructor then refuses.
  const std::size_t lastLine = bytes.find(kHeaderEnd);
  const std::size_t end = bytes.find('\n', lastLine);
  return lastLine == bytes.npos || end == bytes.npos ? std::string_view() : bytes.substr(end + 1);
}

bool IsLineEnd(char c) { return c == '\n' || c == '\r'; }

}  // namespace

TransmitSource::TransmitSource(std::string_view bytes) : rest(AfterHeader(bytes)) {
  using namespace std::string_view_literals;
  if (rest.starts_with('T')) {
    rest.remove_prefix(1);
  } else if (rest.starts_with("PS\0\0"sv)) {
    form = Form::BigEndian;
    rest.remove_prefix(4);
  } else if (rest.starts_with("PS\0\1"sv) && rest.size() >= 7) {
    form = rest[4] == 1 ? Form::LittleEndian : Form::BigEndian;
    rest.remove_prefix(7);
  } else if (rest.starts_with('B')) {
    form = Form::LittleEndian;
    titleCode = 'd';
    rest.remove_prefix(1);
  } else {
    Fail();
  }
}

// Binary.

template <class Number>
Number TransmitSource::Binary() {
  Number number{};
  if (rest.size() < sizeof number) Fail();
  if (!sound) return number;
  char bytes[sizeof number];
  std::memcpy(bytes, rest.data(), sizeof number);
  rest.remove_prefix(sizeof number);
  const bool asHere = (form == Form::LittleEndian) == (std::endian::native == std::endian::little);
  // The value may lie at any address, so it is turned round in a copy.
  if (!asHere) std::reverse(std::begin(bytes), std::end(bytes));
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

std::int32_t TransmitSource::BinaryIndex() {
  const int low = Binary<std::int16_t>();
  // Indices are stored one higher: 5 means 4. A negative number says that a second follows: -3 and
  // 2 give 32767 * 2 + 3 - 1 = 65536.
  if (low > 0) return low - 1;
  const int high = Binary<std::int16_t>();
  if (low == 0 || high < 0) Fail();
  return sound ? kIndexBase * high - low - 1 : 0;
}

// Text.

void TransmitSource::SkipLineEnds() {
  while (!rest.empty() && IsLineEnd(rest.front())) rest.remove_prefix(1);
}

char TransmitSource::TextCharacter() {
  // Lines may break anywhere, even within a number: "12", a line end and "34 " are 1234.
  SkipLineEnds();
  if (rest.empty()) Fail();
  if (!sound) return 0;
  const char c = rest.front();
  rest.remove_prefix(1);
  return c;
}

// Exactly one blank ends it, but none follows a '?'.
std::string_view TransmitSource::TextNumber() {
  std::size_t length = 0;
  for (char c = TextCharacter(); c != ' ' && sound; c = TextCharacter()) {
    word[length++] = c;
    if (c == '?' && length == 1) break;
    // When the buffer is full the failure ends the loop, before anything is written behind it.
    if (length == sizeof word) Fail();
  }
  // The view is into the buffer, and holds only until the next number.
  return {word, sound ? length : 0};
}

// Both.

std::int32_t TransmitSource::Integer(char code) {
  if (form != Form::Text) {
    switch (code) {
      case 'u': return Binary<std::uint8_t>();
      case 'n':
      case 'w': return Binary<std::int16_t>();
      case 'p': return BinaryIndex();
      default: return Binary<std::int32_t>();
    }
  }
  const std::string_view text = TextNumber();
  std::int32_t number = 0;
  // An unset whole number or link is 0, not NaN.
  if (text == "?") return 0;
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  if (error != std::errc() || end != text.end()) Fail();
  return sound ? number : 0;
}

double TransmitSource::Real() {
  double number = 0;
  if (form == Form::Text) {
    const std::string_view text = TextNumber();
    if (text == "?") return kNaN;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end()) Fail();
  } else {
    number = Binary<double>();
    if (number == kNotSet) return kNaN;
  }
  // from_chars also accepts "inf" and "nan", and binary can hold both.
  if (!std::isfinite(number)) Fail();
  return sound ? number : 0;
}

char TransmitSource::Character() {
  if (form != Form::Text) return Binary<char>();
  if (blanksLeft > 0) {
    --blanksLeft;
    return ' ';
  }
  const char c = TextCharacter();
  if (c != '\\') return c;
  switch (TextCharacter()) {
    case '\\': return '\\';
    case '0': return '\0';
    case 'n': return '\n';
    case 'r': return '\r';
    // Nine blanks are packed into one escape: this call gives the first, the next eight the
    // others.
    case '9': blanksLeft = 8; return ' ';
    default: Fail(); return 0;
  }
}

// In text anything but 'T' is false, also a '?'.
bool TransmitSource::Truth() { return form == Form::Text ? TextCharacter() == 'T' : Binary<char>() != 0; }

bool TransmitSource::StartsVector() {
  // In binary each of the three numbers has its own mark for "not set", which Real finds.
  if (form != Form::Text) return true;
  SkipLineEnds();
  if (!rest.starts_with('?')) return true;
  rest.remove_prefix(1);
  return false;
}

std::string TransmitSource::Title() { return Characters(Integer(titleCode)); }

std::string TransmitSource::Characters(int count) {
  if (count < 0 || static_cast<std::size_t>(count) > BytesLeft()) Fail();
  std::string characters;
  // In text escapes are not resolved here, as they are in Character.
  for (int i = 0; i < count && sound; ++i) characters += form == Form::Text ? TextCharacter() : Binary<char>();
  return characters;
}
