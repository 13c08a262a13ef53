/*
 * Plays the steps of a user on a Qt window. The text is split at semicolons; DoStep takes the
 * first word off a step, finds its function in kVerbs and hands it the rest. That function looks
 * up its control and, except for tabs, sends it mouse or key events. What can't be done throws
 * through Require, and DoStep puts the step in front of the reason. RunModal lets a user work
 * inside a modal loop and carries his exceptions out past it.
 */
#include "classlib/steps.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QPushButton>
#include <QSlider>
#include <QStyle>
#include <QTabBar>
#include <QTimer>
#include <map>
#include <stdexcept>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "classlib/controls/NumberField.h"
#include "classlib/forms/Form.h"

namespace {

void Require(bool condition, const char *otherwise) {
  if (!condition) throw std::runtime_error(otherwise);
}

void Click(QWidget &widget, QPoint at) {
  if (widget.focusPolicy() & Qt::ClickFocus) widget.setFocus(Qt::MouseFocusReason);
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    // The buttons held after the event: the left one on a press, none on a release.
    const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
    QMouseEvent event(type, at, widget.mapToGlobal(at), Qt::LeftButton, held, Qt::NoModifier);
    QApplication::sendEvent(&widget, &event);
  }
}

// Near the left end, where a check box has its mark however wide it is.
void Click(QAbstractButton &button) {
  // A button 200 wide and 20 high is hit at (10, 10).
  Click(button, {std::min(button.width(), button.height()) / 2, button.height() / 2});
}

void Press(QWidget &widget, int key, const QString &text = {}) {
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
    QKeyEvent event(type, key, Qt::NoModifier, text);
    QApplication::sendEvent(&widget, &event);
  }
}

// Also moves `words` on past the number, so the caller goes on with what follows it.
int TakeInt(std::string_view &words) {
  const std::optional<int> number = text_ParseInt(MStr_TakeWord(words));
  Require(number.has_value(), "a whole number is missing");
  return *number;
}

// With QWidget as Kind any control passes, and the caller has to check what it is.
template <class Kind>
Kind &TakeControl(QWidget &window, std::string_view &words) {
  QWidget *control = FindControl(window, TakeInt(words));
  Require(control, "no such control is in view");
  Require(control->isEnabled(), "the control is disabled");
  Require(dynamic_cast<Kind *>(control), "the control is of another kind");
  return dynamic_cast<Kind &>(*control);
}

template <class Kind>
Kind &OnlyControl(QWidget &window, std::string_view words) {
  Kind &control = TakeControl<Kind>(window, words);
  // In "click 5 click 6" the words "click 6" are left over, a sign that two steps ran together.
  Require(MStr_Trimmed(words).empty(), "a semicolon is missing");
  return control;
}

bool Reads(QString shown, std::string_view english) {
  const std::string wanted(MStr_Trimmed(english));
  // The translation may be filed under "Help" or "&Help", so both are tried. The first comparison
  // also strips the mnemonic from `shown`, on which the second relies.
  return shown.remove('&') == tr(wanted.c_str()) || shown == tr(('&' + wanted).c_str()).remove('&');
}

void Tab(QWidget &window, std::string_view title) {
  for (QTabBar *bar : window.findChildren<QTabBar *>()) {
    for (int ahead = 0; bar->isVisible() && ahead < bar->count(); ++ahead) {
      // With tab 2 of 4 current, the order is 2, 3, 0, 1.
      const int index = (bar->currentIndex() + ahead) % bar->count();  // of two with one title, the next
      if (Reads(bar->tabText(index), title)) return bar->setCurrentIndex(index);
    }
  }
  Require(false, "no such tab is in view");
}

void Type(QWidget &window, std::string_view words) {
  QWidget &edit = TakeControl<QWidget>(window, words);
  Require(edit.inherits("QLineEdit") || edit.inherits("QPlainTextEdit"), "the control is of another kind");
  edit.setFocus();
  // Called by name, since the two kinds of field share no base class with selectAll. The first key
  // then replaces the old text; an empty text needs Delete for that.
  QMetaObject::invokeMethod(&edit, "selectAll");
  // Drops one character after the id and types the rest as it stands, further blanks included.
  const QString text = QString::fromStdString(std::string(words.substr(words.empty() ? 0 : 1)));
  if (text.isEmpty()) Press(edit, Qt::Key_Delete);
  for (const QChar character : text) Press(edit, character.toUpper().unicode(), character);
}

void Slide(QSlider &slider, int position) {
  Require(position >= slider.minimum() && position <= slider.maximum(), "the slider has no such position");
  const int handle = slider.style()->pixelMetric(QStyle::PM_SliderLength, nullptr, &slider);
  // The handle travels the width less its own length. With a range of 0 to 100, a width of 210 and
  // a handle of 10, position 25 is 50 along, and the click goes to 55.
  const int along =
      QStyle::sliderPositionFromValue(slider.minimum(), slider.maximum(), position, slider.width() - handle);
  Click(slider, {handle / 2 + along, slider.height() / 2});
}

void Select(QWidget &window, std::string_view words) {
  QWidget &control = TakeControl<QWidget>(window, words);
  // Without a number this is -1, which a list refuses below.
  const int index = text_ParseInt(words).value_or(-1);
  if (auto *slider = qobject_cast<QSlider *>(&control)) return Slide(*slider, index);
  Require(qobject_cast<QComboBox *>(&control), "the control is of another kind");
  auto &combo = static_cast<QComboBox &>(control);
  Require(index >= 0 && index < combo.count(), "the list has no such item");
  combo.setFocus();
  // The number of keys is settled before the first one: from item 4 to item 1 it is three times
  // Up.
  for (int left = index - combo.currentIndex(); left != 0; left -= left > 0 ? 1 : -1) {
    Press(combo, left > 0 ? Qt::Key_Down : Qt::Key_Up);
  }
}

void PressButton(QWidget &window, std::string_view name) {
  if (MStr_Trimmed(name) == "Escape")
    return Press(window.focusWidget() ? *window.focusWidget() : window, Qt::Key_Escape);
  for (QPushButton *button : window.findChildren<QPushButton *>()) {
    if (button->isVisible() && button->isEnabled() && Reads(button->text(), name)) return Click(*button);
  }
  Require(false, "no such button can be pressed");
}

using Verb = void (*)(QWidget &window, std::string_view words);

// A new step needs just an entry here. The lambdas capture nothing and so convert to a plain
// function pointer.
const std::map<std::string_view, Verb> kVerbs{
    {"tab", Tab},
    {"click", [](QWidget &window, std::string_view id) { Click(OnlyControl<QAbstractButton>(window, id)); }},
    {"up", [](QWidget &window, std::string_view id) { Click(OnlyControl<SpinArrows>(window, id).Up()); }},
    {"down", [](QWidget &window, std::string_view id) { Click(OnlyControl<SpinArrows>(window, id).Down()); }},
    {"type", Type},
    {"select", Select},
    {"press", PressButton}};

void DoStep(QWidget &window, const std::string &step) try {
  std::string_view words = step;
  const auto verb = kVerbs.find(MStr_TakeWord(words));
  Require(verb != kVerbs.end(), "there is no such step");
  // An earlier step may have ended the sheet.
  Require(window.isVisible(), "the sheet is not in view");
  verb->second(window, words);
  // Lets the effects of this step arrive before the next one looks for its control.
  QApplication::processEvents();
} catch (const std::runtime_error &failure) {
  throw std::runtime_error('"' + step + "\": " + failure.what());
}

// Null gives 0, a window without a parent 1, its children 2.
int Depth(const QWidget *widget) { return widget ? 1 + Depth(widget->parentWidget()) : 0; }

}  // namespace

// "click 5; ;tab A;" gives "click 5" and "tab A".
std::vector<std::string> SplitSteps(const std::string &steps) {
  std::vector<std::string> all;
  for (const QString &step : QString::fromStdString(steps).split(';')) {
    if (!step.trimmed().isEmpty()) all.push_back(step.trimmed().toStdString());
  }
  return all;
}

void DoSteps(QWidget &window, const std::string &steps) {
  QApplication::processEvents();
  for (const std::string &step : SplitSteps(steps)) DoStep(window, step);
}

QWidget *FindControl(QWidget &window, int id) {
  QWidget *found = nullptr;
  for (QWidget *widget : window.findChildren<QWidget *>()) {
    // The deepest one wins, and among equally deep ones the first. Null has depth 0, so a first
    // match is taken at any depth.
    if (widget->isVisible() && widget->property(kControlIdProperty) == id && Depth(widget) > Depth(found))
      found = widget;
  }
  return found;
}

std::string TextOf(QWidget &window, int id) {
  const QWidget *control = FindControl(window, id);
  Require(control, "no such control is in view");
  // A control without such a property gives an empty text.
  return control->property("text").toString().toStdString();
}

QDialog &FrontDialog() {
  if (auto *modal = qobject_cast<QDialog *>(QApplication::activeModalWidget())) return *modal;
  for (QWidget *window : QApplication::topLevelWidgets()) {
    if (auto *dialog = qobject_cast<QDialog *>(window); dialog && dialog->isVisible()) return *dialog;
  }
  throw std::runtime_error("no dialog is open");
}

int RunModal(const std::function<int()> &open, const std::function<void(QWidget &)> &user) {
  std::exception_ptr failure;
  bool ended = false, leftOpen = false;
  // Ties the timer and the connection to this call. Should `open` return without running events,
  // nothing touches these locals later.
  QObject untilReturn;
  // Queued before `open`, which blocks; its event loop then runs this.
  QTimer::singleShot(0, &untilReturn, [&] {
    QDialog &window = FrontDialog();
    QObject::connect(&window, &QDialog::finished, &untilReturn, [&] { ended = true; });
    try {
      user(window);
    } catch (...) {
      // Kept until `open` has returned, as an exception must not pass through Qt's event loop.
      failure = std::current_exception();
    }
    // Has to be read before reject(), which emits `finished` and so sets `ended`.
    leftOpen = !ended;
    if (leftOpen) window.reject();
  });
  const int outcome = open();
  if (failure) std::rethrow_exception(failure);
  return leftOpen ? kStillOpen : outcome;
}
