/*
 * Checks the feet of points on lines, the nearest points of two lines or segments, and the side of
 * a line, mostly on figures whose distances are known beforehand. The 2D forms measure as seen
 * from above, so heights don't enter their distances or parameters.
 */
#include "cfiles/curves/cv.h"

#include "support/check.h"
#include "support/random.h"

TEST(Cv, ProjectsOnALineAndClampsToASegment) {
  const Vec3 a{0, 0, 1}, b{10, 0, 3};
  const Foot inside = cv_ProjectPointOnLine2D({5, 5, 9}, a, b);
  // The foot keeps the height of a, though the line is at 2 halfway along.
  EXPECT_EQ(inside.point, (Vec3{5, 0, 1}));
  EXPECT_EQ(inside.t, 0.5);
  EXPECT_EQ(inside.distance, 5);

  EXPECT_DOUBLE_EQ(cv_ProjectPointOnLine2D({13, 4, 0}, a, b).t, 1.3);
  const Foot beyond = cv_ClosestPointOnSegment2D({13, 4, 0}, a, b);
  EXPECT_EQ(beyond.point, b);
  EXPECT_EQ(beyond.t, 1);
  EXPECT_EQ(beyond.distance, 5);
  // The foot falls a hair short of the end and must snap to b itself, height included.
  EXPECT_EQ(cv_ClosestPointOnSegment2D({9.99999999999995, 1, 0}, a, b).point, b);

  const Vec3 above{0, 0, 5};
  // Upright, the segment has no length from above: the line form answers with its middle, the
  // segment form with a, and only the form in space finds the true foot.
  EXPECT_EQ(cv_ProjectPointOnLine2D({3, 4, 0}, a, above).point, (Vec3{0, 0, 3}));
  EXPECT_EQ(cv_ClosestPointOnSegment2D({3, 4, 0}, a, above).point, a);
  EXPECT_EQ(cv_ClosestPointOnSegment({3, 4, 2}, a, above).point, (Vec3{0, 0, 2}));
}

TEST(Cv, FindsTheCommonPerpendicularOfTwoLines) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const CoordFrame frame = random.Frame(100);
    const double gap = random.Real(0.1, 10);
    const Vec3 foot1 = frame.origin, foot2 = ToWorld(frame, {0, 0, gap});
    const Vec3 u = frame.axes.x, v = ToWorld(frame.axes, {random.Real(-3, 3), 1, 0});
    // The foot is 1 / 4 along the first pair of points and one whole length before the second
    // pair, hence t2 = -1: the lines have no ends.
    const LinePair pair = cv_ClosestPointsOfLines(foot1 - u, foot1 + u * 3, foot2 + v, foot2 + v * 2);
    ASSERT_EQ(pair.kind, LineRelation::Skew);
    ASSERT_TRUE(IsNear(pair.point1, foot1) && IsNear(pair.point2, foot2));
    ASSERT_TRUE(IsNear({pair.t1, pair.t2, pair.distance}, {0.25, -1, gap}));
  }
  const LinePair parallel = cv_ClosestPointsOfLines({}, kAxisX, {7, 3, 4}, {9, 3, 4});
  EXPECT_EQ(parallel.kind, LineRelation::MeetingOrParallel);
  EXPECT_EQ(parallel.distance, 5);
  EXPECT_EQ(cv_ClosestPointsOfLines({}, kAxisX, {2, -1, 0}, {2, 1, 0}).kind, LineRelation::MeetingOrParallel);
  EXPECT_EQ(cv_ClosestPointsOfLines({}, {}, kAxisX, kAxisY).kind, LineRelation::Undefined);
}

TEST(Cv, TheEarlierOfEquallyNearEndsWins) {
  // Both ends of the first segment are 2 away; the first wins, and t2 is 10 / 40 = 0.25.
  const PointPair pair = cv_ClosestEndPointsOfSegments2D({0, 0}, {10, 0}, {-10, 2}, {30, 2});
  EXPECT_TRUE(IsNear({pair.t1, pair.t2, pair.distance}, {0, 0.25, 2}));
  const PointPair tee = cv_ClosestEndPointsOfSegments2D({0, 0}, {10, 0}, {4, 9}, {4, 1});
  EXPECT_TRUE(IsNear({tee.t1, tee.t2, tee.distance}, {0.4, 1, 1}));
  EXPECT_EQ(tee.point2, (Vec3{4, 1}));
}

TEST(Cv, TellsTheSideOfALine) {
  const struct {
    Vec3 point;
    int turn, sideWithin001;
  } cases[] = {{{5, 1}, 1, 1}, {{-5, -1}, -1, -1}, {{20, 0}, 0, 0}, {{500, 1}, 1, 0}, {{0, 0.005}, 1, 0}};
  // The 0.01 isn't a plain distance: (500, 1) is a whole unit off the line and still gets 0, while
  // (5, 1) gets 1.
  for (const auto &c : cases) {
    EXPECT_EQ(cv_TurnOfPoints2D({}, {10, 0}, c.point), c.turn) << c.point;
    EXPECT_EQ(cv_SideOfLine2D(0.01, {}, {10, 0}, c.point), c.sideWithin001) << c.point;
  }
}
