// Number: the field of a double or an integer member, with its spin.
//
//   Number(1074, distance).Spin(1435, 0.1, FloorAt(0.1))
//
// Only a text that the user changed is read back, so a member that nobody touched keeps every bit. A text that is no
// number (numbertext.h) is refused; in a disabled or hidden field it goes back to the member's value instead.
#pragma once

#include <cstdint>
#include <variant>

#include "classlib/controls/Control.h"
#include "classlib/controls/numbertext.h"

class QLineEdit;

// The sum as it is on paper. In binary 0.3 - 0.1 - 0.1 - 0.1 is not 0, and the rest would slip past a bound.
double DecimalSum(double a, double b);

// The bound of a spin: from the value before and after a step to the value kept.
using Bound = std::function<double(double before, double after)>;

Bound NoBound();
// A result that is not above 0 becomes `value`.
Bound FloorAt(double value);
// A result below 0 becomes `value`; 0 itself stays.
Bound BelowZeroTo(double value);
// A step down that would not stay above 0 is not made.
Bound DownWhilePositive();
// A result above `limit` becomes the limit; `below` decides on all others.
Bound UpTo(double limit, Bound below);

// Each arrow has its own bound, so a value that was typed beyond one of them moves by a step towards it.
Bound EachWay(Bound down, Bound up = NoBound());

// The spin of a field, for groups that are told theirs. A value smaller than the step moves by a finer one, and an
// arrow down never makes a value larger.
struct Arrows {
  int id = kNoId;  // without one there is no spin
  double step = 0;
  Bound bound = EachWay(FloorAt(step));
};

class Number : public Control {
 public:
  Number(int controlId, double &value) : id(controlId), member(&value) {}
  Number(int controlId, std::int32_t &value) : id(controlId), member(&value) {}

  // Arrows with an id of their own: they are enabled apart from the field. The keys Up and Down press them too.
  Number &Spin(Arrows spin);
  Number &Spin(int arrowsId, double stepSize, Bound keep) { return Spin({arrowsId, stepSize, std::move(keep)}); }
  // The usual spin of a positive length: a result that is not above 0 becomes the step.
  Number &PositiveSpin(int arrowsId, double stepSize) { return Spin(arrowsId, stepSize, FloorAt(stepSize)); }
  // Shows all digits that it has (numbertext.h).
  Number &Precise();
  // Refuses what lies outside.
  Number &Between(double low, double high);
  // Refuses 0 and less, but for what the member had.
  Number &AboveZero();

  // For pages that act at once: after each key that leaves a text which passes IsValidNumberText, the page's texts are
  // taken and, if none is refused, `action` runs.
  Number &OnEdit(Action action);
  // For a value that others depend on: `rule` runs after a step, and once a new value has been taken from the text,
  // which is when the field is left at the latest. It may change any member and show them.
  Number &OnChange(Action rule);
  // A value that the user types also goes here, and stays when the program changes the member.
  Number &TypedInto(std::optional<double> &copy);
  // The text is also taken after each key that makes it a number other than 0.
  Number &TakenWhileTyped();

  QWidget *Create(ControlSite &site) override;
  void ShowText() override;
  std::optional<Refusal> TakeText() override;
  void AfterTexts() override;
  QWidget *Input() const override;

 private:
  struct Range {
    double low, high;
  };

  bool IsInteger() const { return std::holds_alternative<std::int32_t *>(member); }
  double Value() const;
  void SetValue(double value);
  QString Format(double value) const;
  std::optional<double> Read() const;
  std::optional<QString> Objection(std::optional<double> value) const;
  double StepFor(double value) const;
  void Step(int direction);
  void ConnectField(ControlSite &site);

  int id;
  std::variant<double *, std::int32_t *> member;
  int digits = kUsualDigits;
  Arrows arrows;
  std::optional<Range> range;
  bool aboveZero = false;
  Action onEdit, onChange;
  std::optional<double> *typedCopy = nullptr;
  bool takenWhileTyped = false;
  bool ruleIsDue = false;
  QLineEdit *edit = nullptr;
  // Since the text was last shown or taken. The edit's own flag counts undo steps, and misses a text typed after an
  // undo.
  bool typed = false;
};
