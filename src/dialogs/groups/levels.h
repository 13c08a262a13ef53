// Between which heights the levels of a 3-axis operation lie, and in which order levels are cut.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/Section.h"

// "Cut Levels". The part's own heights take the place of those that the block leaves open.
class LevelRange : public Section {
 public:
  explicit LevelRange(OperationPage &page) : Section(page), scene(page.scene) {}

  std::int32_t topOn = 0, bottomOn = 0, clearFlats = 0;
  double topZ = 0, bottomZ = 0;

  Group Describe();

 private:
  Ties<Cut> CutTies() override;
  void UpdateControls() override;

  const SheetScene &scene;
};

// The bounds of the spins of two heights: each moves only while it is switched on, and never onto or past the other.
Bound AboveBottom(const std::int32_t &topOn, const double &bottom);
Bound BelowTop(const std::int32_t &bottomOn, const double &top);

class LevelOrder : public Section {
 public:
  using Section::Section;

  std::int32_t depthFirst = 0;

  Group Describe();

 private:
  Ties<Cut> CutTies() override { return {{depthFirst, &Cut::regionFirst}}; }
};
