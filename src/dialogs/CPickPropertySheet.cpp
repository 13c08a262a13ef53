#include "dialogs/CPickPropertySheet.h"

#include <QCloseEvent>
#include <QWindow>
#include <utility>

#include "dialogs/SheetFrame.h"

CPickPropertySheet::~CPickPropertySheet() {
  if (SheetFrame *frame = HeldFrame()) frame->Leave(*this);
}

SheetFrame *CPickPropertySheet::HeldFrame() const { return parentWidget() ? nullptr : SheetFrame::Get(); }

void CPickPropertySheet::Create() {
  CreateContent();
  show();
}

void CPickPropertySheet::OnInitDialog() {
  MoveToMainWindow(*this);
  SheetFrame *frame = HeldFrame();
  if (!frame) return;
  frame->Join(*this);
  create();
  windowHandle()->setTransientParent(frame->windowHandle());  // so that it can't get lost behind the frame
}

// Hidden, not minimised: window managers don't reliably say when a window comes back.
void CPickPropertySheet::HideForPick() {
  picking = true;
  move(pos());  // a window that was never moved would be placed anew
  hide();
  if (SheetFrame::Get()) SheetFrame::Get()->pickLock = true;
  if (HeldFrame()) HeldFrame()->UpdateEnabled();
}

void CPickPropertySheet::FinishPick(bool picked, Vec3 point) {
  if (!std::exchange(picking, false)) return;
  if (SheetFrame::Get()) SheetFrame::Get()->pickLock = false;
  if (HeldFrame()) HeldFrame()->UpdateEnabled();
  show();
  activateWindow();
  if (CPropertyPage *page = GetActivePage()) page->OnPickFinished(picked, point);
}

void CPickPropertySheet::OnOK() {
  if (TakePages()) CloseAsAccepted(kIdOk);
}

void CPickPropertySheet::CloseAsAccepted(int outcome) {
  if (CPropertyPage *page = GetActivePage()) page->OnOK();
  CloseWith(outcome);
}

void CPickPropertySheet::OnCancel() {
  if (CPropertyPage *page = GetActivePage()) page->OnCancel();
  CloseSheet();
}

void CPickPropertySheet::CloseWith(int outcome) {
  if (std::exchange(closed, true)) return;
  if (std::exchange(picking, false) && SheetFrame::Get()) SheetFrame::Get()->pickLock = false;
  if (HeldFrame()) HeldFrame()->Leave(*this);
  EndDialog(outcome);
  deleteLater();
}

void CPickPropertySheet::changeEvent(QEvent *event) {
  if (event->type() == QEvent::WindowStateChange && HeldFrame()) HeldFrame()->UpdateEnabled();
  CPropertySheet::changeEvent(event);
}

// QDialog would cancel only a sheet that is in view.
void CPickPropertySheet::closeEvent(QCloseEvent *) { OnCancel(); }
