// Engraving in counted passes: so many roughing passes down to one depth, then so many finishing passes for a further
// one.
#pragma once

#include "dialogs/groups/Section.h"

class CountedPasses : public Section {
 public:
  using Section::Section;

  std::int32_t roughPasses = 0, finishPasses = 0, roughPassCount = 0, finishPassCount = 0;
  double roughDepth = 0, finishDepth = 0;

  Group Describe(const QString &roughLabel, const QString &finishLabel, int picture);

 private:
  Ties<Cut> CutTies() override;
  void UpdateControls() override;
};
