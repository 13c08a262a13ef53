// BlockTies: whatever carries fields of the parameter blocks in its members: a page, a dialog inside one, or a group.
//
// Load before the sheet is shown. Saving writes the fields that it and its groups carry, shown or not, and no others.
#pragma once

#include "cfiles/machining/MopParams.h"
#include "classlib/forms/Tie.h"

struct MopBlocks;

class BlockTies {
 public:
  BlockTies() = default;
  BlockTies(const BlockTies &) = delete;
  BlockTies &operator=(const BlockTies &) = delete;

  void LoadFromCutParams(const MopCutParams &cut);
  void SaveToCutParams(MopCutParams &cut);
  void LoadFromEntryExitParams(const MopEntryExitParams &entryExit);
  void SaveToEntryExitParams(MopEntryExitParams &entryExit);
  // All blocks that are there.
  void LoadFrom(const MopBlocks &blocks);
  void SaveTo(MopBlocks &blocks);

  // A member whose ties count as its own, and come before them.
  void Include(BlockTies &group) { groups.push_back(&group); }

 protected:
  using Cut = MopCutParams;
  using EntryExit = MopEntryExitParams;
  using Hole = MopHoleParams;

  ~BlockTies() = default;

  virtual Ties<Cut> CutTies() { return {}; }
  virtual Ties<EntryExit> EntryExitTies() { return {}; }
  virtual Ties<Hole> HoleTies() { return {}; }
  virtual Ties<MopHoleAuxParams> HoleAuxTies() { return {}; }
  virtual Ties<MopRotateParams> RotationTies() { return {}; }

 private:
  template <class Block>
  void Load(Ties<Block> (BlockTies::*ties)(), const Block &block);
  template <class Block>
  void Save(Ties<Block> (BlockTies::*ties)(), Block &block);

  std::vector<BlockTies *> groups;
};
