// GCodeWords: the words of one line of G-code, each a letter of either case and a number, taken from the front. A
// decimal comma is as good as a point.
//
// Comments, texts in quotes, and the names of programs (behind "%" or in "<>") and their titles are passed over. A
// comment in brackets ends at its matching ")", or else with the line; a semicolon and any other comment character end
// the line. A letter without a number is no word.
#pragma once

#include <optional>
#include <string_view>

struct GCodeWord {
  char letter;  // a capital
  double number;
};

class GCodeWords {
 public:
  GCodeWords(std::string_view line, char comment) : rest(line), commentCharacter(comment) {}

  // The next word; none at the end of the line.
  std::optional<GCodeWord> Next();

  // Whether the line, as far as it was read, has a variable, an expression, a jump, a loop or a call, or shapes the
  // path without naming a place (RNDM=5, ",R5", RP=30). If so, the words don't say what the machine does.
  bool NeedsEvaluation() const { return needsEvaluation; }
  // Whether a word of several letters was met that may change what the numbers beside it mean.
  bool HasUnknownWord() const { return hasUnknownWord; }
  // Whether the axes count from the machine's own zero: behind SUPA.
  bool NamesMachinePlace() const { return namesMachinePlace; }

 private:
  enum class Brackets { Comment, Values };

  bool SkipBrackets(Brackets kind);
  bool SkipBlanks();
  bool IsComputedOn(bool isAssigned, bool isApart) const;
  void SkipFormula();
  void SkipTitle();
  void SkipName(char end);
  std::optional<GCodeWord> TakeWord(bool afterComma);
  std::optional<GCodeWord> TakeLongWord(bool isFirst);
  std::optional<double> TakeNumber();
  std::optional<double> TakeValue(char letter);

  std::string_view rest;
  char commentCharacter;
  bool atStart = true;   // no word yet but the line's number
  bool behindO = false;  // where a title stands, or words that make subprograms, loops and branches
  bool namesEnd = true;  // as far as they were met
  bool needsEvaluation = false, hasUnknownWord = false, namesMachinePlace = false;
};
