/*
 * Joins open chains end to end and closes those that return to their start. Joining takes one
 * chain at a time out of the list, lets it swallow the best partner until none is near enough, and
 * files it in a second list that replaces the first. Closing by cells is a separate pass that
 * changes no chain but by repeating its first point.
 */
#include "cfiles/contact/grid/SBUFFScan.h"

#include "cfiles/contact/grid/crossings.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"

namespace {

constexpr int kMostCellsToClose = 3;

bool HasThreePoints(const Trace &chain) {
  // In a ring of one node both neighbours are the node itself, and in a ring of two both are the
  // other node, so they differ only from three on.
  const TraceNode *first = chain.used.head;
  return first && first->next != first->prev;
}

// How another chain can continue the current one.
struct Joint {
  TraceListNode *other = nullptr;
  double distance = DBL_MAX;
  bool atEnd = false;     // of the current chain
  bool reversed = false;  // the other one has to be turned round
};

Joint NearestEnds(const Trace &current, TraceListNode &other) {
  Joint nearest;
  for (const bool atEnd : {true, false}) {
    const Vec3 &own = atEnd ? trace_LastPosition(current) : trace_FirstPosition(current);
    for (const bool othersEnd : {false, true}) {
      const double distance =
          DistanceXY(own, othersEnd ? trace_LastPosition(*other.trace) : trace_FirstPosition(*other.trace));
      // Like ends meeting, end to end or start to start, mean that the other chain runs the wrong
      // way. Of equal distances the first tried stays, which is this chain's end against the
      // other's start, with nothing to turn.
      if (distance < nearest.distance) nearest = {&other, distance, atEnd, atEnd == othersEnd};
    }
  }
  return nearest;
}

bool IsBetter(const Joint &joint, const Joint &best) {
  // Distances within the tolerance count as equal, so that rounding doesn't decide between two
  // chains that meet at the same point.
  if (!bs_IsEqualTol(joint.distance, best.distance, kPointTolerance)) return joint.distance < best.distance;
  return ring_Count(*joint.other->trace) < ring_Count(*best.other->trace);
}

Joint BestJoint(double limit, const Trace &current, TraceList &chains) {
  Joint best;
  for (TraceListNode &other : chains) {
    const Joint joint = NearestEnds(current, other);
    if (joint.other && joint.distance <= limit && !SBUFFScan_IsClosed(kPointTolerance, *other.trace) &&
        IsBetter(joint, best))
      best = joint;
  }
  return best;
}

void Join(const Joint &joint, Owned<Trace> &current, TraceList &chains) {
  Owned<Trace> other = std::move(bslist_Remove(joint.other, chains)->trace);
  if (joint.reversed) ring_Reverse(*other);
  // When the joint is at the current chain's start, the other chain has to come first. After the
  // swap it is the current one, and the old current chain is hung on behind it.
  if (!joint.atEnd) std::swap(current, other);
  ring_Concat(std::move(other), *current);
}

void Extend(double limit, Owned<Trace> &current, TraceList &chains) {
  // Each join removes a chain from the list, so this ends even when no joint closes the loop.
  for (Joint joint; (joint = BestJoint(limit, *current, chains)).other;) {
    Join(joint, current, chains);
    if (joint.atEnd && SBUFFScan_IsClosed(limit, *current)) return;
  }
}

}  // namespace

bool SBUFFScan_IsClosed(double distance, const Trace &chain) {
  return HasThreePoints(chain) && trace_GetGapXY(chain) <= distance && trace_GetLength(chain) > distance;
}

bool SBUFFScan_EndsNearStart(const Trace &chain) {
  if (!HasThreePoints(chain)) return false;
  const GridNode first = SBuff_NodeOf(chain.front()), last = SBuff_NodeOf(chain.back());
  // Steps along columns and rows add up: two columns and one row apart still counts as near, two
  // and two does not.
  return std::abs(first.column - last.column) + std::abs(first.row - last.row) <= kMostCellsToClose;
}

bool SBUFFScan_EndsBehindStart(const Trace &chain) {
  const Vec3 gap = trace_LastPosition(chain) - trace_FirstPosition(chain);
  // A chain that sets out along +x and ends at (-1, 0) from its start gives a negative product, so
  // the closing line runs forward into it. At +1 it would have to double back.
  return Length(gap) <= kPointTolerance || Dot(trace_GetEndPointAndTangent(TraceEnd::Start, chain).tangent, gap) < 0;
}

void SBUFFScan_CloseChains(TraceList &chains) {
  for (TraceListNode &node : chains) {
    Trace &chain = *node.trace;
    if (!trace_IsClosed(chain) && SBUFFScan_EndsNearStart(chain) && SBUFFScan_EndsBehindStart(chain))
      ring_Append(chain, chain.front());
  }
}

void SBUFFScan_JoinOpenChains(double limit, TraceList &chains) {
  TraceList done;
  // The chain is off the list while it grows, so it can't be offered to itself as a partner.
  while (Owned<TraceListNode> current = bslist_PopHead(chains)) {
    if (!SBUFFScan_IsClosed(kPointTolerance, *current->trace)) Extend(limit, current->trace, chains);
    if (SBUFFScan_IsClosed(limit, *current->trace)) trace_CloseXY(*current->trace);
    bslist_Append(std::move(current), done);
  }
  chains = std::move(done);
}
