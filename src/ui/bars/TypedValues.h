// What a line of the command line means, by the input mode of the command's step.
//
//   ParseInput("(10, 20, 5)", InputMode::Point).values   // 10, 20, 5
//
// Nothing is refused aloud: what can't be read is left out, and the command judges by the count. A number is digits,
// signs and points alone, and is read as far as it makes sense.
#pragma once

#include <QString>
#include <vector>

enum class InputMode { None = -1, Number = 0, Point = 1, Numbers = 2, MoreNumbers = 3, Points = 4, Pick = 5, Text = 6 };

struct TypedValues {
  static constexpr int kMostValues = 124;

  InputMode lastMode = InputMode::None;  // None after an empty line
  std::vector<double> values;            // the coordinates of points follow one another
  QString text;                          // the whole line, in the mode Text

  int ValueCount() const { return lastMode == InputMode::Text ? 1 : static_cast<int>(values.size()); }
};

TypedValues ParseInput(const QString &line, InputMode mode);
