/*
 * Checks the arc functions against plain trigonometry, worked cases and inputs that must be
 * refused. KnownArc yields points of an arc whose frame, radius and sweep are known, and the
 * curves fitted through three of them must give back its length, points, tangents, box and closest
 * points. Flat and straight triples follow, where the arc gives way to the segment. At the end the
 * strokes are checked for their number of chords and their even spread.
 */
#include "cfiles/curves/cvArc.h"

#include "cfiles/curves/arcs.h"
#include "cfiles/curves/cvArcStroke.h"
#include "support/check.h"

TEST(CvArc, TheParameterOfAnAngleRunsOnBeyondBothEnds) {
  Random random;
  for (int trial = 0; trial < Trials(100000); ++trial) {
    const double start = random.Real(0, kTwoPi), sweep = random.Real(0.01, kTwoPi - 0.01), rest = kTwoPi - sweep;
    // An angle in the gap counts from the nearer end, below 0 or above 1; 0.499 keeps off the
    // middle, where the parameter jumps from one side to the other. With start 0 and sweep pi / 2,
    // the angle 7 pi / 4 is a turn of -pi / 4 and gives -0.5.
    const double turn = random.Real(-0.499 * rest, sweep + 0.499 * rest);
    const auto wrapped = [](double angle) { return std::fmod(angle + kTwoPi, kTwoPi); };
    double t = 0;
    ASSERT_OK(cvArc_ParamOfAngle(start, wrapped(start + sweep), wrapped(start + turn), t));
    ASSERT_NEAR(t, turn / sweep, 1e-6);
  }
}

TEST(CvArc, AnglesAtTheEndsAreExact) {
  // The first angle lies in the very middle of the gap, where -0.5 and 1.5 fit equally, and the
  // start wins. Angles within 1e-10 of an end must give exactly 0 or 1, even across the wrap at 2
  // pi.
  const struct {
    double start, end, angle, t;
  } cases[] = {{3 * kPi / 2, kPi / 2, kPi, -0.5},
               {0, 1, kTwoPi - 1e-10, 0},
               {0, kTwoPi, 0, 0},
               {1, kTwoPi, 1e-10, 1},
               {1, 2, 2 + 1e-10, 1},
               {kPi, 3 * kPi, 0, 0.5}};
  for (const auto &c : cases) {
    double t = 9;
    EXPECT_OK(cvArc_ParamOfAngle(c.start, c.end, c.angle, t));
    EXPECT_EQ(t, c.t) << c.start << " to " << c.end;
  }
}

TEST(CvArc, AClockwiseArcRunsFromItsStartPoint) {
  Arc arc;
  ASSERT_OK(cvArc_FromCentreEnds({1, 1, 7}, {1, 3}, {1, -1}, 2, true, arc));
  // The angles are kept counterclockwise, so the start point (1, 3), at pi / 2, gives the end
  // angle, while the parameter still runs from it.
  EXPECT_TRUE(IsNear({arc.startAngle, arc.endAngle, cvArc_Length(arc)}, {3 * kPi / 2, kPi / 2, kTwoPi}));
  Vec3 point;
  ASSERT_OK(cvArc_PointAt(arc, 0, point));
  EXPECT_TRUE(IsNear(point, {1, 3, 7}));
  ArcPoint middle;
  ASSERT_OK(cvArc_Evaluate(arc, 0.5, middle));
  // Evaluate leaves out the centre's z of 7, which PointAt keeps.
  EXPECT_TRUE(IsNear(middle.point, {3, 1, 0}) && IsNear(middle.tangent, -kAxisY));

  Foot foot;
  ASSERT_OK(cvArc_ClosestPoint({-2, 4, 7}, arc, foot));
  // The probe is at 135 degrees and the start at 90: 45 degrees against the run, over a sweep of
  // 180, make -0.25.
  EXPECT_NEAR(foot.t, -0.25, 1e-12);
  ASSERT_OK(cvArc_ClosestPointOnArc({-2, 7, 0}, arc, foot));
  EXPECT_TRUE(IsNear({foot.t, foot.distance}, {0, 5}));
  EXPECT_NEAR(cvArc_ClosestPointOnSweep({3.001, 1}, arc).distance, 0.001, 1e-12);
}

TEST(CvArc, RefusesWhatIsNoArc) {
  Arc arc{{}, 1, 1, 5};
  CoordFrame frame;
  Vec3 point;
  double t = 0;
  EXPECT_EQ(cvArc_PointAt(arc, 0.5, point), Status::Degenerate);
  EXPECT_EQ(cvArc_PointAt(cvArc_Circle({}, 0), 0.5, point), Status::Degenerate);
  EXPECT_EQ(cvArc_ParamOfPoint(arc, kAxisX, t), Status::Degenerate);
  EXPECT_EQ(cvArc_FromCentreEnds({}, kAxisX, kAxisX, 1, false, arc), Status::Degenerate);
  EXPECT_EQ(cvArc_FromCentreEnds({}, kAxisX, {0, 1.001}, 1, false, arc), Status::BadArgument);
  EXPECT_EQ(cvArc_Through3Points2D({}, {1, 1}, {3, 3}, arc), Status::Collinear);
  EXPECT_EQ(cvArc_Through3Points2D({}, {}, {3, 3}, arc), Status::Degenerate);
  EXPECT_EQ(cvArc_Through3Points2D({}, {1, 1, 1}, {3, 3}, arc), Status::BadArgument);
  EXPECT_EQ(cvArc_Through3Points({}, {1, 1, 1}, {3, 3, 3}, arc, frame), Status::Collinear);
  EXPECT_EQ(cvArc_FromCentreStartEnd3D(false, {}, kAxisX, -kAxisX, arc, frame), Status::Collinear);
  EXPECT_EQ(cvArc_CircleFromDiameter(kAxisX, kAxisX, frame, arc), Status::Degenerate);
  // Still the radius set at the top, as a refused call must leave its arc alone.
  EXPECT_EQ(arc.radius, 5);
}

TEST(CvArc, ACircleFromADiameterLiesInItsFrame) {
  const CoordFrame frame = Random().Frame(100);
  Arc circle;
  ASSERT_OK(cvArc_CircleFromDiameter(ToWorld(frame, {1, 2, 3}), ToWorld(frame, {7, 10, 3}), frame, circle));
  // The ends differ by (6, 8), so the diameter is 10. The centre comes back in the frame's
  // coordinates, not the world's.
  EXPECT_TRUE(IsNear(circle.centre, {4, 6, 3}));
  EXPECT_NEAR(cvArc_Length(circle), 10 * kPi, 1e-9);
}

namespace {

template <class Curve>
void ExpectFollows(const KnownArc &known, Random &random) {
  const Curve curve = known.Fit<Curve>();
  ASSERT_NEAR(curve.Length(), std::abs(known.sweep) * known.radius, 1e-7);
  ASSERT_EQ(curve.PointAt(0), known.At(0));
  const double t = random.Real(0, 1);
  ASSERT_TRUE(IsNear(curve.PointAt(t), known.At(t), 1e-7));
  ASSERT_TRUE(IsNear(curve.Evaluate(t).tangent, known.Tangent(t), 1e-7));

  constexpr int kSteps = 500;
  const Vec3 probe = ToWorld(known.frame, InXY(random.Point(2 * known.radius)));
  const Foot foot = curve.ClosestPoint(probe);
  ASSERT_TRUE(cv_IsInRange(foot.t) && IsNear(foot.point, known.At(foot.t), 1e-7));
  ASSERT_NEAR(foot.distance, Distance(probe, foot.point), 1e-7);
  BoundingBox sampled;
  for (int i = 0; i <= kSteps; ++i) {
    const Vec3 sample = known.At(static_cast<double>(i) / kSteps);
    ASSERT_GE(Distance(probe, sample), foot.distance - 1e-7);
    bbox_AddPoint(sampled, sample);
  }
  // The nearest sample is at most half a step from an extreme and misses it by about radius *
  // step^2 / 8. This allows twice that, 0.04 at a radius of 1000.
  const double sagitta = known.radius * Square(kTwoPi / kSteps) / 4;
  ASSERT_TRUE(IsNear(curve.Box().min, sampled.min, sagitta) && IsNear(curve.Box().max, sampled.max, sagitta));
}

}  // namespace

TEST(FittedCurve, FollowsTheArcThatItsPointsCameFrom) {
  Random random;
  // An ASSERT in the helper leaves only the helper, so the loop itself has to stop at a failure.
  for (int trial = 0; trial < Trials(3000) && !HasFailure(); ++trial) {
    ExpectFollows<FittedCurve>(RandomArc(random, random.Frame(2000), 0.1, 1000), random);
    ExpectFollows<FittedCurveXY>(RandomArc(random, random.FrameXY(2000), 0.1, 1000), random);
  }
}

TEST(FittedCurve, FlatArcsKeepToTheirPointsFarFromTheOrigin) {
  Random random;
  for (int trial = 0; trial < Trials(20000); ++trial) {
    const CoordFrame frame = random.FrameXY(2000);
    const double half = random.Magnitude(0.1, 100), sweep = random.Magnitude(1e-9, 1e-2);
    const Vec3 p1 = ToWorld(frame, {-half, 0}), p2 = ToWorld(frame, {0, half * sweep / 4}),
               p3 = ToWorld(frame, {half, 0});
    // Below this sweep the arc may be taken for its chord, which puts the middle off by the whole
    // rise, half * sweep / 4, at most 0.000275.
    const double tolerance = sweep < 1.1e-5 ? half * sweep / 4 + 1e-9 : 1e-7;
    ASSERT_TRUE(IsNear(cvArc_Evaluate3Points(ArcSpan::Arc, p1, p2, p3, 0.5).point, p2, tolerance)) << sweep;
    ASSERT_LE(cvArc_ClosestPoint3Pts2D(ArcSpan::Arc, p2, p1, p2, p3).distance, tolerance) << sweep;
    ASSERT_NEAR(cvArc_Length3Points(ArcSpan::Arc, p1, p2, p3), 2 * half * (1 + Square(sweep) / 24), 1e-7) << sweep;
  }
}

TEST(FittedCurve, PointsOnALineCountAsTheSegment) {
  const Vec3 p1{0, 0, 1}, p2{1, 0, 1}, p3{4, 0, 1};
  // The middle is now halfway from p1 to p3, at x = 2, and p2 at x = 1 has no say in it.
  const CurveFrame at = cvArc_Evaluate3PointsWithNormal(ArcSpan::Arc, p1, p2, p3, 0.5);
  EXPECT_TRUE(IsNear(at.point, {2, 0, 1}) && IsNear(at.tangent, kAxisX) && IsNear(at.normal, -kAxisY));
  EXPECT_EQ(cvArc_Length3Points(ArcSpan::Circle, p1, p2, p3), 4);
  EXPECT_EQ(cvArc_ClosestPoint3Pts(ArcSpan::Arc, {3, 0, 4}, p1, p2, p3).distance, 3);
  EXPECT_EQ(cvArc_BoxThrough3Points(ArcSpan::Circle, p1, p2, p3), (BoundingBox{p1, p3}));
  EXPECT_EQ(cvArc_BoxThrough3Points(ArcSpan::Arc, p1, p2, p3), (BoundingBox{{-0.01, 0, 1}, {4.01, 0, 1}}));
  ElemArray<Vec3> points;
  ASSERT_OK(cvArc_StrokeThrough3Points(0.01, p1, p2, p3, points));
  EXPECT_EQ(points.elements, (std::vector{p1, p3}));
  EXPECT_EQ(cvArc_StrokeCircleThrough3Points(0.01, p1, p2, p3, points), Status::Collinear);
}

TEST(CvArcStroke, TheCountFollowsTheToleranceWithinItsLimits) {
  // At tolerance 0.01 and radius 2000 a chord may span 2 * acos(1 - 0.01 / 2000), about 0.00632,
  // so a circle needs 993.5 chords, hence 994, and a quarter 248.4, hence 249. Small arcs get
  // about three times their need, but this surplus ends at 99: at radius 1 a circle needs 22.2 and
  // gets 66. The least counts are 5 for the circle and 15 for the arc, the greatest 10000.
  const struct {
    double tolerance, radius;
    int circleChords, quarterChords;
  } cases[] = {{0.01, 10, 99, 52},   {0.01, 1, 66, 16},      {0.01, 0.001, 5, 15},
               {0, 1, 99, 99},       {-1, 1, 5, 15},         {0.01, 50, 158, 99},
               {0.01, 200, 315, 99}, {0.01, 2000, 994, 249}, {1e-12, 1, 10000, 10000}};
  ElemArray<Vec3> &points = cvArc_GetPointBuffer();
  for (const auto &c : cases) {
    cvArc_StrokeCircle(c.tolerance, c.radius, {1, 2, 3}, points);
    EXPECT_EQ(points.size() - 1, c.circleChords);
    // Compared exactly: the circle must close on its first point, without the rounding of a sine
    // at 2 pi.
    EXPECT_EQ(points.back(), (Vec3{1 + c.radius, 2, 3}));
    cvArc_StrokeArc(c.tolerance, {1, 2, 3}, c.radius, 0, kPi / 2, points);
    EXPECT_EQ(points.size() - 1, c.quarterChords);
  }
}

TEST(CvArcStroke, ThePointsAreEvenlySpreadFromEndToEnd) {
  Random random;
  ElemArray<Vec3> points;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const KnownArc known = RandomArc(random, random.Frame(2000), 0.1, 100);
    const Vec3 p3 = known.At(known.IsCircle() ? 0.7 : 1);
    const auto stroke = known.IsCircle() ? cvArc_StrokeCircleThrough3Points : cvArc_StrokeThrough3Points;
    ASSERT_OK(stroke(0.01, known.At(0), known.At(0.4), p3, points));
    ASSERT_EQ(points[0], known.At(0));
    ASSERT_EQ(points.back(), known.IsCircle() ? points[0] : p3);
    for (int i = 0; i < points.size(); ++i) ASSERT_TRUE(IsNear(points[i], known.At(i / (points.size() - 1.0)), 1e-7));
    // As the points are evenly spread, the first chord stands for the rest.
    ASSERT_LE(Distance(Midpoint(points[0], points[1]), known.At(0.5 / (points.size() - 1))), 0.01);
  }
}
