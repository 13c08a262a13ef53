// OperationDefaults: the blocks that a new operation starts from. At first they are those of MopDefaults.h, and then
// those that the user last confirmed for that kind, or a related one, in that unit. They are not saved. Only a drill
// that has drilled in the part already goes on as it did there (MopMan.cpp).
#pragma once

#include <map>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/machining/mop.h"

// How wide a tool cuts, at its tip and at most.
struct ToolWidth {
  double tip = 0, most = 0;
};
ToolWidth defaults_WidthOf(const ToolEntry &tool);

class OperationDefaults {
 public:
  // The blocks of the strategy, the hole or the rotation, as the type has them.
  MopBlocks Get(MopType type, UnitMode units) const;
  // Of the tool with which they were confirmed; 0 for those of MopDefaults.h.
  ToolWidth WidthOf(MopType type, UnitMode units) const;
  // A rotation always starts from zero, and a facing without a depth: each face has its own.
  void Remember(UnitMode units, const MopRecord &op);

  // Of every kind that was confirmed.
  template <class Change>
  void ChangeCuts(UnitMode units, Change &&change) {
    for (auto &[key, cut] : cuts) {
      if (key.second == units) change(key.first, cut);
    }
  }

 private:
  using Key = std::pair<MopType, UnitMode>;

  std::map<Key, MopCutParams> cuts;
  std::map<Key, MopEntryExitParams> entryExits;
  std::map<Key, MopHoleParams> holes;
  std::map<UnitMode, MopHoleAuxParams> holeAuxes;
  std::map<Key, ToolWidth> widths;
};

// What a new operation can't have from the last one, because it depends on the tool: the pitch of its thread, the hand
// of its tap, how wide it can countersink, what a larger tool has left to it, and the steps that suited a wider one.
void defaults_SuitTool(const ToolEntry &tool, const ToolWidth &last, MopType type, MopBlocks &blocks);
// For an operation that gets another tool only the hand and the steps: threads and countersinks belong to the part.
void defaults_SuitOtherTool(const ToolEntry &tool, const ToolWidth &last, MopType type, MopBlocks &blocks);
