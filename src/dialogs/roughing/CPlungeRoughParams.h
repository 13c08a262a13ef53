// "Cut Parameters" of plunge roughing and parallel finishing.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/groups/tolerances.h"

// Holds the tolerances, line pattern, cut angle and stepover of a page; only the angle is tied
// here, and the groups are constructed with the page as owner.
class CPlungeRoughParams : public OperationPage {
 public:
  CPlungeRoughParams() : OperationPage(tr("Cut Parameters")) {}

 private:
  Ties<Cut> CutTies() override { return {{cutAngle, &Cut::cutAngle}}; }
  Dialog Describe() override;

  Tolerances tolerances{*this};
  ParallelLines lines{*this};
  double cutAngle = 0;
  Stepover stepover{*this};
};
