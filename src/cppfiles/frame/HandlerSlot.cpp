/*
 * Keeps a borrowed pointer to the current handler and owns those that are done. Replacing,
 * clearing and retiring all go through the slot, which tells the view and the selection. Deletion
 * waits for DeleteRetired, because a handler may still be running when it is retired.
 */
#include "cppfiles/frame/HandlerSlot.h"

#include <QApplication>
#include <QScopedValueRollback>

#include "cfiles/base/host/appsup.h"

namespace {

HandlerSlot *theSlot = nullptr;

}  // namespace

MouseHandler::~MouseHandler() { MouseHandler::Cancel(); }

bool MouseHandler::IsInstalled() const { return theSlot && theSlot->GetMouseHandler() == this; }

void MouseHandler::Cancel() {
  if (IsInstalled()) theSlot->ClearMouseHandler();
}

HandlerSlot::HandlerSlot() { theSlot = this; }

HandlerSlot::~HandlerSlot() { theSlot = nullptr; }

HandlerSlot *HandlerSlot::Current() { return theSlot; }

void HandlerSlot::SetMouseHandler(MouseHandler &newHandler) {
  handler = &newHandler;
  onHandlerChanged();
  if (newHandler.TakesPoints()) OnPointInputBegins();
}

void HandlerSlot::ReplaceMouseHandler(MouseHandler &newHandler) {
  if (handler && handler != &newHandler) {
    const Call call(*this);
    // While the old handler ends, ClearMouseHandler reports nothing: the slot is filled again at
    // once.
    const QScopedValueRollback nobodyElseComes(replacing, true);
    handler->Terminate();
  }
  SetMouseHandler(newHandler);
}

void HandlerSlot::ClearMouseHandler() {
  handler = nullptr;
  if (replacing) return;
  onHandlerChanged();
  // Tested again, since onHandlerChanged may have put in a new handler.
  if (!handler) onSlotEmpty();
}

void HandlerSlot::Retire(std::unique_ptr<MouseHandler> done) {
  if (done && done.get() == handler) ClearMouseHandler();
  retired.push_back(std::move(done));
}

// Deletes nothing while a call of a handler is under way, or a command of a menu with its dialog or its computation.
void HandlerSlot::DeleteRetired() {
  // The list is emptied before the handlers in it are destroyed, so one retired by a destructor
  // goes into the new list.
  if (calls == 0 && !appsup_IsBusy() && !QApplication::activeModalWidget()) std::exchange(retired, {});
}

void HandlerSlot::NotifyTypedInput(TypedInput input) {
  if (!handler || handler->GetKind() != HandlerKind::Command || appsup_IsBusy()) return;
  const Call call(*this);
  handler->OnCommandLine(input);
}

CursorId HandlerSlot::GetCursorId() const {
  if (appsup_IsBusy()) return CursorId::Busy;
  if (!handler) return CursorId::Arrow;
  return handler->TakesPoints() ? CursorId::PointInput : handler->cursorId;
}
