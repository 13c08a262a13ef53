// "Cycles": the code and the macro of each kind of cycle, of which a list chooses one.
#pragma once

#include <array>

#include "postgen/editor/PostPage.h"

class CPPCycles : public PostPage {
 public:
  static constexpr int kKindCount = 31;

  explicit CPPCycles(CPPGPropertySheet &editor) : PostPage(tr("Cycles"), 135, editor) {}

  std::array<std::string, kKindCount> cycleGCodes, cycleCodeTexts;
  int currentCycle = 0;  // the one in view
  double dwellScaleFactor = 0;
  int optimizeCycleOutput = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
};
