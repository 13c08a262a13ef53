#include "dialogs/OperationPage.h"

#include "dialogs/CPickPropertySheet.h"
#include "dialogs/pictures/catalog.h"

void OperationPage::LoadFromCutParams(const MopCutParams &cut) {
  for (const Tie<Cut> &tie : CutTies()) tie.load(cut);
}

void OperationPage::SaveToCutParams(MopCutParams &cut) {
  for (const Tie<Cut> &tie : CutTies()) tie.save(cut);
}

void OperationPage::LoadFromEntryExitParams(const MopEntryExitParams &entryExit) {
  for (const Tie<EntryExit> &tie : EntryExitTies()) tie.load(entryExit);
}

void OperationPage::SaveToEntryExitParams(MopEntryExitParams &entryExit) {
  for (const Tie<EntryExit> &tie : EntryExitTies()) tie.save(entryExit);
}

Drawing OperationPage::FindPicture(int number) const { return MachiningPicture(number); }

void OperationPage::PickPoint(std::function<void(const Vec3 &)> take) {
  auto *sheet = dynamic_cast<CPickPropertySheet *>(Widget()->window());
  if (!sheet || !SheetFrame::Get() || picker) return;
  takePoint = std::move(take);
  picker = SheetFrame::Get()->MakePointPicker(*sheet);
  sheet->HideForPick();
}

void OperationPage::OnPickFinished(bool picked, Vec3 point) {
  if (!picker) return;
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
