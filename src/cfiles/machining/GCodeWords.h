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

  // Whether a variable, an expression, a jump, a loop or a call was met: then the words are not what the machine does.
  bool NeedsEvaluation() const { return needsEvaluation; }

 private:
  void SkipComment();
  void SkipBlanks();
  char TakeLetters();
  std::optional<double> TakeNumber();
  std::optional<double> TakeValue(char letter);

  std::string_view rest;
  char commentCharacter;
  bool needsEvaluation = false;
};
