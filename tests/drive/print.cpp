// The step `print`, and the read-outs of controls.
#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>

#include "classlib/forms/Form.h"
#include "drive/targets.h"

namespace {

// The more special kinds come first, since the properties at the end would give many of them a
// less useful text.
QString TextOf(const QWidget &control) {
  if (auto *button = qobject_cast<const QAbstractButton *>(&control)) {
    return button->text().isEmpty() ? button->toolTip() : Shown(button->text());
  }
  if (auto *picture = dynamic_cast<const PictureView *>(&control)) return QString::number(picture->number());
  // QLabel takes "&" for a mnemonic only when it has a buddy; in other labels it is plain text and
  // stays.
  if (auto *label = qobject_cast<const QLabel *>(&control); label && label->buddy()) return Shown(label->text());
  for (const char *name : {"currentText", "plainText", "text", "value"}) {
    // The order matters: a spin box has both "text" and "value" and prints its text. A property
    // that exists but is empty still ends the search.
    if (const QVariant text = control.property(name); text.isValid()) return text.toString();
  }
  return {};
}

void PrintControl(const QWidget &control) {
  // A control without the property "checked" gives an invalid variant, which reads as false.
  const QString marks = Marks(control.property("checked").toBool(), !control.isEnabled(), !control.isVisible());
  Print(QString::number(control.property(kControlIdProperty).toInt()) + ' ' + TextOf(control) + marks);
}

void PrintWindow(StepWords &) {
  const QWidget &window = FrontWindow();
  // "[*]" is Qt's placeholder for the mark of unsaved changes, so "part[*]" prints as "part*" or
  // "part".
  Print("window " + window.windowTitle().replace("[*]", window.isWindowModified() ? "*" : ""));
  for (const QWidget *control : InView<QWidget>()) {
    if (control->property(kControlIdProperty).isValid()) PrintControl(*control);
  }
}

void PrintStep(StepWords &words) {
  // Tried on a copy, so that a word that names no read-out is still there for TakeControl. A
  // read-out goes before a control of the same name.
  StepWords after = words;
  const StepFunction *readOut = FindReadOut(after.Take());
  if (!readOut) return PrintControl(TakeControl(words, Named::Either));
  words = after;
  (*readOut)(words);
}

const Step kPrint{"print", PrintStep};
const ReadOut kWindow{"window", PrintWindow};

}  // namespace
