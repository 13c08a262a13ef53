/*
 * Sorts statements of CL text by their first word and brings them into one shape. Each line of a
 * statement goes through cltext_TakeContinuation, which tells whether the next one belongs to it,
 * and the joined text then goes through cltext_UseOwnWords, which changes only its front. The
 * questions about words differ in what they forgive: cltext_IsMotionWord compares exactly, while
 * the others put the word in capitals first.
 */
#include "cfiles/base/text/cltext.h"

#include <algorithm>
#include <string>

#include "cfiles/base/text/MStr.h"

namespace {

constexpr std::string_view kMotionWords[] = {"GOTO",   "RAPID",  "FEDRAT", "CIRCLE", "GOTO5AX",
                                             "HPARMS", "SPARMS", "HELIX",  "SPIRAL"};

constexpr std::string_view kForeignMotionWords[] = {"GODLTA", "GOFWD",  "GOBACK", "GOLFT", "GORGT", "GOUP",
                                                    "GODOWN", "GOHOME", "INDIRV", "TLON",  "TLLFT", "TLRGT"};

constexpr std::string_view kTextWords[] = {"PPRINT", "PARTNO", "PARTNM", "INSERT", "MOPNM"};

// The first match wins, so UNITS/INCHES must stand before UNITS/INCH; the other way round it would
// become MODE/UNIT,1ES.
constexpr std::pair<std::string_view, std::string_view> kOwnWords[] = {{"LOAD/TOOL,", "LOADTL/"},
                                                                       {"UNITS/INCHES", "MODE/UNIT,1"},
                                                                       {"UNITS/INCH", "MODE/UNIT,1"},
                                                                       {"UNITS/MM", "MODE/UNIT,4"}};

// In capitals, and without what may stand around it.
std::string PlainWord(std::string_view line) {
  line = line.substr(0, line.find_first_of("/,"));
  std::string word(MStr_TakeWord(line));
  MStr_ToUpper(word);
  return word;
}

}  // namespace

std::string_view cltext_WithoutComment(std::string_view text) {
  text = text.substr(0, text.find("$$"));
  // For text of blanks alone the search gives npos, and npos + 1 is 0, so the result is empty.
  return text.substr(0, text.find_last_not_of(" \t\r") + 1);
}

bool cltext_IsMotionWord(std::string_view word) { return std::ranges::count(kMotionWords, word) > 0; }

bool cltext_IsForeignMotionWord(std::string_view word) {
  return std::ranges::count(kForeignMotionWords, PlainWord(word)) > 0;
}

bool cltext_IsStop(std::string_view line) {
  const std::string word = PlainWord(cltext_WithoutComment(line));
  return word == "STOP" || word == "OPSTOP";
}

bool cltext_TakeContinuation(std::string_view &line) {
  const std::string_view statement = cltext_WithoutComment(line);
  // A line that is refused stays whole, with its comment; "GOTO/1,2,$ $$ up" becomes "GOTO/1,2,".
  if (!statement.ends_with('$') || std::ranges::count(kTextWords, PlainWord(line)) > 0) return false;
  line = statement.substr(0, statement.size() - 1);
  return true;
}

bool cltext_IsMisspeltMotionWord(std::string_view word) {
  std::string_view rest = word;
  std::string meant(MStr_TakeWord(rest));
  MStr_ToUpper(meant);
  // Only a word that changes when it is taken out and put in capitals counts, so GOTO itself is
  // not misspelt.
  return meant != word && (cltext_IsMotionWord(meant) || meant == "CYCLE");
}

void cltext_UseOwnWords(std::string &statement) {
  const auto words =
      std::ranges::find_if(kOwnWords, [&](const auto &pair) { return statement.starts_with(pair.first); });
  if (words != std::end(kOwnWords)) statement.replace(0, words->first.size(), words->second);
}
