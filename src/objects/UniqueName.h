// The names of layers and of coordinate systems, which are unique whatever their case.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "objects/MObject.h"

// In the part file, the closing zero included.
inline constexpr int kUniqueNameBytes = 129;

// Equal but for case and for blanks at the ends.
bool names_Match(std::string_view a, std::string_view b);

// `wanted`, trimmed and cut to fit. When that is taken it gets "(n)" behind it: n is how many names are that one or
// it followed by "(...)", or else the next number that is free. Top, Top(1), Top(2).
std::string names_MakeUnique(std::string_view wanted, const std::vector<std::string_view> &taken);

// "Line", "Arc", "Mesh" and so on, in the user's language, as UTF-8.
std::string objects_KindName(KindFlags kind);
