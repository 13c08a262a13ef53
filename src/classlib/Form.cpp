/*
 * Runs a form made from a description: it creates the widgets, moves values between controls and
 * members, and reacts to what the user does. CreateWidget must come before Open, and until Open
 * the event handlers and UpdateData do nothing. Texts are taken on demand and may be refused,
 * whereas choices are shown again after every click.
 */
#include "classlib/Form.h"

#include <QButtonGroup>
#include <QLineEdit>

#include "classlib/PageTabs.h"
#include "classlib/layout.h"
#include "classlib/messages.h"

namespace {

// The pointers are borrowed from the dialog, which has to outlive them.
std::vector<Control *> ControlsOf(const Dialog &dialog) {
  std::vector<Control *> controls;
  for (const Column &column : dialog.columns) {
    for (const Group &group : column) {
      for (const Row &row : group.rows) {
        for (const Cell &cell : row) controls.push_back(cell.control.get());
      }
    }
  }
  return controls;
}

}  // namespace

void Report(const Refusal &refusal) {
  // The field's tab comes to the front first, because a hidden field can't receive the keyboard.
  PageTabs::Reveal(*refusal.field);
  refusal.field->setFocus();
  ShowMessage({refusal.message});
  if (auto *edit = qobject_cast<QLineEdit *>(refusal.field)) edit->selectAll();
}

Form::~Form() {
  // Deleting the widget can still set off events of its fields; the handlers ignore them once this
  // is false.
  open = false;
  delete widget;
}

QWidget *Form::CreateWidget() {
  widget = new QWidget;
  description = Describe();
  controls = ControlsOf(description);
  LayOut(description, *this, *widget);
  return widget;
}

void Form::Open() {
  // Set before UpdateData, which would otherwise return without showing anything. OnInitDialog
  // comes between, so what it puts into the members is shown.
  open = shown = true;
  OnInitDialog();
  UpdateData(false);
}

bool Form::UpdateData(bool save) {
  if (!open) return true;
  if (!save) {
    for (Control *control : controls) control->ShowText();
    ShowChoices();
  } else if (const std::optional<Refusal> refusal = TakeTexts()) {
    Report(*refusal);
    return false;
  }
  return true;
}

std::optional<Refusal> Form::TakeTexts() {
  std::optional<Refusal> first;
  for (Control *control : controls) {
    const std::optional<QString> message = control->TakeText();
    // The loop goes on after a refusal, so the other controls still get their texts taken; only
    // the first refusal is kept.
    if (message && !first) first = Refusal{*message, control->Input()};
  }
  return first;
}

void Form::ShowChoices() {
  for (Control *control : controls) control->ShowChoice();
  UpdateControls();
}

QWidget &Form::Item(int id) const {
  const auto found = items.find(id);
  if (found == items.end()) qFatal("The description has no control %d", id);
  return *found->second;
}

void Form::Enable(std::initializer_list<int> ids, bool enabled) const {
  for (const int id : ids) Enable(id, enabled);
}

void Form::SetPicture(int id, int number) const { dynamic_cast<PictureView &>(Item(id)).SetNumber(number); }

void Form::Register(int id, QWidget &item) {
  if (!items.emplace(id, &item).second) qFatal("The description has control %d twice", id);
  item.setProperty(kControlIdProperty, id);
}

void Form::JoinOptions(const void *member, QAbstractButton &button) {
  // The member's address is the key: buttons for the same member share one group, which is freed
  // with the widget.
  QButtonGroup *&group = optionGroups[member];
  if (!group) group = new QButtonGroup(widget);
  group->addButton(&button);
}

void Form::Clicked(const Action &change, const Action &followUp) {
  if (!open) return;
  // Taken before the change, so that it and the follow-up work with what was typed. A refusal
  // doesn't stop the click.
  const std::optional<Refusal> refusal = TakeTexts();
  if (refusal && description.clicksReportRefusals) Report(*refusal);
  change();
  if (followUp) followUp();
  // The follow-up may have closed the form.
  if (!open) return;
  ShowChoices();
  TakeTexts();  // a field that has just been disabled drops a text that can't be read
  OnChanged();
}

void Form::Stepped(const Action &change, const Action &followUp) {
  if (!open) return;
  // Typing 7 over 5 and then stepping up by 1 has to give 8, not 6, so the text is taken before
  // the change and shown again after it.
  UpdateData(true);
  change();
  UpdateData(false);
  if (followUp) followUp();
  OnChanged();
}

void Form::Typed(const Action &followUp) {
  if (!open) return;
  // Without a follow-up the texts aren't even taken, and typing brings no message.
  if (followUp && UpdateData(true)) followUp();
  OnChanged();
}

// No message here: the keyboard may be on its way to Cancel or to another tab, and what needs the number will ask
// again.
void Form::Left(const Action &followUp) {
  if (open && !TakeTexts()) followUp();
}
