// Runs a verb of lab, as a developer would: RunLab("mesh", {"part.stl", "info"}).out
#pragma once

#include "support/files.h"

inline Outcome RunLab(const std::string &verb, std::vector<std::string> words) {
  words.insert(words.begin(), {ProgramPath("lab"), verb});
  return RunProgram(words);
}
