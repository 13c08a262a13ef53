// The modal sheet of horizontal roughing and re-roughing.
//
//   HorizontalRoughingSheet sheet(caption, HorizontalRoughingSheet::kRoughingHelp, partBox, metric);
//   const int outcome = sheet.Edit(cut, entryExit);
#pragma once

#include "dialogs/CCutPropertySheet.h"
#include "dialogs/roughing/CCutLevels.h"
#include "dialogs/roughing/CHRoughAdvParamsDlg.h"
#include "dialogs/roughing/CHroughEngRetDlg.h"
#include "dialogs/roughing/CHroughParamsDlg.h"

class HorizontalRoughingSheet : public CCutPropertySheet {
 public:
  static constexpr int kRoughingHelp = 1178, kReRoughingHelp = 1239;

  HorizontalRoughingSheet(const QString &caption, int helpTopic, const BoundingBox &partBox, bool metric);

  // Runs the sheet and gives its outcome. The blocks change only on Generate and Save.
  int Edit(MopCutParams &cut, MopEntryExitParams &entryExit);

 private:
  CHroughParamsDlg parameters;
  CCutLevels levels;
  CHroughEngRetDlg engageRetract;
  CHRoughAdvParamsDlg advanced;
};
