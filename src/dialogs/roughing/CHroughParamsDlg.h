// "Cut Parameters" of horizontal roughing: tolerances, pattern, direction and stepover.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"

class CHroughParamsDlg : public OperationPage {
 public:
  // The bits of allowedPatterns.
  static constexpr int kOfferStockOffset = 1, kOfferPartOffset = 2;

  CHroughParamsDlg() : OperationPage(tr("Cut Parameters")) {}

  int allowedPatterns = 0;

  Tolerances tolerances{*this};
  AreaPattern pattern{*this};
  Stepover stepover{*this};

 protected:
  Dialog Describe() override;
  void OnInitDialog() override;
  void UpdateControls() override;
};
