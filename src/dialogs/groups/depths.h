// "Cut Depth Control" of the 2.5-axis operations: a total depth below a top, split into a rough and a finish depth,
// each cut in steps of its own. A change of one depth shares out the others anew. A step is what was typed, whatever
// the depths become: one that is larger than its depth means a single level.
#pragma once

#include "dialogs/OperationPage.h"
#include "dialogs/groups/Section.h"

class DepthControl : public Section {
 public:
  explicit DepthControl(OperationPage &owner) : Section(owner), page(owner) {}

  double totalCutDepth = 0, top = 0;
  std::int32_t topEnabled = 0;
  // A depth, and how much of it one cut takes at most.
  struct Band {
    double depth = 0, perCut = 0;
  };
  Band rough, finish;
  // The part, if there is one, then gives the total and the rough depth. It is the page's to carry and to show.
  std::int32_t useModelDepth = 0;
  std::optional<double> typedDepth;  // the last one that the user gave
  bool startsAtIslands = false;      // the cut between curves, where an island stands higher

  Group DescribeTotal(int picture);
  Group DescribeSplit();
  // Whenever useModelDepth changes: the total then holds again, or no longer.
  void OnModelDepthChanged();
  // Takes the depths away, and shows that.
  void Clear();
  // Whether each depth has a step, which operations of older versions may lack. False after a message.
  bool ConfirmSteps() const;

 private:
  using Rule = void (DepthControl::*)();

  Ties<Cut> CutTies() override;
  void UpdateControls() override;
  bool PartTellsDepth() const;
  Action After(Rule rule);
  void TakeBottom(const Vec3 &picked);
  Number Depth(int id, double &member, int spinId, Rule rule);
  Number Step(int id, double &member, int spinId);

  void OnTotalDepthChanged();
  void OnRoughDepthChanged();
  void OnFinishDepthChanged();
  void GiveSteps();

  OperationPage &page;
};
