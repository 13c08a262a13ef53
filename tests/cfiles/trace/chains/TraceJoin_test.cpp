/*
 * Joins loose traces in a list and compares the library calls with quadratic searches that make
 * one join per call. The randomized test gives the same pieces to both, repeating the plain
 * function until it returns false, and then compares marks and positions in list order. So the two
 * must agree on which node survives and which way it runs, not just on the shape. The fixed cases
 * pin the order of points in a closed result, the status for an empty list, and merging a new
 * piece into a list.
 */
#include "cfiles/trace/chains/TraceJoin.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "support/check.h"

namespace {

// Each plain search makes one join, from the head of the list; false when there is none.

bool JoinOnePair(double tolerance, TraceList &list) {
  for (TraceListNode &r : list) {
    TraceListNode *best = nullptr;
    ClosestEnds ends{.distance = tolerance};
    // Starting behind `r` meets each pair once, which suffices because the four pairings of ends
    // are covered by a single call.
    for (TraceListNode *f = bslist_Next(&r, list); f; f = bslist_Next(f, list)) {
      if (trace_GetGap(*r.trace) <= tolerance || trace_GetGap(*f->trace) <= tolerance) continue;
      // The strict comparison leaves out a distance equal to the tolerance, and among equal
      // distances it keeps the first partner in list order.
      if (trace_ClosestEnds(*r.trace, *f->trace).distance < ends.distance) {
        ends = trace_ClosestEnds(*r.trace, *f->trace);
        best = f;
      }
    }
    if (!best) continue;
    // Two ends or two starts cannot follow one another, so the partner is turned round first.
    if (ends.which == EndPair::EndToEnd || ends.which == EndPair::StartToStart) ring_Reverse(*best->trace);
    // When the start of `r` is the meeting end, the partner has to come first. Swapping the traces
    // rather than the nodes lets `r` keep its mark and its place in the list.
    if (ends.which >= EndPair::StartToStart) std::swap(r.trace, best->trace);
    trace_Join(std::move(bslist_Remove(best, list)->trace), r.trace);
    return true;
  }
  return false;
}

bool ChainOnePair(double tolerance, TraceList &list) {
  for (TraceListNode &r : list) {
    TraceListNode *best = nullptr;
    double nearest = tolerance;
    // Searches the whole list, unlike the pairwise search above, because only the end of `r` is
    // matched with the start of `f` and a fitting piece may stand earlier. No piece is reversed
    // here.
    for (TraceListNode &f : list) {
      const double distance = DistanceXY(trace_LastPosition(*r.trace), trace_FirstPosition(*f.trace));
      if (&f == &r || trace_IsClosedXY(*r.trace) || trace_IsClosed(*f.trace) || distance >= nearest) continue;
      nearest = distance;
      best = &f;
    }
    if (!best) continue;
    trace_Join(std::move(bslist_Remove(best, list)->trace), r.trace);
    return true;
  }
  return false;
}

// Ends on a small grid: many meet exactly, tie, or lie just at the tolerance of 0.25.
TraceList LoosePieces(Random &random) {
  // Eighths are exact in binary, so equal distances are true ties and a distance of 0.25 equals
  // the tolerance exactly.
  const auto place = [&] {
    return Vec3(random.Int(0, 4) + random.Int(0, 2) / 8., random.Int(0, 4), random.Chance(0.1) ? 0.125 : 0);
  };
  TraceList list;
  for (int number = 0; number < 40; ++number) {
    const Vec3 middle = place();
    trace_AppendToList(random.Chance() ? Polyline({place(), place()}) : Polyline({place(), middle, middle, place()}),
                       list)
        ->mark = number;
  }
  return list;
}

auto Content(const TraceList &list) {
  std::vector<std::pair<int, std::vector<Vec3>>> content;
  for (const TraceListNode &node : list) content.emplace_back(node.mark, Positions(*node.trace));
  return content;
}

TEST(TraceJoin, TheHashJoinsAsThePlainSearchDoes) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    for (const auto &[fast, plain] :
         {std::pair{&trace_JoinTracesInList, &JoinOnePair}, {&trace_ChainTracesByNearestStart, &ChainOnePair}}) {
      TraceList list = LoosePieces(random), expected = trace_CopyTraceList(list);
      ASSERT_OK(fast(0.25, list));
      while (plain(0.25, expected)) continue;
      ASSERT_EQ(Content(list), Content(expected));
    }
  }
}

TEST(TraceJoin, FourLooseSidesBecomeOneClosedTrace) {
  // By the plain rule the third side is reversed and put before the first, giving (0,3), (0,0),
  // (4,0). The second then goes in front, reversed, and the fourth is reversed onto the end at
  // (4,0), which closes the trace at (4,3).
  TraceList list = ListOf(Polyline({{0, 0}, {4, 0}}), Polyline({{0, 3}, {4, 3}}), Polyline({{0, 0}, {0, 3}}),
                          Polyline({{4, 3}, {4, 0}}));
  ASSERT_OK(trace_JoinTracesInList(0.01, list));
  ASSERT_EQ(bslist_Count(list), 1);
  EXPECT_EQ(Positions(*list.head->trace), (std::vector<Vec3>{{4, 3}, {0, 3}, {0, 0}, {4, 0}, {4, 3}}));

  TraceList none;
  EXPECT_EQ(trace_JoinTracesInList(0.01, none), Status::BadArgument);
}

TEST(TraceJoin, MergesANewTraceAtEitherEndOrBoth) {
  TraceList list = ListOf(Polyline({{2, 0}, {3, 0}}), Polyline({{0, 0}, {1, 0}}));
  list.head->next->mark = 7;
  // The piece from 2 to 1 fits the gap but runs against both neighbours, so it stays in `node`.
  // From 1 to 2 it links the two traces into one, and the last two pieces extend that at its end
  // and its start.
  for (const auto &[from, to, merges] : {std::tuple{2., 1., false}, {1, 2, true}, {3, 4, true}, {-1, 0, true}}) {
    Owned<TraceListNode> node = trace_MakeListNode(Polyline({{from, 0}, {to, 0}}));
    ASSERT_OK(trace_MergeIntoList(0.01, node, list));
    EXPECT_EQ(!node, merges) << from;
  }
  EXPECT_EQ(Content(list), (decltype(Content(list)){{7, {{-1, 0}, {0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}}}));
}

}  // namespace
