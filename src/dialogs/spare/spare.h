// Pages that no operation's sheet shows. Their values are tied to no block.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/leads.h"
#include "dialogs/groups/passes.h"
#include "dialogs/groups/steps.h"

class CContourEngageRetract : public OperationPage {
 public:
  enum class Engage { Vertical, Ramp, Radial };

  CContourEngageRetract() : OperationPage(tr("Engage/Retract")) {}

  Engage engageMode = Engage::Vertical;
  double verticalDistance = 0, rampAngle = 0, rampDistance = 0, radialExtension = 0;
  // A base class is complete before the members are built, so the page can already be handed over
  // as an OperationPage here.
  CutTransfer links{*this};

 private:
  Dialog Describe() override;
  void UpdateControls() override;
};

class CFinishEngRet : public OperationPage {
 public:
  CFinishEngRet() : OperationPage(tr("Engage/Retract")) {}

  // Flags kept as integers: 0 is off, and any other value counts as on.
  std::int32_t needApproach = 0, needEngageRetract = 0;
  // It starts at Ramp, but while needEngageRetract is 0 the choice is greyed and the picture is
  // the vertical one.
  LeadKind engageKind = LeadKind::Ramp;
  double verticalApproach = 0, rampAngle = 0, rampDistance = 0, radius = 0;
  CutTransfer links{*this};

 private:
  Dialog Describe() override;
  void UpdateControls() override;
};

class CEngraveCutLevels : public OperationPage {
 public:
  CEngraveCutLevels() : OperationPage(tr("Cut Levels")) {}

  double tolerance = 0;
  CountedPasses passes{*this};

 private:
  Dialog Describe() override;
};

class C4thAxisParallelFinishCutLevels : public OperationPage {
 public:
  // The mode is set in the body because stepdown is built from the page alone and has to exist
  // before its mode can be changed.
  C4thAxisParallelFinishCutLevels() : OperationPage(tr("Cut Levels")) { stepdown.mode = StepdownMode::Distance; }

  std::int32_t topOn = 0, bottomOn = 0;
  double topValue = 0, bottomValue = 0;
  Stepdown stepdown{*this};

 private:
  Dialog Describe() override;
  void UpdateControls() override;
};
