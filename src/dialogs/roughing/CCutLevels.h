// "Cut Levels" of horizontal roughing: the step down, the range of heights and the order of the levels.
#pragma once

#include "cfiles/base/bbox.h"
#include "dialogs/OperationPage.h"

class CCutLevels : public OperationPage {
 public:
  CCutLevels() : OperationPage(tr("Cut Levels")) {}

  // Both are set before loading.
  BoundingBox part;    // its heights take the place of a top or bottom that the block leaves open
  double zStep = 0.1;  // of the spins of the top and the bottom

  StepdownMode stepdownMode = StepdownMode::Count;
  double stepdownPercent = 0, stepdownDistance = 0;
  std::int32_t levelCount = 0;
  std::int32_t topOn = 0, bottomOn = 0, clearFlats = 0;
  double topZ = 0, bottomZ = 0;
  std::int32_t levelOrdering = 0;  // 0 level first, else depth first

 protected:
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  void UpdateControls() override;

 private:
  Group StepdownGroup();
  Group HeightsGroup();
  bool StepsByCount() const;
};
