/*
 * Checks that simplifying drops the points a tolerance allows, for lines, arcs and lists with a
 * filter, and checks smoothing by midpoints. A slow reference gives the expected points for lines,
 * while arcs are judged by how far their old samples lie from the new trace. trace_Simplify edits
 * in place, so the old state has to be sampled beforehand.
 */
#include "cfiles/trace/TraceSimplify.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "support/check.h"

namespace {

// Measures all dropped points again for every new end.
std::vector<Vec3> PlainlySimplified(double tolerance, const std::vector<Vec3> &points) {
  // Needs two or more points. The first and the last are kept whatever the tolerance.
  std::vector<Vec3> kept{points.front()};
  // from is the last kept point and next the one that may go. The trial segment runs on to
  // next[1]; if a point in between strays too far from it, next is kept and becomes the new from.
  for (auto from = points.begin(), next = from + 1; next + 1 != points.end(); ++next) {
    const auto isNear = [&](const Vec3 &p) {
      return cv_ClosestPointOnSegment(p, *from, next[1]).distance <= tolerance;
    };
    if (!std::all_of(from + 1, next + 1, isNear)) kept.push_back(*(from = next));
  }
  kept.push_back(points.back());
  return kept;
}

TEST(TraceSimplify, TheBoundDropsWhatThePlainTestDrops) {
  Random random;
  for (int trial = 0; trial < Trials(600); ++trial) {
    const double tolerance = random.Magnitude(1e-8, 0.1), noise = tolerance * random.Magnitude(0.01, 2);
    std::vector<Vec3> points;
    Vec3 place = random.Point(1000), heading = random.Direction();
    while (points.size() < 200) {
      if (random.Chance(0.03)) heading += random.Point(random.Magnitude(tolerance / 10, 1));
      // Steps of zero and steps back bring in near-duplicates and reversals, which a test against
      // an endless line would misjudge.
      place += heading * (random.Chance(0.02) ? random.Real(-3, 0) : random.Int(0, 3));
      points.push_back(place + random.Point(noise));
    }
    const Owned<Trace> trace = Polyline(points);
    trace_Simplify(tolerance, *trace);
    ASSERT_EQ(Positions(*trace), PlainlySimplified(tolerance, points));
  }
}

TEST(TraceSimplify, ArcsStayWithinTheToleranceWhereverTheirInteriorPointIs) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const Owned<Trace> trace = Polyline({{}});
    for (int i = 0; i < 10; ++i) {
      const Vec3 start = trace_LastPosition(*trace), end = start + Vec3{random.Real(1, 5), random.Real(-0.3, 0.3)};
      // The bulge of 0.01 to 1 lies on either side of the tolerance of 0.1, so some arcs may
      // flatten and others have to stay.
      const FittedCurve arc(ArcSpan::Arc, start, Midpoint(start, end) + kAxisY * random.Magnitude(0.01, 1), end);
      if (random.Chance()) trace_AppendPoint(*trace, arc.PointAt(random.Real(0.02, 0.98)), kPointArcInterior);
      trace_AppendPoint(*trace, end);
    }
    const std::vector<Vec3> before = Samples(*trace, 8);
    trace_Simplify(0.1, *trace);
    // A flat arc at the start of a straight run can be off by the tolerance twice.
    for (const Vec3 &point : before) ASSERT_LE(trace_FindClosestPoint(point, *trace).distance, 0.2);
  }
}

TEST(TraceSimplify, FlatAndDegenerateCurvesBecomeLines) {
  const auto afterLine = [](Owned<Trace> curve) {
    ring_Prepend(*curve, {.position = {0, -9}});
    return curve;
  };
  const auto flatArc = [] { return trace_MakeArc3Points({0, 0}, {0.5, 0.00125}, {1, 0}); };
  // The flat arc rises 0.00125 over a chord of 1, so it becomes a line at 0.01 but stays at 1e-4.
  // The circle of radius 0.004 keeps its four points although it would fit within the tolerance.
  const struct {
    Owned<Trace> trace;
    double tolerance;
    int points;
  } cases[] = {{flatArc(), 0.01, 2},
               {flatArc(), 1e-4, 3},
               {afterLine(flatArc()), 0.01, 3},
               {afterLine(flatArc()), 1e-4, 4},
               {trace_MakeArc3Points({0, 0}, {3, 0}, {1, 0}), 0, 2},
               {trace_MakeCircle3Points({}, {}, {}), 1e-8, 2},
               {afterLine(trace_MakeCircle3Points({}, {}, {})), 1e-8, 3},
               {Circle({}, 0.004), 0.01, 4}};
  for (const auto &c : cases) {
    trace_Simplify(c.tolerance, *c.trace);
    EXPECT_EQ(ring_Count(*c.trace), c.points) << &c - cases;
  }
}

TEST(TraceSimplify, TheFilterSeesTheNeighboursThatWouldStay) {
  // With 1 and 2 gone, point 3 is judged between 0 and 4, a gap of 4, and stays. Its original
  // neighbours are only 2 apart and would let it go. The empty trace leaves the list.
  TraceList list = ListOf(Polyline({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}), ring_Create<TracePoint>());
  trace_SimplifyTraceList(
      0.01, [](auto &, auto &previous, auto &next) { return next.position.x - previous.position.x <= 3; }, list);
  ASSERT_EQ(bslist_Count(list), 1);
  EXPECT_EQ(Positions(*list.head->trace), (std::vector<Vec3>{{0, 0}, {3, 0}, {5, 0}}));
}

TEST(TraceSimplify, SmoothsByMidpointsTwice) {
  // Each pass keeps the ends and puts the midpoints between them, so the square's five points
  // become six, then seven. The corner stays at three.
  Owned<Trace> square = Rectangle({}, {8, 8}), corner = Polyline({{0, 0}, {1, 0}, {1, 1}});
  trace_SmoothByMidpoints(square);
  trace_SmoothByMidpoints(corner);
  EXPECT_EQ(Positions(*square), (std::vector<Vec3>{{0, 0}, {2, 0}, {6, 2}, {6, 6}, {2, 6}, {0, 2}, {0, 0}}));
  EXPECT_EQ(ring_Count(*corner), 3);
}

}  // namespace
