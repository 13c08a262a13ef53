#include "cfiles/trace/chains/TraceJoin.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/near/pointhash.h"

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

// The open traces of a list, numbered in its order, while they take each other up. Waiting for memory is most of the
// time that a large drawing takes. So the joins are worked out on the ends alone, which lie close together, and a trace
// is not looked at again until it is joined.
class JoinPlan {
 public:
  JoinPlan(double minGap, double tolerance, PointMatch match, TraceList &all) : list(all), ends(tolerance, match) {
    std::vector<Vec3> points;
    for (TraceListNode &node : list) {
      if (trace_GetGap(*node.trace) <= minGap) continue;
      chains.push_back({2 * size(), 2 * size() + 1});
      nodes.push_back(&node);
      points.push_back(trace_FirstPosition(*node.trace));
      points.push_back(trace_LastPosition(*node.trace));
    }
    mates = ends.AddAll(points);
  }

  int size() const { return static_cast<int>(nodes.size()); }
  bool IsTaken(int number) const { return chains[number].taken; }
  // With all that it has taken up so far.
  const Vec3 &First(int number) const { return ends[chains[number].first]; }
  const Vec3 &Last(int number) const { return ends[chains[number].last]; }

  // Calls visit(number, isItsLast, position) for the ends within the tolerance of one end of the keeper. They are those
  // that the traces had to begin with, but for the traces already taken.
  template <class Visit>
  void ForEachEndNear(int keeper, bool atStart, Visit &&visit) {
    const auto offer = [&](int end) {
      if (!IsTaken(end / 2)) visit(end / 2, end % 2 == 1, ends[end]);
    };
    const int end = atStart ? chains[keeper].first : chains[keeper].last;
    if (mates[end] >= 0) offer(mates[end]);
    if (mates[end] != PointHash::kSeveral) return;
    ends.FindAll(ends[end], found);
    std::for_each(found.begin(), found.end(), offer);
  }

  // The keeper goes on running the way it did.
  void Add(int keeper, int other, EndPair meeting) {
    const bool reversed = meeting == EndPair::EndToEnd || meeting == EndPair::StartToStart;
    const bool inFront = meeting == EndPair::StartToStart || meeting == EndPair::StartToEnd;
    const int farEnd = inFront == reversed ? chains[other].last : chains[other].first;
    (inFront ? chains[keeper].first : chains[keeper].last) = farEnd;
    chains[other].taken = true;
    joins.push_back({keeper, other, reversed, inFront});
  }

  void CarryOut() {
    traces.reserve(nodes.size());
    for (TraceListNode *node : nodes) traces.push_back(std::move(node->trace));
    for (std::size_t i = 0; i < joins.size(); ++i) {
      FetchAhead(i);
      Make(joins[i]);
    }
    for (int number = 0; number < size(); ++number) {
      nodes[number]->trace = std::move(traces[number]);
      if (!nodes[number]->trace) bslist_Remove(nodes[number], list);
    }
    trace_MarkListChanged(list);
  }

 private:
  struct Chain {
    int first, last;  // in `ends`
    bool taken = false, cleaned = false;
  };
  struct Join {
    int keeper, other;
    bool reversed, inFront;
  };

  // Asks early for what later joins need, each step from what the one before has brought. Inline, or the compiler drops
  // the call as having no effect.
  [[gnu::always_inline]] void FetchAhead(std::size_t join) const {
    constexpr std::size_t kLead = 4;
    if (join + 4 * kLead >= joins.size()) return;
    const auto ahead = [&](int leads) -> const Owned<Trace> & { return traces[joins[join + leads * kLead].other]; };
    __builtin_prefetch(&ahead(4));
    __builtin_prefetch(ahead(3).get());
    if (ahead(2)) Fetch(*ahead(2)->used.head);
    if (ahead(1)) Fetch(*ahead(1)->used.head->prev);
  }

  [[gnu::always_inline]] static void Fetch(const TraceNode &node) {
    __builtin_prefetch(&node);
    __builtin_prefetch(&node.data.position.z);  // may lie in the next cache line
  }

  void Make(const Join &join) {
    Owned<Trace> &keeper = traces[join.keeper], &other = traces[join.other];
    if (join.reversed) ring_Reverse(*other);
    for (const int number : {join.keeper, join.other}) {
      if (!std::exchange(chains[number].cleaned, true)) trace_RemoveDegenerateElements(traces[number]);
    }
    if (join.inFront) std::swap(keeper, other);
    trace_JoinCleaned(std::move(other), keeper);
  }

  TraceList &list;
  std::vector<TraceListNode *> nodes;
  std::vector<Owned<Trace>> traces;  // while they are joined
  PointHash ends;                    // two for each trace: its first point, then its last
  std::vector<int> mates;            // for each end the only other one near it, as PointHash::AddAll gives it
  std::vector<Chain> chains;
  std::vector<Join> joins;
  std::vector<int> found;
};

}  // namespace

// Joining makes no new ends, so a trace that has found no partner will not find one later, and one pass is enough.
Status trace_JoinTracesInList(double tolerance, TraceList &list) {
  if (list.empty()) return Status::BadArgument;
  if (!(tolerance > 0)) return Status::Ok;
  JoinPlan plan(tolerance, tolerance, PointMatch::Distance, list);
  for (int keeper = 0; keeper < plan.size(); ++keeper) {
    while (!plan.IsTaken(keeper) && Distance(plan.First(keeper), plan.Last(keeper)) > tolerance) {
      Nearest partner{tolerance};
      for (const bool atStart : {false, true}) {
        const Vec3 &end = atStart ? plan.First(keeper) : plan.Last(keeper);
        plan.ForEachEndNear(keeper, atStart, [&](int other, bool isItsLast, const Vec3 &position) {
          if (other > keeper) partner.Offer(other, kMeetings[atStart][isItsLast], Distance(end, position));
        });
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
  JoinPlan plan(kZeroTolerance, tolerance, PointMatch::DistanceXY, list);
  for (int keeper = 0; keeper < plan.size(); ++keeper) {
    while (!plan.IsTaken(keeper) && DistanceXY(plan.First(keeper), plan.Last(keeper)) > kZeroTolerance) {
      Nearest partner{tolerance};
      plan.ForEachEndNear(keeper, false, [&](int other, bool isItsLast, const Vec3 &start) {
        if (other == keeper || isItsLast || Distance(start, plan.Last(other)) <= kZeroTolerance) return;
        partner.Offer(other, EndPair::EndToStart, DistanceXY(plan.Last(keeper), start));
      });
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
