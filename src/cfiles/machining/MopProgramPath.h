// The path of the program that reverse post milling reads. It is kept, in UTF-8, in the last bytes of the operation's
// cut block, where other operations have fields.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"

inline constexpr std::size_t kMopLongestProgramPath = 367;  // bytes

// The path, even if the block lacks the closing zero.
std::string mop_GetProgramPath(const MopCutParams &cut);
// BadArgument for a path that is too long.
Status mop_SetProgramPath(std::string_view path, MopCutParams &cut);
