/*
 * Gives the pages of the machining sheets their pick buttons. A button calls PickPoint, which
 * keeps the callback, makes a picker and hides the sheet; when the pick ends, the sheet shows
 * itself and calls OnPickFinished.
 */
#include "dialogs/OperationPage.h"

#include "dialogs/CPickPropertySheet.h"
#include "dialogs/SheetFrame.h"
#include "dialogs/pictures/catalog.h"

OperationPage::OperationPage(QString tabTitle) : CPropertyPage(std::move(tabTitle)) {}
// Defined here because the header only declares PointPicker, and unique_ptr needs the full type to
// delete one.
OperationPage::~OperationPage() = default;

Drawing OperationPage::FindPicture(int number) const { return MachiningPicture(number); }

Button OperationPage::PickButton(int id, const QString &toolTip, TakePoint take) {
  return Button(id, toolTip, [this, take] { PickPoint(take); }).Icon(DrawPickIcon);
}

Button OperationPage::HeightButton(int id, const QString &toolTip, TakePoint take) {
  return Button(id, toolTip, [this, take] { PickPoint(take, PickFor::Height); }).Icon(DrawPickIcon);
}

void OperationPage::PickPoint(TakePoint take, PickFor purpose) {
  auto *sheet = dynamic_cast<CPickPropertySheet *>(Widget()->window());
  // Nothing happens outside a pick sheet, without a main frame, or while this page is already
  // picking.
  if (!sheet || !SheetFrame::Get() || picker) return;
  takePoint = std::move(take);
  sheet->picksHeight = purpose == PickFor::Height;
  picker = SheetFrame::Get()->MakePointPicker(*sheet);
  sheet->HideForPick();
}

void OperationPage::OnPickFinished(bool picked, Vec3 point) {
  if (!picker) return;
  // Released before the callback runs, and also when the pick was given up, so that the next one
  // can start.
  picker.reset();
  if (!picked) return;
  takePoint(point);
  UpdateData(false);
  SetModified();
}

void OperationPage::Close() {
  picker.reset();
  CPropertyPage::Close();
}
