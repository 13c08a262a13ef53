/*
 * Moves values between a form's members and its controls, and sets the order of steps when the
 * user acts. CreateWidget builds the controls from the description, Open starts the exchange and
 * Close ends it. In between, Clicked, Stepped, Typed and Left take texts, change members and show
 * them again; outside that span they do nothing.
 */
#include "classlib/forms/Form.h"

#include <QButtonGroup>
#include <QLineEdit>
#include <algorithm>

#include "classlib/forms/PageTabs.h"
#include "classlib/messages.h"

namespace {

std::vector<Control *> ControlsOf(const Dialog &dialog) {
  std::vector<Control *> controls;
  for (const Column &column : dialog.columns) {
    for (const Group &group : column) {
      for (const Row &row : group.rows) {
        for (const Cell &cell : row) controls.push_back(cell.control.get());
      }
      for (const Cell &picture : group.pictures) controls.push_back(picture.control.get());
    }
  }
  return controls;
}

}  // namespace

void Report(const Refusal &refusal) {
  // The tab comes to the front before its field gets the keyboard. The text is selected last, so
  // that the next key replaces it.
  PageTabs::Reveal(*refusal.field);
  refusal.field->setFocus();
  ShowMessage({refusal.message});
  if (auto *edit = qobject_cast<QLineEdit *>(refusal.field)) edit->selectAll();
}

Form::~Form() {
  // The derived class's members are gone by now, so the handlers must do nothing while the widgets
  // die. If the window has deleted the widget already, the QPointer is null.
  open = false;
  delete widget;
}

QWidget *Form::CreateWidget(Framing framing) {
  widget = new QWidget;
  description = Describe();
  controls = ControlsOf(description);
  LayOut(description, framing, *this, *widget);
  return widget;
}

void Form::Open() {
  open = shown = true;
  OnInitDialog();
  UpdateData(false);
}

void Form::Close() {
  open = false;
  for (Control *control : controls) control->Close();
}

void Form::OnChanged() {
  if (host) host->OnChanged();
}

Drawing Form::FindPicture(int number) const { return host ? host->FindPicture(number) : nullptr; }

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
    const std::optional<Refusal> refusal = control->TakeText();
    if (!first) first = refusal;
  }
  if (first) return first;
  // One refusal skips this step for all controls, though the readable texts are in their members
  // by then.
  for (Control *control : controls) control->AfterTexts();
  return std::nullopt;
}

void Form::ShowChoices() {
  for (Control *control : controls) control->ShowChoice();
  for (const Action &update : updates) update();
  UpdateControls();
}

void Form::ShowTexts(std::initializer_list<Subject> subjects) {
  for (const Subject &subject : subjects) {
    const std::vector<Item> meant = ItemsOf(subject);
    for (Control *control : controls) {
      if (std::ranges::count(meant, control->Input(), &Item::widget) > 0) control->ShowText();
    }
  }
}

void Form::Add(const Item &item) {
  // A control without an id is not recorded, so Enable and Show can't find it even by its member.
  if (item.id == kNoId) return;
  if (std::ranges::count(items, item.id, &Item::id) > 0) qFatal("The description has control %d twice", item.id);
  item.widget->setProperty(kControlIdProperty, item.id);
  items.push_back(item);
}

std::vector<Form::Item> Form::ItemsOf(Subject subject) const {
  const auto isMeant = [&](const Item &item) {
    // A member's address goes before the id and may match several controls, such as a field and
    // its spin.
    return subject.member ? item.member == subject.member : item.id == subject.id;
  };
  std::vector<Item> found;
  std::ranges::copy_if(items, std::back_inserter(found), isMeant);
  if (found.empty()) qFatal("The description has no control for this member or id (%d)", subject.id);
  return found;
}

void Form::Enable(Subject subject, bool enabled) const {
  for (const Item &item : ItemsOf(subject)) {
    if (!item.isSpin) item.widget->setEnabled(enabled);
  }
}

void Form::Enable(std::initializer_list<Subject> subjects, bool enabled) const {
  for (const Subject &subject : subjects) Enable(subject, enabled);
}

void Form::EnableWithSpin(Subject subject, bool enabled) const {
  for (const Item &item : ItemsOf(subject)) item.widget->setEnabled(enabled);
}

void Form::Show(Subject subject, bool visible) const {
  for (const Item &item : ItemsOf(subject)) item.widget->setVisible(visible);
}

void Form::JoinOptions(const void *member, QAbstractButton &button) {
  QButtonGroup *&group = optionGroups[member];
  // The first option of a member makes the group and later ones join it. The form's widget owns
  // it, so CreateWidget sets that before the layout.
  if (!group) group = new QButtonGroup(widget);
  group->addButton(&button);
}

void Form::Clicked(const Action &change, const Action &followUp) {
  if (!open) return;
  const std::optional<Refusal> refusal = TakeTexts();
  if (refusal && description.clicksReportRefusals) Report(*refusal);
  change();
  if (followUp) followUp();
  // The follow-up may have closed the form, but it must not destroy it.
  if (!open) return;
  ShowChoices();
  TakeTexts();  // a field that has just been disabled drops a text that can't be read
  OnChanged();
}

void Form::Stepped(const Action &change, const Action &followUp) {
  if (!open) return;
  // A refusal is reported but doesn't stop the step, which starts from the last value that could
  // be read. The follow-up runs after the members are shown, so whatever it changes it has to show
  // itself.
  UpdateData(true);
  change();
  UpdateData(false);
  if (followUp) followUp();
  OnChanged();
}

// No message here: it would select the text, and the rest of "2,5" would replace it by a 5.
void Form::Typed(const Action &followUp) {
  if (!open) return;
  // Without a follow-up the text waits in its field until a click, a step or leaving the field
  // takes it.
  if (followUp && !TakeTexts()) followUp();
  OnChanged();
}

// No message here: the keyboard may be on its way to Cancel or to another tab, and what needs the number will ask
// again.
void Form::Left() {
  if (open) TakeTexts();
}
