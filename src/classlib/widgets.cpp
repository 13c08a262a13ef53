#include "classlib/widgets.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QEvent>
#include <QLayout>
#include <QPainter>
#include <algorithm>

#include "classlib/Look.h"

namespace {

QFont Emphasised(QFont font) {
  font.setWeight(QFont::DemiBold);
  return font;
}

bool IsEnabledItself(const QWidget *widget) { return !widget->testAttribute(Qt::WA_ForceDisabled); }

bool CanHaveMnemonic(const QWidget *widget) {
  const auto *label = qobject_cast<const QLabel *>(widget);
  return label ? label->buddy() != nullptr : qobject_cast<const QAbstractButton *>(widget) != nullptr;
}

// Marks the first free letter of the widget's text; with `initialsOnly` it has to begin a word.
bool MarkFreeLetter(QWidget &widget, QString &taken, bool initialsOnly) {
  QString text = widget.property("text").toString();
  for (qsizetype i = 0; i < text.size(); ++i) {
    const QChar key = text[i].toUpper();
    if (!key.isLetterOrNumber() || taken.contains(key) || (initialsOnly && i > 0 && text[i - 1] != ' ')) continue;
    taken += key;
    widget.setProperty("text", text.insert(i, '&'));
    return true;
  }
  return false;
}

bool KeepOwnMnemonic(const QWidget &widget, QString &taken) {
  const QKeySequence own = QKeySequence::mnemonic(widget.property("text").toString());
  if (!own.isEmpty()) taken += QChar(own[0].key());
  return !own.isEmpty();
}

}  // namespace

FollowingLabel::FollowingLabel(const QString &text) : QLabel(text) { setTextFormat(Qt::PlainText); }

void FollowingLabel::Follow(QWidget &input) {
  setBuddy(&input);
  input.installEventFilter(this);
}

bool FollowingLabel::eventFilter(QObject *, QEvent *event) {
  if (event->type() == QEvent::EnabledChange) setEnabled(IsEnabledItself(buddy()));
  if (event->type() == QEvent::HideToParent) hide();
  if (event->type() == QEvent::ShowToParent) show();
  return false;
}

RuledHeading::RuledHeading(const QString &text) : QLabel(text.trimmed()) {
  setTextFormat(Qt::PlainText);
  setFont(Emphasised(font()));
  setForegroundRole(QPalette::PlaceholderText);
}

void RuledHeading::paintEvent(QPaintEvent *event) {
  QLabel::paintEvent(event);
  const int start = sizeHint().width() + Em(0.5);
  QPainter(this).fillRect(start, height() / 2 + 1, width() - start, 1, kHairlineColor);
}

GroupCard::GroupCard(const QString &title, QWidget &parent) : QWidget(&parent), body(new QVBoxLayout) {
  auto *across = new QHBoxLayout(this);
  across->setContentsMargins(title.isEmpty() ? QMargins() : QMargins(Em(0.75), Em(0.5), Em(0.5), Em(0.5)));
  across->setSpacing(Em(1));
  across->addLayout(body, 1);
  body->setSpacing(Em(0.4));
  if (title.isEmpty()) return;
  setAccessibleName(title);
  heading = new QLabel(title);
  heading->setTextFormat(Qt::PlainText);
  heading->setFont(Emphasised(font()));
  heading->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  body->addWidget(heading);
}

void GroupCard::Watch(QWidget &input) {
  inputs.push_back(&input);
  input.installEventFilter(this);
}

void GroupCard::AddAside(QWidget &widget) { layout()->addWidget(&widget); }

bool GroupCard::eventFilter(QObject *, QEvent *event) {
  if (heading && event->type() == QEvent::EnabledChange) heading->setEnabled(std::ranges::any_of(inputs, IsEnabledItself));
  return false;
}

void GroupCard::paintEvent(QPaintEvent *) {
  QPainter painter(this);
  if (heading) DrawPanel(painter, rect(), palette().base().color(), kHairlineColor);
}

void SetChosen(QAbstractButton &option, bool chosen) {
  option.group()->setExclusive(chosen);
  option.setChecked(chosen);
  option.group()->setExclusive(true);
}

QString AssignMnemonics(QWidget &page, QString taken) {
  QList<QWidget *> waiting = page.findChildren<QWidget *>();
  waiting.removeIf([&](const QWidget *widget) { return !CanHaveMnemonic(widget) || KeepOwnMnemonic(*widget, taken); });
  for (const bool initialsOnly : {true, false}) {
    waiting.removeIf([&](QWidget *widget) { return MarkFreeLetter(*widget, taken, initialsOnly); });
  }
  return taken;
}
