/*
 * Turns the lists that a command has filled into undo entries, and replays those entries backwards
 * or forwards. Commit and replay both change the database first, then relink operations, and end
 * in Announce, which renumbers the objects, records which operations lose regions, and informs the
 * views. The losses that one direction records are what the other gives back. Objects are never
 * destroyed here: an entry keeps pointers to deleted ones, so that they can be restored.
 */
#include "command/base/steps/UndoRecord.h"

#include <unordered_set>

#include "CmdTargets/part/PartModel.h"

namespace {

void File(const ObjectList &objects, UndoRole role) {
  for (MGraphic *object : objects) {
    object->SetId(NextObjectId());
    object->undoRole = role;
  }
}

ChangeTriple TripleOf(KindFlags kind, const UndoEntry &change) {
  return {objects_OfKind(kind, change.removed), objects_OfKind(kind, change.modified),
          objects_OfKind(kind, change.added)};
}

void RelinkOperations(const UndoEntry &change, MOperationLinks &links) {
  // Without relinking, the operations simply lose the removed curves, in Announce.
  if (change.relink == Relink::No) return;
  links.ReplaceCurvesInOperations(objects_OfKind(kKindCurve, change.removed), objects_OfKind(kKindCurve, change.added));
}

// The removed objects for which the operations get no other in their place.
ObjectList WithoutSuccessor(const UndoEntry &change) {
  ObjectList leaving = change.removed;
  if (change.relink == Relink::No) return leaving;
  // Added curves replace removed ones in list order. With 3 curves removed and 2 added, the first
  // two have successors and only the third is leaving. Removed objects that aren't curves always
  // stay in the list.
  std::size_t successors = objects_OfKind(kKindCurve, change.added).size();
  std::erase_if(leaving, [&](const MGraphic *object) {
    const bool hasSuccessor = object->GetTrace() && successors > 0;
    if (hasSuccessor) --successors;
    return hasSuccessor;
  });
  return leaving;
}

std::vector<RegionLoss> FindLosses(const ObjectList &leaving, const PartModel &part) {
  std::unordered_set<const Trace *> curves;
  for (const MGraphic *object : objects_OfKind(kKindCurve, leaving)) curves.insert(object->GetTrace());
  std::vector<RegionLoss> losses;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->regions) continue;
    // Regions are compared by the address of their trace. Both lists are kept, so that a later
    // replay can tell whether the operation still has exactly what was left to it.
    MopRegions left = op->regions->traces;
    if (std::erase_if(left, [&](const Trace *region) { return curves.contains(region); }) > 0)
      losses.push_back({op.get(), op->birth, op->regions->traces, std::move(left)});
  }
  return losses;
}

bool IsEmpty(const ChangeTriple &triple) {
  return triple.removed.empty() && triple.kept.empty() && triple.added.empty();
}

}  // namespace

ObjectList UndoRecord::ConfirmRemoval(const ObjectList &objects) const {
  const MOperationLinks &links = part.database.GetOperationLinks();
  return links.ConfirmModifyList(objects) == ModifyAnswer::Refused ? links.WithoutUsed(objects) : objects;
}

bool UndoRecord::CommitChanges(Relink relink) {
  MDataBase &database = part.database;
  ObjectList added = std::exchange(addedObjects, {});
  std::ranges::copy(database.AddObjects(std::exchange(newObjects, {})), std::back_inserter(added));
  UndoEntry entry{std::move(added), database.DeleteObjects(std::exchange(removedObjects, {}), Force::Yes),
                  std::exchange(modifiedObjects, {}), std::exchange(movement, {}), relink};
  if (entry.added.empty() && entry.removed.empty() && entry.modified.empty()) return false;
  // Counted after adding and deleting: a movement of 12 objects moves all only if the part now has
  // 12.
  entry.movesAll = entry.movement && std::ssize(entry.modified) == part.GetObjectCount();
  // Relinking comes before Announce, so that only regions without a successor are recorded as
  // lost.
  RelinkOperations(entry, database.GetOperationLinks());
  Announce(entry);
  entries.push_back(std::move(entry));
  return true;
}

bool UndoRecord::UndoChanges() {
  // The entries are undone last first, on a copy, so a refusal leaves the originals untouched.
  std::vector<UndoEntry> inverse(entries.rbegin(), entries.rend());
  for (UndoEntry &entry : inverse) {
    std::swap(entry.added, entry.removed);
    if (entry.movement) entry.movement = movement_Repeat(*entry.movement, -1);
  }
  if (!Replay(inverse)) return false;
  for (UndoEntry &entry : entries) {
    // `inverse` runs the other way: for entries A, B, C it holds C, B, A, so its back belongs to
    // the first entry. Redo needs these losses, which the undo has caused.
    entry.losses = std::move(inverse.back().losses);
    inverse.pop_back();
  }
  return true;
}

bool UndoRecord::RedoChanges() { return Replay(entries); }

bool UndoRecord::MovesGround() const { return std::ranges::any_of(entries, &UndoEntry::movesAll); }

bool UndoRecord::Replay(std::vector<UndoEntry> &changes) {
  ObjectList leaving;
  for (const UndoEntry &change : changes) {
    const ObjectList more = WithoutSuccessor(change);
    leaving.insert(leaving.end(), more.begin(), more.end());
  }
  // One question for all changes together, before the first of them is made; a refusal halfway
  // would leave the part between two states.
  if (part.database.GetOperationLinks().ConfirmModifyList(leaving) == ModifyAnswer::Refused) return false;
  for (UndoEntry &change : changes) {
    part.database.DeleteObjects(change.removed, Force::Yes);
    part.database.RestoreObjects(change.added);
    // This needs the restored curves, and must precede both relinking and Announce, which
    // overwrites the losses. Say an operation had a and b, and x replaced them: relinking gave x
    // and b, then b was lost. Undo first makes x into x and b, and then relinks x to a.
    GiveBackRegions(change);
    RelinkOperations(change, part.database.GetOperationLinks());
    Announce(change);
  }
  return true;
}

// Gives operations back the curves that they lost by the change, unless the user has chosen others since.
void UndoRecord::GiveBackRegions(const UndoEntry &change) const {
  for (const auto &[operation, birth, before, left] : change.losses) {
    // The pointer may be stale, so it is looked up before it is followed; `birth` then tells
    // whether it is still the same operation.
    if (!part.HasOperation(operation) || operation->birth != birth) continue;
    if (!operation->regions || operation->regions->traces != left) continue;
    MopRegionList &regions = *operation->regions;
    regions.traces = before;
    // With 5 regions before and 3 left, 2 come off the count, which never falls below 0.
    regions.lost = std::max(regions.lost - static_cast<int>(before.size() - left.size()), 0);
    // This marks the operation as out of date.
    part.database.GetOperationLinks().ReplaceCurvesInOperations(change.added, change.added);
  }
}

void UndoRecord::Announce(UndoEntry &change) {
  File(change.added, UndoRole::Added);
  File(change.removed, UndoRole::Removed);
  File(change.modified, UndoRole::Modified);
  if (change.movement) {
    part.database.TransformList(change.modified, *change.movement);
  } else {
    part.database.NoteShapesChanged(change.modified);
  }
  // Must run before the next line, which takes the removed curves out of the operations and with
  // them the evidence.
  change.losses = FindLosses(change.removed, part);
  part.database.GetOperationLinks().RemoveCurvesFromOperations(change.removed);
  const ChangeTriple curves = TripleOf(kKindCurve, change), surfaces = TripleOf(kKindSurface, change);
  const bool onlyCurves = IsEmpty(surfaces);
  // Views get exact lists only when no surface is involved, else null with both hints. The triples
  // are local, so no view may keep the pointer.
  part.UpdateAllViews(HintCurvesChanged, onlyCurves ? &curves : nullptr);
  part.UpdateAllViews(HintSurfacesChanged, onlyCurves ? &surfaces : nullptr);
  part.UpdateAllViews(HintRepaint);
}
