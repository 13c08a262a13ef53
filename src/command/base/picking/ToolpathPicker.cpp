/*
 * Turns a click or a drawn region in the view into a ring of toolpath records, has them
 * highlighted and reports one record's number. A click yields one motion; for a figure that needs
 * two, the first is kept in chainStart, and the next click asks for the chain between them. The
 * ring belongs to the caller and is emptied before a clicked motion goes in, so results don't add
 * up from click to click.
 */
#include "command/base/picking/ToolpathPicker.h"

#include "cfiles/toolpath/edit/clsregion.h"
#include "cppfiles/frame/HandlerSlot.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

void Refill(const ClsMove &move, ClsPickRing &ring) {
  ring_Clear(ring);
  for (ClsRecord *record : {move.from, move.to}) cls_AppendPickEntry(*record, record->position(), ring);
}

}  // namespace

ToolpathPicker::ToolpathPicker(PickFigure pickFigure, const ClsToolpath &of, ClsPickRing &into,
                               std::function<void(int)> showRecord)
    : PickHandler(pickFigure), PartView(Doc()), toolpath(of), result(into), onPicked(std::move(showRecord)) {}

void ToolpathPicker::OnPointPicked(const ViewEvent &event) {
  const std::optional<PickedMotion> motion = PickMotion(event.view.GetCamera(), event.pixel, toolpath);
  if (!motion) return Cancel();
  Refill(chainStart.value_or(motion->move), result);
  for (ClsRecord *record : {motion->move.from, motion->move.to}) record->flags |= kClsPickedEnd;
  // At the second click the ring holds the first motion when the chain is asked for. If that
  // fails, the ring goes back to the first motion alone, and the picker stays for another click.
  if (chainStart && cls_OrderPickPair(toolpath, result, *motion->move.from, *motion->move.to) != Status::Ok) {
    return Refill(*chainStart, result);
  }
  if (chainStart || figure == PickFigure::Point) Cancel();
  chainStart = motion->move;
  Show(event.view, motion->index);
}

void ToolpathPicker::OnRegionPicked(const ViewEvent &event, const Trace &region) {
  Cancel();
  int index = 0;
  const Status status = cls_SelectRecordsInRegion(event.view.GetCamera().GetFrame(), region, toolpath, result, index);
  if (status != Status::Ok) ring_Clear(result);
  Show(event.view, index);
}

void ToolpathPicker::Show(CLumView &view, int index) {
  view.toolpathHighlight.Show(&toolpath, result);
  view.RefreshFeedback();
  onPicked(index);
}

void ToolpathPicker::OnUpdate(const Update &update) {
  switch (update.hint) {
    case HintOperationClosing:
    case HintOperationChanged:
    case HintOperationSelection:
    case HintNewOperation:
    case HintToolpathEditBegins:
    case HintToolpathEdited: return Cancel();
    default: return;
  }
}

void EndToolpathPick() {
  MouseHandler *handler = HandlerSlot::Current() ? HandlerSlot::Current()->GetMouseHandler() : nullptr;
  // A cast of null gives null, so an empty slot and other handlers are left alone.
  if (dynamic_cast<ToolpathPicker *>(handler)) handler->Cancel();
}
