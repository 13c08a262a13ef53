// WideString: a text of UTF-16 units, as fonts and CAD files have them. What would pass kLongest units is cut.
#pragma once

#include <string>
#include <string_view>

class WideString {
 public:
  static constexpr std::size_t kLongest = 65535;

  WideString() = default;
  WideString(std::u16string_view text) : units(text.substr(0, kLongest)) {}
  // Bytes that are no UTF-8, and characters beyond one unit, become "?".
  static WideString FromUtf8(std::string_view text);

  int GetLength() const { return units.size(); }
  bool IsEmpty() const { return units.empty(); }
  // 0 outside the text.
  char16_t GetAt(int index) const { return index >= 0 && index < GetLength() ? units[index] : 0; }
  const std::u16string &Units() const { return units; }

  std::string GetUtf8() const;
  // Code page 1252, with "?" for what that lacks.
  std::string GetAnsi() const;

 private:
  std::u16string units;
};
