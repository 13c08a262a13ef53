/*
 * Resolves loose pieces into loops and chains and checks the outcome by area, by exact point order
 * and by counting. Figures are first split where they meet, then resolved in place, and areas are
 * compared after sorting because the order of the loops may differ between runs. Small tables fix
 * order and direction for chains, and a random grid test shows that pieces are neither lost nor
 * used twice. Pieces keep both points at a seam, which the counting relies on.
 */
#include "cfiles/trace/chains/TraceLoops.h"

#include <algorithm>
#include <map>

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/regionjobs.h"
#include "support/check.h"

namespace {

using Points = std::vector<Vec3>;

std::vector<Points> AllPositions(const TraceList &list) {
  std::vector<Points> all;
  for (const TraceListNode &node : list) all.push_back(Positions(*node.trace));
  return all;
}

void Shuffle(Random &random, TraceList &list) {
  // Random marks serve as sort keys, so the marks that the nodes had before are lost.
  for (TraceListNode &node : list) node.mark = random.Int(0, 1'000'000);
  bslist_Sort([](const TraceListNode &a, const TraceListNode &b) { return a.mark > b.mark; }, list);
}

// Counter-clockwise boxes, slots and circles on a coarse grid: they share sides and corners, and touch at tangents.
TraceList GridFigures(Random &random) {
  TraceList list;
  for (int count = random.Int(2, 5); count > 0; --count) {
    const Vec3 at{5.0 * random.Int(0, 4), 5.0 * random.Int(0, 4)};
    const double w = 5 * random.Int(1, 3), r = 5 * random.Int(1, 2);
    Owned<Trace> figure = random.Chance() ? Rectangle(at, at + Vec3{w, r}) : Circle(at, r);
    if (random.Chance(0.4)) {
      figure = Polygon({{0, -r}, {w, -r}, {w + r, 0}, {w, r}, {0, r}, {-r, 0}});
      // Points 2 and 5 become the interior points of arcs, so (w, -r), (w + r, 0), (w, r) is a
      // half circle of radius r about (w, 0). The other three points close the slot in the same
      // way about the origin.
      for (const int i : {2, 5}) ring_GetAt(*figure, i)->flags = kPointArcInterior;
      figure = Moved(*figure, {at});
    }
    trace_AppendToList(std::move(figure), list);
  }
  return list;
}

std::vector<double> SortedAreasOfLoops(TurnRule rule, TraceList pieces) {
  // Works in place on the list taken by value, so a caller that still needs its pieces must pass a
  // copy.
  tracegraph_ResolveLoops(kZeroTolerance, rule, pieces);
  std::vector<double> areas;
  for (const TraceListNode &loop : pieces) {
    EXPECT_LE(trace_GetGapXY(*loop.trace), 2 * kTouchTolerance);
    // Pieces shorter than kPointTolerance have no direction, so that it is chance which loop takes them.
    const double area = SignedArea(*loop.trace);
    if (std::abs(area) > kPointTolerance) areas.push_back(area);
  }
  // The loops may come out in another order after a move or a shuffle, so sorting is what makes
  // two results comparable index by index.
  std::sort(areas.begin(), areas.end());
  return areas;
}

TEST(TraceLoops, AreTheSameWhereverTheFiguresLie) {
  Random random;
  for (int trial = 0; trial < Trials(3000); ++trial) {
    SCOPED_TRACE(trial);
    const TurnRule rule = trial % 2 ? TurnRule::Leftmost : TurnRule::Rightmost;
    // `turned` is made from `plain` within the same declaration, before either is split, so that
    // the splitting too has to cope with the rotated coordinates.
    TraceList plain = GridFigures(random), turned = Moved(plain, random.FrameXY(1000));
    ASSERT_OK(SplitAll(plain));
    ASSERT_OK(SplitAll(turned));
    // Compared before resolving, so that a difference in splitting shows up here and not as a
    // puzzling difference in areas.
    ASSERT_EQ(bslist_Count(turned), bslist_Count(plain));
    const std::vector<double> expected = SortedAreasOfLoops(rule, std::move(plain));
    const std::vector<double> found = SortedAreasOfLoops(rule, std::move(turned));
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) ASSERT_NEAR(found[i], expected[i], 1e-5);
  }
}

TEST(TraceLoops, AreTheSameInEveryOrderOfThePieces) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    TraceList pieces;
    for (int i = 0; i < 3; ++i) trace_AppendToList(RandomLoop(random, 8, InXY(random.Point(8)), 10), pieces);
    ASSERT_OK(SplitAll(pieces));
    // The copy is resolved, which leaves the split pieces themselves to be shuffled and resolved a
    // second time.
    const std::vector<double> expected = SortedAreasOfLoops(TurnRule::Rightmost, trace_CopyTraceList(pieces));
    Shuffle(random, pieces);
    const std::vector<double> found = SortedAreasOfLoops(TurnRule::Rightmost, std::move(pieces));
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) ASSERT_NEAR(found[i], expected[i], 1e-7);
  }
}

constexpr Vec3 kA{0, 0}, kB{5, 0}, kC{5, 5}, kD{0, 5}, kE{9, 1}, kF{9, 9};

TraceList Lines(const std::vector<Points> &lines) {
  TraceList list;
  for (const Points &line : lines) trace_AppendToList(Polyline(line), list);
  return list;
}

TEST(TraceLoops, StartWithTheFirstPieceAndKeepBothPointsOfASeam) {
  // The open piece comes out first although it is last in the list. The loop then begins with its
  // first listed piece, kC to kD, and four pieces of two points give eight points, with each
  // corner between two pieces doubled.
  TraceList list = Lines({{kC, kD}, {kA, kB}, {kD, kA}, {kB, kC}, {kE, kF}});
  tracegraph_ResolveLoops(1e-6, TurnRule::Rightmost, list);
  EXPECT_EQ(AllPositions(list), (std::vector<Points>{{kE, kF}, {kC, kD, kD, kA, kA, kB, kB, kC}}));
}

TEST(TraceChains, OrderAndDirection) {
  // In the second case kC to kB is turned round to carry on from kB. In the third, three pieces
  // meet at kA, so one is left as a chain of its own while the other two are linked through that
  // corner. The single point of the fourth case moves behind the chain, and in the last case the
  // loop is separated from the piece that leads to it.
  const struct {
    std::vector<Points> pieces, chains;
  } cases[] = {
      {{}, {}},
      {{{kA, kB}, {kC, kB}}, {{kA, kB, kB, kC}}},
      {{{kA, kB}, {kA, kC}, {kA, kD}}, {{kB, kA}, {kC, kA, kA, kD}}},
      {{{kE}, {kA, kB}}, {{kA, kB}, {kE}}},
      {{{kB, kE}, {kB, kC}, {kC, kA}, {kA, kB}}, {{kB, kC, kC, kA, kA, kB}, {kE, kB}}},
  };
  for (const auto &[pieces, chains] : cases) {
    TraceList list = Lines(pieces);
    tracegraph_ResolveCrossings(1e-6, list);
    EXPECT_EQ(AllPositions(list), chains);
  }
}

// How often each line of a grid occurs, in either direction; fails where one does not start at the end of the last.
std::map<double, int> CountLines(const TraceList &list) {
  std::map<double, int> counts;
  // With x up to 3 and y up to 2, each corner has its own number: (1, 0) is 10 and (3, 2) is 32. A
  // line between them counts under 10 * 100 + 32 = 1032 whichever way it runs.
  const auto number = [](const Vec3 &p) { return p.x * 10 + p.y; };
  for (const Points &points : AllPositions(list)) {
    // Steps by two because each piece contributes both its points. An odd number of points makes
    // `at` throw instead of reading past the end.
    for (std::size_t i = 0; i < points.size(); i += 2) {
      EXPECT_TRUE(i == 0 || points[i] == points[i - 1]);
      const double a = number(points[i]), b = number(points.at(i + 1));
      ++counts[std::min(a, b) * 100 + std::max(a, b)];
    }
  }
  return counts;
}

TEST(TraceChains, EveryWalkUsesEveryPieceOnce) {
  Random random;
  const auto corner = [&] { return Vec3{1.0 * random.Int(0, 3), 1.0 * random.Int(0, 2)}; };
  for (int trial = 0; trial < Trials(4000); ++trial) {
    TraceList list;
    // Both corners are drawn from twelve places, so pieces of no length and repeated pieces occur,
    // and these have to survive as well.
    for (int i = random.Int(1, 14); i > 0; --i) trace_AppendToList(Polyline({corner(), corner()}), list);
    const std::map<double, int> before = CountLines(list);
    if (trial % 2) tracegraph_ResolveCrossings(0.01, list);
    if (trial % 2 == 0) tracegraph_ResolveLoops(0.01, TurnRule::Leftmost, list);
    // Comparing the maps shows that no line was dropped, added or doubled, whatever route was
    // taken.
    ASSERT_EQ(CountLines(list), before);
  }
}

TEST(TraceChains, ThroughOneTrace) {
  // The chain begins with the chosen piece, and `used` lists the pieces in walking order. In the
  // second case nothing else meets kC, so the chosen piece is reversed to go on from kB. In the
  // fourth the chain stops after the chosen piece, and a single point gives no chain.
  const struct {
    std::vector<Points> pieces;
    int chosen;
    Points chain;
    std::vector<int> used;
  } cases[] = {
      {{{kA, kB}, {kB, kC}, {kD, kC}}, 1, {kB, kC, kC, kD}, {1, 2}},
      {{{kA, kB}, {kB, kC}}, 1, {kC, kB, kB, kA}, {1, 0}},
      {{{kA, kB}, {kC, kA}, {kB, kC}}, 2, {kB, kC, kC, kA, kA, kB}, {2, 1, 0}},
      {{{kE, kB}, {kB, kC}, {kC, kA}, {kA, kB}}, 0, {kE, kB}, {0}},  // it leads into a loop
      {{{kA, kB}, {kE}}, 1, {}, {}},
  };
  for (const auto &[pieces, chosen, chain, usedPieces] : cases) {
    // `joined` starts with a point in it, so the comparison also shows that old content goes away,
    // even when there is no chain.
    TraceList list = Lines(pieces), joined = Lines({{kF}});
    const std::vector<const Trace *> traces = trace_TracesOf(list);
    PtrArray<Trace> used;
    tracegraph_ChainThroughTrace(1e-6, *traces[chosen], list, joined, used);
    EXPECT_EQ(AllPositions(joined), chain.empty() ? std::vector<Points>{} : std::vector<Points>{chain});
    ASSERT_EQ(used.size(), std::ssize(usedPieces));
    // Compares addresses, so `used` must refer to the traces in the list and not to copies of
    // them.
    for (int i = 0; i < used.size(); ++i) EXPECT_EQ(used[i], traces[usedPieces[i]]);
    EXPECT_EQ(AllPositions(list), pieces);
  }
}

}  // namespace
