#include "cfiles/trace/TraceJoin.h"

#include "cfiles/trace/TraceDistance.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/pointhash.h"

namespace {

// The nearest of the candidates offered, if it is nearer than a limit; of equally near ones the lowest number.
struct Nearest {
  static constexpr int kNone = -1;

  double distance;
  int number = kNone;

  void Offer(int candidate, double itsDistance) {
    if (itsDistance < distance || (itsDistance == distance && candidate < number)) *this = {itsDistance, candidate};
  }
};

// The traces of a list that are more open than `minGap`, numbered in its order, while they take each other up.
class OpenTraces {
 public:
  OpenTraces(double minGap, TraceList &all) : list(all) {
    for (TraceListNode &node : list) {
      if (trace_GetGap(*node.trace) > minGap) entries.push_back({&node});
    }
  }

  int size() const { return static_cast<int>(entries.size()); }
  // Null once it has been taken up.
  Trace *operator[](int number) const { return entries[number].node ? entries[number].node->trace.get() : nullptr; }

  // The joined trace runs the way `keeper` did.
  void Join(int keeper, int other, EndPair ends) {
    Owned<Trace> &kept = Cleaned(keeper), taken = std::move(Cleaned(other));
    if (taken && (ends == EndPair::EndToEnd || ends == EndPair::StartToStart)) ring_Reverse(*taken);
    if (ends == EndPair::StartToStart || ends == EndPair::StartToEnd) std::swap(kept, taken);
    if (taken) trace_JoinCleaned(std::move(taken), kept);
    Free(other);
    if (!kept) Free(keeper);
  }

 private:
  struct Entry {
    TraceListNode *node;
    bool cleaned = false;
  };

  Owned<Trace> &Cleaned(int number) {
    Entry &entry = entries[number];
    if (!std::exchange(entry.cleaned, true)) trace_RemoveDegenerateElements(entry.node->trace);
    return entry.node->trace;
  }

  void Free(int number) { bslist_Remove(std::exchange(entries[number].node, nullptr), list); }

  TraceList &list;
  std::vector<Entry> entries;
};

// A little wider than the tolerance: which ends meet is decided by the distances themselves.
PointHash MakeEndTable(double tolerance, PointMatch match, int count) {
  return PointHash(tolerance + kTouchTolerance, match, count);
}

}  // namespace

// Joining makes no new ends, so a trace that has found no partner will not find one later, and one pass is enough.
Status trace_JoinTracesInList(double tolerance, TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (!(tolerance > 0)) return Status::Ok;
  OpenTraces traces(tolerance, list);
  PointHash ends = MakeEndTable(tolerance, PointMatch::Distance, 2 * traces.size());
  for (int number = 0; number < traces.size(); ++number) {
    ends.Add(trace_FirstPosition(*traces[number]));
    ends.Add(trace_LastPosition(*traces[number]));
  }

  std::vector<int> found;
  for (int keeper = 0; keeper < traces.size(); ++keeper) {
    while (traces[keeper] && trace_GetGap(*traces[keeper]) > tolerance) {
      Nearest partner{tolerance};
      for (const Vec3 &end : {trace_FirstPosition(*traces[keeper]), trace_LastPosition(*traces[keeper])}) {
        ends.FindAll(end, found);
        for (const int hit : found) {
          if (const int other = hit / 2; other > keeper && traces[other])
            partner.Offer(other, Distance(end, ends[hit]));
        }
      }
      if (partner.number == Nearest::kNone) break;
      traces.Join(keeper, partner.number, trace_ClosestEnds(*traces[keeper], *traces[partner.number]).which);
    }
  }
  return Status::Ok;
}

Status trace_ChainTracesByNearestStart(double tolerance, TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (!(tolerance > 0)) return Status::Ok;
  OpenTraces traces(kZeroTolerance, list);
  PointHash starts = MakeEndTable(tolerance, PointMatch::DistanceXY, traces.size());
  for (int number = 0; number < traces.size(); ++number) starts.Add(trace_FirstPosition(*traces[number]));

  std::vector<int> found;
  for (int keeper = 0; keeper < traces.size(); ++keeper) {
    while (traces[keeper] && !trace_IsClosedXY(*traces[keeper])) {
      const Vec3 end = trace_LastPosition(*traces[keeper]);
      Nearest partner{tolerance};
      starts.FindAll(end, found);
      for (const int other : found) {
        if (other == keeper || !traces[other] || trace_IsClosed(*traces[other])) continue;
        partner.Offer(other, DistanceXY(end, starts[other]));
      }
      if (partner.number == Nearest::kNone) break;
      traces.Join(keeper, partner.number, EndPair::EndToStart);
    }
  }
  return Status::Ok;
}

Status trace_MergeIntoList(double tolerance, Owned<TraceListNode> &node, TraceList &list) {
  if (list.empty() || !node) return Status::BadArgument;
  TraceListNode *before = nullptr, *after = nullptr;
  double gapBefore = tolerance, gapAfter = tolerance;
  for (TraceListNode &candidate : list) {
    if (trace_IsClosed(*candidate.trace)) continue;
    const double toItsStart = Distance(trace_LastPosition(*node->trace), trace_FirstPosition(*candidate.trace));
    const double fromItsEnd = Distance(trace_LastPosition(*candidate.trace), trace_FirstPosition(*node->trace));
    if (toItsStart < gapAfter) {
      gapAfter = toItsStart;
      after = &candidate;
    } else if (fromItsEnd < gapBefore) {
      gapBefore = fromItsEnd;
      before = &candidate;
    }
  }
  if (!before && !after) return Status::Ok;

  Owned<Trace> joined = std::move(node->trace);
  node.reset();
  if (after) trace_Join(std::move(after->trace), joined);
  if (before) {
    trace_Join(std::move(joined), before->trace);
    bslist_Remove(after, list);
  } else {
    after->trace = std::move(joined);
  }
  return Status::Ok;
}
