/*
 * Checks where segments, arcs and circles meet, against answers got in another way. On whole
 * coordinates the expected relation comes from exact signs of cross products; for arcs, a walk
 * along one curve brackets each pass through the other's circle and bisects it. Random frames make
 * the tolerances hold amid rounding, while small fixed cases pin exact parameters. In a crossing,
 * s is the share along the first curve and t the share along the second.
 */
#include "cfiles/curves/cvX.h"

#include <vector>

#include "cfiles/curves/arcs.h"
#include "support/check.h"

namespace {

using enum SegmentRelation;

// The side of the line c-d, exactly for whole coordinates.
int Side(const Vec3 &c, const Vec3 &d, const Vec3 &point) {
  // Products of small whole numbers are exact in a double, so the sign needs no tolerance: 1 left
  // of c-d, -1 right of it, 0 on it.
  const double turn = CrossXY(d - c, point - c);
  return (turn > 0) - (turn < 0);
}

struct Expected {
  SegmentRelation kind;
  int count;
};

// For segments between whole coordinates.
Expected Exactly(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
  if (CrossXY(b - a, d - c) != 0) {
    // A product of 0 or less means that the ends of one segment aren't both strictly on one side
    // of the other's line; this must hold both ways for a crossing. The count is 1 in either case,
    // as the point where the lines meet is reported even outside the segments.
    return {Side(a, b, c) * Side(a, b, d) <= 0 && Side(c, d, a) * Side(c, d, b) <= 0 ? Cross : LinesCross, 1};
  }
  if (Side(a, b, c) != 0) return {Parallel, 0};
  const double toC = Dot(c - a, b - a), toD = Dot(d - a, b - a);
  // Positions are in units of |b - a| squared. With a = 0, b = 2, c = 1, d = 3 along X, toC is 2
  // and toD 6, so shared is 4 - 2 = 2, an overlap. With c = 2 it is 4 - 4 = 0, one common end.
  const double shared = std::min(Dot(b - a, b - a), std::max(toC, toD)) - std::max(0.0, std::min(toC, toD));
  return shared > 0 ? Expected{Overlap, 2} : Expected{Parallel, shared == 0};
}

// The parameters at which `distance` changes its sign along a curve, by bisection.
template <class Distance>
std::vector<double> Roots(Distance &&distance) {
  constexpr int kSteps = 2000;
  std::vector<double> roots;
  for (double i = 0; i < kSteps; ++i) {
    double low = i / kSteps, high = (i + 1) / kSteps;
    // Only a change of sign counts: a touch that doesn't pass through, or two passes within one
    // step of 1/2000, stay unseen.
    if ((distance(low) < 0) == (distance(high) < 0)) continue;
    // The conditional picks the bound that the midpoint replaces, low while the midpoint has its
    // sign, else high. After 45 halvings the bracket is about 1.4e-17 wide.
    for (int k = 0; k < 45; ++k)
      ((distance((low + high) / 2) < 0) == (distance(low) < 0) ? low : high) = (low + high) / 2;
    roots.push_back(low);
  }
  return roots;
}

// Walks along a curve and notes where it passes through the arc.
template <class PointAt>
void ExpectCrossings(const Crossings &found, PointAt &&pointAt, const KnownArc &arc) {
  std::vector<Crossing> expected;
  for (const double s : Roots([&](double t) { return Distance(pointAt(t), arc.frame.origin) - arc.radius; })) {
    const Vec3 local = ToLocal(arc.frame, pointAt(s));
    const double turn = (std::atan2(local.y, local.x) - arc.start) * (arc.sweep > 0 ? 1 : -1);
    // The added turns keep the argument of fmod positive, as fmod takes over its sign. On a sweep
    // of 90 degrees, a point 45 degrees on gives t = 0.5; one 180 degrees on gives 2 and is off
    // the arc.
    const double t = std::fmod(turn + 2 * kTwoPi, kTwoPi) / std::abs(arc.sweep);
    if (t <= 1) expected.push_back({pointAt(s), s, t});
  }
  // A failed ASSERT leaves only this helper, so a caller that loops has to ask HasFailure. Roots
  // come in rising order, so the found crossings must be sorted by s.
  ASSERT_EQ(found.count, std::ssize(expected));
  for (int i = 0; i < found.count; ++i) {
    ASSERT_TRUE(IsNear(InXY(found.at[i].point), InXY(expected[i].point), 1e-7));
    ASSERT_TRUE(IsNear({found.at[i].s, found.at[i].t}, {expected[i].s, expected[i].t}, 1e-7));
  }
}

// Another arc that starts at the end of one, in a direction that is turned by the kink.
KnownArc ArcAfter(const KnownArc &before, double kink, Random &random) {
  KnownArc next = RandomArc(random, {}, 0.5, 200);
  // The centre is left of the way on a counterclockwise arc and right of it on a clockwise one;
  // outward is the opposite side. Going counterclockwise along +X, outward is -Y and start becomes
  // -90 degrees.
  const Vec3 outward = RightOf(bs_RotateVector(before.Tangent(1), kAxisZ, kink)) * (next.sweep > 0 ? 1 : -1);
  next.frame.origin = before.At(1) - outward * next.radius;
  next.start = std::atan2(outward.y, outward.x);
  return next;
}

// Compares without tolerance, for parameters that must come back exact, such as 0 and 1 at the
// ends.
bool HasCrossing(const Crossings &found, double s, double t) {
  return std::any_of(found.begin(), found.end(), [&](const Crossing &at) { return at.s == s && at.t == t; });
}

}  // namespace

// On a small grid every special case is common: shared ends, tees, overlaps, parallels.
TEST(CvX, SegmentsOnAGridMeetAsExactArithmeticSays) {
  Random random;
  const auto corner = [&] { return Vec3{double(random.Int(-3, 3)), double(random.Int(-3, 3))}; };
  for (int trial = 0; trial < Trials(200000); ++trial) {
    const Vec3 a = corner(), b = corner(), c = corner(), d = corner();
    if (a == b || c == d) continue;
    const Expected expected = Exactly(a, b, c, d);
    const SegmentCrossings found = cvX_IntersectSegments2D(a, b, c, d);
    ASSERT_EQ(found.kind, expected.kind) << a << b << c << d;
    ASSERT_EQ(found.count, expected.count) << a << b << c << d;
    for (const Crossing &at : found)
      ASSERT_TRUE(IsNear(at.point, Lerp(a, b, at.s)) && IsNear(at.point, Lerp(c, d, at.t)));
    ASSERT_TRUE(found.count < 2 || found.at[0].s < found.at[1].s);
    ASSERT_EQ(cvgeom_IntersectSegments2D(a, b, c, d).kind, CrossXY(b - a, d - c) == 0 ? Degenerate : expected.kind);

    // Turned and moved, the same figure has no whole coordinates any more, yet must give the same
    // count and shares. Unlike the call above, cvX_IntersectCurves leaves out a meeting point
    // beyond the segments.
    const CoordFrame frame = random.FrameXY(2000);
    const Crossings moved =
        cvX_IntersectCurves({ToWorld(frame, a), ToWorld(frame, b)}, {ToWorld(frame, c), ToWorld(frame, d)});
    ASSERT_EQ(moved.count, expected.kind == LinesCross ? 0 : expected.count) << a << b << c << d;
    for (int i = 0; i < moved.count; ++i) {
      ASSERT_TRUE(IsNear({moved.at[i].s, moved.at[i].t}, {found.at[i].s, found.at[i].t}));
    }
  }
}

TEST(CvX, KeepsTheCoordinatesOfSegmentsAlongAnAxis) {
  EXPECT_EQ(cvX_IntersectSegments2D({-7.3, 0.1}, {9.1, 5.7}, {0.3, -9}, {0.3, 9}).at[0].point.x, 0.3);
  // The second segment ends on the first, so that very end is returned, with its own height of 2
  // and not the 5 of the first.
  EXPECT_EQ(cvX_IntersectSegments2D({0, 0.1, 5}, {9, 0.1, 5}, {3, 7, 2}, {0.7, 0.1, 2}).at[0].point,
            (Vec3{0.7, 0.1, 2}));
}

TEST(CvX, ASegmentWithoutLengthCrossesOnlyWhereItLies) {
  // Seen from above, the second segment is the point (2, 0), which lies 2 / 8 = 0.25 along the
  // first; its own parameter is then 0.
  const SegmentCrossings on = cvX_IntersectSegments2D({0, 0}, {8, 0}, {2, 0, 0}, {2, 0, 5});
  EXPECT_EQ(on.kind, SegmentRelation::Cross);
  EXPECT_TRUE(HasCrossing(on, 0.25, 0));
  EXPECT_TRUE(HasCrossing(cvX_IntersectSegments2D({2, 0}, {2, 0}, {0, 0}, {8, 0}), 0, 0.25));
  EXPECT_EQ(cvX_IntersectSegments2D({2, 1}, {2, 1}, {0, 0}, {8, 0}).kind, Degenerate);
  EXPECT_EQ(cvX_IntersectSegments2D({}, {}, {}, {}).kind, Degenerate);
  EXPECT_EQ(cvX_IntersectSegmentCircle({1, 0}, {1, 0}, {}, 2).count, 0);
}

TEST(CvX, ArcsAreCrossedWhereAWalkPassesThroughThem) {
  Random random;
  for (int trial = 0; trial < Trials(3000) && !HasFailure(); ++trial) {
    const CoordFrame frame = random.FrameXY(2000);
    const auto nearby = [&] { return ToWorld(frame, InXY(random.Point(15))); };
    const KnownArc arc = RandomArc(random, frame, 5, 20), other = RandomArc(random, {nearby(), frame.axes}, 5, 20);
    const FittedCurveXY fitted = arc.Fit<FittedCurveXY>();
    const Vec3 a = nearby(), b = nearby();
    ExpectCrossings(
        cvX_IntersectCurves({a, b}, fitted), [&](double s) { return Lerp(a, b, s); }, arc);
    ExpectCrossings(
        cvX_IntersectCurves(other.Fit<FittedCurveXY>(), fitted), [&](double s) { return other.At(s); }, arc);
  }
}

TEST(CvX, ATangentTouchesOnce) {
  Random random;
  for (int trial = 0; trial < Trials(20000); ++trial) {
    const KnownArc arc = RandomArc(random, random.FrameXY(2000), 0.5, 200);
    const double t = random.Real(0.01, 0.99);
    const Vec3 touch = arc.At(t), along = arc.Tangent(t) * random.Magnitude(0.1, 100);
    // From one length before the touch to three after it, the touch is at s = 0.25.
    const Crossings line = cvX_IntersectCurves({touch - along, touch + along * 3}, arc.Fit<FittedCurveXY>());
    ASSERT_EQ(line.count, 1);
    ASSERT_TRUE(IsNear({line.at[0].s, line.at[0].t}, {0.25, t}, 1e-6));

    const double share = random.Chance() ? random.Real(0.1, 0.9) : random.Real(1.1, 3);
    // The second centre is as far from the touch as its own radius, on the line through both
    // centres, so the circles meet only there. For radius 10, a share of 0.5 puts the centres 5
    // apart, touching inside, and -0.5 puts them 15 apart, touching outside.
    const Vec3 centre = Lerp(touch, arc.frame.origin, random.Chance() ? share : -share);
    const Crossings circle = cvX_IntersectCircles(arc.frame.origin, arc.radius, centre, share * arc.radius);
    ASSERT_EQ(circle.count, 1);
    ASSERT_TRUE(IsNear(circle.at[0].point, InXY(touch), 1e-7));
  }
}

// Smooth, nearly smooth or with a corner, and whatever the heights.
TEST(CvX, CurvesThatFollowEachOtherMeetAtTheirJoint) {
  Random random;
  for (int trial = 0; trial < Trials(50000); ++trial) {
    const KnownArc arc = RandomArc(random, random.FrameXY(2000), 0.5, 200);
    // A kink of just Tolerance::Angle may be met a hair beside the joint.
    const double kink = random.Chance(0.2) ? 0 : random.Magnitude(2e-9, 3) * (random.Chance() ? 1 : -1);
    const KnownArc next = ArcAfter(arc, kink, random);
    if (arc.IsCircle() || next.IsCircle()) continue;
    const Vec3 joint = arc.At(1) + kAxisZ, onwards = joint + next.Tangent(0) * random.Magnitude(0.1, 100);
    ASSERT_TRUE(HasCrossing(cvX_IntersectCurves(arc.Fit<FittedCurveXY>(), {joint, onwards}), 1, 0)) << kink;
    ASSERT_TRUE(HasCrossing(cvX_IntersectCurves(arc.Fit<FittedCurveXY>(), next.Fit<FittedCurveXY>()), 1, 0)) << kink;
  }
}

TEST(CvX, ASegmentThatEndsOnACircleGivesThatEndOnce) {
  const Crossings reaching = cvX_IntersectSegmentCircle({-20, 0}, {-10, 0}, {}, 10);
  EXPECT_EQ(reaching.count, 1);
  EXPECT_TRUE(HasCrossing(reaching, 1, 0.5));
  // The negative radius acts as 10: (0, -10) is 270 degrees from +X, so t is 270 / 360 = 0.75.
  const Crossings chord = cvX_IntersectSegmentCircle({0, -10}, {10, 0}, {}, -10);
  EXPECT_TRUE(HasCrossing(chord, 0, 0.75) && HasCrossing(chord, 1, 0));
}

TEST(CvX, ArcsOfOneCircleGiveTheEndsOfWhatTheyShare) {
  const struct {
    double from, to;  // in degrees; the other arc runs from 0 to 90
    std::vector<double> ends;
  } cases[] = {{45, 135, {45, 90}}, {135, 45, {45, 90}}, {0, 135, {0, 90}}, {-40, 90, {0, 90}},
               {20, 70, {20, 70}},  {90, 180, {90}},     {100, 200, {}}};
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const KnownArc quarter{random.FrameXY(2000), random.Magnitude(0.5, 200), 0, kPi / 2};
    for (const auto &c : cases) {
      const KnownArc other{quarter.frame, quarter.radius, c.from * kRadiansPerDegree,
                           (c.to - c.from) * kRadiansPerDegree};
      const Crossings found = cvX_IntersectCurves(quarter.Fit<FittedCurveXY>(), other.Fit<FittedCurveXY>());
      ASSERT_TRUE(found.sameCircle);
      ASSERT_EQ(found.count, std::ssize(c.ends)) << c.from << " to " << c.to;
      for (int i = 0; i < found.count; ++i) {
        // For the arc from 135 to 45, the end at 45 has s = 45 / 90 = 0.5 and t = (45 - 135) / -90
        // = 1.
        ASSERT_TRUE(IsNear({found.at[i].s, found.at[i].t}, {c.ends[i] / 90, (c.ends[i] - c.from) / (c.to - c.from)}));
      }
    }
  }
  EXPECT_TRUE(cvX_IntersectCircles({}, 5, {}, 5).sameCircle);
  EXPECT_EQ(cvX_IntersectCircles({}, 5, {}, 3).count, 0);
}

TEST(CvX, ThreePointFormsMeasureFromTheFirstPoint) {
  // From (0, 1) by way of (1, 0) the circle runs clockwise, so (-1, 0) is three quarters on and
  // (1, 0) one quarter.
  const Crossings clockwise = cvX_IntersectSegmentCircle3Pts({-2, 0}, {2, 0}, {0, 1}, {1, 0}, {0, -1});
  EXPECT_TRUE(IsNear({clockwise.at[0].t, clockwise.at[1].t}, {0.75, 0.25}));
  EXPECT_EQ(cvX_IntersectSegmentArc3Pts({-2, 0}, {2, 0}, {0, 1}, {1, 0}, {0, -1}).count, 1);
  // Three points on a line stand for the segment from the first to the last, where (1, 0) is at 1
  // / 4.
  const Crossings collinear = cvX_IntersectCircles3Pts({0, 0}, {1, 0}, {4, 0}, {0, 1}, {1, 0}, {0, -1});
  EXPECT_EQ(collinear.count, 1);
  EXPECT_TRUE(IsNear({collinear.at[0].s, collinear.at[0].t}, {0.25, 0.25}));
}

TEST(CvX, PlacesAPointAgainstASegment) {
  // On the line itself, side still tells before from beyond: -1 ahead of the start, 1 past the
  // end, and 0 only on the segment.
  const struct {
    Vec3 point;
    int side;
    OnSegment on;
  } cases[] = {{{1, 2}, 1, OnSegment::No},      {{2, 1}, -1, OnSegment::No},    {{-1, -1}, -1, OnSegment::No},
               {{0, 0}, 0, OnSegment::AtStart}, {{1, 1}, 0, OnSegment::Inside}, {{4, 4}, 0, OnSegment::AtEnd},
               {{5, 5}, 1, OnSegment::No}};
  for (const auto &c : cases) {
    const PointSide found = cvX_Ccw({}, {4, 4}, c.point);
    EXPECT_TRUE(found.side == c.side && found.on == c.on) << c.point;
  }
  EXPECT_EQ(cvX_Ccw({}, {}, kAxisX).on, OnSegment::NoLength);
}
