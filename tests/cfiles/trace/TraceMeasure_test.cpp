/*
 * Checks the measuring functions for traces: length, area, centroid, boxes, tangents, stepping
 * along, planarity and straightness. The first test compares them with sums over a fine polygon
 * sampled from the same trace. The others use small figures whose answers can be worked out by
 * hand, among them traces of one point, without area or with elements of no length.
 */
#include "cfiles/trace/TraceMeasure.h"

#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

struct PolygonMeasures {
  double length = 0, area = 0;
  Vec3 centroid, halfWay;
  BoundingBox box;
};

// Needs at least two corners and a length above zero, since the halfway step divides by a side's
// length. The area keeps its sign. The first corner gets into the box only if the polygon is
// closed and repeats it at the end.
PolygonMeasures Measure(const std::vector<Vec3> &corners) {
  PolygonMeasures sums;
  std::vector<double> lengths{0};
  for (std::size_t i = 1; i < corners.size(); ++i) {
    const Vec3 a = corners[i - 1] - corners[0], b = corners[i] - corners[0];
    lengths.push_back(sums.length += Distance(a, b));
    sums.area += CrossXY(a, b) / 2;
    // Each side spans a triangle with the first corner: its centroid is (a + b) / 3 and its area
    // CrossXY / 2, hence the sixth.
    sums.centroid += (a + b) * (CrossXY(a, b) / 6);
    bbox_AddPoint(sums.box, corners[i]);
  }
  sums.centroid = InXY(corners[0] + sums.centroid / sums.area);
  // The first sum that reaches half the length ends the side to look at. For sides of 4 and 3 the
  // sums are 0, 4 and 7, so 3.5 gives i = 1 and a fraction of 3.5 / 4.
  const auto i = std::lower_bound(lengths.begin(), lengths.end(), sums.length / 2) - lengths.begin();
  sums.halfWay = Lerp(corners[i - 1], corners[i], (sums.length / 2 - lengths[i - 1]) / (lengths[i] - lengths[i - 1]));
  return sums;
}

}  // namespace

TEST(TraceMeasure, AgreesWithAFinePolygonEvenWhenTilted) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    Owned<Trace> flat = trial % 10 ? RandomTrace(random, 4, 20) : Circle({3, 4}, 10);
    if (!trace_IsClosed(*flat)) trace_AppendPoint(*flat, trace_FirstPosition(*flat));
    const Owned<Trace> trace = Moved(*flat, trial % 2 ? random.Frame(2000) : random.FrameXY(2000));
    const PolygonMeasures expected = Measure(Samples(*trace, 5000));

    ASSERT_NEAR(trace_GetLength(*trace), expected.length, 1e-4);
    ASSERT_TRUE(IsNear(trace_GetEndPointAndTangent(TraceEnd::Middle, *trace).point, expected.halfWay, 1e-4));
    double area = 0, shoelace = 0;
    ASSERT_OK(trace_GetArea(*trace, area));
    ASSERT_NEAR(area, std::abs(expected.area), 1e-3);
    // These terms add up to twice the signed area, whereas trace_GetArea gives its size alone.
    for (const TraceElement &element : trace_Elements(*trace)) shoelace += trace_ArcShoelaceTerm(element);
    ASSERT_NEAR(shoelace / 2, expected.area, 1e-3);
    // Loops that run against each other can leave next to no area, and then the centroid is anywhere.
    ASSERT_TRUE(area < 10 || IsNear(trace_GetCentroid(*trace), expected.centroid, 0.01));
    const BoundingBox box = trace_GetBoundingBox(*trace);
    ASSERT_TRUE(bbox_ContainsPoint(expected.box.min, box) && bbox_ContainsPoint(expected.box.max, box));
    ASSERT_TRUE(IsNear(bbox_Size(box), bbox_Size(expected.box), 0.04));
  }
}

// A flat segment of a circle is that of a parabola: two thirds of its box, with the centroid at two fifths.
TEST(TraceMeasure, AFlatArcHasItsExactAreaAndCentroid) {
  const double height = 1e-3;
  // The radius is about 1.25 million, so a sector minus a triangle would subtract two areas near
  // 6e7, where doubles are some 7e-9 apart. That is coarser than the 1e-10 allowed here.
  const Owned<Trace> trace = trace_MakeArc3Points({-50, 0}, {0, height}, {50, 0});
  trace_AppendPoint(*trace, {-50, 0});
  double area = 0;
  ASSERT_OK(trace_GetArea(*trace, area));
  EXPECT_NEAR(area, 100 * height * 2 / 3, 1e-10);
  EXPECT_TRUE(IsNear(trace_GetCentroid(*trace), {0, 0.4 * height}, 1e-8));
}

TEST(TraceMeasure, WithoutAnAreaTheCentroidIsHalfWay) {
  const Owned<Trace> open = Polyline({{0, 0, 1}, {6, 0, 1}, {6, 2, 1}});
  double area = 0;
  EXPECT_EQ(trace_GetArea(*open, area), Status::BadArgument);
  EXPECT_TRUE(IsNear(trace_GetCentroid(*open), {4, 0, 1}));
  EXPECT_EQ(trace_GetCentroid(*Polyline({{1, 2, 3}})), (Vec3{1, 2, 3}));
  // Out to 10 and back is 20 long and encloses nothing, so half way is the turning point at 10.
  const Owned<Trace> outAndBack = Moved(*Polygon({{0, 0, 1}, {3, 0, 1}, {10, 0, 1}, {7, 0, 1}}), OddFrame());
  EXPECT_TRUE(IsNear(trace_GetCentroid(*outAndBack), ToWorld(OddFrame(), {10, 0, 0})));
}

TEST(TraceMeasure, TangentsPassOverElementsWithoutLength) {
  const Owned<Trace> trace = Polyline({{0, 0, -3}, {0, 0, -3}, {4, 0, 0}});
  TraceNode *arcStart = bslist_GetLast(trace->used);
  trace_AppendArc(*trace, {5, 1}, {4, 2});
  trace_AppendPoint(*trace, {4, 2});
  EXPECT_TRUE(IsNear(trace_GetEndPointAndTangent(TraceEnd::Start, *trace).tangent, {0.8, 0, 0.6}));
  EXPECT_TRUE(IsNear(trace_GetEndPointAndTangent(TraceEnd::End, *trace).tangent, -kAxisX));
  // The point is the start of the trace, while the directions come from the middle of the arc at
  // (5, 1), where it heads along Y.
  const CurveFrame frame = trace_GetStartFrame(0.5, arcStart, *trace);
  EXPECT_TRUE(IsNear(frame.point, {0, 0, -3}) && IsNear(frame.tangent, kAxisY) && IsNear(frame.normal, kAxisX));

  EXPECT_NEAR(trace_GetLengthXY(*trace), 4 + kPi, 1e-12);
  // Null stands for the start of the trace. The repeated point adds nothing, and the slope up to
  // the arc is 5 long.
  EXPECT_EQ(trace_GetLengthBetween(*trace, nullptr, arcStart), 5);
  const TraceMidpoint middle = trace_GetMidpoint(*trace, arcStart, {}, nullptr);
  EXPECT_TRUE(IsNear(middle.point, {5, 1}) && middle.elementNode == arcStart);
  for (const TraceEnd which : {TraceEnd::Start, TraceEnd::End, TraceEnd::Middle}) {
    const CurvePoint at = trace_GetEndPointAndTangent(which, *Polyline({{1, 2, 3}}));
    EXPECT_TRUE(IsNear(at.point, {1, 2, 3}) && IsNear(at.tangent, {}));
  }
}

TEST(TraceMeasure, TheMiddlePointLiesOnTheTrace) {
  // Half the perimeter would end at the corner (4, 2). The middle of a side is expected, so this
  // is not the halfway point by length.
  EXPECT_EQ(trace_GetMiddlePoint(*Rectangle({0, 0}, {4, 2})), (Vec3{4, 1}));
  EXPECT_TRUE(IsNear(trace_GetMiddlePoint(*trace_MakeArc3Points({5, 0}, {3, 4}, {-5, 0})), {0, 5}));
  EXPECT_NEAR(Length(trace_GetMiddlePoint(*Circle({}, 3))), 3, 1e-12);
  EXPECT_EQ(trace_GetMiddlePoint(*Polyline({{1, 2, 3}})), (Vec3{1, 2, 3}));
}

TEST(TraceMeasure, AdvancesInEqualStepsToTheEnd) {
  const Owned<Trace> trace = Polyline({{0, 0}, {4, 0}, {4, 0}, {4, 3}});
  // Steps of 2.5 cover a length of 7: the second turns the corner after 1.5, and the third is cut
  // short at the end. The cursor and the current point carry the progress from call to call.
  std::vector<Vec3> stops;
  TraceNode *cursor = nullptr;
  TracePoint current;
  EXPECT_FALSE(trace_AdvanceAlongPolyline(*trace, 0, cursor, current));
  while (trace_AdvanceAlongPolyline(*trace, 2.5, cursor, current)) stops.push_back(current.position);
  EXPECT_EQ(stops, (std::vector<Vec3>{{2.5, 0}, {4, 1}, {4, 3}}));
}

TEST(TraceMeasure, TellsPlanarAndStraightTraces) {
  Random random;
  bool is = false;
  Vec3 normal;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const CoordFrame frame = random.Frame(1000);
    // The first three corners lie in line, so they alone cannot give the normal.
    ASSERT_OK(trace_IsPlanar(1e-6, *Moved(*Polygon({{0, 0}, {3, 0}, {9, 0}, {9, 5}, {0, 5}}), frame), is, normal));
    ASSERT_TRUE(is && IsNear(normal, frame.axes.z));
    ASSERT_OK(trace_IsPlanar(1e-6, *Moved(*Polygon({{0, 0}, {9, 0}, {9, 5}, {0, 5, 0.1}}), frame), is, normal));
    ASSERT_FALSE(is);
    ASSERT_OK(trace_IsStraight(1e-14, *Moved(*Polyline({{0, 0}, {9, 0}}), frame), is));
    ASSERT_TRUE(is);
  }
  // The bend strays 0.1 from a chord of 9. A tolerance of 10, longer than that chord, yields
  // Degenerate instead of a yes.
  const Owned<Trace> bent = Polyline({{0, 0}, {5, 0, 0.1}, {9, 0}});
  EXPECT_TRUE(trace_IsStraight(0.11, *bent, is) == Status::Ok && is);
  EXPECT_TRUE(trace_IsStraight(0.09, *bent, is) == Status::Ok && !is);
  EXPECT_EQ(trace_IsStraight(10, *bent, is), Status::Degenerate);
  EXPECT_EQ(trace_IsPlanar(1e-6, *Polyline({{0, 0}, {1, 1}}), is, normal), Status::Collinear);
  EXPECT_EQ(trace_IsPlanar(1e-6, *Polyline({{0, 0}, {1, 1}, {3, 3}}), is, normal), Status::Degenerate);
}
