// The pieces of a toolpath that the user has picked: a ring of entries, read in pairs, each pair the start and the end
// of a piece. Entries point into the toolpath and are good until records are deleted.
#pragma once

#include <optional>
#include <vector>

#include "cfiles/base/containers/ring.h"
#include "cfiles/toolpath/cls.h"

struct ClsPickEntry {
  ClsRecord *record = nullptr;  // the position that was picked, or the one at which the picked move starts
  Vec3 point;                   // in the toolpath's frame
};

using ClsPickRing = Ring<ClsPickEntry>;

struct ClsPickPair {
  ClsPickEntry start, end;
};

// Entries that follow one another and name the same record.
struct ClsPickRun {
  RingNode<ClsPickEntry> *first, *last;
};

void cls_AppendPickEntry(ClsRecord &record, const Vec3 &point, ClsPickRing &ring);

// The ring holds a first pick; this makes it the one piece that reaches from there to the move from A to B, whichever
// comes first in the toolpath. BadArgument, and an empty ring, when there is no such piece.
Status cls_OrderPickPair(const ClsToolpath &toolpath, ClsPickRing &ring, ClsRecord &recordA, ClsRecord &recordB);

// Picks what was not picked, by adding or removing an entry at each end of the toolpath. NullReference for an empty
// ring.
Status cls_TogglePickEnds(const ClsToolpath &toolpath, ClsPickRing &ring);

// The run or pair from entry number `index` on, which then names the entry after it. Each call counts from the ring's
// start: to walk a long ring, take cls_PickPairs.
std::optional<ClsPickRun> cls_NextPickRun(const ClsPickRing &ring, int &index);
std::optional<ClsPickPair> cls_NextPickPair(const ClsPickRing &ring, int &index);
std::vector<ClsPickPair> cls_PickPairs(const ClsPickRing &ring);

// Gives every entry a record of its own at its point, flagged kClsSplitPoint; what the tool does stays the same. A move
// to or from a hole is not split, as that would drill another: the piece shrinks to the positions inside it.
void cls_InsertSplitPoints(ClsPickRing &ring, ClsToolpath &toolpath);

// Takes out the holes that the picked pieces drill, or all others, with the tool's ways over them; all else stays. A
// piece begins behind its start, so that a picked move between two holes names the second. The picks are spoilt. False
// when no hole was picked.
enum class HoleChoice { Picked, Others };
bool cls_CutHoles(HoleChoice choice, const ClsPickRing &ring, ClsToolpath &toolpath);

enum class ZChange { Shift, Set };

// After cls_InsertSplitPoints: raises the pieces by `z` or puts them at it, and joins them to the rest by vertical
// moves. `changed` tells whether there was a piece.
Status cls_ChangePickedPiecesZ(ZChange mode, const ClsPickRing &ring, ClsToolpath &toolpath, double z, bool &changed);
