/*
 * Moves one number between a member and its edit field, and steps it by arrows. Create builds the
 * field and wires its signals to the site; ShowText writes the member into the field, and TakeText
 * reads it back, checks it and stores it. The flag typed links the two: it is set by the user's
 * editing and cleared once text and member agree. The bounds are small functions that get the
 * value before and after a step and return the one to keep.
 */
#include "classlib/Number.h"

#include <QLineEdit>
#include <algorithm>
#include <cmath>
#include <limits>

#include "cfiles/base/text.h"
#include "classlib/Language.h"
#include "classlib/NumberField.h"
#include "classlib/numbertext.h"

namespace {

constexpr int kPreciseDigits = 15;

// The sum as it is on paper. In binary 0.3 - 0.1 - 0.1 - 0.1 is not 0, and the rest would slip past a bound.
double DecimalSum(double a, double b) {
  const double size = std::max(std::abs(a), std::abs(b));
  // Zero and infinity go around log10, whose result could not be cast to int.
  if (!(size > 0) || !std::isfinite(size)) return a + b;
  // For 0.3 - 0.1 the size is 0.3, log10 rounds up to 0, and 14 decimals turn 0.19999999999999998
  // into 0.2.
  const int decimals = kPreciseDigits - 1 - static_cast<int>(std::ceil(std::log10(size)));
  return text_ParseDouble(text_Format("%.*f", std::max(decimals, 0), a + b)).value_or(a) + 0.0;
}

}  // namespace

Bound NoBound() {
  return [](double, double after) { return after; };
}

// The test is against zero, not against value: with FloorAt(1) a step to 0.5 stays, while one to 0
// or -2 gives 1.
Bound FloorAt(double value) {
  return [value](double, double after) { return after > 0 ? after : value; };
}

Bound BelowZeroTo(double value) {
  return [value](double, double after) { return after >= 0 ? after : value; };
}

// A step down that would reach zero or less is dropped whole: in steps of 2, 5 goes to 3, then 1,
// and stays there.
Bound DownWhilePositive() {
  return [](double before, double after) { return after > before || after > 0 ? after : before; };
}

Bound UpTo(double limit, Bound below) {
  return [limit, below](double before, double after) { return after > limit ? limit : below(before, after); };
}

Number &Number::Spin(int arrowsId, double stepSize, Bound keep, Action afterStep) {
  arrows = Arrows{arrowsId, stepSize, std::move(keep), std::move(afterStep)};
  return *this;
}

Number &Number::Precise() {
  digits = kPreciseDigits;
  return *this;
}

Number &Number::Between(double low, double high) {
  range = Range{low, high};
  return *this;
}

Number &Number::OnEdit(Action action) {
  onEdit = std::move(action);
  return *this;
}

Number &Number::OnLeave(Action action) {
  onLeave = std::move(action);
  return *this;
}

QWidget *Number::Create(ControlSite &site) {
  auto *field = new NumberField(digits);
  edit = &field->Edit();
  site.Register(id, *edit);
  ConnectField(site);
  if (arrows) {
    const auto onStep = [this, &site](int direction) { site.Stepped([&] { Step(direction); }, arrows->followUp); };
    site.Register(arrows->id, field->AddArrows(onStep));
  }
  return field;
}

void Number::ConnectField(ControlSite &site) {
  const auto isReady = [this] { return IsValidNumberText(edit->text().toStdString()); };
  QObject::connect(edit, &QLineEdit::textEdited, [=, this, &site] {
    typed = true;
    // Qt sends textEdited for the user's input only, not for setText, so ShowText does not mark
    // the field as typed. A half-written number still reaches the site, but without its follow-up.
    site.Typed(isReady() ? onEdit : nullptr);
  });
  QObject::connect(edit, &QLineEdit::editingFinished, [=, this, &site] {
    if (onLeave && isReady()) site.Left(onLeave);
  });
}

QWidget *Number::Input() const { return edit; }

double Number::Value() const {
  return std::visit([](const auto *value) -> double { return *value; }, member);
}

void Number::SetValue(double value) {
  using Limits = std::numeric_limits<std::int32_t>;
  // Clamped before the cast, since converting a double beyond the int range is undefined.
  if (IsInteger()) {
    *std::get<std::int32_t *>(member) =
        static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
  } else {
    *std::get<double *>(member) = value;
  }
}

QString Number::Format(double value) const {
  // Integers ignore digits: at 6 digits, 1234567 would appear as 1.23457e+06.
  return text_Format("%.*g", IsInteger() ? kPreciseDigits : digits, value + 0.0).c_str();  // + 0.0: never "-0"
}

void Number::ShowText() {
  edit->setText(Format(Value()));
  typed = false;
}

std::optional<double> Number::Read() const {
  // An untouched field gives the member itself, because the shown text may be rounded.
  if (!typed) return Value();
  const std::string text = edit->text().toStdString();
  return IsInteger() ? std::optional<double>(ReadIntegerText(text)) : ReadNumberText(text);
}

std::optional<QString> Number::Refusal(std::optional<double> value) const {
  if (!value && IsInteger()) return NumberedText(61712, "Please enter an integer.");
  if (!value) return NumberedText(61713, "Please enter a number.");
  if (!range || (*value >= range->low && *value <= range->high)) return std::nullopt;
  return NumberedText(61715, "Please enter a number between %1 and %2.")
      .arg(range->low, 0, 'g', kPreciseDigits)
      .arg(range->high, 0, 'g', kPreciseDigits);
}

std::optional<QString> Number::TakeText() {
  const std::optional<double> value = Read();
  const std::optional<QString> refusal = Refusal(value);
  if (!refusal) {
    SetValue(*value);
    // A field that is disabled or hidden can't be corrected by the user, so its text is replaced
    // by the member instead of being refused. Visibility is asked only up to the parent, so a
    // field on a tab at the back still counts.
    typed = false;
  } else if (edit->isEnabledTo(edit->window()) && edit->isVisibleTo(edit->parentWidget())) {
    return refusal;
  } else {
    ShowText();
  }
  return std::nullopt;
}

void Number::Step(int direction) { SetValue(arrows->bound(Value(), DecimalSum(Value(), direction * arrows->step))); }
