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

void CCutPropertySheet::OnInitDialog() { MoveToMainWindow(*this); }

void CCutPropertySheet::OnSave() {
  if (!TakePages()) return;
  if (CPropertyPage *page = GetActivePage()) page->OnApply();
  EndDialog(kIdApply);
}
