/*
 * Measures distances from points to traces and between traces, and compares them with fine
 * polylines or with searches over all pairs of elements. The sampled comparisons need a tolerance,
 * since chords cut inside arcs, whereas the fast searches must match the plain ones exactly, ties
 * included. The last tests give fixed answers for circles and end points where they can be worked
 * out by hand.
 */
#include "cfiles/trace/near/TraceDistance.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/ClosestPointFinder.h"
#include "cfiles/trace/near/cvArcDistance.h"
#include "support/check.h"

namespace {

double DistanceToPolyline(const Vec3 &point, const std::vector<Vec3> &corners) {
  // Stays the result when there are fewer than two corners and so no segment.
  double least = DBL_MAX;
  for (std::size_t i = 1; i < corners.size(); ++i) {
    least = std::min(least, cv_ClosestPointOnSegment(point, corners[i - 1], corners[i]).distance);
  }
  return least;
}

int Winding(const Vec3 &point, const std::vector<Vec3> &corners) {
  double turn = 0;
  // Adds up the signed angles under which the segments are seen from the point. A closed polyline
  // gives a full turn or none: 1 inside a counter-clockwise loop, -1 inside a clockwise one and 0
  // outside.
  for (std::size_t i = 1; i < corners.size(); ++i) {
    turn += std::atan2(CrossXY(corners[i - 1] - point, corners[i] - point),
                       DotXY(corners[i - 1] - point, corners[i] - point));
  }
  return static_cast<int>(std::lround(turn / kTwoPi));
}

Owned<Trace> RandomElement(Random &random) {
  return random.Chance(0.2) ? Circle(InXY(random.Point(10)), random.Real(1, 15)) : RandomTrace(random, 1, 10, 0.7);
}

}  // namespace

TEST(TraceDistance, TheClosestPointIsThatOfAFinePolyline) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const bool inSpace = trial % 2;
    const CoordFrame frame = inSpace ? random.Frame(2000) : random.FrameXY(2000);
    const Owned<Trace> trace = Moved(*RandomTrace(random, 4, 10), frame);
    const Vec3 local = random.Point(15), point = ToWorld(frame, local);
    // Odd trials measure in space and even ones in plan, each with the function meant for it.
    const TraceFoot foot = inSpace ? trace_FindClosestPoint(point, *trace) : trace_FindClosestElement(point, *trace);
    // In plan the height of the point must not count, so the reference distance is taken from the
    // point lowered to the plane of the trace.
    ASSERT_NEAR(foot.distance, DistanceToPolyline(inSpace ? point : ToWorld(frame, InXY(local)), Samples(*trace, 500)),
                1e-3);
    ASSERT_TRUE(IsNear(foot.point, trace_FitElement(foot.element).PointAt(foot.parameter), 1e-7));
  }
  // The corner (4, 0) is nearest and belongs to elements 0 and 1, and the earlier one is returned.
  EXPECT_EQ(trace_FindClosestElement({5, -1}, *Rectangle({0, 0}, {4, 4})).element.index, 0);
  EXPECT_EQ(trace_FindClosestPoint({3, 4}, *Polyline({{0, 0}})).distance, 5);
}

TEST(TraceDistance, TheInsideOfALoopIsToItsLeftEvenBeyondSharpCorners) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    const CoordFrame frame = random.FrameXY(2000);
    const Owned<Trace> loop =
        Moved(*(trial % 10 ? RandomLoop(random, random.Int(4, 30), {}, 10) : Circle({}, 7)), frame);
    if (random.Chance()) ring_Reverse(*loop);
    const std::vector<Vec3> corners = Samples(*loop, 100);
    // The frame's origin is the centre of the loop and so inside it. The winding there is 1 or -1
    // and also tells which side the inside is on.
    const int turn = Winding(frame.origin, corners);
    for (int i = 0; i < 20; ++i) {
      const Vec3 point = ToWorld(frame, InXY(random.Point(14)));
      // So close to the loop, the chords of the polyline and the true arc may disagree about the
      // side.
      if (DistanceToPolyline(point, corners) < 0.01) continue;
      ASSERT_EQ(trace_SideOfPoint(point, *loop), Winding(point, corners) ? turn : -turn);
    }
  }
  // The first element has no length, so the side has to come from the second. It is 1 on the left,
  // even before the start, and 0 on the line and on its extension to (9, 0).
  const Owned<Trace> line = Polyline({{0, 0}, {0, 0}, {4, 0}});
  EXPECT_EQ(trace_SideOfPoint({-1, 1}, *line), 1);
  EXPECT_EQ(trace_SideOfPoint({2, 0}, *line), 0);
  EXPECT_EQ(trace_SideOfPoint({9, 0}, *line), 0);
}

TEST(TraceDistance, NoTwoPointsOfTwoElementsAreNearerThanTheirDistance) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const CoordFrame frame = random.FrameXY(2000);
    const Owned<Trace> a = Moved(*RandomElement(random), frame), level = Moved(*RandomElement(random), frame);
    // Raised by 3, so that a height creeping into the distance in plan would show.
    const Owned<Trace> b = Moved(*level, {{0, 0, 3}});
    const TraceElement first = *trace_Elements(*a), second = *trace_Elements(*b);
    const PointPair pair = trace_ElementDistance(first, second);
    ASSERT_TRUE(cv_IsInRange(pair.t1) && IsNear(pair.point1, trace_FitElement(first).PointAt(pair.t1), 1e-7));
    ASSERT_TRUE(cv_IsInRange(pair.t2) && IsNear(pair.point2, trace_FitElement(second).PointAt(pair.t2), 1e-7));
    // Shows that the distance is really reached by the two points. The samples below then show
    // that nothing is nearer, and together this makes it the least distance.
    ASSERT_NEAR(pair.distance, DistanceXY(pair.point1, pair.point2), 1e-7);
    const std::vector<Vec3> others = Samples(*level, 150);
    for (const Vec3 &point : Samples(*a, 150)) {
      const auto tooNear = [&](const Vec3 &other) { return DistanceXY(point, other) < pair.distance - 1e-7; };
      ASSERT_TRUE(std::none_of(others.begin(), others.end(), tooNear));
    }
  }
}

TEST(TraceDistance, TheClosestApproachIsThatOfThePlainSearch) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const Owned<Trace> a = RandomLoop(random, 30, {}, 10);
    const Owned<Trace> b = RandomLoop(random, 40, random.Point(25), random.Real(1, 40));
    TraceApproach expected;
    for (const TraceElement &first : trace_Elements(*a)) {
      for (const TraceElement &second : trace_Elements(*b)) {
        const PointPair pair = trace_ElementDistance(first, second);
        // The strict comparison keeps the first of equally near pairs, and the fast search must
        // name that same pair.
        if (pair.distance < expected.distance) expected = {pair, first, second};
      }
    }
    const TraceApproach found = trace_ClosestApproach(*a, *b);
    ASSERT_EQ(found.distance, expected.distance);
    ASSERT_TRUE(trace_ElementsEqual(found.element1, expected.element1));
    ASSERT_TRUE(trace_ElementsEqual(found.element2, expected.element2));
  }
  // An element of length 1e-7 is passed over, so no pair is left and the distance keeps its
  // greatest value.
  EXPECT_EQ(trace_ClosestApproach(*Polyline({{0, 0}, {1e-7, 0}}), *Circle({}, 1)).distance, DBL_MAX);
}

TEST(TraceDistance, NamesTheNearestEnds) {
  const Owned<Trace> a = Polyline({{0, 0}, {10, 0}});
  // `which` names the end of `a` first. The second case is 1 apart in height alone, so height
  // counts here, and the last shows that there is no limit on the distance.
  const struct {
    Vec3 from, to;
    EndPair which;
    double distance;
  } cases[] = {{{10, 0}, {0, 0}, EndPair::EndToStart, 0},
               {{20, 0}, {10, 0, 1}, EndPair::EndToEnd, 1},
               {{-2, 0}, {-9, 0}, EndPair::StartToStart, 2},
               {{-9, 0}, {0, 3}, EndPair::StartToEnd, 3},
               {{1e6, 0}, {2e6, 0}, EndPair::EndToStart, 1e6 - 10}};
  for (const auto &c : cases) {
    const ClosestEnds ends = trace_ClosestEnds(*a, *Polyline({c.from, c.to}));
    EXPECT_TRUE(ends.which == c.which && ends.distance == c.distance) << c.from;
  }
}

TEST(CvArcDistance, CirclesApartNestedAndConcentric) {
  // The first circle runs clockwise from (0, 2), so t1 is 0.25 at (2, 0) and 0.75 at (-2, 0). In
  // the first row the gap is 10 - 2 - 1 = 7. About a common centre any direction is as near, and
  // the start of the first circle is returned.
  const struct {
    double x, radius, distance;  // of a circle on the X axis, against a clockwise one of radius 2 about the origin
    Vec3 onFirst;
    double t1;
  } cases[] = {{10, 1, 7, {2, 0}, 0.25}, {-0.5, 1, 0.5, {-2, 0}, 0.75}, {1, 6, 3, {-2, 0}, 0.75}, {0, 5, 3, {0, 2}, 0}};
  for (const auto &c : cases) {
    // At height 4, which must not enter the distance. The first three positions define the circle.
    const std::vector<Vec3> q = Positions(*Circle({c.x, 0, 4}, c.radius));
    const PointPair pair = cvArc_ClosestPointsOfCircles3Pts({0, 2}, {2, 0}, {0, -2}, q[0], q[1], q[2]);
    EXPECT_TRUE(IsNear({pair.distance, pair.t1}, {c.distance, c.t1}) && IsNear(pair.point1, c.onFirst)) << c.x;
  }
}

TEST(CvArcDistance, FromTheCentreTheFirstPointIsNearest) {
  const Vec3 p1{0, 2}, p2{2, 0}, p3{0, -2};
  Foot foot;
  ASSERT_OK(cvArc_ClosestPointOnCircle3Pts({}, p1, p2, p3, foot));
  EXPECT_TRUE(foot.point == p1 && foot.distance == 2);
  PointPair pair;
  ASSERT_OK(cvArc_ClosestPointsSegmentCircle3Pts({-1, 0}, {3, 0}, p1, p2, p3, pair));
  // A quarter of the way from -1 to 3 is 0, the centre of the circle, from where the whole circle
  // is equally far.
  EXPECT_TRUE(pair.point2 == p1 && pair.t1 == 0.25 && pair.distance == 2);
  // With the origin as its middle point, the three points lie on one line and define no circle.
  EXPECT_EQ(cvArc_ClosestPointOnCircle3Pts({}, p1, {}, p3, foot), Status::Collinear);
  EXPECT_EQ(cvArc_ClosestEndPoints({9, 9}, p2, {2, 1}, {-9, 9}).distance, 1);
}

TEST(TraceDistance, AFinderGivesWhatASearchOfAllElementsDoes) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Owned<Trace> trace = Moved(*RandomTrace(random, random.Int(1, 400), 10), random.Frame(2000));
    const ClosestPointFinder finder(*trace);
    for (int i = 0; i < 20; ++i) {
      const std::vector<Vec3> places = Positions(*trace);
      // A corner is as near to two elements.
      Vec3 point = places[random.Int(0, int(places.size()) - 1)];
      // In about a fifth of the trials the point stays exactly on a position of the trace, which
      // brings about the ties.
      if (random.Chance(0.8)) point += random.Point(20);
      const TraceFoot found = finder.Find(point), expected = trace_FindClosestPoint(point, *trace);
      ASSERT_EQ(found.point, expected.point);
      ASSERT_TRUE(trace_ElementsEqual(found.element, expected.element));
      // The index is compared too, so at a shared corner the finder has to settle on the same
      // element as the full search.
      ASSERT_EQ(found.element.index, expected.element.index);
    }
  }
  EXPECT_EQ(ClosestPointFinder(*Polyline({{3, 4}})).Find({}).distance, 5);
}
