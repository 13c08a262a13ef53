/*
 * Moves values between parameter blocks and the members tied to their fields. The public methods
 * pass Load or Save a pointer to the virtual method that lists the ties for one type of block, so
 * a subclass takes part by overriding that method. The same pointer is handed down to the included
 * groups.
 */
#include "dialogs/BlockTies.h"

#include "cfiles/machining/mop.h"

template <class Block>
void BlockTies::Load(Ties<Block> (BlockTies::*ties)(), const Block &block) {
  // Groups may hold groups of their own, so this recurses; a group that included itself would
  // never end. Where a group and its owner tie the same field, the owner comes last and wins.
  for (BlockTies *group : groups) group->Load(ties, block);
  for (const Tie<Block> &tie : (this->*ties)()) tie.load(block);
}

template <class Block>
void BlockTies::Save(Ties<Block> (BlockTies::*ties)(), Block &block) {
  for (BlockTies *group : groups) group->Save(ties, block);
  for (const Tie<Block> &tie : (this->*ties)()) tie.save(block);
}

void BlockTies::LoadFromCutParams(const Cut &cut) { Load(&BlockTies::CutTies, cut); }
void BlockTies::SaveToCutParams(Cut &cut) { Save(&BlockTies::CutTies, cut); }
void BlockTies::LoadFromEntryExitParams(const EntryExit &entryExit) { Load(&BlockTies::EntryExitTies, entryExit); }
void BlockTies::SaveToEntryExitParams(EntryExit &entryExit) { Save(&BlockTies::EntryExitTies, entryExit); }

void BlockTies::LoadFrom(const MopBlocks &blocks) {
  if (blocks.strategy) {
    LoadFromCutParams(blocks.strategy->cut);
    LoadFromEntryExitParams(blocks.strategy->entryExit);
  }
  if (blocks.hole) Load(&BlockTies::HoleTies, *blocks.hole);
  if (blocks.holeAux) Load(&BlockTies::HoleAuxTies, *blocks.holeAux);
  if (blocks.rotation) Load(&BlockTies::RotationTies, *blocks.rotation);
}

void BlockTies::SaveTo(MopBlocks &blocks) {
  // A block that is absent is skipped and not created, even if pages carry fields for it.
  if (blocks.strategy) {
    SaveToCutParams(blocks.strategy->cut);
    SaveToEntryExitParams(blocks.strategy->entryExit);
  }
  if (blocks.hole) Save(&BlockTies::HoleTies, *blocks.hole);
  if (blocks.holeAux) Save(&BlockTies::HoleAuxTies, *blocks.holeAux);
  if (blocks.rotation) Save(&BlockTies::RotationTies, *blocks.rotation);
}
