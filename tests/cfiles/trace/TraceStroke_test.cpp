/*
 * Checks the replacement of arcs by chords, for single traces, for lists and with normals, and the
 * resampling of a trace into equal steps. Random figures are measured against the tolerance, small
 * ones against points worked out by hand. The copying functions leave the arcs of their input
 * alone, whereas trace_StrokeArcsInList and trace_StrokeArcsWithNormals change what they are
 * given.
 */
#include "cfiles/trace/TraceStroke.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "support/check.h"

namespace {

TEST(TraceStroke, ChordsOfEveryRadiusKeepTheToleranceAndCornersStayExactly) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const double size = random.Magnitude(0.1, 2000);
    const Owned<Trace> trace =
        Moved(*(random.Chance(0.3) ? Circle({}, size) : RandomTrace(random, 4, size)), random.Frame(100));
    const Owned<Trace> polyline = trace_StrokeArcs(0.01, *trace);
    ASSERT_FALSE(trace_HasArcs(*polyline));
    for (const TraceElement &chord : trace_Elements(*polyline)) {
      // A chord strays farthest from its arc at its middle, so this one point speaks for the whole
      // chord.
      ASSERT_LE(trace_FindClosestPoint(trace_ElementMidpoint(chord), *trace).distance, 0.01);
    }
    const std::vector<Vec3> corners = Positions(*polyline);
    // The ends of the elements have to reappear exactly, as find compares without a tolerance.
    for (const Vec3 &corner : Samples(*trace, 1)) ASSERT_NE(std::ranges::find(corners, corner), corners.end());
    ASSERT_EQ(trace_IsClosed(*polyline), trace_IsClosed(*trace));
    ASSERT_NEAR(trace_GetLength(*polyline) / trace_GetLength(*trace), 1, 0.01);
  }
}

TEST(TraceStroke, ListsKeepTheDataOfTheirNodes) {
  TraceList list = ListOf(Circle({}, 5), Polyline({{1, 2}}));
  list.head->mark = 3;
  const TraceList copies = trace_StrokeArcsCopyList(0.01, list);
  EXPECT_TRUE(trace_HasArcs(*list.head->trace));
  EXPECT_EQ(copies.head->mark, 3);
  // The copy of a single point has two points, while the change in place below leaves it at one.
  EXPECT_EQ(ring_Count(*copies.head->next->trace), 2);
  trace_StrokeArcsInList(0.01, list);
  EXPECT_EQ(Positions(*list.head->trace), Positions(*copies.head->trace));
  EXPECT_EQ(ring_Count(*list.head->next->trace), 1);
}

TEST(TraceStroke, NewPointsOfAnOutlinePointAwayFromTheCentre) {
  // The arc has its centre at (1, 0) and a radius of 5, which the expected vectors below rely on.
  const Owned<Trace> outline = trace_MakeArc3Points({6, 0}, {4, 4}, {1, 5});
  trace_AppendPoint(*outline, {0, 5});
  ASSERT_OK(trace_StrokeArcsWithNormals(0.01, *outline));
  EXPECT_GT(ring_Count(*outline), 10);
  for (const TracePoint &point : *outline) {
    // Leaves out the old points (6, 0), (1, 5) and (0, 5), whose vectors stay zero.
    const bool isNew = point.position.x > 1 && point.position.y > 0;
    EXPECT_TRUE(IsNear(point.vector, isNew ? (point.position - kAxisX) / 5 : Vec3{}));
  }
  EXPECT_EQ(trace_StrokeArcsWithNormals(0.01, *trace_MakeArc3Points({}, {1, 0}, {2, 0})), Status::Collinear);
}

TEST(TraceStroke, EndNormalsPointToTheLeft) {
  Random random;
  const Owned<Trace> trace = RandomTrace(random, 20, 10);
  for (const TraceElement &element : trace_Elements(*trace)) {
    const EndNormals ends = trace_ElementEndNormals(element);
    const FittedCurve curve = trace_FitElement(element);
    EXPECT_TRUE(IsNear(ends.startTangent, curve.Evaluate(0).tangent));
    EXPECT_TRUE(IsNear(ends.endNormal, LeftOf(curve.Evaluate(1).tangent)));

    // Starts out null, so appending the element also has to create the trace.
    Owned<Trace> copy;
    trace_AppendElementWithNormals(element, ends.startNormal, ends.endNormal, copy);
    EXPECT_NEAR(trace_GetLength(*copy), curve.Length(), 1e-9);
    EXPECT_EQ(std::pair(copy->front().vector, copy->back().vector), std::pair(ends.startNormal, ends.endNormal));
  }
}

TEST(TraceStroke, ResamplesIntoEqualSteps) {
  const Owned<Trace> corner = Polyline({{0, 0}, {5, 0}, {5, 0}, {5, 5}});
  // The corner is 10 long. Steps of at most 3 make four of 2.5, the step length wins when a count
  // is given too, and a count of 0 still makes one step. An empty expectation stands for a
  // refusal.
  const std::vector<Vec3> quarters{{0, 0}, {2.5, 0}, {5, 0}, {5, 2.5}, {5, 5}}, ends{{0, 0}, {5, 5}}, refused;
  const std::tuple<std::optional<double>, std::optional<int>, std::vector<Vec3>> cases[] = {
      {3, {}, quarters}, {{}, 4, quarters}, {3, 9, quarters},  {20, {}, ends},      {{}, 0, ends},
      {{}, {}, refused}, {0, {}, refused},  {{}, -1, refused}, {1e-13, {}, refused}};
  for (const auto &[maxLength, count, expected] : cases) {
    Owned<Trace> result;
    EXPECT_EQ(trace_Resample(*corner, maxLength, count, result), expected.empty() ? Status::BadArgument : Status::Ok);
    EXPECT_EQ(result ? Positions(*result) : refused, expected);
  }

  Owned<Trace> square;
  ASSERT_OK(trace_Resample(*Circle({}, 10), {}, 4, square));
  EXPECT_FALSE(trace_HasArcs(*square));
  EXPECT_TRUE(IsNear(Positions(*square)[3], {0, -10}, 0.01));
}

}  // namespace
