// OperationDefaults: the blocks that a new operation starts from. At first they are those of MopDefaults.h, and then
// those that the user last confirmed for that kind, or a related one, in that unit. They are not saved.
#pragma once

#include <map>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/machining/mop.h"

class OperationDefaults {
 public:
  // The blocks of the strategy, the hole or the rotation, as the type has them.
  MopBlocks Get(MopType type, UnitMode units) const;
  // A rotation always starts from zero.
  void Remember(MopType type, UnitMode units, const MopBlocks &blocks);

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
};

// What a new operation can't have from the last one, because it depends on the tool: the pitch of its thread, the hand
// of its tap, how wide it can countersink, and what a larger tool has left to it.
void defaults_SuitTool(const ToolEntry &tool, MopType type, MopBlocks &blocks);
