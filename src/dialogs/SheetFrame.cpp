/*
 * Keeps a list of the open pick sheets and a queue of posted requests, and derives from the list
 * whether the window is enabled, locked for picks and free to close. A sheet enters with Join,
 * tells of a change through FollowSheets and ends with Leave. Requests are delivered one at a time
 * from the event loop and wait while the application is busy.
 */
#include "dialogs/SheetFrame.h"

#include <QCloseEvent>
#include <QScreen>
#include <QTimer>
#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "dialogs/CPickPropertySheet.h"

namespace {

constexpr int kRetryMilliseconds = 20;

SheetFrame *theFrame = nullptr;

}  // namespace

SheetFrame::SheetFrame() { theFrame = this; }

SheetFrame::~SheetFrame() {
  CloseAllSheets();
  theFrame = nullptr;
}

SheetFrame *SheetFrame::Get() { return theFrame; }

void SheetFrame::Post(MopSheetMessage message, MopSheetRequest request) {
  posted.push_back({message, std::move(request)});
  // One queued call is made per post and delivers at most one request; if a closing has emptied
  // the queue meanwhile, it finds nothing and returns.
  QMetaObject::invokeMethod(
      this, [this] { DeliverNext(); }, Qt::QueuedConnection);
}

void SheetFrame::DeliverNext() {
  if (posted.empty()) return;
  if (appsup_IsBusy()) return QTimer::singleShot(kRetryMilliseconds, this, [this] { DeliverNext(); });
  // Taken out before the handler runs, since that may itself post requests or clear the queue.
  const Posted next = std::move(posted.front());
  posted.pop_front();
  OnMopSheetRequest(next.message, next.request);
}

void SheetFrame::CloseSheetsOf(const MopRecord &operation) {
  std::erase_if(posted, [&](const Posted &waiting) { return waiting.request.context.operation == &operation; });
  // Walks a copy, because a sheet that leaves while it closes is erased from pickSheets.
  for (CPickPropertySheet *sheet : std::vector(pickSheets)) {
    if (sheet->EditedOperation() == &operation) sheet->CloseSheet();
  }
}

void SheetFrame::CloseAllSheets() {
  posted.clear();
  for (CPickPropertySheet *sheet : std::vector(pickSheets)) sheet->CloseSheet();
}

// Qt asks even a disabled window to close.
void SheetFrame::closeEvent(QCloseEvent *event) {
  event->setAccepted(!HasPickSheet() && !pickLock);
  if (!event->isAccepted()) appsup_Beep();
}

void SheetFrame::Join(CPickPropertySheet &sheet) {
  // Only the first sheet records the focus; a later one would record what is focused while the
  // frame is already disabled.
  if (!HasPickSheet()) keyboard = focusWidget();
  pickSheets.push_back(&sheet);
  FollowSheets();
}

void SheetFrame::Leave(CPickPropertySheet &sheet) {
  if (std::erase(pickSheets, &sheet) == 0) return;
  FollowSheets();
  if (!isEnabled()) return;
  raise();
  activateWindow();
}

void SheetFrame::FollowSheets() {
  pickLock = std::ranges::any_of(pickSheets, &CPickPropertySheet::LocksPart);
  const bool wasEnabled = isEnabled();
  setEnabled(std::ranges::all_of(pickSheets, &CPickPropertySheet::LeavesFrameFree));
  if (isEnabled() && !wasEnabled && keyboard) keyboard->setFocus();
}

void MoveToMainWindow(QWidget &sheet) {
  if (!theFrame) return;
  const QRect screen = theFrame->screen()->availableGeometry();
  const auto within = [](int wanted, int first, int room) {
    // A sheet larger than the screen leaves negative room, which counts as 0, so its top left
    // corner stays in view. On a screen 1920 wide, a sheet 800 wide that wants x = 1500 lands at
    // 1120.
    return std::clamp(wanted, first, first + std::max(room, 0));
  };
  sheet.move(within(theFrame->x(), screen.x(), screen.width() - sheet.width()),
             within(theFrame->y(), screen.y(), screen.height() - sheet.height()));
}
