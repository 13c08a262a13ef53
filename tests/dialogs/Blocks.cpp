/*
 * Fills the blocks of an operation with the defaults of its type, and tells by name what differs
 * between two states of them. The fields of the operation are compared by ChangedFields; the
 * document's own records follow, each as a whole. Ids are levelled out before either comparison.
 */
#include "dialogs/Blocks.h"

#include "cfiles/machining/MopDefaults.h"

namespace {

// Taken by value, so that the id is cleared in the copy alone.
std::string BytesButId(MopClearanceParams clearance) {
  clearance.id = 0;
  return BytesOf(clearance);
}

// Field by field: the record has padding.
std::string BytesButId(const MachineRecord &machine) {
  return BytesOf(machine.kind) + BytesOf(machine.toolChangePoint) + BytesOf(machine.primaryCentre) +
         BytesOf(machine.primaryAxis) + BytesOf(machine.secondaryCentre) + BytesOf(machine.secondaryAxis) +
         BytesOf(machine.noRotarySolution) + BytesOf(machine.keepRotatedCoordinates) + BytesOf(machine.gageLength) +
         BytesOf(machine.current);
}

}  // namespace

Blocks::Blocks(MopType kind, bool metric)
    : MopBlocks{.strategy = MopStrategy{mop_EntryExitDefaults(kind, metric), mop_CutDefaults(kind, metric)},
                .hole = mop_HoleDefaults(kind, metric),
                .holeAux = mop_HoleAuxDefaults(metric),
                .clearance = MopClearanceParams(),
                .rotation = MopRotateParams()},
      type(kind) {}

std::string Blocks::ChangesSince(const Blocks &before) const {
  MopBlocks older = before;
  // The older copy gets the present id, so a new id is no change. Both sides must have a clearance
  // block.
  older.clearance->id = clearance->id;
  std::string changes = ChangedFields(older, *this, type);
  const std::pair<const char *, bool> others[] = {
      {"rotary clearance", BytesButId(rotaryClearance) != BytesButId(before.rotaryClearance)},
      {"machine", BytesButId(machine) != BytesButId(before.machine)},
      {"mcs", mcs != before.mcs},
      {"name", name != before.name},
      {"number", partNumber != before.partNumber},
      {"comment", comment != before.comment}};
  for (const auto &[record, differs] : others) {
    // With another name and a changed tolerance the answer reads like "cut intol; name"; without
    // any difference it is empty.
    if (differs) changes += (changes.empty() ? "" : "; ") + std::string(record);
  }
  return changes;
}
