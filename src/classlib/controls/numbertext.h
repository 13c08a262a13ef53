// Numbers as the user types them.
#pragma once

#include <optional>
#include <string_view>

// A plain decimal number with a "." and maybe an exponent; blanks around it don't count. A zero has to begin with the
// digit 0: ".0" and "-0" are numbers half typed.
std::optional<double> ReadNumberText(std::string_view text);
std::optional<int> ReadIntegerText(std::string_view text);

// For pages that act while the user types: false for a text that is empty or may still become a number, such as "-" or
// ".0". Every other text passes, number or not.
bool IsValidNumberText(std::string_view text);
