/*
 * Builds rectangles, circles, arcs and polylines and checks them by point count, length and single
 * positions. Failed calls are tested with one trace that must stay null throughout.
 */
#include "cfiles/trace/TraceMake.h"

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

TEST(TraceMake, ARoundedRectangleIsClosedAndSmoothInAnyPlane) {
  // A radius of 3 is cut to 2, half the shorter side. Radius 1 gives four lines and four arcs, 1 +
  // 4 + 8 = 13 points. At radius 2 the short sides vanish, which leaves 11.
  const struct {
    double asked, radius;
    int points;
  } cases[] = {{0, 0, 5}, {1, 1, 13}, {3, 2, 11}};
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const CoordFrame frame = trial == 0 ? CoordFrame{{}, {kAxisZ, kAxisX, kAxisY}} : random.Frame(1000);
    const auto at = [&](double x, double y) { return ToWorld(frame, {x, y}); };
    for (const auto &c : cases) {
      const Owned<TraceListNode> node = trace_MakeRoundedRectangle(at(0, 0), at(10, 0), at(10, 4), at(0, 4), c.asked);
      const Trace &trace = *node->trace;
      ASSERT_EQ(ring_Count(trace), c.points);
      ASSERT_TRUE(trace_IsClosed(trace));
      // Each corner replaces two pieces of length r by a quarter circle: 28 - 8r + 2 pi r.
      ASSERT_NEAR(trace_GetLength(trace), 28 - (8 - kTwoPi) * c.radius, 1e-9);
      ASSERT_TRUE(IsNear(trace_FirstPosition(trace), at(c.radius, 0)));
    }
  }
}

TEST(TraceMake, CirclesAndArcsTurnTheRightWay) {
  Owned<Trace> trace;
  // The third argument gives just the direction of the start. About -z the circle turns clockwise
  // seen from above, so its first third ends at -120 degrees.
  ASSERT_OK(trace_MakeCircle({0, 0, 1}, 2, {5, 0, 0}, -kAxisZ, trace));
  EXPECT_TRUE(IsNear(Positions(*trace)[1], {-1, -std::sqrt(3), 1}));
  EXPECT_NEAR(trace_GetLength(*trace), 4 * kPi, 1e-12);

  ASSERT_OK(trace_MakeArcBySweep({1, 1}, {3, 1}, -90, trace));
  EXPECT_TRUE(IsNear(trace_LastPosition(*trace), {1, -1}));
  EXPECT_NEAR(trace_GetLength(*trace), kPi, 1e-12);

  ASSERT_OK(trace_MakeArcFromCentre({1, 1, 1}, {3, 1, 1}, {1, 1, 9}, trace));
  const std::vector<Vec3> points = Positions(*trace);
  // The radius comes from the start point. The last argument gives a direction, so the arc ends at
  // height 3 and not at 9.
  EXPECT_TRUE(IsNear(points[2], {1, 1, 3}));
  Vec3 centre;
  ASSERT_OK(trace_GetArcCentre(points[0], points[1], points[2], centre));
  // Points in line have no centre. The call still returns Ok but leaves the variable alone, so the
  // value checked is that of the arc before.
  ASSERT_OK(trace_GetArcCentre({}, {1, 1}, {2, 2}, centre));
  EXPECT_TRUE(IsNear(centre, {1, 1, 1}));
}

TEST(TraceMake, ANearlyFullArcIsMadeAsTwo) {
  Owned<Trace> trace;
  for (const double degrees : {349.0, -351.0, 359.99999}) {
    ASSERT_OK(trace_MakeArcBySweep({7, 7}, {7, 9}, degrees, trace));
    // The limit lies between 349 and 351 degrees, whichever way the arc turns. Near a full turn
    // the ends almost meet, and three points would fix the circle poorly.
    EXPECT_EQ(trace_CountElements(*trace), degrees == 349 ? 1 : 2);
    EXPECT_NEAR(trace_GetLength(*trace), 2 * std::abs(degrees) * kRadiansPerDegree, 1e-9);
  }
  trace = trace_MakeArc3Points({1, 0}, {0, 1}, {std::cos(-0.01), std::sin(-0.01)});
  EXPECT_EQ(trace_CountElements(*trace), 2);
  EXPECT_NEAR(trace_GetLength(*trace), kTwoPi - 0.01, 1e-9);
}

TEST(TraceMake, DeliversNothingForWhatIsNoCurve) {
  Owned<Trace> trace;
  EXPECT_EQ(trace_MakeArcBySweep({}, kAxisX, -360, trace), Status::BadArgument);
  EXPECT_EQ(trace_MakeArcBySweep({}, {}, 90, trace), Status::BadArgument);
  // The start is not at the height of the centre, so it cannot turn about z in one plane.
  EXPECT_EQ(trace_MakeArcBySweep({}, {1, 0, 1}, 90, trace), Status::Degenerate);
  EXPECT_EQ(trace_MakeCircle({}, 1, {1, 0, 1}, kAxisZ, trace), Status::Degenerate);
  // Centre, start and opposite end lie on one line, which leaves the plane of the arc open.
  EXPECT_EQ(trace_MakeArcFromCentre({}, kAxisX, -kAxisX, trace), Status::Collinear);
  EXPECT_FALSE(trace);
}

TEST(TraceMake, PolylinesFromABoxAndFromAnArray) {
  // The rectangle lies halfway up the box, at (2 + 6) / 2 = 4.
  EXPECT_EQ(Positions(*trace_MakeBoxRectangleNode({{0, 1, 2}, {3, 4, 6}})->trace),
            (std::vector<Vec3>{{0, 1, 4}, {3, 1, 4}, {3, 4, 4}, {0, 4, 4}, {0, 1, 4}}));
  ElemArray<Vec3> points;
  Owned<TraceListNode> node;
  EXPECT_EQ(trace_MakeNodeFromPointArray(true, {}, points, node), Status::BadArgument);
  points.elements = {{0, 0, 1}, {1, 0, 2}};
  // The given height replaces those of the points, and closing adds the first point again.
  ASSERT_OK(trace_MakeNodeFromPointArray(true, 7, points, node));
  EXPECT_EQ(Positions(*node->trace), (std::vector<Vec3>{{0, 0, 7}, {1, 0, 7}, {0, 0, 7}}));
  // The new end lies above the start, which is closed enough in XY: no point is added and the
  // heights stay different.
  array_Append({0, 0, 3}, points);
  ASSERT_OK(trace_MakeNodeFromPointArray(true, {}, points, node));
  EXPECT_EQ(Positions(*node->trace), points.elements);
}
