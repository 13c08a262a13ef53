/*
 * Makes the Qt widgets for labels, choices, sliders and buttons, and ties the inputs to the page's
 * members. Create builds a widget and connects its signal, whose handler passes the change and its
 * follow-up to the site. ShowChoice goes the other way and sets the widget from the member. It
 * relies on the widget pointer that Create stores, so Create must run first.
 */
#include "classlib/controls/controls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <algorithm>
#include <cmath>

#include "classlib/controls/widgets.h"
#include "classlib/look/Look.h"

namespace {

constexpr int kTenths = 10;
constexpr int kWidestItem = 30;  // in characters; a name from a file must not stretch the page

}  // namespace

QWidget *Label::Create(ControlSite &) { return new FollowingLabel(text); }

QWidget *Note::Create(ControlSite &) {
  auto *label = new QLabel(text);
  label->setTextFormat(Qt::PlainText);
  return label;
}

QWidget *UnitLabel::Create(ControlSite &) { return new TrailingLabel(text); }

QWidget *Heading::Create(ControlSite &) { return new RuledHeading(text); }

Option &Option::AlsoWhile(std::function<bool()> condition) {
  standsIn = std::move(condition);
  return *this;
}

QWidget *Option::Create(ControlSite &site) {
  widget = new QRadioButton(text);
  site.Register(id, *widget, member.Address());
  site.JoinOptions(member.Address(), *widget);
  // Unlike toggled, clicked isn't emitted when code sets the state, so ShowChoice can't set off a
  // write.
  QObject::connect(widget, &QAbstractButton::clicked,
                   [this, &site] { site.Clicked([this] { member.Set(code); }, followUp); });
  return widget;
}

// A condition that stands in only affects what is shown; the member keeps its code.
void Option::ShowChoice() { SetChosen(*widget, member.Get() == code || (standsIn && standsIn())); }
QWidget *Option::Input() const { return widget; }

Check &Check::AnyCode() {
  anyCode = true;
  return *this;
}

Check &Check::Bit(int value) {
  bit = value;
  // Without this, ShowChoice would reset a member such as 8 to 0 and lose the other bits.
  return AnyCode();
}

QWidget *Check::Create(ControlSite &site) {
  widget = new QCheckBox(text);
  site.Register(id, *widget, member.Address());
  QObject::connect(widget, &QAbstractButton::clicked,
                   [this, &site] { site.Clicked([this] { member.Set(CodeAfterClick()); }, followUp); });
  return widget;
}

// With bit 4, a member of 5 becomes 1, and 5 again at the next click. Without a bit, 0 becomes 1
// and any other code becomes 0.
int Check::CodeAfterClick() const { return bit ? member.Get() ^ bit : member.Get() == 0; }

void Check::ShowChoice() {
  constexpr int kLargestState = 2;
  // This writes to the member: -1 or 7 becomes 0, while 2 stays and shows as checked.
  if (!anyCode && (member.Get() < 0 || member.Get() > kLargestState)) member.Set(0);
  widget->setChecked(bit ? member.Get() & bit : member.Get());
}

QWidget *Check::Input() const { return widget; }

std::vector<Combo::Item> Combo::Numbered(const QStringList &texts) {
  std::vector<Item> numbered;
  // The size is read before the item is added, so the codes run 0, 1, 2.
  for (const QString &text : texts) numbered.emplace_back(text, numbered.size());
  return numbered;
}

QWidget *Combo::Create(ControlSite &site) {
  widget = new QComboBox;
  for (const Item &item : items) widget->addItem(item.text, item.code);
  // One item over the limit is enough to fix the width at 30 characters, instead of letting the
  // longest item set it.
  if (std::ranges::any_of(items, [](const Item &item) { return item.text.size() > kWidestItem; })) {
    widget->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    widget->setMinimumContentsLength(kWidestItem);
  }
  site.Register(id, *widget, member.Address());
  // activated is emitted only for a choice by the user. The index fits `items` because the entries
  // were added in that order.
  QObject::connect(widget, &QComboBox::activated, [this, &site](int index) {
    site.Clicked([this, index] { member.Set(items[index].code); }, followUp);
  });
  return widget;
}

// findData gives -1 for an unknown code, which clears the selection.
void Combo::ShowChoice() { widget->setCurrentIndex(widget->findData(member.Get())); }
QWidget *Combo::Input() const { return widget; }

Slider &Slider::AboveZero() {
  aboveZero = true;
  return *this;
}

QWidget *Slider::Create(ControlSite &site) {
  widget = new QSlider(Qt::Horizontal);
  widget->setRange(0, kTenths);
  widget->setPageStep(1);
  widget->setMinimumWidth(Em(6));
  site.Register(id, *widget);
  QObject::connect(widget, &QSlider::valueChanged,
                   [this, &site](int position) { site.Stepped([this, position] { Move(position); }, onChange); });
  return widget;
}

void Slider::Move(int position) {
  // For a whole of 50, position 3 gives 15. The last position takes the whole itself, free of
  // rounding.
  const double share = position == kTenths ? whole : whole * position / kTenths;
  // With aboveZero, position 0 leaves the member as it was, and so does any move while the whole
  // is 0.
  if (share > 0 || !aboveZero) part = share;
}

void Slider::ShowChoice() {
  constexpr double kRounding = 1e-9;  // so that a share which the slider has set shows as that position
  const double tenths = kTenths * part / whole + kRounding;
  // Otherwise setValue would call Move and round the member to a full tenth.
  const QSignalBlocker quiet(widget);
  // The cast cuts off decimals: 17 of 50 is 3.4 tenths and shows as 3. A whole of 0 gives infinity
  // or NaN, shown as 0, and clamping comes before the cast so that the value fits an int.
  widget->setValue(std::isfinite(tenths) ? static_cast<int>(std::clamp<double>(tenths, 0, kTenths)) : 0);
}

QWidget *Slider::Input() const { return widget; }

Button &Button::Icon(Drawing drawing) {
  icon = std::move(drawing);
  return *this;
}

QWidget *Button::Create(ControlSite &site) {
  QPushButton *button = icon ? new IconButton(icon, text) : new QPushButton(text);
  button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  // In a dialog, push buttons are auto-default, and Enter in a field could press one.
  button->setAutoDefault(false);
  site.Register(id, *button);
  // The button has no member to write, so its action takes that place and the follow-up is empty.
  QObject::connect(button, &QAbstractButton::clicked, [this, &site] { site.Clicked(action, {}); });
  return widget = button;
}

QWidget *Placeholder::Create(ControlSite &site) {
  // The page must return a widget here, since the result is dereferenced at once.
  QWidget *content = site.FillPlaceholder(id);
  site.Register(id, *content);
  return content;
}
