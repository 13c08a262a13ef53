// "Cycles": the code and the macro of each kind of cycle, of which a list chooses one.
#pragma once

#include "postgen/editor/PostPage.h"
#include "ppg/PostCycleKinds.h"

class CPPCycles : public PostPage {
 public:
  explicit CPPCycles(CPPGPropertySheet &editor) : PostPage(tr("Cycles"), 135, editor) {}

  std::vector<std::string> cycleGCodes{ppg_CycleKinds().size()}, cycleCodeTexts{ppg_CycleKinds().size()};
  int currentCycle = 0;  // the one in view
  double dwellScaleFactor = 0;
  int optimizeCycleOutput = 0;

 private:
  PostTies DefinitionTies() override;
  Dialog Describe() override;
};
