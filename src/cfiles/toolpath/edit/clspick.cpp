/*
 * Edits the pieces picked from a toolpath, held as a ring whose entries are by turns a start and
 * an end. An entry's point is either its record's own position or lies on the move that starts
 * there. Splitting turns the second kind into the first by inserting records, and the change of
 * height builds on that, since it moves whole records. Cutting holes takes the pairs as they are
 * and collects what must go in sets of record pointers before it deletes anything.
 */
#include "cfiles/toolpath/edit/clspick.h"

#include <unordered_set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscleanup.h"

namespace {

// An arc between closer ends would read as a full circle once it is written with six decimals.
constexpr double kShortestArc = 10 * kPointTolerance;

using RecordSet = std::unordered_set<const ClsRecord *>;

ClsPickEntry EntryAt(ClsRecord &record) { return {&record, record.position()}; }

// False for an entry inside a move, which names the record where the move starts.
bool IsAt(const ClsPickEntry &entry, const ClsRecord &record) {
  return entry.record == &record && Distance(entry.point, record.position()) <= kZeroTolerance;
}

auto Is(const ClsRecord &wanted) {
  return [&wanted](const ClsRecord &record) { return &record == &wanted; };
}

// The ring's list is circular, so a run also has to stop before the head.
ClsPickRun RunFrom(RingNode<ClsPickEntry> *first, const ClsPickRing &ring) {
  RingNode<ClsPickEntry> *last = first;
  while (last->next != ring.used.head && last->next->data.record == first->data.record) last = last->next;
  return {first, last};
}

RecordSet HolesOf(const ClsToolpath &toolpath) {
  RecordSet holes;
  ClsModes modes;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    if (record.IsPosition() && modes.InCycle()) holes.insert(&record);
  }
  return holes;
}

void ShrinkPiecesAtHoles(ClsPickRing &ring, const ClsToolpath &toolpath) {
  const RecordSet holes = HolesOf(toolpath);
  if (holes.empty()) return;
  // Gives the position that ends the entry's move when the entry lies inside a move to or from a
  // hole, else null.
  const auto endOfUnsplittableMove = [&](const ClsPickEntry &entry) -> ClsRecord * {
    ClsRecord *to = cls_PositionRecordAfter(toolpath, *entry.record);
    return !IsAt(entry, *entry.record) && (holes.contains(entry.record) || holes.contains(to)) ? to : nullptr;
  };
  const std::vector<ClsPickPair> pairs = cls_PickPairs(ring);
  ring_Clear(ring);
  for (const auto &[start, end] : pairs) {
    ClsRecord *next = endOfUnsplittableMove(start);
    // Start and end lie in the same move, so no position is left between them and the piece goes.
    if (next && start.record == end.record) continue;
    // Both ends shrink inwards: a start goes on to the end of its move, an end goes back to where
    // its move begins.
    ring_Append(ring, next ? EntryAt(*next) : start);
    ring_Append(ring, endOfUnsplittableMove(end) ? EntryAt(*end.record) : end);
  }
}

// The positions in the picked pieces. The one at the start of a piece is left out, unless it is the toolpath's first or
// the only one of the piece.
RecordSet PositionsIn(const ClsPickRing &ring, const ClsToolpath &toolpath) {
  RecordSet positions;
  const ClsRecord *first = cls_FirstPositionRecord(toolpath);
  for (const auto &[start, end] : cls_PickPairs(ring)) {
    const bool isOne = start.record == end.record && IsAt(end, *end.record);
    // Of positions P1 to P4, a piece from P2 to P4 gives P3 and P4, because the move to P2 is not
    // part of it. From P1 to P2 it gives both, as no move leads to P1.
    if (IsAt(start, *start.record) && (isOne || start.record == first)) positions.insert(start.record);
    for (ClsRecord *at = start.record; at && at != end.record;) {
      at = cls_PositionRecordAfter(toolpath, *at);
      if (at) positions.insert(at);
    }
  }
  return positions;
}

// The positions next to a hole at which the tool stands over it.
void AddWaysOver(const RecordSet &cutHoles, const RecordSet &holes, const ClsToolpath &toolpath, RecordSet &cut) {
  std::vector<const ClsRecord *> positions;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) positions.push_back(&record);
  }
  // Goes on from a cut hole through neighbours at the same X and Y, up to a position elsewhere or
  // a hole that stays. The forward pass finds the ways up after a hole, the backward pass the ways
  // down before it.
  const auto addBeside = [&](auto begin, auto end) {
    const ClsRecord *hole = nullptr;
    for (auto at = begin; at != end; ++at) {
      if (cutHoles.contains(*at)) hole = *at;
      const bool isOver = hole && DistanceXY(hole->position(), (*at)->position()) <= kPointTolerance;
      if (!isOver || (holes.contains(*at) && !cutHoles.contains(*at))) {
        hole = nullptr;
      } else {
        cut.insert(*at);
      }
    }
  };
  addBeside(positions.begin(), positions.end());
  addBeside(positions.rbegin(), positions.rend());
}

// Some machines would drill where the tool stands.
void RemoveEmptyCycles(ClsToolpath &toolpath) {
  RecordSet empty;
  const ClsRecord *opener = nullptr;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) opener = nullptr;
    // `opener` is still set here if no position has come since the cycle was opened, so both
    // records go.
    if (cls_ClosesCycle(record) && opener) empty.insert({opener, &record});
    if (cls_OpensCycle(record)) {
      // A cycle opened again before any position makes the earlier opener useless.
      if (opener) empty.insert(opener);
      opener = &record;
    }
  }
  bslist_RemoveIf([&](const ClsRecord &record) { return empty.contains(&record); }, toolpath.records);
}

// The new records go right before the move's end, behind its markers, so that every part has the move's speed.
ClsRecord &Split(const ClsMove &move, const Vec3 &point, ClsToolpath &toolpath) {
  ClsRecord &split = *bslist_InsertAfter(cls_CopyRecord(*move.from, toolpath), *move.to->prev);
  split.position() = point;
  split.flags |= kClsSplitPoint;
  // An arc becomes start, CIRCLE, split, CIRCLE, end, so that both parts have a circle in front of
  // their end.
  if (move.arc) bslist_InsertAfter(cls_CopyRecord(*move.arc, toolpath), split);
  return split;
}

void SplitRun(const ClsPickRun &run, ClsToolpath &toolpath) {
  ClsMove rest = cls_MoveFrom(toolpath, *run.first->data.record);
  // No move starts at the last position, so there is nothing to split.
  if (!rest.to) return;
  const double near = rest.arc ? kShortestArc : kZeroTolerance;
  // The entries of a run must lie in order along the move, because after a split `rest` is just
  // the part behind the new record.
  for (RingNode<ClsPickEntry> *node = run.first;; node = node->next) {
    const Vec3 &point = node->data.point;
    const bool atStart = Distance(point, rest.from->position()) <= near;
    const bool atEnd = !atStart && Distance(point, rest.to->position()) <= near;
    if (!atStart && !atEnd) rest.from = &Split(rest, point, toolpath);
    // An entry near an end takes over the record there; after a split `rest.from` is the new
    // record.
    node->data = EntryAt(atEnd ? *rest.to : *rest.from);
    if (node == run.last) break;
  }
}

// Pieces that touch are one.
std::vector<ClsPickPair> JoinedPieces(const ClsPickRing &ring) {
  std::vector<ClsPickPair> pieces;
  for (const ClsPickPair &pair : cls_PickPairs(ring)) {
    // Compares records, so it needs the entries as cls_InsertSplitPoints leaves them. Kept apart,
    // touching pieces would get vertical moves at their joint.
    if (!pieces.empty() && pieces.back().end.record == pair.start.record) {
      pieces.back().end = pair.end;
    } else {
      pieces.push_back(pair);
    }
  }
  return pieces;
}

ClsRecord &InsertTwinAfter(ClsRecord &record, ClsToolpath &toolpath) {
  return *bslist_InsertAfter(cls_CopyRecord(record, toolpath), record);
}

Status StrokeSlopingArcs(ClsRecord &first, const ClsRecord &last, ClsToolpath &toolpath) {
  for (ClsRecord *from = &first; from != &last;) {
    const ClsMove move = cls_MoveFrom(toolpath, *from);
    // An arc whose axis leans off Z has points at different heights and could not be an arc once
    // they are all set to one.
    if (move.arc && LengthXY(move.arc->circle().axis) > kPointTolerance) {
      QX_TRY(cls_ReplaceArcByPoints(bs_GetTolerance(Tolerance::General), move, toolpath));
    }
    from = move.to;
  }
  return Status::Ok;
}

void ChangeZ(ZChange mode, double z, ClsRecord &first, const ClsRecord &last) {
  const auto change = [&](Vec3 &point) { point.z = mode == ZChange::Set ? z : point.z + z; };
  // Both ends are included. `last` must be reachable from `first`, which the caller has checked,
  // or the walk would run round the circular list through records outside the piece.
  for (ClsRecord *record = &first;; record = record->next) {
    if (record->IsPosition()) change(record->position());
    if (record->HasCircle()) change(record->circle().centre);
    if (record == &last) break;
  }
}

}  // namespace

void cls_AppendPickEntry(ClsRecord &record, const Vec3 &point, ClsPickRing &ring) {
  ring_Append(ring, {&record, point});
}

Status cls_OrderPickPair(const ClsToolpath &toolpath, ClsPickRing &ring, ClsRecord &recordA, ClsRecord &recordB) {
  if (ring.empty()) return Status::BadArgument;
  ClsRecord *first = ring.front().record, *last = ring.back().record;
  ring_Clear(ring);
  // Take a first pick from P2 to P3. A move from P5 to P6 lies ahead and gives P2 to P6; one from
  // P1 to P2 ends at the first pick itself, so the search goes backward and gives P1 to P3.
  const bool forward = &recordB != first && cls_FindForward(toolpath, first, Is(recordB));
  if (!forward && !cls_FindBackward(toolpath, last, Is(recordA))) return Status::BadArgument;
  ring_Append(ring, EntryAt(forward ? *first : recordA));
  ring_Append(ring, EntryAt(forward ? recordB : *last));
  return Status::Ok;
}

Status cls_TogglePickEnds(const ClsToolpath &toolpath, ClsPickRing &ring) {
  if (ring.empty()) return Status::NullReference;
  ClsRecord *first = cls_FirstPositionRecord(toolpath), *last = cls_LastPositionRecord(toolpath);
  if (!first) return Status::Ok;
  // One entry more or less at the front swaps starts and ends in the rest of the ring. In a
  // toolpath P1 to P6, the piece P2 to P4 becomes P1 to P2 and P4 to P6, and a second call brings
  // it back.
  if (IsAt(ring.front(), *first)) {
    ring_RemoveNode(bslist_GetFirst(ring.used), ring);
  } else {
    ring_Prepend(ring, EntryAt(*first));
  }
  // Removing the front entry may have emptied the ring.
  if (!ring.empty() && IsAt(ring.back(), *last)) {
    ring_RemoveNode(bslist_GetLast(ring.used), ring);
  } else {
    ring_Append(ring, EntryAt(*last));
  }
  return Status::Ok;
}

std::optional<ClsPickRun> cls_NextPickRun(const ClsPickRing &ring, int &index) {
  RingNode<ClsPickEntry> *first = bslist_GetAt(ring.used, index);
  if (!first) return std::nullopt;
  const ClsPickRun run = RunFrom(first, ring);
  index = ring_IndexOf(run.last, ring) + 1;
  return run;
}

std::optional<ClsPickPair> cls_NextPickPair(const ClsPickRing &ring, int &index) {
  const RingNode<ClsPickEntry> *start = bslist_GetAt(ring.used, index);
  // An entry without a partner gives no pair and leaves `index` where it was.
  if (!start || !bslist_Next(start, ring.used)) return std::nullopt;
  index += 2;
  return ClsPickPair{start->data, start->next->data};
}

std::vector<ClsPickPair> cls_PickPairs(const ClsPickRing &ring) {
  std::vector<ClsPickPair> pairs;
  const ClsPickEntry *start = nullptr;
  for (const ClsPickEntry &entry : ring) {
    if (start) pairs.push_back({*start, entry});
    // A last entry without a partner is dropped.
    start = start ? nullptr : &entry;
  }
  return pairs;
}

void cls_InsertSplitPoints(ClsPickRing &ring, ClsToolpath &toolpath) {
  ShrinkPiecesAtHoles(ring, toolpath);
  for (RingNode<ClsPickEntry> *node = ring.used.head; node;) {
    // Takes all entries of one move together, since each split changes the move that the others
    // lie on.
    const ClsPickRun run = RunFrom(node, ring);
    SplitRun(run, toolpath);
    node = bslist_Next(run.last, ring.used);
  }
}

bool cls_CutHoles(HoleChoice choice, const ClsPickRing &ring, ClsToolpath &toolpath) {
  const RecordSet picked = PositionsIn(ring, toolpath), holes = HolesOf(toolpath);
  const auto isPicked = [&](const ClsRecord *hole) { return picked.contains(hole); };
  if (std::ranges::none_of(holes, isPicked)) return false;
  RecordSet cut = holes;
  // Keeps the picked holes for Picked and the ones not picked for Others.
  std::erase_if(cut, [&](const ClsRecord *hole) { return isPicked(hole) != (choice == HoleChoice::Picked); });
  // Passes a copy of `cut`, because the set grows during the call and the positions added to it
  // must not count as holes.
  AddWaysOver(RecordSet(cut), holes, toolpath, cut);
  bslist_RemoveIf([&](const ClsRecord &record) { return cut.contains(&record); }, toolpath.records);
  // Has to follow the removal, which is what leaves cycles without holes.
  RemoveEmptyCycles(toolpath);
  cls_MarkEdited(toolpath);
  return true;
}

Status cls_ChangePickedPiecesZ(ZChange mode, const ClsPickRing &ring, ClsToolpath &toolpath, double z, bool &changed) {
  // The ends of the toolpath need no vertical move, and a hole must not be drilled at both heights.
  RecordSet unjoined = HolesOf(toolpath);
  unjoined.insert({cls_FirstPositionRecord(toolpath), cls_LastPositionRecord(toolpath)});
  bool any = false;
  for (const auto &[start, end] : JoinedPieces(ring)) {
    ClsRecord *first = start.record, *last = end.record;
    // A single position inside the toolpath would merely become a vertical move there and back.
    if (first == last && !unjoined.contains(first)) continue;
    // Pieces before this one stay changed, and `changed` is not written.
    if (!cls_FindForward(toolpath, first, Is(*last))) return Status::BadArgument;
    if (mode == ZChange::Set) QX_TRY(StrokeSlopingArcs(*first, *last, toolpath));
    // The twins are made before the heights change. With a shift of 5, a piece at -2 becomes: old
    // start at -2, twin at 3, the piece at 3, old end at 3, twin at -2. The picked-end flag is
    // taken off the two records that stay at -2.
    if (!unjoined.contains(first)) {
      first = &InsertTwinAfter(*first, toolpath);
      start.record->flags &= ~kClsPickedEnd;
    }
    if (!unjoined.contains(last)) InsertTwinAfter(*last, toolpath).flags &= ~kClsPickedEnd;
    ChangeZ(mode, z, *first, *last);
    cls_MarkEdited(toolpath);
    any = true;
  }
  changed = any;
  return Status::Ok;
}
