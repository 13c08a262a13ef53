/*
 * Turns the words of a step into a widget and a point in it. An id is looked up among all controls
 * of the front window, hidden ones too, while a quoted text is compared with buttons, labels and
 * tool tips in view. A label or button that names a field leads to its buddy or to the nearest
 * field on its right. Middle then refuses a hidden or disabled control and scrolls to it, so
 * TakeControl can return controls that TakeTarget would reject.
 */
#include "drive/targets.h"

#include <QAbstractSlider>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QScrollArea>

#include "classlib/forms/Form.h"

namespace {

// Of the nearest widget in view around it.
int DepthInView(const QWidget *widget) {
  // Counts the visible widgets from this one up to the top, so a hidden control scores by how deep
  // its visible surroundings are.
  return widget ? widget->isVisible() + DepthInView(widget->parentWidget()) : 0;
}

QWidget &ControlWithId(int id) {
  QWidget &window = FrontWindow(), *found = nullptr;
  // Several controls may share an id. Pairs compare visibility first, so a visible one at depth 3
  // beats a hidden one at depth 5; on a tie the first found stays.
  const auto rank = [](const QWidget *widget) { return std::pair(widget && widget->isVisible(), DepthInView(widget)); };
  for (QWidget *widget : window.findChildren<QWidget *>()) {
    const bool fits = widget->property(kControlIdProperty) == id && BelongsTo(*widget, window);
    if (fits && rank(widget) > rank(found)) found = widget;
  }
  Require(found, "there is no such control");
  return *found;
}

QList<QWidget *> ButtonsNamed(const QString &text) {
  QList<QWidget *> found;
  for (QAbstractButton *button : InView<QAbstractButton>()) {
    if (Reads(button->text(), text) || Reads(button->toolTip(), text)) found << button;
  }
  return found;
}

// Screen coordinates make widgets with different parents comparable.
QRect OnScreen(const QWidget &widget) { return {widget.mapToGlobal(QPoint()), widget.size()}; }

bool IsField(const QWidget *widget) {
  return qobject_cast<const QLineEdit *>(widget) || qobject_cast<const QComboBox *>(widget) ||
         qobject_cast<const QAbstractSlider *>(widget);
}

// The next field to the right, in the same row and group.
QWidget *FieldBeside(const QWidget &label) {
  const QRect box = OnScreen(label);
  QWidget *nearest = nullptr;
  for (QWidget *field : label.parentWidget()->findChildren<QWidget *>()) {
    const QRect place = OnScreen(*field);
    const bool beside =
        place.left() > box.left() && place.top() <= box.center().y() && box.center().y() <= place.bottom();
    if (IsField(field) && field->isVisible() && beside && (!nearest || place.left() < OnScreen(*nearest).left())) {
      nearest = field;
    }
  }
  return nearest;
}

QList<QWidget *> FieldsNamed(const QString &text) {
  QList<QWidget *> found;
  for (QLabel *label : InView<QLabel>()) {
    if (Reads(label->text(), text)) found << (label->buddy() ? label->buddy() : FieldBeside(*label));
  }
  for (QWidget *button : ButtonsNamed(text)) found << FieldBeside(*button);
  for (QWidget *field : InView<QWidget>()) {
    // A field already found by its label is not added again, or Only would report two.
    if (IsField(field) && Reads(field->toolTip(), text) && !found.contains(field)) found << field;
  }
  // FieldBeside gives null where no field follows, and such entries must not be counted.
  found.removeAll(nullptr);
  return found;
}

void ScrollIntoView(QWidget &widget) {
  // Goes on past the first scroll area, since one may lie inside another.
  for (QWidget *around = widget.parentWidget(); around; around = around->parentWidget()) {
    if (auto *area = qobject_cast<QScrollArea *>(around)) area->ensureWidgetVisible(&widget);
  }
}

}  // namespace

QWidget &TakeControl(StepWords &words, Named named) {
  if (!words.StartsWith('"')) return ControlWithId(words.TakeInt());
  const QString text = words.TakeEnclosed('"');
  const QList<QWidget *> buttons = named == Named::Field ? QList<QWidget *>() : ButtonsNamed(text);
  // With Either, fields are tried only when no button fits; Field skips the buttons and Button
  // never falls back.
  return *Only(buttons.isEmpty() && named != Named::Button ? FieldsNamed(text) : buttons, "control");
}

// A check box or an option takes clicks only on its mark and text, however wide it is.
Target Middle(QWidget &widget) {
  Require(widget.isVisible(), "the control is hidden");
  Require(widget.isEnabled(), "the control is disabled");
  ScrollIntoView(widget);
  const bool marked = qobject_cast<QCheckBox *>(&widget) || qobject_cast<QRadioButton *>(&widget);
  // A check box of 200 by 20 is clicked at 10, 10, a push button of that size at 100, 10.
  return {&widget, {(marked ? std::min(widget.width(), widget.height()) : widget.width()) / 2, widget.height() / 2}};
}

Target TakeTarget(StepWords &words, Named named) {
  if (words.StartsWith('[')) return FindRow(words.TakeEnclosed(']'));
  if (words.StartsWith('(')) return FindPoint(words.TakeEnclosed(')'));
  return Middle(TakeControl(words, named));
}
