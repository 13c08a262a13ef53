/*
 * Keeps a zero-terminated string at a fixed byte offset in the cut block, past its typed fields.
 */
#include "cfiles/machining/MopProgramPath.h"

#include <cstring>

namespace {

// The text's 367 bytes and the closing zero fill the block's end, so its size must stay 840 bytes.
constexpr std::size_t kStart = sizeof(MopCutParams) - kMopLongestProgramPath - 1;
static_assert(kStart == 472);

}  // namespace

std::string mop_GetProgramPath(const MopCutParams &cut) {
  const char *text = reinterpret_cast<const char *>(&cut) + kStart;
  return {text, strnlen(text, kMopLongestProgramPath)};
}

Status mop_SetProgramPath(std::string_view path, MopCutParams &cut) {
  if (path.size() > kMopLongestProgramPath) return Status::BadArgument;
  char *text = reinterpret_cast<char *>(&cut) + kStart;
  text[path.copy(text, path.size())] = '\0';
  return Status::Ok;
}
