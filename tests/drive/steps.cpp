// The steps that work in any window.
#include <QAbstractItemView>
#include <QApplication>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QSlider>
#include <QTabBar>

#include "classlib/controls/NumberField.h"
#include "drive/icons.h"
#include "drive/input.h"

namespace {

// Two rounds let the words stand in either order: with "shift ctrl" the first round takes only
// shift, and the second finds ctrl in front.
Qt::KeyboardModifiers TakeModifiers(StepWords &words) {
  Qt::KeyboardModifiers modifiers;
  for (int round = 0; round < 2; ++round) {
    if (words.Take("ctrl")) modifiers |= Qt::ControlModifier;
    if (words.Take("shift")) modifiers |= Qt::ShiftModifier;
  }
  return modifiers;
}

StepFunction AtTarget(const std::function<void(const Target &, Qt::KeyboardModifiers)> &act) {
  // The action is captured by value because the returned step outlives the parameter. The
  // modifiers stand before the target in the script and must be taken first.
  return [act](StepWords &words) {
    const Qt::KeyboardModifiers modifiers = TakeModifiers(words);
    act(TakeTarget(words), modifiers);
  };
}

void DragStep(StepWords &words) {
  const Qt::MouseButton button = words.Take("right") ? Qt::RightButton : Qt::LeftButton;
  const Qt::KeyboardModifiers modifiers = TakeModifiers(words);
  // Stored before the rest is read, since each call uses up words and the start comes before "to".
  const Target from = TakeTarget(words);
  Require(words.Take("to"), "\"to\" is missing");
  Drag(from, TakeTarget(words), button, modifiers);
}

void Wheel(StepWords &words) {
  // Taken in a statement of its own: C++ doesn't fix the order in which arguments are evaluated,
  // and the number stands before the target.
  const int notches = words.TakeInt();
  TurnWheel(TakeTarget(words), notches);
}

// In the widget that has the keyboard.
void ReplaceText(const QString &text) {
  // The field is looked up inside this call and not ahead of it, because callers have only just
  // asked for the focus or for a cell's editor.
  Later([] {
    QWidget *field = QApplication::focusWidget();
    if (auto *combo = qobject_cast<QComboBox *>(field)) field = combo->lineEdit();
    // A list that can't be edited has no line edit and gives null here. A widget without the
    // property, such as a button, yields an invalid value that doesn't equal false, so it is
    // refused too.
    Require(field && field->property("readOnly") == false, "the control takes no text");
    QMetaObject::invokeMethod(field, "selectAll");
  });
  // Typing replaces the selected text, but an empty text has no key to do that.
  if (text.isEmpty()) PressKey(Qt::Key_Backspace);
  TypeText(text);
}

void EditCell(const Target &target, const QString &text) {
  // The target of a row is the viewport, whose parent is the view itself.
  auto *view = qobject_cast<QAbstractItemView *>(target.widget->parent());
  Require(target.cell.flags() & Qt::ItemIsEditable, "the row can't be edited");
  Focus(*view);
  Later([=] { view->setCurrentIndex(target.cell); });
  // Editing must begin before ReplaceText, which writes into whatever has the focus; the Return
  // that follows commits the cell.
  Later([=] { view->edit(target.cell); });
  ReplaceText(text);
  PressKey(Qt::Key_Return);
}

void Type(StepWords &words) {
  const Target target = TakeTarget(words, Named::Field);
  // A step is one line, so a line break in the text is written as a backslash and an n.
  const QString text = words.TakeRest().replace("\\n", "\n");
  if (target.cell.isValid()) return EditCell(target, text);
  Focus(*target.widget);
  ReplaceText(text);
}

// A number is the item's index from 0, and its range is left to SelectItem. A text must fit
// exactly one item.
int TakeItem(StepWords &words, const QComboBox &combo) {
  if (!words.StartsWith('"')) return words.TakeInt();
  const QString text = words.TakeEnclosed('"');
  QList<int> found;
  for (int index = 0; index < combo.count(); ++index) {
    if (Reads(combo.itemText(index), text)) found << index;
  }
  return Only(found, "item");
}

void SelectItem(QComboBox &combo, int index) {
  Require(index >= 0 && index < combo.count(), "the list has no such item");
  // The choice goes through the popup and Return, as a user's would. Setting the index on the
  // combo box directly would not emit its activated signal.
  Later([&combo] { combo.showPopup(); });
  Later([&combo, index] { combo.view()->setCurrentIndex(combo.model()->index(index, 0)); });
  PressKey(Qt::Key_Return);
}

void Slide(QAbstractSlider &slider, int position) {
  // Qt would quietly clamp the position, so that 12 on a slider from 0 to 10 became 10, and the
  // step would seem to work.
  Require(position >= slider.minimum() && position <= slider.maximum(), "the slider has no such position");
  Later([&slider, position] { slider.setSliderPosition(position); });
}

void Select(StepWords &words) {
  QWidget &control = *TakeTarget(words, Named::Field).widget;
  Focus(control);
  if (auto *combo = qobject_cast<QComboBox *>(&control)) return SelectItem(*combo, TakeItem(words, *combo));
  auto *slider = qobject_cast<QAbstractSlider *>(&control);
  Require(slider, "the control is neither a list nor a slider");
  Slide(*slider, words.TakeInt());
}

// Named itself, or by its field.
SpinArrows &TakeSpin(StepWords &words) {
  QWidget &control = TakeControl(words, Named::Field);
  // The arrows are sought among the control's siblings. They count if they were named themselves,
  // or if the control sits in a NumberField, so arrows that merely share a parent with it are
  // passed over.
  for (QWidget *widget : control.parentWidget()->findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
    auto *arrows = dynamic_cast<SpinArrows *>(widget);
    if (arrows && (arrows == &control || dynamic_cast<NumberField *>(control.parent()))) return *arrows;
  }
  throw StepFailure("the control has no spin");
}

void Tab(StepWords &words) {
  const QString title = words.TakeRest();
  QList<std::pair<QTabBar *, int>> found;
  for (QTabBar *bar : InView<QTabBar>()) {
    for (int index = 0; index < bar->count(); ++index) {
      // One condition for both texts, so a tab whose title and tool tip both fit is counted once
      // and Only doesn't see two.
      if (Reads(bar->tabText(index), title) || Reads(bar->tabToolTip(index), title)) found << std::pair(bar, index);
    }
  }
  const auto [bar, index] = Only(found, "tab");
  Require(bar->isEnabled() && bar->isTabEnabled(index), "the tab is disabled");
  const QPoint middle = bar->tabRect(index).center();
  // If the centre of the last tab lies within the bar, the mouse can be used. Otherwise the bar
  // may be scrolled, and the tab is chosen by index.
  if (bar->rect().contains(bar->tabRect(bar->count() - 1).center())) return Click({bar, middle});
  Later([bar, index] { bar->setCurrentIndex(index); });  // it may be scrolled away
}

void Press(StepWords &words) {
  const QString name = words.TakeRest();
  // Escape is taken as the key before any button is looked for.
  if (name == "Escape") return PressKey(Qt::Key_Escape);
  QList<QPushButton *> buttons = InView<QPushButton>();
  buttons.removeIf([&](const QPushButton *button) { return !Reads(button->text(), name); });
  Click(Middle(*Only(buttons, "button")));
}

void Key(StepWords &words) {
  const QKeySequence keys(words.TakeRest());
  // A sequence can hold several strokes, as in "Ctrl+K, Ctrl+C"; only a single one is accepted.
  // The count is tested first because an empty sequence has no keys[0].
  Require(keys.count() == 1 && keys[0].key() != Qt::Key_unknown, "there is no such key");
  PressKey(keys[0]);
}

template <class Kind>
Kind &FrontDialog(const char *otherwise) {
  auto *dialog = qobject_cast<Kind *>(&FrontWindow());
  Require(dialog, otherwise);
  return *dialog;
}

void File(StepWords &words) {
  QFileDialog &dialog = FrontDialog<QFileDialog>("no file dialog is open");
  // The name is made absolute from the program's working directory, as the dialog would otherwise
  // look in the folder that it shows.
  dialog.findChild<QLineEdit *>("fileNameEdit")->setText(QFileInfo(words.TakeRest()).absoluteFilePath());
  // QFileDialog makes accept protected, while QDialog has it public. The call is virtual, so the
  // file dialog's own version still runs.
  Later([&dialog] { static_cast<QDialog &>(dialog).accept(); });
}

void Color(StepWords &words) {
  const QStringList parts = words.TakeRest().split(',');
  Require(parts.size() == 3, "a colour is R,G,B");
  QColorDialog &dialog = FrontDialog<QColorDialog>("no colour dialog is open");
  dialog.setCurrentColor({parts[0].toInt(), parts[1].toInt(), parts[2].toInt()});
  Later([&dialog] { dialog.accept(); });
}

void Size(StepWords &words) {
  const int width = words.TakeInt(), height = words.TakeInt();
  FrontWindow().resize(width, height);
}

QImage TakePicture(StepWords &words) {
  if (words.Take("view")) return ViewPicture();
  return words.Take("icons") ? IconSheet() : FrontWindow().grab().toImage();
}

void Shot(StepWords &words) {
  // The picture's words come before the file name, which is the rest of the line. QImage chooses
  // the format by the file's suffix.
  const QImage picture = TakePicture(words);
  Require(picture.save(words.TakeRest()), "the file can't be written");
}

// Each entry pairs the first word of a script line with the function that reads the rest. Actions
// that need just a target and modifiers are wrapped by AtTarget; the others take their words
// themselves.
const Step kSteps[] = {
    {"click", AtTarget([](const Target &target, auto modifiers) { Click(target, Qt::LeftButton, modifiers); })},
    {"right", AtTarget([](const Target &target, auto modifiers) { Click(target, Qt::RightButton, modifiers); })},
    {"double", AtTarget(DoubleClick)},
    {"hover", AtTarget(MoveMouse)},
    {"drag", DragStep},
    {"wheel", Wheel},
    {"type", Type},
    {"select", Select},
    {"up", [](StepWords &words) { Click(Middle(TakeSpin(words).Up())); }},
    {"down", [](StepWords &words) { Click(Middle(TakeSpin(words).Down())); }},
    {"tab", Tab},
    {"press", Press},
    {"key", Key},
    {"file", File},
    {"color", Color},
    {"wait", [](StepWords &words) { Pause(words.TakeInt()); }},
    {"size", Size},
    {"shot", Shot}};

}  // namespace
