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
  EndPair meeting = EndPair::EndToStart;

  void Offer(int candidate, EndPair ends, double gap) {
    if (gap < distance || (gap == distance && candidate < number)) *this = {gap, candidate, ends};
  }
};

// By whether it is the keeper's start, and whether it is the other's end.
constexpr EndPair kMeetings[2][2] = {{EndPair::EndToStart, EndPair::EndToEnd},
                                     {EndPair::StartToStart, EndPair::StartToEnd}};

// The open traces of a list, numbered in its order, while they take each other up. The joins are first worked out on
// their ends alone and made afterwards: the ends lie close together in memory, and the traces do not.
class JoinPlan {
 public:
  JoinPlan(double minGap, TraceList &all) : list(all) {
    for (TraceListNode &node : list) {
      if (trace_GetGap(*node.trace) <= minGap) continue;
      nodes.push_back(&node);
      ends.push_back({trace_FirstPosition(*node.trace), trace_LastPosition(*node.trace)});
    }
    roles.resize(nodes.size());
  }

  int size() const { return static_cast<int>(nodes.size()); }
  bool IsTaken(int number) const { return roles[number].taken; }
  // With all that it has taken up so far.
  const Vec3 &First(int number) const { return ends[number].first; }
  const Vec3 &Last(int number) const { return ends[number].last; }

  // The keeper goes on running the way it did.
  void Add(int keeper, int other, EndPair meeting) {
    const bool reversed = meeting == EndPair::EndToEnd || meeting == EndPair::StartToStart;
    const bool inFront = meeting == EndPair::StartToStart || meeting == EndPair::StartToEnd;
    (inFront ? ends[keeper].first : ends[keeper].last) = inFront == reversed ? Last(other) : First(other);
    roles[keeper].joins = true;
    roles[other] = {.joins = true, .taken = true, .reversed = reversed};
    joins.push_back({keeper, other, inFront});
  }

  void CarryOut() {
    std::vector<Owned<Trace>> traces(nodes.size());
    for (int number = 0; number < size(); ++number) traces[number] = TakeReady(number);
    for (std::size_t i = 0; i < joins.size(); ++i) {
      FetchAhead(i, traces);
      const auto [keeper, other, inFront] = joins[i];
      if (inFront) std::swap(traces[keeper], traces[other]);
      trace_JoinCleaned(std::move(traces[other]), traces[keeper]);
    }
    for (int number = 0; number < size(); ++number) {
      nodes[number]->trace = std::move(traces[number]);
      if (!nodes[number]->trace) bslist_Remove(nodes[number], list);
    }
    trace_MarkListChanged(list);
  }

 private:
  struct Ends {
    Vec3 first, last;
  };
  struct Role {
    bool joins = false, taken = false, reversed = false;
  };
  struct Join {
    int keeper, other;
    bool inFront;
  };

  // Waiting for memory is most of the time that a large drawing takes, so the traces of later joins are asked for
  // early: first a trace, then its first node, then its last. Inline, or the compiler drops the call as having no
  // effect.
  [[gnu::always_inline]] void FetchAhead(std::size_t join, const std::vector<Owned<Trace>> &traces) const {
    constexpr std::size_t kLead = 4;
    if (join + 3 * kLead >= joins.size()) return;
    const auto ahead = [&](int leads) { return traces[joins[join + leads * kLead].other].get(); };
    __builtin_prefetch(ahead(3));
    if (ahead(2)) __builtin_prefetch(ahead(2)->used.head);
    if (ahead(1)) __builtin_prefetch(ahead(1)->used.head->prev);
  }

  Owned<Trace> TakeReady(int number) {
    Owned<Trace> trace = std::move(nodes[number]->trace);
    if (roles[number].reversed) ring_Reverse(*trace);
    if (roles[number].joins) trace_RemoveDegenerateElements(trace);
    return trace;
  }

  TraceList &list;
  std::vector<TraceListNode *> nodes;
  std::vector<Ends> ends;
  std::vector<Role> roles;
  std::vector<Join> joins;
};

}  // namespace

// Joining makes no new ends, so a trace that has found no partner will not find one later, and one pass is enough.
Status trace_JoinTracesInList(double tolerance, TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (!(tolerance > 0)) return Status::Ok;
  JoinPlan plan(tolerance, list);
  PointHash ends(tolerance, PointMatch::Distance, 2 * plan.size());
  for (int number = 0; number < plan.size(); ++number) {
    ends.Add(plan.First(number));
    ends.Add(plan.Last(number));
  }

  std::vector<int> found;
  for (int keeper = 0; keeper < plan.size(); ++keeper) {
    while (!plan.IsTaken(keeper) && Distance(plan.First(keeper), plan.Last(keeper)) > tolerance) {
      Nearest partner{tolerance};
      for (const bool atStart : {false, true}) {
        const Vec3 &end = atStart ? plan.First(keeper) : plan.Last(keeper);
        ends.FindAll(end, found);
        for (const int hit : found) {
          const int other = hit / 2;
          if (other <= keeper || plan.IsTaken(other)) continue;
          partner.Offer(other, kMeetings[atStart][hit % 2], Distance(end, ends[hit]));
        }
      }
      if (partner.number == Nearest::kNone) break;
      plan.Add(keeper, partner.number, partner.meeting);
    }
  }
  plan.CarryOut();
  return Status::Ok;
}

Status trace_ChainTracesByNearestStart(double tolerance, TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (!(tolerance > 0)) return Status::Ok;
  JoinPlan plan(kZeroTolerance, list);
  PointHash starts(tolerance, PointMatch::DistanceXY, plan.size());
  for (int number = 0; number < plan.size(); ++number) starts.Add(plan.First(number));

  std::vector<int> found;
  for (int keeper = 0; keeper < plan.size(); ++keeper) {
    while (!plan.IsTaken(keeper) && DistanceXY(plan.First(keeper), plan.Last(keeper)) > kZeroTolerance) {
      Nearest partner{tolerance};
      starts.FindAll(plan.Last(keeper), found);
      for (const int other : found) {
        if (other == keeper || plan.IsTaken(other)) continue;
        if (Distance(plan.First(other), plan.Last(other)) <= kZeroTolerance) continue;
        partner.Offer(other, EndPair::EndToStart, DistanceXY(plan.Last(keeper), starts[other]));
      }
      if (partner.number == Nearest::kNone) break;
      plan.Add(keeper, partner.number, partner.meeting);
    }
  }
  plan.CarryOut();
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
  trace_MarkListChanged(list);
  return Status::Ok;
}
