// The dialogs that stand in the "Roughing" page of pocketing and facing, one for each pattern. All start from the same
// values; only those of the chosen one are saved.
#pragma once

#include "dialogs/groups/patterns.h"
#include "dialogs/groups/steps.h"
#include "dialogs/pictures/rounds.h"

class PatternDialog : public Form, public BlockTies {
 protected:
  Ties<Cut> CutTies() override { return {{side, &Cut::cutSide}, {cleanup, &Cut::cleanup}}; }

  Group DirectionGroup(const QString &cleanupLabel, Picture::Rule picture, const Direction::Ids &ids = {});
  Group SideGroup();
  Group StepGroup(double distanceStep);
  RoundOptions AsRound() const;

  Direction direction{*this};
  CutSide side = CutSide::Inside;
  std::int32_t cleanup = 0;
  Stepover stepover{*this};
};

class COffsetCutsDlg : public PatternDialog {
  Dialog Describe() override;
};

class CIslandOffsetCutsDlg : public PatternDialog {
  Dialog Describe() override;
};

class CLinearCutsDlg : public PatternDialog {
  Ties<Cut> CutTies() override;
  Dialog Describe() override;

  double cutAngle = 0;
};

class CSpiralCutsDlg : public PatternDialog {
  Dialog Describe() override;
};

class CRadialCutsDlg : public PatternDialog {
  Dialog Describe() override;
};
