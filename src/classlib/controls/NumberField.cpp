/*
 * Lays a line edit over the whole field and a column of two arrow buttons over its right end,
 * where the edit's text margin keeps the digits clear of them. An arrow reports a step of 1 or -1
 * to the callback it was given. Up and Down keys that reach the field click the same buttons, so
 * mouse and keyboard share one path. Until AddArrows is called there are no arrows, and the field
 * passes those keys on.
 */
#include "classlib/controls/NumberField.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QPainter>

#include "classlib/Language.h"
#include "classlib/look/Look.h"

namespace {

constexpr int kLongestText = 31;
// Room beside the digits: the sign, "0." and the margins.
constexpr int kExtraCharacters = 4;

class Arrow : public QAbstractButton {
 public:
  Arrow(int stepDirection, const std::function<void(int)> &onStep) : direction(stepDirection) {
    setAccessibleName(direction > 0 ? tr("More") : tr("Less"));
    // While the mouse holds the arrow down, clicked is emitted repeatedly, so each repeat is a
    // step of its own.
    setAutoRepeat(true);
    // Keyboard focus stays in the edit when an arrow is clicked.
    setFocusPolicy(Qt::NoFocus);
    setAttribute(Qt::WA_Hover);
    // With their own size hints ignored, the two arrows share the column's height equally.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    connect(this, &QAbstractButton::clicked, [this, onStep] { onStep(direction); });
  }

 private:
  bool event(QEvent *event) override {
    // Under a message box the release never arrives, and the arrow would step on and on.
    if (event->type() == QEvent::WindowBlocked) setDown(false);
    return QAbstractButton::event(event);
  }

  void paintEvent(QPaintEvent *) override {
    QPainter painter(this);
    if (isEnabled() && (underMouse() || isDown())) painter.fillRect(rect(), isDown() ? kPressedColor : kHoverColor);
    DrawChevron(painter, rect(), direction > 0 ? Qt::UpArrow : Qt::DownArrow, isEnabled());
  }

  int direction;
};

}  // namespace

SpinArrows::SpinArrows(const std::function<void(int)> &onStep) : up(new Arrow(1, onStep)), down(new Arrow(-1, onStep)) {
  auto *column = new QVBoxLayout(this);
  column->setContentsMargins(0, 2, 2, 2);  // inside the edit's frame
  column->setSpacing(0);
  column->addWidget(up);
  column->addWidget(down);
}

NumberField::NumberField(int significantDigits) : digits(significantDigits), edit(new QLineEdit(this)) {
  edit->setMaxLength(kLongestText);
  edit->setTextMargins(Em(0.2), 0, ArrowsWidth(), 0);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

SpinArrows &NumberField::AddArrows(const std::function<void(int)> &onStep) {
  // Created after the edit, the arrows are stacked above it. Only resizeEvent places them, so add
  // them before the field is laid out.
  arrows = new SpinArrows(onStep);
  arrows->setParent(this);
  return *arrows;
}

int NumberField::ArrowsWidth() const { return Em(1.1); }

QSize NumberField::sizeHint() const {
  // For 6 digits this is the width of ten zeros. The strip for the arrows is added even without
  // arrows, as the edit's margin reserves it anyway.
  const int textWidth = fontMetrics().horizontalAdvance(QString(digits + kExtraCharacters, '0'));
  return {textWidth + ArrowsWidth(), edit->sizeHint().height()};
}

void NumberField::resizeEvent(QResizeEvent *) {
  edit->setGeometry(rect());
  if (arrows) arrows->setGeometry(width() - ArrowsWidth(), 0, ArrowsWidth(), height());
}

void NumberField::keyPressEvent(QKeyEvent *event) {
  // QLineEdit ignores Up and Down, so they arrive here from the focused edit. click() does nothing
  // on a disabled arrow.
  if (!arrows || (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down)) return event->ignore();
  (event->key() == Qt::Key_Up ? arrows->Up() : arrows->Down()).click();
}
