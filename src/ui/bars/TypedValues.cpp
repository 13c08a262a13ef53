/*
 * Turns a typed line into numbers or text, as the input mode asks. The readers build on one
 * another: points use the list reader, which uses ParseNumber, and they append to one vector that
 * ParseNumber alone keeps within kMostValues. A mode without a reader, such as Pick, gives back
 * just the mode.
 */
#include "ui/bars/TypedValues.h"

#include <algorithm>

#include "cfiles/base/text/text.h"

namespace {

constexpr int kLongestNumber = 31;

using Values = std::vector<double>;

// A token that is refused adds nothing, so later values move up: "1,x,3" gives 1 and 3. One that
// has only allowed characters but no number for text_TakeDouble counts as 0.
void ParseNumber(QStringView token, Values &values) {
  const auto fits = [](QChar character) { return QStringView(u"0123456789+-.").contains(character); };
  if (token.isEmpty() || token.size() > kLongestNumber || !std::ranges::all_of(token, fits)) return;
  const std::string digits = token.toString().toStdString();
  std::string_view rest = digits;
  if (std::ssize(values) < TypedValues::kMostValues) values.push_back(text_TakeDouble(rest).value_or(0));
}

// Two commas in a row end it.
void ParseNumberList(QStringView text, Values &values) {
  for (const QStringView item : text.trimmed().split(',')) {
    // Tested before trimming, so an item of spaces is skipped and does not end the list: "1, ,3"
    // gives 1 and 3, but "1,,3" gives 1.
    if (item.isEmpty()) return;
    ParseNumber(item.trimmed(), values);
  }
}

// Gives what follows the point; nothing when there is none.
QStringView ParsePoint(QStringView text, Values &values) {
  const qsizetype open = text.indexOf('('), close = text.indexOf(')');
  // close is -1 when there is no ')', so this also refuses a point that is not closed.
  if (open < 0 || close < open) return {};
  ParseNumberList(text.sliced(open + 1, close - open - 1), values);
  return text.sliced(close + 1);
}

// Each turn starts at the next '(', so anything between the points is passed over: "(1,2) (3,4)"
// gives 1, 2, 3, 4. The loop ends because ParsePoint returns a shorter rest, or nothing for an
// unclosed point.
void ParsePointList(QStringView text, Values &values) {
  while (text.contains('(')) text = ParsePoint(text.sliced(text.indexOf('(')), values);
}

}  // namespace

TypedValues ParseInput(const QString &line, InputMode mode) {
  TypedValues typed{.lastMode = mode};
  switch (mode) {
    case InputMode::Number: ParseNumber(line, typed.values); break;
    case InputMode::Point: ParsePoint(line, typed.values); break;
    case InputMode::Numbers:
    case InputMode::MoreNumbers: ParseNumberList(line, typed.values); break;
    case InputMode::Points: ParsePointList(line, typed.values); break;
    case InputMode::Text: typed.text = line; break;
    default: break;
  }
  return typed;
}
