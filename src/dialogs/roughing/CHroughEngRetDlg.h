// "Engage/Retract" of horizontal roughing: into the material, in from the air, and from one cut to the next.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/roughing/RampValues.h"

class CHroughEngRetDlg : public OperationPage, public RampValues {
 public:
  CHroughEngRetDlg() : OperationPage(tr("Engage/Retract")) {}

  MaterialEntry materialMode = MaterialEntry::Vertical;
  double materialVerticalDistance = 0;
  std::int32_t engageInCutArea = 1;
  AirEntry airMode = AirEntry::Vertical;
  double airVerticalDistance = 0, airLinearExtension = 0;
  LinkMode transfer = LinkMode::ClearancePlane;
  double skimClearance = 0;

 protected:
  Ties<EntryExit> EntryExitTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

 private:
  Group MaterialGroup();
};
