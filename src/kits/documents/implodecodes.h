// The codes of imploded data: the length of each symbol's code, as one hexadecimal digit.
#pragma once

#include <string_view>

inline constexpr std::string_view kLiteralCodeLengths =
    "bcccccccc87cc7ccccccccccccdccccc4a8caca87789767876777787788cb79b"
    "c676657886b967667b66679899b8b9c8c566656665b756556a55558788abbccc"
    "ddddddddddddddddddddddddddddddddddddddddddddddddcccccccccccccccc"
    "ccccccccccccccccccccccccccccccccdcdddcdddcddddcdddcccddddddddddd";
inline constexpr std::string_view kLengthCodeLengths = "2333444555566677";
inline constexpr std::string_view kDistanceCodeLengths =
    "2445555666666666666666777777777777777777777777778888888888888888";

constexpr int CodeLength(std::string_view lengths, int symbol) {
  const char digit = lengths[symbol];
  return digit <= '9' ? digit - '0' : digit - 'a' + 10;
}

// The lengths that a symbol of the second code stands for: from the base on, by so many further bits.
struct LengthRange {
  int base, extraBits;
};
inline constexpr LengthRange kLengthRanges[] = {{3, 0},  {2, 0},  {4, 0},   {5, 0},  {6, 0},  {7, 0},
                                                {8, 0},  {9, 0},  {10, 1},  {12, 2}, {16, 3}, {24, 4},
                                                {40, 5}, {72, 6}, {136, 7}, {264, 8}};
inline constexpr int kLengthOfEnd = 519;
