#include "cfiles/machining/GCodeWords.h"

#include <algorithm>
#include <utility>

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

// Corners that the machine rounds or breaks, and lines that it ends at their angle.
constexpr std::string_view kCornerWords[] = {"RND", "RNDM", "CHF", "CHR", "ANG"};

// With a value they shift, turn, scale or mirror all that follows; alone they end that.
constexpr std::string_view kFrameWords[] = {"TRANS", "ROT", "SCALE", "MIRROR", "ATRANS", "AROT", "ASCALE", "AMIRROR"};

template <std::size_t kCount>
bool IsOneOf(const std::string_view (&words)[kCount], std::string_view letters) {
  return std::ranges::any_of(words, [&](std::string_view word) { return MStr_EqualNoCase(word, letters); });
}

// Longer words have meanings of their own, as LIMS=3000 is no speed. But CR is the radius of an arc, and one that ends
// as a rotary axis or a number of turns may be what it looks like.
bool CountsByLastLetter(std::string_view letters) {
  constexpr std::string_view kDoubtful = "ABCP";
  const bool isDoubtful = kDoubtful.find(MStr_Upper(letters.back())) != kDoubtful.npos;
  return MStr_EqualNoCase(letters, "CR") || isDoubtful;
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

// A sign, digits and a point; an E behind them is the next word, not an exponent.
std::optional<double> GCodeWords::TakeNumber() {
  SkipBlanks();
  const bool negative = !TakeCharacter('+', rest) && TakeCharacter('-', rest);
  SkipBlanks();
  std::string_view digits = TakeWhile(IsDigitOrPoint, rest);
  const std::optional<double> number = text_TakeDouble(digits);
  return number && negative ? -*number : number;
}

// Some controllers write X=5, and so also X=R1 and X=5+2. In S1=3000 and M1=3 the first number is that of the spindle.
std::optional<double> GCodeWords::TakeValue(char letter) {
  SkipBlanks();
  const bool assigned = TakeCharacter('=', rest);
  std::optional<double> number = TakeNumber();
  if (!assigned && (letter == 'S' || letter == 'M') && TakeCharacter('=', rest)) number = TakeNumber();
  const bool computed = number ? !rest.empty() && IsOperator(rest.front()) : assigned;
  needsEvaluation |= computed && ShapesAMove(letter);
  return number;
}

// None for letters without a number, and for words that don't count here. A corner of 0 is none, but an angle of 0 is
// one.
std::optional<GCodeWord> GCodeWords::TakeWord(bool afterComma) {
  const std::string_view letters = TakeWhile(IsLetter, rest);
  const char letter = MStr_Upper(letters.back());
  const bool isLong = letters.size() > 1, isAngle = isLong && MStr_EqualNoCase(letters, "ANG");
  const bool isCorner = isLong ? IsOneOf(kCornerWords, letters) : afterComma && letter == 'R';
  const std::optional<double> number = TakeValue(isCorner ? 'R' : letter);
  needsEvaluation |= isLong && IsOneOf(kFlowWords, letters);
  movesFrame |= isLong && IsOneOf(kFrameWords, letters);
  namesMachinePlace |= MStr_EqualNoCase(letters, "SUPA");
  needsEvaluation |= number && (movesFrame || isAngle || (isCorner && *number != 0));
  if (!number || isCorner || (isLong && !CountsByLastLetter(letters))) return std::nullopt;
  return GCodeWord{letter, *number};
}

std::optional<GCodeWord> GCodeWords::Next() {
  for (bool afterComma = false; !rest.empty();) {
    const char next = rest.front();
    if (next == '(') {
      SkipComment();
    } else if (next == ';' || next == commentCharacter) {
      rest = {};
    } else if (IsLetter(next)) {
      if (const std::optional<GCodeWord> word = TakeWord(std::exchange(afterComma, false))) return word;
    } else {
      needsEvaluation |= next == '#' || next == '[';
      afterComma = next == ',' || (afterComma && next == ' ');
      rest.remove_prefix(1);
    }
  }
  return std::nullopt;
}
