/*
 * Finds the pages and controls of a sheet by walking its widget tree, and works them through the
 * same step language as the scripted tests. Ids may repeat on several pages, so each control also
 * gets a place, its number in one fixed walk through the window. Values are read through Qt
 * properties, which lets one function serve every kind of control.
 */
#include "dialogs/Walk.h"

#include <QLineEdit>
#include <QStackedWidget>
#include <QTabWidget>
#include <algorithm>

#include "cfiles/base/text/text.h"
#include "classlib/controls/NumberField.h"
#include "classlib/forms/Form.h"
#include "classlib/steps.h"

namespace {

// Qt moves the page in view to the end of its stack's children, so a stack is asked for its own order.
void Collect(const QWidget &widget, QList<QWidget *> &controls) {
  QList<QWidget *> children = widget.findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
  if (const auto *stack = qobject_cast<const QStackedWidget *>(&widget)) {
    std::ranges::sort(children, {}, [&](QWidget *page) { return stack->indexOf(page); });
  }
  for (QWidget *child : children) {
    // A widget without an id is left out itself, but its children are still searched.
    if (IdOf(*child) != kNoId) controls << child;
    Collect(*child, controls);
  }
}

QList<QWidget *> AllControls(const QWidget &window) {
  QList<QWidget *> controls;
  // The window must have a tab widget; the first one found is where the walk begins.
  Collect(*window.findChild<QTabWidget *>(), controls);
  return controls;
}

// Null unless the parent is a NumberField. Its edit and its arrows both lead to the same field.
const NumberField *FieldOf(const QWidget &control) { return dynamic_cast<const NumberField *>(control.parentWidget()); }

}  // namespace

std::vector<QWidget *> InnermostPages(const QWidget &window) {
  std::vector<QWidget *> pages;
  const QTabWidget *tabs = window.findChild<QTabWidget *>();
  for (int index = 0; tabs && index < tabs->count(); ++index) {
    const std::vector<QWidget *> inner = InnermostPages(*tabs->widget(index));
    pages.insert(pages.end(), inner.begin(), inner.end());
    // A page without tabs of its own returns an empty list and so counts itself. A page with two
    // inner tabs is replaced by those two.
    if (inner.empty()) pages.push_back(tabs->widget(index));
  }
  return pages;
}

std::vector<QWidget *> UsableControls(const QWidget &window) {
  std::vector<QWidget *> usable;
  for (QWidget *control : AllControls(window)) {
    if (control->isVisible() && control->isEnabled() && !control->property("readOnly").toBool())
      usable.push_back(control);
  }
  return usable;
}

int IdOf(const QWidget &control) { return control.property(kControlIdProperty).toInt(); }

// All places are noted at the first question.
int PlaceOf(const QWidget &control) {
  constexpr char kPlace[] = "place";
  if (!control.property(kPlace).isValid()) {
    for (int place = 0; QWidget * each : AllControls(*control.window())) each->setProperty(kPlace, place++);
  }
  return control.property(kPlace).toInt();
}

QWidget &ControlAt(const QWidget &window, int place) {
  const QList<QWidget *> controls = AllControls(window);
  // The place must exist, as the result of the search is used unchecked.
  return **std::ranges::find(controls, place, [](const QWidget *control) { return PlaceOf(*control); });
}

QString ShownValue(const QWidget &control) {
  if (FieldOf(control)) return FieldOf(control)->Edit().text();
  // The order matters: a check box has a text as well, but its state is what counts. A plain line
  // edit has none of these four and falls through to its text.
  for (const char *name : {"checked", "currentIndex", "value", "plainText"}) {
    if (control.property(name).isValid()) return control.property(name).toString();
  }
  return control.property("text").toString();
}

bool IsNumberField(const QWidget &control) { return FieldOf(control) && control.inherits("QLineEdit"); }

bool IsChoice(const QWidget &control) {
  return control.inherits("QRadioButton") || control.inherits("QCheckBox") || control.inherits("QComboBox");
}

bool ChangeValue(QWidget &control, int number) {
  // Later lines override earlier ones: the edit of a number field passes both tests and ends with
  // three texts to type. If it already shows 80 and `number` is 80, typing "1" is the next try.
  // Arrows go down when up is stopped by a limit.
  std::vector<std::pair<std::string, std::string>> ways{{"type", "Other words"}};
  if (FieldOf(control)) ways = {{"up", ""}, {"down", ""}};
  if (IsNumberField(control)) ways = {{"type", std::to_string(number)}, {"type", "1"}, {"type", "0.25"}};
  if (control.inherits("QSlider")) ways = {{"select", "4"}, {"select", "6"}};
  const QString before = ShownValue(control);
  return std::ranges::any_of(ways, [&](const auto &way) {
    DoStepOn(control, way.first, way.second);
    // Leaving the control lets it finish the edit, so that the comparison sees the value it
    // settles on.
    if (QWidget *focus = control.window()->focusWidget()) focus->clearFocus();
    return ShownValue(control) != before;
  });
}

void DoStepOn(QWidget &control, const std::string &verb, const std::string &rest) {
  // The search for the id starts at the parent, so that a control with the same id on another page
  // isn't hit.
  DoSteps(*control.parentWidget(), text_Format("%s %d %s", verb.c_str(), IdOf(control), rest.c_str()));
}
