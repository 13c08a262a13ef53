// "Engage/Retract" of horizontal roughing: into the material, in from the air, and from one cut to the next.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/codes.h"
#include "dialogs/roughing/RampValues.h"

class CHroughEngRetDlg : public OperationPage, public RampValues {
 public:
  CHroughEngRetDlg() : OperationPage(tr("Engage/Retract")) {}

  std::int32_t materialMode = kVerticalEngage;
  double materialVerticalDistance = 0;
  std::int32_t engageInCutArea = 1;
  std::int32_t airMode = kVerticalEngage;
  double airVerticalDistance = 0, airLinearExtension = 0;
  std::int32_t transfer = kClearancePlaneTransfer;
  double skimClearance = 0;

 protected:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

 private:
  Group MaterialGroup();
};
