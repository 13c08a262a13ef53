/*
 * Decides who gets the mouse in the view: a running command, a picker or the plain selection. Both
 * forms of Start first take the frame's slot, which terminates a running command, and then store
 * the new handler, a command in the history and a picker here. When the slot falls empty, the
 * frame calls back, and the running command or else a new selection is put in.
 */
#include "command/base/Interaction.h"

#include <QScopedValueRollback>

#include "command/base/picking/DialogPickers.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/CMainFrame.h"

namespace {

Interaction *theInteraction = nullptr;

UserText PromptFor(PickFigure figure) {
  switch (figure) {
    case PickFigure::TwoPoints: return {0, "Click two points"};
    case PickFigure::Rectangle: return {0, "Click two opposite corners"};
    case PickFigure::Circle: return {0, "Click the centre, and then a point of the circle"};
    case PickFigure::Polygon: return {0, "Click the corners, and the last one with the right button"};
    default: return {62361, "Select geometry"};
  }
}

}  // namespace

Interaction::Interaction(PartModel &part, CMainFrame &mainFrame)
    : PartView(part), selectionMan(part), frame(mainFrame) {
  // Set before the selection starts, because its handler finds this object through Get.
  theInteraction = this;
  frame.onSlotEmpty = [this] { OnSlotEmpty(); };
  frame.makePointPicker = MakeDialogPointPicker;
  StartSelection();
}

Interaction::~Interaction() {
  // The old callback holds this object, so it goes first; otherwise, a slot that empties during
  // the closing below would start a new selection. The pointer is cleared last, so that Get works
  // until then.
  frame.onSlotEmpty = [] {};
  frame.makePointPicker = {};
  frame.CloseAllSheets();
  frame.ClearMouseHandler();
  theInteraction = nullptr;
}

bool Interaction::Exists() { return theInteraction; }
Interaction &Interaction::Get() { return *theInteraction; }

void Interaction::TakeSlot(MouseHandler &handler) {
  // Terminating the old command can empty the slot. With the flag set OnSlotEmpty does nothing, so
  // no selection slips in before the new handler.
  const QScopedValueRollback nobodyElseComes(changing, true);
  if (InteractiveCommand *running = GetRunningCommand()) running->Terminate();
  frame.ReplaceMouseHandler(handler);
}

void Interaction::Start(std::unique_ptr<InteractiveCommand> command) {
  const HandlerSlot::Call underWay(frame);
  TakeSlot(*command);
  // The tab Stock hides the curves that the next operation is to have, and a new stock leaves the selection alone.
  if (!command->IsMeasurement() && !command->MovesGround()) selectionMan.DeselectHidden();
  // Adopted only now, since TakeSlot asks the history for the command that it must end.
  history.Adopt(std::move(command)).Run();
}

void Interaction::Start(std::unique_ptr<PickHandler> newPicker) {
  TakeSlot(*newPicker);
  // The old picker may be the very one whose call led here, so it is retired and not deleted.
  frame.Retire(std::exchange(picker, std::move(newPicker)));
  // A picker for a single point shows no prompt here, as it need not be a selection;
  // StartSelection adds that one itself.
  if (picker->figure != PickFigure::Point) ShowPrompt(picker->figure);
}

void Interaction::StartSelection(PickFigure figure) {
  Start(MakeSelectionHandler(figure));
  if (figure == PickFigure::Point) ShowPrompt(figure);
}

void Interaction::ShowPrompt(PickFigure figure) {
  frame.commandLine.AddHistoryLine(QString::fromStdString(appsup_Text(PromptFor(figure))));
}

void Interaction::OnSlotEmpty() {
  if (changing) return;
  // A picker of the command's sheet has left, so the command gets the slot back.
  if (InteractiveCommand *running = GetRunningCommand()) return frame.SetMouseHandler(*running);
  StartSelection();
}

void Interaction::OnUpdate(const Update &update) {
  if (update.hint != HintPartClosing) return;
  selectionMan.LetOperationsTakeKeyboard(false);
  // Ends a running command while the history still holds it; the history may be cleared just
  // below.
  StartSelection();
  if (update.Object(HintPartClosing) == History::Clear) history.Clear();
}
