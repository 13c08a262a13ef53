/*
 * Builds the labels, headings, buttons and cards of a page from plain Qt widgets. Labels and cards
 * learn of their inputs' state through event filters, so that no caller has to grey or hide them
 * by hand; the filters let the events pass on to the inputs. Headings and cards paint their own
 * lines.
 */
#include "classlib/controls/widgets.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QEvent>
#include <QLayout>
#include <QPainter>
#include <algorithm>

#include "classlib/look/Look.h"
#include "classlib/look/icons.h"

namespace {

QFont Emphasised(QFont font) {
  font.setWeight(QFont::DemiBold);
  return font;
}

// Tells a widget's own setting from the grey that it takes over from a disabled parent.
bool IsEnabledItself(const QWidget *widget) { return !widget->testAttribute(Qt::WA_ForceDisabled); }

}  // namespace

FollowingLabel::FollowingLabel(const QString &text) : QLabel(text) { setTextFormat(Qt::PlainText); }

bool FollowingLabel::eventFilter(QObject *watched, QEvent *event) {
  if (event->type() == QEvent::EnabledChange) setEnabled(IsEnabledItself(static_cast<QWidget *>(watched)));
  // HideToParent and ShowToParent come when the input itself is hidden or shown, not when its
  // whole page is.
  if (event->type() == QEvent::HideToParent) hide();
  if (event->type() == QEvent::ShowToParent) show();
  return false;
}

IconButton::IconButton(Drawing drawing, const QString &name) {
  setIcon(IconOf(std::move(drawing)));
  setIconSize({Em(1.2), Em(1.2)});
  setToolTip(name);
  setAccessibleName(name);
}

QSize IconButton::sizeHint() const { return {Em(kFieldHeight), Em(kFieldHeight)}; }

RuledHeading::RuledHeading(const QString &text) : QLabel(text.trimmed()) {
  setTextFormat(Qt::PlainText);
  setFont(Emphasised(font()));
  setForegroundRole(QPalette::PlaceholderText);
  setContentsMargins(0, Em(0.2), 0, 0);
}

void RuledHeading::paintEvent(QPaintEvent *event) {
  QLabel::paintEvent(event);
  // The line starts half an em after the text: with a hint of 80 pixels and an em of 12, at 86.
  const int start = sizeHint().width() + Em(0.5);
  QPainter(this).fillRect(start, contentsRect().center().y() + 2, width() - start, 1, kHairlineColor);
}

GroupCard::GroupCard(const QString &title, Edge cardEdge, QWidget &parent)
    : QWidget(&parent), edge(cardEdge), rows(new QGridLayout) {
  auto *body = new QVBoxLayout;
  auto *across = new QHBoxLayout(this);
  across->setContentsMargins(title.isEmpty() ? QMargins() : QMargins(Em(0.75), Em(0.5), Em(0.5), Em(0.5)));
  across->setSpacing(Em(0.75));
  across->addLayout(body, 1);
  body->setSpacing(Em(0.4));
  body->addLayout(rows);
  // Takes the spare height only while the rows have stretch 0; GrowRows gives them 1, and they
  // win.
  body->addStretch(0);
  rows->setHorizontalSpacing(Em(0.75));
  rows->setVerticalSpacing(Em(0.25));
  if (title.isEmpty()) return;
  body->setContentsMargins(0, 0, Em(0.25), 0);
  setAccessibleName(title);
  heading = new QLabel(title);
  heading->setTextFormat(Qt::PlainText);
  heading->setFont(Emphasised(font()));
  heading->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  body->insertWidget(0, heading);
}

void GroupCard::Watch(QWidget &input) {
  inputs.push_back(&input);
  input.installEventFilter(this);
}

void GroupCard::AddAside(QWidget &widget) { layout()->addWidget(&widget); }

bool GroupCard::eventFilter(QObject *, QEvent *event) {
  // With one of three inputs still enabled, the title stays enabled too.
  if (heading && event->type() == QEvent::EnabledChange)
    heading->setEnabled(std::ranges::any_of(inputs, IsEnabledItself));
  return false;
}

void GroupCard::paintEvent(QPaintEvent *) {
  QPainter painter(this);
  if (heading && edge == Edge::Panel) DrawPanel(painter, rect(), palette().base().color(), kHairlineColor);
  if (edge == Edge::Line) painter.fillRect(Em(0.75), 0, width() - Em(1.25), 1, kHairlineColor);
}

// An exclusive group won't uncheck its chosen option, so it is made non-exclusive for the moment
// of clearing. The option must be in a group.
void SetChosen(QAbstractButton &option, bool chosen) {
  option.group()->setExclusive(chosen);
  option.setChecked(chosen);
  option.group()->setExclusive(true);
}
