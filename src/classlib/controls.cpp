#include "classlib/controls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>

#include "classlib/widgets.h"

QWidget *Label::Create(ControlSite &) { return new FollowingLabel(text); }

QWidget *Heading::Create(ControlSite &) { return new RuledHeading(text); }

Option &Option::AlsoWhile(std::function<bool()> condition) {
  standsIn = std::move(condition);
  return *this;
}

QWidget *Option::Create(ControlSite &site) {
  widget = new QRadioButton(text);
  site.Register(id, *widget);
  site.JoinOptions(member.Address(), *widget);
  QObject::connect(widget, &QAbstractButton::clicked,
                   [this, &site] { site.Clicked([this] { member.Set(code); }, followUp); });
  return widget;
}

void Option::ShowChoice() { SetChosen(*widget, member.Get() == code || (standsIn && standsIn())); }
QWidget *Option::Input() const { return widget; }

Check &Check::AnyCode() {
  anyCode = true;
  return *this;
}

Check &Check::Bit(int value) {
  bit = value;
  return AnyCode();
}

QWidget *Check::Create(ControlSite &site) {
  widget = new QCheckBox(text);
  site.Register(id, *widget);
  QObject::connect(widget, &QAbstractButton::clicked,
                   [this, &site] { site.Clicked([this] { member.Set(CodeAfterClick()); }, followUp); });
  return widget;
}

int Check::CodeAfterClick() const { return bit ? member.Get() ^ bit : member.Get() == 0; }

void Check::ShowChoice() {
  constexpr int kLargestState = 2;
  if (!anyCode && (member.Get() < 0 || member.Get() > kLargestState)) member.Set(0);
  widget->setChecked(bit ? member.Get() & bit : member.Get());
}

QWidget *Check::Input() const { return widget; }

QWidget *Combo::Create(ControlSite &site) {
  widget = new QComboBox;
  widget->addItems(items);
  site.Register(id, *widget);
  QObject::connect(widget, &QComboBox::activated,
                   [this, &site](int index) { site.Clicked([this, index] { member.Set(index); }, followUp); });
  return widget;
}

void Combo::ShowChoice() {
  widget->setCurrentIndex(member.Get() >= 0 && member.Get() < items.size() ? member.Get() : -1);
}
QWidget *Combo::Input() const { return widget; }

QWidget *Button::Create(ControlSite &site) {
  auto *button = new QPushButton(text);
  button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  site.Register(id, *button);
  QObject::connect(button, &QAbstractButton::clicked, [this, &site] { site.Clicked(action, {}); });
  return widget = button;
}

QWidget *Placeholder::Create(ControlSite &site) {
  QWidget *content = site.FillPlaceholder(id);
  site.Register(id, *content);
  return content;
}
