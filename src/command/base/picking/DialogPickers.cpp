/*
 * Lends the view's mouse to a property sheet for one pick. A factory wraps a handler in a loan,
 * which puts it into the frame's slot and takes it back when destroyed. The handler reports a
 * point, an object or a cancelled pick through the sheet's FinishPick, and the sheet ends the loan
 * in the course of that call.
 */
#include "command/base/picking/DialogPickers.h"

#include "cppfiles/frame/HandlerSlot.h"
#include "dialogs/CPickPropertySheet.h"

namespace {

class DialogPickHandler : public MouseHandler {
 public:
  explicit DialogPickHandler(CPickPropertySheet &asking) : sheet(asking) {}

 private:
  HandlerKind GetKind() const override { return HandlerKind::PointInput; }
  bool TakesHeights() const override { return sheet.picksHeight; }
  bool ShowsSnapMarker() const override { return true; }
  void OnLButtonDown(const ViewEvent &event) override { sheet.FinishPick(true, event.point); }
  void OnRButtonDown(const ViewEvent &) override { Cancel(); }
  void Terminate() override { Cancel(); }
  // The right button and a termination from outside end here too, so the sheet always hears that
  // the pick is over.
  void Cancel() override { sheet.FinishPick(false, {}); }

  CPickPropertySheet &sheet;
};

class DialogObjectPicker : public ObjectPickHandler {
 public:
  DialogObjectPicker(CPickPropertySheet &asking, std::function<void(MGraphic &)> taker)
      : ObjectPickHandler(PickFigure::Point), sheet(asking), take(std::move(taker)) {}

 private:
  // Uses the first object picked. It is handed over before FinishPick, since the sheet comes back
  // in that call and should find it in place. An empty list, as from Cancel, reports a pick
  // without a result.
  void Finish(const ObjectList &picked) override {
    if (!picked.empty()) take(*picked.front());
    sheet.FinishPick(!picked.empty(), {});
  }
  void Terminate() override { Cancel(); }
  void Cancel() override { Finish({}); }

  CPickPropertySheet &sheet;
  const std::function<void(MGraphic &)> take;
};

// Keeps a handler in the frame's slot for as long as the loan lives. The sheet destroys the loan in the middle of a
// call of the handler, so the slot deletes the handler after the call.
class SlotLoan : public PointPicker {
 public:
  // There must be a current slot. It gets a mere reference; the loan stays the owner.
  explicit SlotLoan(std::unique_ptr<MouseHandler> borrower) : handler(std::move(borrower)) {
    HandlerSlot::Current()->SetMouseHandler(*handler);
  }
  ~SlotLoan() override {
    // With no slot left, nothing can be calling the handler through it, and the member frees it as
    // usual.
    if (HandlerSlot *slot = HandlerSlot::Current()) slot->Retire(std::move(handler));
  }

 private:
  std::unique_ptr<MouseHandler> handler;
};

}  // namespace

std::unique_ptr<PointPicker> MakeDialogPointPicker(CPickPropertySheet &sheet) {
  return std::make_unique<SlotLoan>(std::make_unique<DialogPickHandler>(sheet));
}

std::unique_ptr<PointPicker> MakeDialogObjectPicker(CPickPropertySheet &sheet, std::function<void(MGraphic &)> take) {
  return std::make_unique<SlotLoan>(std::make_unique<DialogObjectPicker>(sheet, std::move(take)));
}
