// GCodeWords: the words of one line of G-code, each a letter of either case and a number, taken from the front.
//
// Comments are passed over. One in brackets ends at its matching ")", or else with the line; a semicolon and any other
// comment character end the line. A letter without a number is no word.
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

  // None at the end of the line.
  std::optional<GCodeWord> Next();

  // Whether a variable, an expression, a jump, a loop or a call was met, a corner that the machine rounds or breaks
  // (RND=5 or ",R5"), or a shift of the zero (TRANS X10) and its like: then the words are not what the machine does.
  bool NeedsEvaluation() const { return needsEvaluation; }
  // Whether the axes count from the machine's own zero: behind SUPA.
  bool NamesMachinePlace() const { return namesMachinePlace; }

 private:
  void SkipComment();
  void SkipBlanks();
  std::optional<GCodeWord> TakeWord(bool afterComma);
  std::optional<double> TakeNumber();
  std::optional<double> TakeValue(char letter);

  std::string_view rest;
  char commentCharacter;
  bool needsEvaluation = false, movesFrame = false, namesMachinePlace = false;
};
