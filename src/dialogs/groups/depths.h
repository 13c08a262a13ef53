// "Cut Depth Control" of the 2.5-axis operations: a total depth below a top, split into a rough and a finish depth,
// each cut in steps of its own. A change of one depth shares out the others anew, and may lower a step. Only who types
// a step makes it larger: otherwise the tool would go deeper than it can.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/Section.h"

// A depth, and how much of it one cut takes.
struct DepthBand {
  double depth = 0, perCut = 0;

  // To the depth. Without a depth the step stays, and waits for one.
  void LowerStep();
  // The same, but a step of nothing becomes the depth.
  void FitStep();
};

class DepthControl : public Section {
 public:
  explicit DepthControl(OperationPage &owner) : Section(owner), page(owner) {}

  double totalCutDepth = 0, top = 0;
  std::int32_t topEnabled = 0;
  DepthBand rough, finish;
  // The part then gives the total and the rough depth. It is the page's to carry and to show.
  std::int32_t useModelDepth = 0;

  Group DescribeTotal(int picture);
  Group DescribeSplit();
  // No step is deeper than its depth. For the page's first showing.
  void FinalDepthClamp();
  // Whenever useModelDepth changes: the total then holds again, or no longer.
  void OnModelDepthChanged();

 private:
  using Rule = void (DepthControl::*)();

  Ties<Cut> CutTies() override;
  void UpdateControls() override;
  Action After(Rule rule);
  Number Depth(int id, double &member, int spinId, Rule rule);

  void OnTotalDepthChanged();
  void OnRoughDepthChanged();
  void OnFinishDepthChanged();
  void OnRoughDepthPerCutChanged();
  void OnFinishDepthPerCutChanged() { finish.FitStep(); }
  void GiveSteps();

  OperationPage &page;
};
