// CCutPropertySheetModeless: the sheet of the operations that pick while it is open.
//
// Generate and Save write the pages into the request's blocks, close the sheet and post the request to the main frame.
// Cancel does none of it.
#pragma once

#include "cfiles/machining/MopSheetRequest.h"
#include "dialogs/CCutPropertySheet.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/PageSet.h"

class CCutPropertySheetModeless : public WithGenerateMode<CPickPropertySheet> {
 public:
  CCutPropertySheetModeless(const QString &caption, QWidget *parent, int firstPage, MopSheetRequest sheetRequest,
                            SheetScene scene = {});

  const MopRecord *EditedOperation() const override { return request.context.operation; }

 protected:
  // A subclass calls its own from its constructor: it adds the pages, sets the help id and calls LoadPages.
  virtual void BuildPages() {}
  // Also turns generateMode on.
  void LoadPages();
  virtual void SavePages();

  void OnOK() final { OnGenerate(); }
  void OnGenerate() { Submit(WM_MOP_GENERATE, kIdOk); }
  void OnSave() override { Submit(WM_MOP_SAVE, kIdApply); }

  const MopSheetRequest request;
  PageSet pages;

 private:
  void Submit(MopSheetMessage message, int outcome);
};
