/*
 * Small widgets for laying out pages, which keep themselves in step with the inputs they belong
 * to. Labels and cards install themselves as event filters on those inputs, react to changes of
 * the enabled state or visibility, and pass the events on. SetChosen is a separate helper for
 * options in a button group.
 */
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

// Tells whether the widget was disabled itself; isEnabled would also be false when just an
// ancestor is disabled.
bool IsEnabledItself(const QWidget *widget) { return !widget->testAttribute(Qt::WA_ForceDisabled); }

}  // namespace

FollowingLabel::FollowingLabel(const QString &text) : QLabel(text) { setTextFormat(Qt::PlainText); }

void FollowingLabel::Follow(QWidget &input) {
  setBuddy(&input);
  input.installEventFilter(this);
}

bool FollowingLabel::eventFilter(QObject *, QEvent *event) {
  if (event->type() == QEvent::EnabledChange) setEnabled(IsEnabledItself(buddy()));
  // These two events come when the input itself is hidden or shown. Plain Hide and Show also come
  // when the page around it does, and would then change the label's own state.
  if (event->type() == QEvent::HideToParent) hide();
  if (event->type() == QEvent::ShowToParent) show();
  return false;
}

RuledHeading::RuledHeading(const QString &text) : QLabel(text.trimmed()) {
  setTextFormat(Qt::PlainText);
  setFont(Emphasised(font()));
  setForegroundRole(QPalette::PlaceholderText);
  setContentsMargins(0, Em(0.2), 0, 0);
}

void RuledHeading::paintEvent(QPaintEvent *event) {
  QLabel::paintEvent(event);
  // The line starts half an em behind the text, whose width the size hint gives.
  const int start = sizeHint().width() + Em(0.5);
  QPainter(this).fillRect(start, contentsRect().center().y() + 2, width() - start, 1, kHairlineColor);
}

GroupCard::GroupCard(const QString &title, QWidget &parent) : QWidget(&parent), body(new QVBoxLayout) {
  auto *across = new QHBoxLayout(this);
  across->setContentsMargins(title.isEmpty() ? QMargins() : QMargins(Em(0.75), Em(0.5), Em(0.5), Em(0.5)));
  across->setSpacing(Em(0.75));
  across->addLayout(body, 1);
  body->setSpacing(Em(0.4));
  // From here on a null heading marks a mere container: no margins, no frame, and nothing to grey.
  if (title.isEmpty()) return;
  body->setContentsMargins(0, 0, Em(0.25), 0);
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

// The widget's own layout is the horizontal one, so this lands right of the body, which has the
// stretch and takes the spare width.
void GroupCard::AddAside(QWidget &widget) { layout()->addWidget(&widget); }

bool GroupCard::eventFilter(QObject *, QEvent *event) {
  if (heading && event->type() == QEvent::EnabledChange)
    heading->setEnabled(std::ranges::any_of(inputs, IsEnabledItself));
  return false;
}

void GroupCard::paintEvent(QPaintEvent *) {
  QPainter painter(this);
  if (heading) DrawPanel(painter, rect(), palette().base().color(), kHairlineColor);
}

// The option must be in a group. An exclusive group refuses to uncheck its checked button, so
// exclusiveness is lifted while clearing; when choosing it stays on, and the group clears the
// other option.
void SetChosen(QAbstractButton &option, bool chosen) {
  option.group()->setExclusive(chosen);
  option.setChecked(chosen);
  option.group()->setExclusive(true);
}
