#include "dialogs/CCutPropertySheet.h"

#include "dialogs/SheetFrame.h"

namespace {

// The children of a disabled window are disabled with it, and nobody could close the sheet.
QWidget *Owner() {
  SheetFrame *frame = SheetFrame::Get();
  return frame && frame->isEnabled() ? frame : nullptr;
}

}  // namespace

CCutPropertySheet::CCutPropertySheet(const QString &caption, QWidget *parent, int firstPage)
    : WithGenerateMode(caption, parent ? parent : Owner(), firstPage) {}

int CCutPropertySheet::EditBlocks(const std::vector<OperationPage *> &tied, MopCutParams &cut,
                                  MopEntryExitParams &entryExit) {
  for (OperationPage *page : tied) {
    page->LoadFromCutParams(cut);
    page->LoadFromEntryExitParams(entryExit);
  }
  const int outcome = DoModal();
  if (outcome != kIdOk && outcome != kIdApply) return outcome;
  for (OperationPage *page : tied) {
    page->SaveToCutParams(cut);
    page->SaveToEntryExitParams(entryExit);
  }
  return outcome;
}

void CCutPropertySheet::OnInitDialog() { MoveToMainWindow(*this); }

void CCutPropertySheet::OnSave() {
  if (!TakePages()) return;
  if (CPropertyPage *page = GetActivePage()) page->OnApply();
  EndDialog(kIdApply);
}
