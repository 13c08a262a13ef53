// "Cut Parameters" of horizontal roughing: tolerances, pattern, direction and stepover.
#pragma once

#include "dialogs/OperationPage.h"

class CHroughParamsDlg : public OperationPage {
 public:
  // The bits of allowedPatterns.
  static constexpr int kOfferStockOffset = 1, kOfferPartOffset = 2;

  CHroughParamsDlg() : OperationPage(tr("Cut Parameters")) {}

  int allowedPatterns = 0;

  double intol = 0, outol = 0, stock = 0;
  CutPattern cutPattern = CutPattern::Linear;
  CutDirection cutDirection = CutDirection::Climb;
  CutSide pocketStart = CutSide::Inside;
  CutSide startAt = CutSide::Bottom;
  double cutAngle = 0;
  std::int32_t cleanupPass = 0;
  StepoverMode stepoverMode{};
  double stepoverPercent = 0, stepoverDistance = 0, scallop = 0;

 protected:
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  void OnInitDialog() override;
  void UpdateControls() override;

 private:
  Group GlobalGroup();
  Group StepoverGroup();
  bool StepsByPercent() const;
  CutSide Start() const;
};
