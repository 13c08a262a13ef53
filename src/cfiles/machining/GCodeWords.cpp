#include "cfiles/machining/GCodeWords.h"

#include <algorithm>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// What follows an O word in a program with a flow of its own, and the jump that needs none.
constexpr std::string_view kFlowWords[] = {"SUB",    "ENDSUB",    "CALL",  "RETURN",  "IF",       "ELSEIF",
                                           "ELSE",   "ENDIF",     "DO",    "WHILE",   "ENDWHILE", "GOTO",
                                           "REPEAT", "ENDREPEAT", "BREAK", "CONTINUE"};

bool IsLetter(char c) { return MStr_Upper(c) >= 'A' && MStr_Upper(c) <= 'Z'; }
bool IsDigitOrPoint(char c) { return (c >= '0' && c <= '9') || c == '.'; }
bool IsOperator(char c) { return c == '+' || c == '-' || c == '*' || c == '/'; }
bool ShapesAMove(char letter) { return std::string_view("XYZIJKRF").find(letter) != std::string_view::npos; }

bool IsFlowWord(std::string_view letters) {
  return std::ranges::any_of(kFlowWords, [&](std::string_view word) { return MStr_EqualNoCase(word, letters); });
}

bool TakeCharacter(char character, std::string_view &text) {
  if (!text.starts_with(character)) return false;
  text.remove_prefix(1);
  return true;
}

template <class Predicate>
std::string_view TakeWhile(Predicate &&belongs, std::string_view &text) {
  const std::string_view run(text.begin(), std::ranges::find_if_not(text, belongs));
  text.remove_prefix(run.size());
  return run;
}

}  // namespace

void GCodeWords::SkipComment() {
  std::size_t depth = 0;
  do {
    if (rest.front() == '(') ++depth;
    if (rest.front() == ')') --depth;
    rest.remove_prefix(1);
  } while (depth > 0 && !rest.empty());
}

void GCodeWords::SkipBlanks() {
  TakeWhile([](char c) { return c == ' ' || c == '\t'; }, rest);
}

// Of several only the last can have a number.
char GCodeWords::TakeLetters() {
  const std::string_view letters = TakeWhile(IsLetter, rest);
  needsEvaluation |= letters.size() > 1 && IsFlowWord(letters);
  return MStr_Upper(letters.back());
}

// A sign, digits and a point; an E behind them is the next word, not an exponent.
std::optional<double> GCodeWords::TakeNumber() {
  SkipBlanks();
  const bool negative = !TakeCharacter('+', rest) && TakeCharacter('-', rest);
  SkipBlanks();
  std::string_view digits = TakeWhile(IsDigitOrPoint, rest);
  const std::optional<double> number = text_TakeDouble(digits);
  return number && negative ? -*number : number;
}

// Some controllers write X=5, and so also X=R1 and X=5+2.
std::optional<double> GCodeWords::TakeValue(char letter) {
  SkipBlanks();
  const bool assigned = TakeCharacter('=', rest);
  const std::optional<double> number = TakeNumber();
  const bool computed = number ? !rest.empty() && IsOperator(rest.front()) : assigned;
  needsEvaluation |= computed && ShapesAMove(letter);
  return number;
}

std::optional<GCodeWord> GCodeWords::Next() {
  while (!rest.empty()) {
    const char next = rest.front();
    if (next == '(') {
      SkipComment();
    } else if (next == ';' || next == commentCharacter) {
      rest = {};
    } else if (IsLetter(next)) {
      const char letter = TakeLetters();
      if (const std::optional<double> number = TakeValue(letter)) return GCodeWord{letter, *number};
    } else {
      needsEvaluation |= next == '#' || next == '[';
      rest.remove_prefix(1);
    }
  }
  return std::nullopt;
}
