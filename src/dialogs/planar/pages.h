// The pages that several 2.5-axis sheets show.
#pragma once

#include "dialogs/PageSet.h"
#include "dialogs/groups/depths.h"
#include "dialogs/groups/levels.h"

// "Cut Levels": the depths, which the part may give instead.
class CutLevelsAdvPage : public OperationPage {
 protected:
  enum Extra { kIslandTops = 1, kLevelOrder = 2 };

  explicit CutLevelsAdvPage(int extraBits) : OperationPage(tr("Cut Levels")), extras(extraBits) {
    depths.startsAtIslands = extras & kIslandTops;
  }

 private:
  Ties<Cut> CutTies() override;
  Dialog Describe() override;
  bool Confirms() override { return depths.ConfirmSteps(); }

  const int extras;
  DepthControl depths{*this};
  std::int32_t clearIslandTops = 0;
  LevelOrder order{*this};
};

struct CPocketCutLevelsAdvPage : CutLevelsAdvPage {
  CPocketCutLevelsAdvPage() : CutLevelsAdvPage(kIslandTops | kLevelOrder) {}
};

struct CFaceCutLevelsAdvPage : CutLevelsAdvPage {
  CFaceCutLevelsAdvPage() : CutLevelsAdvPage(kIslandTops) {}
};

struct CProfileCutLevelsAdvPage : CutLevelsAdvPage {
  CProfileCutLevelsAdvPage() : CutLevelsAdvPage(kLevelOrder) {}
};

// "Entry/Exit" of passes along a wall, with "Entry" and "Exit" inside it.
void AddWallEntryExitPages(PageSet &pages);
