/*
 * Runs the four pages of horizontal roughing as one sheet. The constructor passes on what the
 * pages need from the caller, and Edit adds them and hands the same list to EditBlocks with both
 * blocks.
 */
#include "dialogs/roughing/HorizontalRoughingSheet.h"

HorizontalRoughingSheet::HorizontalRoughingSheet(const QString &caption, int helpTopic, const BoundingBox &partBox,
                                                 bool metric)
    : CCutPropertySheet(caption) {
  SetHelpID(helpTopic);
  generateMode = true;
  parameters.allowedPatterns = CHroughParamsDlg::kOfferStockOffset | CHroughParamsDlg::kOfferPartOffset;
  levels.part = partBox;
  levels.zStep = StepByUnits(metric);
}

int HorizontalRoughingSheet::Edit(MopCutParams &cut, MopEntryExitParams &entryExit) {
  const std::vector<OperationPage *> all{&parameters, &levels, &engageRetract, &advanced};
  for (OperationPage *page : all) AddPage(*page);
  return EditBlocks(all, cut, entryExit);
}
