#include "classlib/controls/numbertext.h"

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

template <class Value>
std::optional<Value> UnlessHalfTyped(std::optional<Value> value, std::string_view text) {
  return value == 0 && !MStr_Trimmed(text).starts_with('0') ? std::nullopt : value;
}

}  // namespace

std::optional<double> ReadNumberText(std::string_view text) { return UnlessHalfTyped(text_ParseDouble(text), text); }
std::optional<int> ReadIntegerText(std::string_view text) { return UnlessHalfTyped(text_ParseInt(text), text); }

bool IsValidNumberText(std::string_view text) {
  text = MStr_Trimmed(text);
  if (text.empty()) return false;
  return (text[0] != '.' && text[0] != '-') || text_TakeDouble(text).value_or(0) != 0;
}
