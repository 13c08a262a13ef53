#include "dialogs/CPickPropertySheet.h"

#include <QCloseEvent>
#include <QWindow>
#include <utility>

#include "dialogs/SheetFrame.h"

namespace {

void UpdateFrame() {
  if (SheetFrame *frame = SheetFrame::Get()) frame->FollowSheets();
}

}  // namespace

CPickPropertySheet::~CPickPropertySheet() {
  if (SheetFrame *frame = SheetFrame::Get()) frame->Leave(*this);
}

void CPickPropertySheet::Create() {
  CreateContent();
  show();
}

void CPickPropertySheet::OnInitDialog() {
  MoveToMainWindow(*this);
  SheetFrame *frame = SheetFrame::Get();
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
  UpdateFrame();
}

void CPickPropertySheet::FinishPick(bool picked, Vec3 point) {
  if (!std::exchange(picking, false)) return;
  UpdateFrame();
  show();
  activateWindow();
  if (CPropertyPage *page = GetActivePage()) page->OnPickFinished(picked, point);
}

void CPickPropertySheet::SetPreviewing(bool isPreviewing) {
  previewing = isPreviewing;
  UpdateFrame();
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
  picking = false;
  if (SheetFrame *frame = SheetFrame::Get()) frame->Leave(*this);
  EndDialog(outcome);
  deleteLater();
}

void CPickPropertySheet::changeEvent(QEvent *event) {
  if (event->type() == QEvent::WindowStateChange) UpdateFrame();
  CPropertySheet::changeEvent(event);
}

// QDialog would cancel only a sheet that is in view.
void CPickPropertySheet::closeEvent(QCloseEvent *) { OnCancel(); }
