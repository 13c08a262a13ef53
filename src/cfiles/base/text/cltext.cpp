#include "cfiles/base/text/cltext.h"

#include <algorithm>
#include <string>

#include "cfiles/base/text/MStr.h"

namespace {

constexpr std::string_view kMotionWords[] = {"GOTO",   "RAPID",  "FEDRAT", "CIRCLE", "GOTO5AX",
                                             "HPARMS", "SPARMS", "HELIX",  "SPIRAL"};

}  // namespace

std::string_view cltext_WithoutComment(std::string_view text) {
  text = text.substr(0, text.find("$$"));
  return text.substr(0, text.find_last_not_of(" \t\r") + 1);
}

bool cltext_IsMotionWord(std::string_view word) { return std::ranges::count(kMotionWords, word) > 0; }

bool cltext_IsMisspeltMotionWord(std::string_view word) {
  std::string_view rest = word;
  std::string meant(MStr_TakeWord(rest));
  MStr_ToUpper(meant);
  return meant != word && (cltext_IsMotionWord(meant) || meant == "CYCLE");
}
