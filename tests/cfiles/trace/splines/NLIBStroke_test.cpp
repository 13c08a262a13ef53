/*
 * Turns spline curves into traces and compares the two by distance, length, area and number of
 * points. Curves come from random data, from hand-made knots and from exact arcs, and go through
 * the stroker one at a time or, for the slot, as a record of joined pieces. The closing tests go
 * the other way and build curves and surfaces from points and traces, checking sides, values and
 * the status returned for counts that do not fit.
 */
#include "cfiles/trace/splines/NLIBStroke.h"

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/splines/NlibConstruct.h"
#include "kits/nlib/splines.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.01;

// Gives count + 1 points, both ends included. The counter is a double so that i / count is a true
// fraction, and at 1 std::lerp returns High() exactly, never a parameter beyond it.
std::vector<Vec3> DensePoints(const NlibCurve &curve, int count) {
  std::vector<Vec3> points;
  for (double i = 0; i <= count; ++i) {
    points.push_back(nlib_PointAt(curve, std::lerp(curve.knots.Low(), curve.knots.High(), i / count)));
  }
  return points;
}

// Measures to the segments, not just to their ends, so the spacing of the polyline hardly matters.
// With fewer than two points there is no segment, and DBL_MAX fails any comparison with a
// tolerance.
double DistanceTo(const std::vector<Vec3> &polyline, const Vec3 &point) {
  double least = DBL_MAX;
  for (std::size_t i = 1; i < polyline.size(); ++i) {
    least = std::min(least, cv_ClosestPointOnSegment(point, polyline[i - 1], polyline[i]).distance);
  }
  return least;
}

void ExpectStrokedWithinTolerance(const NlibCurve &curve) {
  Owned<Trace> trace;
  ASSERT_OK(NLIBStroke_StrokeCurve(kTolerance, curve, trace));
  // Few points can mean wide arcs, and chords between two samples would stray far from those, so a
  // trace of fewer than six points gets 200.
  const std::vector<Vec3> exact = DensePoints(curve, 3000), stroked = Samples(*trace, ring_Count(*trace) < 6 ? 200 : 2);
  // Both directions are needed: this one finds a part of the curve that the trace leaves out, the
  // next one a part of the trace that is off the curve. The limit is 1.5 * 0.01 = 0.015.
  for (std::size_t i = 0; i < exact.size(); i += 5) ASSERT_LE(DistanceTo(stroked, exact[i]), 1.5 * kTolerance);
  for (const Vec3 &point : stroked) ASSERT_LE(DistanceTo(exact, point), 1.5 * kTolerance);
}

TEST(NLIBStroke, RandomCurvesAndTheirTracesAreWithinTheTolerance) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    ExpectStrokedWithinTolerance(RandomCurve(random, 1, random.Chance() ? 0.001 : 10000));
  }
}

TEST(NLIBStroke, ANarrowBumpIsSeen) {
  for (const int bump : {7, 13, 29}) {
    NlibCurve curve{{3}};
    // 43 points of degree 3 need 43 + 3 + 1 = 47 knots. The one raised point acts on four knot
    // spans only and lifts the curve by at most 2/3 of 0.2, about 0.133, so a stroker with coarse
    // steps could pass over it and see a straight line.
    for (int i = 0; i < 47; ++i) curve.knots.values.push_back(i);
    for (int i = 0; i < 43; ++i) curve.points.push_back({{i * 0.25, i == bump ? 0.2 : 0}});
    ExpectStrokedWithinTolerance(curve);
  }
}

TEST(NLIBStroke, ArcsStayArcsAndPolylinesKeepTheirCorners) {
  Owned<Trace> trace;
  for (const auto &[sweep, pointCount] : {std::pair(30.0, 3), {270, 3}, {359, 5}, {360, 4}}) {
    const NlibCurve arc = ArcCurve({1, 2, 3}, 20, 15, 15 + sweep);
    ASSERT_OK(NLIBStroke_StrokeCurve(kTolerance, arc, trace));
    EXPECT_EQ(ring_Count(*trace), pointCount);
    // The length of a true arc: for 30 degrees 20 * 0.5236 = 10.472. Chords would come out shorter
    // than 1e-6 allows.
    EXPECT_NEAR(trace_GetLength(*trace), 20 * sweep * kRadiansPerDegree, 1e-6);
    EXPECT_TRUE(IsNear(trace_LastPosition(*trace), nlib_PointAt(arc, 1)));
    EXPECT_GT(SignedArea(*trace), 0);
  }
  NlibCurve oval = ArcCurve({}, 20);
  // The half axes become 20 and 20.04. Even a circle of 20.02 would be off by 0.02, twice the
  // tolerance, so this must not come back as an arc.
  N_cursca(oval, {1, 1.002, 1});
  ASSERT_OK(NLIBStroke_StrokeCurve(kTolerance, oval, trace));
  EXPECT_GT(ring_Count(*trace), 50);

  // The second corner lies on the line from the first to the third and must survive all the same.
  // The points go in backwards and the flag turns them round, so they come out in this order.
  const std::vector<Vec3> corners{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 5, 1}};
  NlibCurve polyline;
  ASSERT_OK(NlibInterface_PolylineCurve(true, *Polyline({corners.rbegin(), corners.rend()}), polyline));
  ASSERT_OK(NLIBStroke_StrokeCurve(0, polyline, trace));
  EXPECT_EQ(Positions(*trace), corners);
}

// By the length: three points of which two nearly meet can make a circle of next to none.
TEST(NLIBStroke, ACircleWhoseEndsNearlyMeetIsClosedAtFullLength) {
  Random random;
  for (int trial = 0; trial < 300; ++trial) {
    // The gap stays below 10^-3.01, about 0.00098, so that snapping at 0.001 can close it. With
    // radius 1 and gap 0.0005 the sweep is 360 - 0.0286 degrees.
    const double radius = std::pow(10, random.Real(-0.5, 3)), gap = std::pow(10, random.Real(-8, -3.01));
    const double sweep = 360 - gap / radius * kDegreesPerRadian, start = random.Real(0, 360);
    SCOPED_TRACE(testing::Message() << "radius " << radius << ", gap " << gap);
    Owned<Trace> trace;
    ASSERT_OK(NLIBStroke_StrokeCurve(kTolerance, ArcCurve(random.Point(100), radius, start, start + sweep), trace));
    ASSERT_NEAR(trace_GetLength(*trace), kTwoPi * radius, 0.002);
    trace_SnapClose3D(0.001, *trace);
    ASSERT_TRUE(trace_IsClosed(*trace));
    ASSERT_NEAR(SignedArea(*trace), kPi * radius * radius, 0.001 * radius * radius);
  }
}

TEST(NLIBStroke, TheOutlineOfASlotHasFourElementsAndIsClosed) {
  Random random;
  for (int trial = 0; trial < 100; ++trial) {
    const Vec3 left = random.Point(1000), right = left + kAxisX * random.Real(5, 50);
    const double radius = random.Real(1, 20);
    const Vec3 up = kAxisY * radius;
    NurbsCurveRecord slot;
    // ASSERT_OK leaves only the lambda, so the test itself goes on after a failure in here.
    const auto addLine = [&](const Vec3 &from, const Vec3 &to) {
      ASSERT_OK(NlibInterface_TraceToCurve(*Polyline({from, to}), slot.subCurves.emplace_back().curve));
    };
    // The pieces run counterclockwise, each from where the one before it ended; in another order
    // or direction they would not join into one closed outline.
    addLine(left - up, right - up);
    slot.subCurves.push_back({ArcCurve(right, radius, -90, 90)});
    addLine(right + up, left + up);
    slot.subCurves.push_back({ArcCurve(left, radius, 90, 270)});

    Owned<Trace> trace;
    ASSERT_OK(NlibInterface_StrokeCurveRecord(kTolerance, slot, trace));
    ASSERT_TRUE(trace_IsClosed(*trace) && trace_CountElements(*trace) == 4);
    ASSERT_NEAR(trace_GetLength(*trace), 2 * Distance(left, right) + kTwoPi * radius, 1e-6);
  }
}

TEST(NlibConstruct, PatchesEndOnTheirSides) {
  // The right side runs from c to b and the top from c to d, so the sides do not follow one
  // another head to tail and the patch has to sort out their directions.
  const Vec3 a{0, 0, 0}, b{10, 0, 1}, c{11, 9, 0}, d{-1, 10, 2};
  const std::vector<Vec3> bottom{a, {4, -1, 2}, b}, right{c, {12, 6, 0}, {11, 2, 3}, b}, top{c, {5, 11, -2}, d},
      left{d, a};
  NurbsSurfaceRecord coons, ruled, bilinear;
  ASSERT_OK(NlibInterface_CreateCoonsSurface(ListOf(Polyline(bottom), Polyline(top), Polyline(left), Polyline(right)),
                                             coons));
  ASSERT_OK(NlibInterface_CreateRuledSurface(*Polyline(bottom), *Polyline(right), ruled));
  ASSERT_OK(NlibInterface_CreateBilinearSurface(a, b, c, d, bilinear));
  // The step is 1/16, which a double holds exactly, so the last round is at t = 1 and the far
  // corners are tested too.
  for (double t = 0; t <= 1; t += 0.0625) {
    EXPECT_NEAR(DistanceTo(bottom, nlib_PointAt(coons.surface, {t, 0})), 0, 1e-12);
    EXPECT_NEAR(DistanceTo(top, nlib_PointAt(coons.surface, {t, 1})), 0, 1e-12);
    EXPECT_NEAR(DistanceTo(left, nlib_PointAt(coons.surface, {0, t})), 0, 1e-12);
    EXPECT_NEAR(DistanceTo(right, nlib_PointAt(coons.surface, {1, t})), 0, 1e-12);
    EXPECT_NEAR(DistanceTo(bottom, nlib_PointAt(ruled.surface, {t, 0})), 0, 1e-12);
    EXPECT_NEAR(DistanceTo(right, nlib_PointAt(ruled.surface, {t, 1})), 0, 1e-12);
    EXPECT_TRUE(IsNear(nlib_PointAt(bilinear.surface, {1, t}), Lerp(b, c, t)));
  }
  EXPECT_EQ(NlibInterface_CreateCoonsSurface(ListOf(Polyline(bottom)), coons), Status::BadArgument);
}

TEST(NlibConstruct, RefusesCountsThatDoNotFit) {
  const Vec3 points[] = {{0, 0}, {1, 0}, {1, 1}};
  NlibCurve curve;
  EXPECT_OK(NlibInterface_FormulateCurve(2, {{0, 0, 0, 1, 1, 1}}, points, {{1, 2, 1}}, curve));
  // At 0.5 the points count 1/4, 1/2 and 1/4, with the weights 1/4, 1 and 1/4, in all 1.5. So x is
  // 1.25 / 1.5 = 5/6 and y is 0.25 / 1.5 = 1/6.
  EXPECT_TRUE(IsNear(nlib_PointAt(curve, 0.5), {5.0 / 6, 1.0 / 6}));
  EXPECT_EQ(NlibInterface_FormulateCurve(2, {{0, 0, 0, 1, 1}}, points, {}, curve), Status::NurbsFailed);
  // Three knots would fit three points by the rule points + degree + 1, so it is the negative
  // degree alone that must be refused.
  EXPECT_EQ(NlibInterface_FormulateCurve(-1, {{0, 1, 2}}, points, {}, curve), Status::NurbsFailed);
  EXPECT_EQ(NlibInterface_FormulateCurve(2, {{0, 0, 0, 1, 1, 1}}, points, {{1, 2}}, curve), Status::NurbsFailed);
  EXPECT_EQ(NlibInterface_TraceToCurve(*Polyline({{1, 2}}), curve), Status::BadArgument);
}

}  // namespace
