/*
 * Checks how chains of points are refined, with small callbacks in place of real probing,
 * inserting and splitting. The probe proposes a point for a chord, one callback puts it into the
 * chain, and another decides whether a pair is to be split. The tests look at the points that
 * result, the questions asked and the status handed back.
 */
#include "cfiles/contact/grid/gbufftrace.h"

#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

Status Insert(Trace &chain, const TracePoint &point, TraceNode *after) {
  ring_InsertAfter(after, chain, point);
  return Status::Ok;
}

Status Always(const TracePoint &, const TracePoint &, bool &split) {
  split = true;
  return Status::Ok;
}

}  // namespace

TEST(RefineChain, BringsChordsOntoACircleDownToATenthOfTheStep) {
  const auto ontoCircle = [](const ProbePoints &around, TracePoint &point) {
    EXPECT_GT(Length(around.right), Length(around.left));
    EXPECT_GT(CrossXY(around.back, around.forward), 0);
    point.position = UnitOrZero(Midpoint(around.left, around.right)) * 10;
    return true;
  };
  const Owned<Trace> chain = Polyline({{10, 0}, {0, 10}, {-10, 0}});
  TracePoint buffer;
  ASSERT_OK(gbufftrace_RefineChain(9, 1, ontoCircle, Insert, Always, buffer, *chain));
  // Four halvings turn two quarter circles into 32 chords of 0.98. A fifth would make them 0.49,
  // less than a tenth of the step 9.
  ASSERT_EQ(ring_Count(*chain), 33);
  for (int k = 0; const TracePoint &point : *chain) {
    const double angle = k++ * kPi / 32;
    EXPECT_TRUE(IsNear(point.position, Vec3{std::cos(angle), std::sin(angle)} * 10));
  }
}

TEST(RefineChain, TurnsDownAPointFarOffTheChordAndHandsUpFailures) {
  // Proposes the left end of the probe instead of a point near the chord.
  const auto off = [](const ProbePoints &around, TracePoint &point) { return point.position = around.left, true; };
  const Owned<Trace> chain = Polyline({{0, 0}, {2, 0}});
  TracePoint buffer;
  ASSERT_OK(gbufftrace_RefineChain(1, 1, off, Insert, Always, buffer, *chain));
  EXPECT_EQ(ring_Count(*chain), 2);
  const auto fail = [](auto &&...) { return Status::Aborted; };
  EXPECT_EQ(gbufftrace_RefineChain(1, 0.1, off, fail, Always, buffer, *chain), Status::Aborted);
  EXPECT_EQ(gbufftrace_RefineChain(1, 0.1, off, Insert, fail, buffer, *chain), Status::Aborted);
}

TEST(RefineChain, ByTriplesProbesTheLastPairUnasked) {
  std::vector<Vec3> asked;
  const auto never = [&](const TracePoint &a, const TracePoint &afterB, const TracePoint &b, bool &) {
    asked.push_back({a.position.x, afterB.position.x, b.position.x});
    return Status::Ok;
  };
  const auto middle = [](const ProbePoints &around, TracePoint &point) {
    return point.position = Midpoint(around.back, around.forward), true;
  };
  const Owned<Trace> chain = Polyline({{0, 0}, {2, 0}, {6, 0}});
  TracePoint buffer;
  ASSERT_OK(gbufftrace_RefineChainByTriples(1, middle, Insert, never, buffer, *chain));
  // The pair from 2 to 6 has no point after it and gets its middle 4 without a question; only then
  // is 2 to 4 asked about, with 6 as the point after.
  EXPECT_EQ(asked, (std::vector<Vec3>{{0, 6, 2}, {2, 6, 4}}));
  EXPECT_EQ(ring_Count(*chain), 4);
}
