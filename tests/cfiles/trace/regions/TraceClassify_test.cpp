/*
 * Tests whether points, and whole traces, lie inside a closed trace. The direct function and the
 * prepared classifier must agree with each other and, away from the trace, with the winding angle
 * of a fine polygon. The points are placed where counting crossings along a ray goes wrong most
 * easily: level with corners and apexes, on the trace itself, and very near to it. Interior
 * points, containment in a tilted frame and orientation follow.
 */
#include "cfiles/trace/regions/TraceClassify.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "support/check.h"

namespace {

// By the angle under which the polygon is seen from the point.
bool WindsOddly(const std::vector<Vec3> &polygon, const Vec3 &point) {
  double angle = 0;
  for (std::size_t i = 1; i < polygon.size(); ++i) {
    const Vec3 a = polygon[i - 1] - point, b = polygon[i] - point;
    // The signed angle from a to b, between -pi and pi. Around a closed polygon these add up to
    // whole turns; the polygon must repeat its first point at the end, as no closing side is added
    // here.
    angle += std::atan2(CrossXY(a, b), DotXY(a, b));
  }
  // One turn clockwise gives -1, and -1 % 2 is -1, so the test is against 0 and not against 1.
  return std::lround(angle / kTwoPi) % 2 != 0;
}

Owned<Trace> ClosedTangle(Random &random) {
  Owned<Trace> trace = random.Chance(0.2) ? Circle(InXY(random.Point(5)), 8) : RandomTrace(random, 8, 10);
  trace_AppendPoint(*trace, trace_FirstPosition(*trace));
  if (random.Chance()) ring_Reverse(*trace);
  return Moved(*trace, random.FrameXY(1000));
}

TEST(TraceClassify, NoRaySlipsThroughTheRoundingAtTheEnds) {
  // The first and last points differ by rounding and lie on either side of y = 0. A ray to the
  // right from (0.5, 0) runs through that gap and would meet no side if the ends were taken as
  // they are.
  const Owned<Trace> diamond = Polyline({{1, 1e-16}, {0, 1}, {-1, 0}, {0, -1}, {1, -2e-16}});
  EXPECT_EQ(trace_ClassifyPoint({0.5, 0}, *diamond), Containment::Inside);
  EXPECT_EQ(TraceClassifier(*diamond).Classify({0.5, 0}), Containment::Inside);
}

TEST(TraceClassify, AgreesWithTheWindingAngleAlsoAtTheHeightOfCornersAndApexes) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Owned<Trace> trace = ClosedTangle(random);
    const TraceClassifier classifier(*trace);
    const std::vector<Vec3> polygon = Samples(*trace, 200);
    for (const TraceElement &element : trace_Elements(*trace)) {
      const BoundingBox box = trace_FitElementXY(element).Box();
      // At these heights a ray touches an apex or runs through a corner, where a crossing is
      // easily counted twice or not at all.
      for (const double y : {box.min.y, box.max.y, element.Start().y, random.Real(box.min.y, box.max.y)}) {
        const Vec3 point{random.Real(box.min.x - 5, box.max.x + 5), y, 3};
        ASSERT_EQ(classifier.Classify(point), trace_ClassifyPoint(point, *trace));
        // The polygon cuts across the arcs, so very near the trace it may give another answer. The
        // two classifiers have to agree even there, which is why they are compared first.
        if (trace_FindClosestElement(point, *trace).distance < 0.01) continue;
        ASSERT_EQ(classifier.Classify(point), WindsOddly(polygon, point) ? Containment::Inside : Containment::Outside);
      }
      const Vec3 onIt = trace_FitElement(element).PointAt(random.Chance() ? 0 : random.Real(0, 1));
      ASSERT_EQ(classifier.Classify(onIt), Containment::OnBoundary);
      ASSERT_EQ(trace_ClassifyPoint(onIt, *trace), Containment::OnBoundary);
    }
  }
}

TEST(TraceClassify, TellsAHundredthOfAMicronFromACircleOf360Arcs) {
  const auto at = [](double degrees, double radius) {
    // The remainder turns 360 into 0, so the last arc ends exactly on the first point and the
    // circle is closed.
    return cvArc_PointAtAngle(cvArc_Circle({}, radius), std::fmod(degrees, 360) * kRadiansPerDegree);
  };
  const Owned<Trace> circle = Polyline({at(0, 10)});
  for (int degrees = 1; degrees <= 360; ++degrees) trace_AppendArc(*circle, at(degrees - 0.5, 10), at(degrees, 10));
  const TraceClassifier classifier(*circle);
  EXPECT_EQ(classifier.Classify({}), Containment::Inside);
  // Quarter degrees hit the ends of the arcs, their middle points and places in between.
  for (double degrees = 0; degrees < 360; degrees += 0.25) {
    ASSERT_EQ(classifier.Classify(at(degrees, 10 - 1e-5)), Containment::Inside);
    ASSERT_EQ(classifier.Classify(at(degrees, 10)), Containment::OnBoundary);
    ASSERT_EQ(classifier.Classify(at(degrees, 10 + 1e-5)), Containment::Outside);
  }
}

TEST(TraceClassify, AnArcOnALineCountsAsThatLine) {
  const Owned<Trace> square = Polyline({{0, 0}, {10, 0}});
  // The arc runs from (10, 0) through (10, 2) to (10, 10). These points lie on one line, so no
  // circle passes through them, yet a ray from (5, 5) must still cross it once.
  trace_AppendPoint(*square, {10, 2}, kPointArcInterior);
  for (const Vec3 &corner : {Vec3{10, 10}, {0, 10}, {0, 0}}) trace_AppendPoint(*square, corner);
  EXPECT_EQ(trace_ClassifyPoint({5, 5}, *square), Containment::Inside);
}

TEST(TraceClassify, InteriorPointsAreInside) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    const Owned<Trace> trace = random.Chance() ? ClosedTangle(random) : RandomLoop(random, 12, random.Point(100), 10);
    const std::optional<Vec3> point = trace_FindInteriorPoint(0.01, *trace);
    ASSERT_TRUE(point);
    // The point found may lie less than 0.001 from the trace, so the polygon is made a hundred
    // times finer for such a case.
    const bool grazes = trace_FindClosestElement(*point, *trace).distance < 0.001;  // too near for the chords to tell
    ASSERT_TRUE(WindsOddly(Samples(*trace, grazes ? 40000 : 400), *point));
  }
  // A line that does not close encloses nothing, so there is no point to find.
  EXPECT_FALSE(trace_FindInteriorPoint(0.01, *Polyline({{0, 0}, {5, 5}})));
  EXPECT_FALSE(trace_FindInteriorPoint(10, *Rectangle({}, {10, 10})));
}

TEST(TraceClassify, OneTraceInAnotherInAnyFrame) {
  // A U with a notch from x = 10 to 20 above y = 10.
  const Owned<Trace> u = Polygon({{0, 0}, {30, 0}, {30, 30}, {20, 30}, {20, 10}, {10, 10}, {10, 30}, {0, 30}});
  const std::pair<Owned<Trace>, bool> cases[] = {
      {Rectangle({2, 2}, {28, 8}), true},  {Rectangle({2, 20}, {28, 25}), false},  // across the notch
      {Rectangle({0, 0}, {30, 10}), true}, {Circle({5, 5}, 5), true},
      {Circle({5, 20}, 5.001), false},     {Polyline({{5, 5}}), true},
      {Polyline({{15, 20}}), false},       {Polyline({{5, 12}, {5, 25}, {28, 25}}), false},
  };
  Random random;
  for (const auto &[inner, inside] : cases) {
    const CoordFrame frame = random.Frame(100);
    EXPECT_EQ(trace_IsInsideInFrame(frame, *Moved(*u, frame), *Moved(*inner, frame)), inside)
        << inner->front().position;
  }
}

TEST(TraceClassify, Orientation) {
  for (const TraceListNode &node : Moved(ListOf(Rectangle({}, {2, 1}), Circle({}, 1)), OddFrame())) {
    EXPECT_EQ(trace_GetOrientation(*node.trace), Orientation::CounterClockwise);
    ring_Reverse(*node.trace);
    EXPECT_EQ(trace_GetOrientation(*node.trace), Orientation::Clockwise);
  }
  // Two points enclose no area, so there is no direction to tell.
  EXPECT_EQ(trace_GetOrientation(*Polygon({{1, 2}, {7, 3}})), Orientation::None);
}

}  // namespace
