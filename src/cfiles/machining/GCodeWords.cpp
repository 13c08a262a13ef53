#include "cfiles/machining/GCodeWords.h"

#include <algorithm>
#include <utility>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// What a word of several letters means.
enum class Meaning {
  Unknown,
  Harmless,      // it changes neither the places beside it nor the way there, and as a call it cuts nothing
  MachinePlace,  // the axes beside it count from the machine's own zero
  Radius,        // of an arc
  Corner,        // that the machine rounds or breaks; none at 0
  Angle,         // of a line, a place or a frame
  Flow,          // a jump, a loop or a call, or curves through the places of the lines that follow
  Call,          // of what is named next
};

constexpr std::string_view kHarmless[] = {
    "ADIS",  "ADISPOS",  "BRISK",  "CFC",   "CFIN",  "CFTCP", "COMPCAD", "COMPCURV",    "COMPOF",    "COMPON",   "CTOL",
    "CUT2D", "CYCLE832", "DIAMOF", "DRIVE", "FFWOF", "FFWON", "FGROUP",  "GROUP_BEGIN", "GROUP_END", "KONT",     "LIMS",
    "MSG",   "NORM",     "OTOL",   "SETMS", "SOFT",  "SPOS",  "SPOSA",   "STOPRE",      "TRAFOOF",   "WORKPIECE"};
constexpr std::string_view kCorners[] = {"RND", "RNDM", "CHF", "CHR"}, kAngles[] = {"ANG", "AP", "RP", "RPL"};
constexpr std::string_view kFlowBehindO[] = {"SUB",      "ENDSUB", "CALL",      "RETURN", "IF",
                                             "ELSEIF",   "ELSE",   "ENDIF",     "DO",     "WHILE",
                                             "ENDWHILE", "REPEAT", "ENDREPEAT", "BREAK",  "CONTINUE"};
constexpr std::string_view kFlow[] = {"IF",   "DO",    "WHILE", "FOR",   "LOOP", "REPEAT",  "REPEATB", "CASE",
                                      "GOTO", "GOTOF", "GOTOB", "GOTOC", "CALL", "ASPLINE", "BSPLINE", "CSPLINE"};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsDigitOrPoint(char c) { return IsDigit(c) || c == '.'; }
bool IsLetter(char c) { return MStr_Upper(c) >= 'A' && MStr_Upper(c) <= 'Z'; }
bool BelongsToName(char c) { return IsLetter(c) || c == '_'; }
bool IsOperator(char c) { return c == '+' || c == '-' || c == '*' || c == '/'; }
bool BelongsToFormula(char c) { return BelongsToName(c) || IsDigitOrPoint(c) || IsOperator(c); }
bool NamesAPlace(char letter) { return std::string_view("XYZIJK").find(letter) != std::string_view::npos; }
bool ShapesAMove(char letter) {
  return NamesAPlace(letter) || std::string_view("RFABCUVW").find(letter) != std::string_view::npos;
}

template <std::size_t kCount>
bool IsOneOf(const std::string_view (&words)[kCount], std::string_view name) {
  return std::ranges::any_of(words, [&](std::string_view word) { return MStr_EqualNoCase(word, name); });
}

// The stem is what stands before the name's digits, as in GOTO10.
Meaning MeaningOf(std::string_view name, std::string_view stem) {
  if (IsOneOf(kHarmless, name)) return Meaning::Harmless;
  if (IsOneOf(kCorners, name)) return Meaning::Corner;
  if (IsOneOf(kAngles, name)) return Meaning::Angle;
  if (IsOneOf(kFlow, stem)) return Meaning::Flow;
  if (IsOneOf({"MCALL", "MODIN", "EXTCALL", "PCALL"}, name)) return Meaning::Call;
  if (MStr_EqualNoCase(name, "SUPA")) return Meaning::MachinePlace;
  return MStr_EqualNoCase(name, "CR") ? Meaning::Radius : Meaning::Unknown;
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

bool StartsWithDecimalComma(std::string_view text) { return text.size() > 1 && text[0] == ',' && IsDigit(text[1]); }

bool StartsWithRuns(std::string_view text) {
  return text.size() > 1 && MStr_Upper(text[0]) == 'P' && (IsDigit(text[1]) || text[1] == '=');
}

// Whether a name sets an axis by a variable, as ZR1 sets Z on a control that asks for no "=".
bool NamesVariable(std::string_view name) {
  constexpr std::string_view kAxes = "XYZ", kVariables = "LPQRV";
  return name.size() > 2 && kAxes.find(MStr_Upper(name[0])) != kAxes.npos &&
         kVariables.find(MStr_Upper(name[1])) != kVariables.npos && IsDigit(name[2]);
}

}  // namespace

// Returns whether anything is in them. Texts among values may have brackets of their own.
bool GCodeWords::SkipBrackets(Brackets kind) {
  std::size_t depth = 0;
  bool inText = false, anything = false;
  do {
    const char next = rest.front();
    rest.remove_prefix(1);
    inText ^= kind == Brackets::Values && next == '"';
    anything |= next != ' ' && next != '(' && next != ')';
    if (next == '(' && !inText) ++depth;
    if (next == ')' && !inText) --depth;
  } while (depth > 0 && !rest.empty());
  return anything;
}

// Returns whether there were any.
bool GCodeWords::SkipBlanks() {
  return !TakeWhile([](char c) { return c == ' ' || c == '\t'; }, rest).empty();
}

// Skips a name up to its `end`. If there is no end, it isn't a name: only its first character is skipped, and the line
// isn't searched for an end again.
void GCodeWords::SkipName(char end) {
  const std::size_t length = namesEnd ? rest.find(end, 1) : rest.npos;
  namesEnd = length != rest.npos;
  rest.remove_prefix(namesEnd ? length + 1 : 1);
}

// A sign, digits and a point; an E behind them is the next word, not an exponent.
std::optional<double> GCodeWords::TakeNumber() {
  SkipBlanks();
  const bool negative = !TakeCharacter('+', rest) && TakeCharacter('-', rest);
  SkipBlanks();
  std::string_view digits = TakeWhile(IsDigitOrPoint, rest);
  std::string withPoint;
  if (StartsWithDecimalComma(rest)) {
    rest.remove_prefix(1);
    withPoint.append(digits).append(".").append(TakeWhile(IsDigit, rest));
    digits = withPoint;
  }
  const std::optional<double> number = text_TakeDouble(digits);
  return number && negative ? -*number : number;
}

// Whether a value goes on as a formula. A "*" that ends the line is no product. Behind a blank, "/" begins what the
// operator may skip, unless the value is assigned.
bool GCodeWords::IsComputedOn(bool isAssigned, bool isApart) const {
  if (rest.empty() || !IsOperator(rest.front())) return false;
  const std::size_t next = rest.find_first_not_of(" \t", 1);
  const bool endsLine =
      next == rest.npos || rest[next] == ';' || (!isAssigned && (rest[next] == '(' || rest[next] == commentCharacter));
  if (rest.front() == '/') return isAssigned || !isApart;
  return rest.front() != '*' || !endsLine;
}

void GCodeWords::SkipFormula() {
  const auto goesOn = [](std::string_view run) { return !run.empty() && IsOperator(run.back()); };
  std::string_view run;
  do {
    run = TakeWhile(BelongsToFormula, rest);
    SkipBlanks();
  } while (goesOn(run) || goesOn(rest.substr(0, 1)));
}

// Some controllers write X=5, and so also X=R1 and X=5+2, others X+Q1. Where a number stands before the "=", it only
// tells which one is meant: S1=3000 and M1=3 are for the first spindle, R1=5 sets a variable, X1 is an axis of its own,
// and G159=2 is no G2.
std::optional<double> GCodeWords::TakeValue(char letter) {
  SkipBlanks();
  const bool assigned = TakeCharacter('=', rest);
  const bool isSigned = letter != '\0' && (rest.starts_with('+') || rest.starts_with('-'));
  std::optional<double> number = TakeNumber();
  const bool isApart = SkipBlanks(), isNumbered = !assigned && number && TakeCharacter('=', rest);
  if (isNumbered) number = TakeNumber();
  if (isNumbered) SkipBlanks();
  const bool isAssigned = assigned || isNumbered, isVariable = isNumbered && letter == 'R';
  const bool isComputed = number ? IsComputedOn(isAssigned, isApart) : isAssigned || isSigned;
  if (isComputed && (isVariable || !number)) SkipFormula();
  needsEvaluation |=
      !isVariable && ((isComputed && ShapesAMove(letter)) || (isNumbered && (NamesAPlace(letter) || letter == 'G')));
  return isVariable ? std::nullopt : number;
}

// Takes a word of several letters. Only the radius of an arc is returned: LIMS=3000 is no speed. A name at the start
// may be a subprogram, and is one if the number of its runs follows: DRILL P3.
std::optional<GCodeWord> GCodeWords::TakeLongWord(bool isFirst) {
  using enum Meaning;
  const std::string_view start = rest, stem = TakeWhile(BelongsToName, rest);
  TakeWhile([](char c) { return BelongsToName(c) || IsDigit(c); }, rest);
  const std::string_view name = start.substr(0, start.size() - rest.size());
  const Meaning meaning = MeaningOf(name, stem);
  SkipBlanks();
  if (rest.starts_with(':')) return std::nullopt;  // a label
  if (rest.starts_with('(')) {
    needsEvaluation |= SkipBrackets(Brackets::Values) && meaning != Harmless;
    return std::nullopt;
  }
  const bool callsNext = meaning == Call && !rest.empty() && rest.front() != ';';
  const bool isCalled = isFirst && meaning == Unknown && StartsWithRuns(rest);
  const bool isShape = meaning == Corner || meaning == Angle;
  const std::optional<double> number = TakeValue(isShape || meaning == Radius ? 'R' : '\0');
  needsEvaluation |= meaning == Flow || callsNext || isCalled || NamesVariable(name);
  needsEvaluation |= isShape && number.value_or(0) != 0;
  hasUnknownWord |= meaning == Unknown || meaning == Angle;
  namesMachinePlace |= meaning == MachinePlace;
  return number && meaning == Radius ? std::optional(GCodeWord{'R', *number}) : std::nullopt;
}

// What follows a program's number is its title, unless it makes the lines a subprogram, a loop or a branch.
void GCodeWords::SkipTitle() {
  needsEvaluation |= IsOneOf(kFlowBehindO, TakeWhile(BelongsToName, rest));
  rest = {};
}

// Takes a word from the front. The result is none for letters without a number, and for words that don't count here. An
// L at the start of the line calls a subprogram.
std::optional<GCodeWord> GCodeWords::TakeWord(bool afterComma) {
  const bool isLong = !IsLetter(rest.front()) || (rest.size() > 1 && BelongsToName(rest[1]));
  const char letter = MStr_Upper(rest.front());
  const bool isFirst = atStart;
  atStart = atStart && letter == 'N' && !isLong;
  if (isLong && behindO) {
    SkipTitle();
    return std::nullopt;
  }
  if (isLong) return TakeLongWord(isFirst);
  rest.remove_prefix(1);
  const std::optional<double> number = TakeValue(letter);
  const bool isCorner = afterComma && letter == 'R';
  behindO = letter == 'O';
  needsEvaluation |= number && ((isFirst && letter == 'L') || (isCorner && *number != 0));
  return number && !isCorner ? std::optional(GCodeWord{letter, *number}) : std::nullopt;
}

std::optional<GCodeWord> GCodeWords::Next() {
  for (bool afterComma = false; !rest.empty();) {
    const char next = rest.front();
    if (next == '(') {
      SkipBrackets(Brackets::Comment);
    } else if (next == ';' || next == commentCharacter) {
      rest = {};
    } else if (next == '"' || next == '<') {
      SkipName(next == '<' ? '>' : next);
    } else if (next == '%') {
      TakeWhile([](char c) { return c != ' ' && c != '('; }, rest);
    } else if (BelongsToName(next)) {
      if (const std::optional<GCodeWord> word = TakeWord(std::exchange(afterComma, false))) return word;
    } else {
      needsEvaluation |= next == '#' || next == '[';
      afterComma = next == ',' || (afterComma && next == ' ');
      rest.remove_prefix(1);
    }
  }
  return std::nullopt;
}
