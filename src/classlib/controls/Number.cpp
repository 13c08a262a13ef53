#include "classlib/controls/Number.h"

#include <QLineEdit>
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "cfiles/base/text/text.h"
#include "classlib/Language.h"
#include "classlib/controls/NumberField.h"
#include "classlib/controls/numbertext.h"
#include "classlib/forms/Description.h"

namespace {

constexpr double kRoundingNoise = 1e-12;  // in the last digits of a quotient

}  // namespace

double DecimalSum(double a, double b) {
  const double size = std::max(std::abs(a), std::abs(b));
  if (!(size > 0) || !std::isfinite(size)) return a + b;
  const int decimals = kAllDigits - 1 - static_cast<int>(std::ceil(std::log10(size)));
  return text_ParseDouble(text_Format("%.*f", std::max(decimals, 0), a + b)).value_or(a) + 0.0;
}

Bound NoBound() {
  return [](double, double after) { return after; };
}

Bound FloorAt(double value) {
  return [value](double, double after) { return after > 0 ? after : value; };
}

Bound BelowZeroTo(double value) {
  return [value](double, double after) { return after >= 0 ? after : value; };
}

Bound DownWhilePositive() {
  return [](double before, double after) { return after > before || after > 0 ? after : before; };
}

Bound UpTo(double limit, Bound below) {
  return [limit, below](double before, double after) { return after > limit ? limit : below(before, after); };
}

Bound EachWay(Bound down, Bound up) {
  return [down, up](double before, double after) { return (after > before ? up : down)(before, after); };
}

Number &Number::Spin(Arrows spin) {
  arrows = std::move(spin);
  return *this;
}

Number &Number::Precise() {
  digits = kAllDigits;
  return *this;
}

Number &Number::Between(double low, double high) {
  range = Range{low, high};
  return *this;
}

Number &Number::AboveZero() {
  aboveZero = true;
  return *this;
}

Number &Number::OnEdit(Action action) {
  onEdit = std::move(action);
  return *this;
}

Number &Number::OnChange(Action rule) {
  onChange = std::move(rule);
  return *this;
}

Number &Number::TypedInto(std::optional<double> &copy) {
  typedCopy = &copy;
  return *this;
}

Number &Number::TakenWhileTyped() {
  takenWhileTyped = true;
  return *this;
}

QWidget *Number::Create(ControlSite &site) {
  auto *field = new NumberField(digits);
  edit = &field->Edit();
  const void *address = std::visit([](const void *value) { return value; }, member);
  site.Register(id, *edit, address);
  ConnectField(site);
  if (arrows.id != kNoId) {
    const auto onStep = [this, &site](int direction) { site.Stepped([&] { Step(direction); }, onChange); };
    site.RegisterSpin(arrows.id, field->AddArrows(onStep), address);
  }
  return field;
}

void Number::ConnectField(ControlSite &site) {
  QObject::connect(edit, &QLineEdit::textEdited, [this, &site] {
    typed = true;
    if (takenWhileTyped && Read().value_or(0) != 0) site.Left();
    site.Typed(IsValidNumberText(edit->text().toStdString()) ? onEdit : nullptr);
  });
  QObject::connect(edit, &QLineEdit::editingFinished, [this, &site] {
    if (onChange) site.Left();
  });
}

QWidget *Number::Input() const { return edit; }

double Number::Value() const {
  return std::visit([](const auto *value) -> double { return *value; }, member);
}

void Number::SetValue(double value) {
  using Limits = std::numeric_limits<std::int32_t>;
  if (IsInteger()) {
    *std::get<std::int32_t *>(member) =
        static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
  } else {
    *std::get<double *>(member) = value;
  }
}

QString Number::Format(double value) const {
  return QString::fromStdString(ShownNumber(value, IsInteger() ? kAllDigits : digits));
}

void Number::ShowText() {
  if (const QString text = Format(Value()); text != edit->text()) edit->setText(text);  // else the cursor stays
  typed = false;
}

std::optional<double> Number::Read() const {
  if (!typed) return Value();
  const std::string text = edit->text().toStdString();
  return IsInteger() ? std::optional<double>(ReadIntegerText(text)) : ReadNumberText(text);
}

std::optional<QString> Number::Objection(std::optional<double> value) const {
  if (!value && IsInteger()) return NumberedText(61712, "Please enter an integer.");
  if (!value) return NumberedText(61713, "Please enter a number.");
  if (aboveZero && !(*value > 0) && *value != Value()) return tr("Please enter a number above 0.");
  if (!range || (*value >= range->low && *value <= range->high)) return std::nullopt;
  return NumberedText(61715, "Please enter a number between %1 and %2.").arg(Format(range->low), Format(range->high));
}

std::optional<Refusal> Number::TakeText() {
  const std::optional<double> value = Read();
  const std::optional<QString> objection = Objection(value);
  if (!objection) {
    if (typed && typedCopy) *typedCopy = value;
    ruleIsDue |= typed && *value != Value();
    SetValue(*value);
    typed = false;
  } else if (edit->isEnabledTo(edit->window()) && edit->isVisibleTo(edit->parentWidget())) {
    return Refusal{*objection, edit};
  } else {
    ShowText();
  }
  return std::nullopt;
}

void Number::AfterTexts() {
  if (std::exchange(ruleIsDue, false) && onChange) onChange();
}

// One click must not take a tolerance of 0.001 to 0.1, nor below 0. Steps above 1 are of angles and shares.
double Number::StepFor(double value) const {
  double step = arrows.step;
  if (IsInteger() || value == 0 || !std::isfinite(value) || step > 1) return step;
  while (step > std::abs(value) * (1 + kRoundingNoise)) step /= 10;
  return step;
}

void Number::Step(int direction) {
  const double before = Value(), step = StepFor(before);
  const auto after = [&](double by) { return arrows.bound(before, DecimalSum(before, direction * by)); };
  const bool isFine = !IsInteger() && arrows.step <= 1;
  if (!isFine || direction > 0) return SetValue(after(step));
  const double lower = after(step);
  SetValue(lower < before ? lower : std::min(after(step / 10), before));
}
