/*
 * Runs an operation sheet that stays open beside the main window. The pages work on copies of the
 * request's two blocks, and the document's own change only when Submit calls SavePages.
 */
#include "dialogs/CCutPropertySheetModeless.h"

#include "cfiles/machining/mop.h"
#include "dialogs/SheetFrame.h"

namespace {

MopBlocks BlocksOf(const MopSheetRequest &request) {
  // Unless both blocks are there the result has no strategy, and loading and saving then leave the
  // strategy's fields alone.
  if (!request.cutParams || !request.entryExitParams) return {};
  return {.strategy = MopStrategy{*request.entryExitParams, *request.cutParams}};
}

}  // namespace

CCutPropertySheetModeless::CCutPropertySheetModeless(const QString &caption, QWidget *parent, int firstPage,
                                                     MopSheetRequest sheetRequest, SheetScene scene)
    : WithGenerateMode(caption, parent, firstPage), request(std::move(sheetRequest)), pages(*this, std::move(scene)) {}

void CCutPropertySheetModeless::LoadPages() {
  pages.LoadFrom(BlocksOf(request));
  generateMode = true;
}

void CCutPropertySheetModeless::SavePages() {
  MopBlocks blocks = BlocksOf(request);
  if (!blocks.strategy) return;
  pages.SaveTo(blocks);
  *request.cutParams = blocks.strategy->cut;
  *request.entryExitParams = blocks.strategy->entryExit;
}

void CCutPropertySheetModeless::Submit(MopSheetMessage message, int outcome) {
  // A refused text keeps the sheet open with nothing written. Otherwise the blocks are written
  // before the message is posted, so the frame finds the new values. Closing only schedules the
  // deletion, so the request can still be read afterwards.
  if (!TakePages()) return;
  SavePages();
  CloseAsAccepted(outcome);
  if (SheetFrame *frame = SheetFrame::Get()) frame->Post(message, request);
}
