// The program that reverse post milling reads. Its path lies, in UTF-8, over the end of the operation's cut block.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"

inline constexpr std::size_t kMopLongestProgramPath = 367;  // bytes

// Also of a block that lacks the closing zero.
std::string mop_GetProgramPath(const MopCutParams &cut);
// BadArgument for a path that is too long.
Status mop_SetProgramPath(std::string_view path, MopCutParams &cut);
