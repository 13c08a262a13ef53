// HandlerSlot: the part of the main frame that holds the one mouse handler (MouseHandler.h).
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "cppfiles/frame/MouseHandler.h"

class HandlerSlot {
 public:
  HandlerSlot();
  ~HandlerSlot();
  // Null without a frame.
  static HandlerSlot *Current();

  // Null for none.
  MouseHandler *GetMouseHandler() const { return handler; }
  // The old one is not told.
  void SetMouseHandler(MouseHandler &newHandler);
  // The old one is terminated.
  void ReplaceMouseHandler(MouseHandler &newHandler);
  void ClearMouseHandler();
  // Deletes it once no call of any handler is under way. If it is in the slot, it leaves that now.
  void Retire(std::unique_ptr<MouseHandler> done);

  void NotifyTypedInput(TypedInput input);
  CursorId GetCursorId() const;

  // Whoever calls a handler holds one meanwhile: the handler may open a dialog, in which the program is idle.
  class [[nodiscard]] Call {
   public:
    explicit Call(HandlerSlot &of) : slot(of) { ++slot.calls; }
    ~Call() { --slot.calls; }
    Call(const Call &) = delete;
    Call &operator=(const Call &) = delete;

   private:
    HandlerSlot &slot;
  };

  // Handed down. The view's: another handler, or none, is in the slot. The selection's: the slot is empty.
  std::function<void()> onHandlerChanged = [] {};
  std::function<void()> onSlotEmpty = [] {};

 protected:
  // When the program is idle.
  void DeleteRetired();
  // A handler that takes points has come: it needs the command line.
  virtual void OnPointInputBegins() {}

 private:
  MouseHandler *handler = nullptr;
  std::vector<std::unique_ptr<MouseHandler>> retired;
  int calls = 0;
  bool replacing = false;
};
