// Numbers as the user types and sees them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// A plain decimal number and maybe an exponent; blanks around it don't count. A zero has to begin with the digit 0:
// ".0" and "-0" are numbers half typed.
//
// A comma is taken for the point, as in "0,5", but not where it may part thousands: "12,000" is no number. Before
// exactly three digits only a 0 alone may stand.
std::optional<double> ReadNumberText(std::string_view text);
std::optional<int> ReadIntegerText(std::string_view text);

// For pages that act while the user types: false for a text that is empty or may still become a number, such as "-" or
// ".0". Every other text passes, number or not.
bool IsValidNumberText(std::string_view text);

inline constexpr int kUsualDigits = 6, kAllDigits = 15;

// Without an exponent. What can be written with so many digits is shown whole; of a longer number, such as a third, as
// many as a machinist uses: four decimals, or three digits of a small one.
std::string ShownNumber(double value, int mostDigits = kUsualDigits);

// The decimals of a list of lengths: a #7 drill has 0.2010 inches, and one of 13/64 has 0.2031.
constexpr int LengthDecimals(bool metric) { return metric ? 2 : 4; }
