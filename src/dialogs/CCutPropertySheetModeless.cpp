#include "dialogs/CCutPropertySheetModeless.h"

#include "dialogs/SheetFrame.h"

CCutPropertySheetModeless::CCutPropertySheetModeless(const QString &caption, QWidget *parent, int firstPage,
                                                     MopSheetRequest sheetRequest)
    : WithGenerateMode(caption, parent, firstPage), request(std::move(sheetRequest)) {}

void CCutPropertySheetModeless::Submit(MopSheetMessage message, int outcome) {
  if (!TakePages()) return;
  SavePages();
  CloseAsAccepted(outcome);
  if (SheetFrame *frame = SheetFrame::Get()) frame->Post(message, request);
}
