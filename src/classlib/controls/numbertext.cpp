#include "classlib/controls/numbertext.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr char kDigits[] = "0123456789";
constexpr int kThousands = 3;             // digits behind a comma that parts them
constexpr double kRoundingNoise = 1e-12;  // what calculations leave of a zero
constexpr double kLongest = 1e15;         // from here on a field has no room for all digits

// Makes a decimal comma a point. A comma that may part thousands stays, and the text is then no number.
std::string WithPointForComma(std::string_view text) {
  std::string number(MStr_Trimmed(text));
  const std::size_t comma = number.find(',');
  if (comma == number.npos) return number;
  const std::string_view whole(number.data() + number.find_first_not_of("+-"), number.data() + comma);
  const std::size_t decimals = std::min(number.find_first_not_of(kDigits, comma + 1), number.size()) - comma - 1;
  if (decimals != kThousands || whole == "0") number[comma] = '.';
  return number;
}

template <class Value>
std::optional<Value> UnlessHalfTyped(std::optional<Value> value, std::string_view text) {
  return value == 0 && !MStr_Trimmed(text).starts_with('0') ? std::nullopt : value;
}

// Without zeros at the end of its decimals.
std::string PlainText(double value, int decimals) {
  std::string text = text_Fixed(value, std::max(decimals, 0));
  if (decimals > 0) text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

// From the first that is not 0 to the last.
int SignificantDigits(std::string text) {
  std::erase_if(text, [](char character) { return character == '.' || character == '-'; });
  return static_cast<int>(text.find_last_not_of('0') - text.find_first_not_of('0')) + 1;
}

}  // namespace

std::string ShownNumber(double value, int mostDigits) {
  const double size = std::abs(value);
  if (size < kRoundingNoise) return "0";
  if (!(size < kLongest)) return text_Format("%.*g", mostDigits, value);
  const int place = static_cast<int>(std::floor(std::log10(size)));  // of the first digit; 0 for the ones
  const std::string whole = PlainText(value, kAllDigits - 1 - place);
  if (SignificantDigits(whole) <= mostDigits) return whole;
  return PlainText(value, std::max(std::min(4, mostDigits - 1 - place), 2 - place));
}

std::optional<double> ReadNumberText(std::string_view text) {
  return UnlessHalfTyped(text_ParseDouble(WithPointForComma(text)), text);
}
std::optional<int> ReadIntegerText(std::string_view text) { return UnlessHalfTyped(text_ParseInt(text), text); }

bool IsValidNumberText(std::string_view text) {
  const std::string number = WithPointForComma(text);
  if (number.empty()) return false;
  std::string_view rest = number;
  return (number[0] != '.' && number[0] != '-') || text_TakeDouble(rest).value_or(0) != 0;
}
