/*
 * Checks the loops along which a tool touches the walls of a part at a given height. A height
 * field of the part is sampled first; LevelWalls finds wall points between its nodes, and
 * path_TraceLevel joins them into contours of solid and hollow areas. The loops are compared with
 * another tracer, with exact geometry, and with a second run that knows only one level. Random
 * placements keep the results from depending on walls that lie along the grid.
 */
#include "cfiles/strategies/field/LevelBorders.h"

#include "cfiles/contact/levels.h"
#include "cfiles/strategies/RunRig.h"
#include "cfiles/strategies/job/jobsolids.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = RunRig::kTolerance;

Soup SolidOf(std::string_view statement) {
  Words words(statement);
  Soup all;
  for (const Soup &solid : TakeSolids(words)) all = std::move(all) + solid;
  return all;
}

HeightMap FieldOf(const RunRig &rig) {
  const BoundingBox box = path_BoxWithinReach(*rig.projection, 1);
  HeightMap field;
  Require(path_SampleField(kMapHeights, *rig.projection, box,
                           path_ChooseFieldStep(rig.run, rig.run.job.samplingStep, box), field));
  return field;
}

// Loops of solids come before those of hollows, and the tests that pick a loop by its place in the
// list rely on that. The contours are moved out of borders, which is local and not used again.
TraceList BordersOn(int level, LevelWalls &walls) {
  LevelBorders borders;
  Require(path_TraceLevel(walls, level, borders));
  TraceList loops;
  for (const FieldAreas *kind : {&borders.solids, &borders.hollows}) {
    for (const FieldArea &area : *kind) trace_AppendToList(std::move(borders.contours.at(&area)), loops);
  }
  return loops;
}

// Knows a single height, so nothing found for another level can influence the result.
TraceList BordersAt(double height, const HeightMap &field, RunRig &rig) {
  LevelWalls walls(rig.run, field, {&height, 1});
  return BordersOn(0, walls);
}
TraceList BordersAt(double height, RunRig &rig) { return BordersAt(height, FieldOf(rig), rig); }

// Takes positions and vectors in order, so that two results can be compared exactly and not within
// a tolerance.
std::vector<Vec3> PointsOf(const TraceList &loops) {
  std::vector<Vec3> points;
  for (const TraceListNode &loop : loops) {
    for (const TracePoint &point : *loop.trace) points.insert(points.end(), {point.position, point.vector});
  }
  return points;
}

// The farthest that a point of the first lies from the second.
double Stray(const TraceList &traces, const TraceList &from) {
  // This looks one way only: a loop missing from the first list goes unnoticed, so the tests call
  // it both ways round. If the second list is empty the result is DBL_MAX.
  double farthest = 0;
  for (const TraceListNode &node : traces) {
    for (const Vec3 &point : Samples(*node.trace, 2)) {
      double nearest = DBL_MAX;
      for (const TraceListNode &other : from)
        nearest = std::min(nearest, trace_FindClosestPoint(point, *other.trace).distance);
      farthest = std::max(farthest, nearest);
    }
  }
  return farthest;
}

TEST(LevelBorders, FollowsTheHardPartThroughItsSlotAsAnotherTracerDoes) {
  Random random;
  for (const auto &[part, tool] : {std::pair("hard", "flat:6"), {"prism 0 5 star 0 0 5 12 4", "taper:4:10:1"}}) {
    SCOPED_TRACE(tool);
    const CoordFrame frame = random.FrameXY(50);
    RunRig rig(Placed(SolidOf(part), frame), tool);
    const double height = frame.origin.z + random.Real(0.5, 1.9);
    const TraceList loops = BordersAt(height, rig);
    TraceList expected;
    ASSERT_OK(TraceLevel(*rig.projection, height, 0.3, expected));
    // The other tracer may return loops without area, which would spoil the count.
    bslist_RemoveIf([](const TraceListNode &loop) { return SignedArea(*loop.trace) == 0; }, expected);
    EXPECT_EQ(bslist_Count(loops), bslist_Count(expected));
    EXPECT_LE(Stray(loops, expected), 1.5 * kTolerance);  // each has its tolerance
    EXPECT_LE(Stray(expected, loops), 1.5 * kTolerance);
  }
}

// The offset of a triangle, inward, is a smaller one about the centre of its circle.
TEST(LevelBorders, FollowsTheExactOffsetIntoTheSharpestCorner) {
  Random random;
  for (const double halfAngle : {45.0, 30.0, 15.0, 8.0}) {
    SCOPED_TRACE(halfAngle);
    constexpr double kInradius = 6, kToolRadius = 3;
    // The inscribed circle is centred on the origin and one wall lies at x = -6. For a half angle
    // of 30 degrees the tip is at 6 / 0.5 = 12 and half the opposite side is 18 * 0.577 = 10.4.
    const double angle = halfAngle * kRadiansPerDegree, tip = kInradius / std::sin(angle),
                 half = (tip + kInradius) * std::tan(angle);
    const std::string pocket =
        text_Format("loft 0 0 1.5 0 1.5 9 1 9 1 2 0 2 polygon %.12f 0 -6 %.12f -6 %.12f", tip, half, -half);
    const CoordFrame frame = random.FrameXY(50);
    RunRig rig(Placed(SolidOf(pocket), frame), "flat:6");
    TraceList loops = BordersAt(frame.origin.z + 5, rig);
    ASSERT_EQ(bslist_Count(loops), 2);
    // Drops the loop round the outside of the block, which comes first as that of a solid; the
    // loop in the pocket remains.
    bslist_PopHead(loops);
    // 1 - 3 / 6 = 0.5: the tool's centre follows a triangle of half the size.
    const double scale = 1 - kToolRadius / kInradius;
    const TraceList exact = Moved(
        ListOf(Polygon({{tip * scale, 0, 5}, {-6 * scale, half * scale, 5}, {-6 * scale, -half * scale, 5}})), frame);
    EXPECT_LE(Stray(loops, exact), kTolerance);
    // An error e across the walls moves the tip by e / sin(angle), about 7 e at 8 degrees, so the
    // distance is scaled back before it is judged.
    EXPECT_LE(Stray(exact, loops) * std::sin(angle), kTolerance);  // square to the walls
    EXPECT_GT(SignedArea(*loops.head->trace), 0);
  }
}

TEST(LevelBorders, LiesWhollyAtItsHeightAndClearOfARoundBoss) {
  RunRig rig(SolidOf("prism 0 9 circle 0 0 10"), "flat:10");
  const TraceList loops = BordersAt(4, rig);
  ASSERT_EQ(bslist_Count(loops), 1);
  // Round a boss the loop runs clockwise and in a pocket counterclockwise, so free space is on its
  // left in both cases.
  EXPECT_LT(SignedArea(*loops.head->trace), 0);
  const Owned<Trace> &loop = loops.head->trace;
  DropRig drops(SoupOf(*rig.part), *ParseTool("flat:10"));
  for (const Vec3 &point : Samples(*loop, 8)) {
    ASSERT_EQ(point.z, 4);
    // The boss's radius of 10 and the tool's of 5 make 15.
    ASSERT_NEAR(LengthXY(point), 15, 0.01 + kTolerance);  // the boss has facets
    ASSERT_FALSE(drops.Drop(point).valid) << point;
  }
}

// Finishing asks from the top down. Roughing may pass over levels, and come back.
TEST(LevelBorders, AreTheSameToTheLastBitWhenWallsAreFoundForAllLevelsAtOnce) {
  Random random;
  const std::string_view parts[] = {"hard", "hills 40 400", "loft 0 0 2 0 1.9 9 1.1 9 1 1 0 1 star 0 0 9 14 5"};
  const std::string_view tools[] = {"flat:6", "ball:6", "bull:6:1", "taper:4:10:1"};
  for (int trial = 0; trial < Trials(8); ++trial) {
    const std::string_view part = parts[random.Int(0, 2)], tool = tools[random.Int(0, 3)];
    SCOPED_TRACE(text_Format("%s, %s", part.data(), tool.data()));
    RunRig rig(Placed(SolidOf(part), random.FrameXY(50)), tool);
    const HeightMap field = FieldOf(rig);
    std::vector<double> heights(random.Int(2, 12));
    for (double &height : heights) height = random.Real(rig.part->box.min.z, field.box.zMax);
    heights[0] = field.box.zMax;  // where the tool just rests
    // Levels are numbered from the top down, so the heights must descend.
    std::ranges::sort(heights, std::greater{});
    LevelWalls walls(rig.run, field, heights);
    // Mostly the next level, but one time in ten a step of -1 to 3, which repeats a level, goes
    // back or skips some. The clamp below keeps a step back from level 0 inside the list.
    for (int level = 0; level < std::ssize(heights); level += random.Chance(0.9) ? 1 : random.Int(-1, 3)) {
      level = std::max(level, 0);
      ASSERT_EQ(PointsOf(BordersOn(level, walls)), PointsOf(BordersAt(heights[level], field, rig))) << level;
    }
  }
}

TEST(LevelBorders, AskThePartOnceForAnUprightWall) {
  RunRig rig(SolidOf("box 0 0 0 60 40 20"), "flat:10");
  const HeightMap field = FieldOf(rig);
  // Walks along the middle row until a node has a height, which leaves free and blocked as
  // neighbours on either side of the wall at x = 0.
  MapNode free{0, field.ny / 2}, blocked{1, field.ny / 2};
  while (field.Height(blocked) == kNoTip) free.i = blocked.i++;
  int lines = 0;
  // Counts the lines asked of the part. It is set before the walls are made, so that work done
  // while making them would count too.
  rig.run.projector.reset = [&] { ++lines; };
  LevelWalls walls(rig.run, field, std::array{15.0, 10.0, 5.0});
  for (int level = 0; level < 3; ++level) {
    std::optional<BorderPoint> wall;
    ASSERT_OK(walls.Find(level, free, blocked, wall));
    ASSERT_TRUE(wall);
    // The wall is at x = 0 and the tool's radius is 5.
    EXPECT_NEAR(wall->point.x, -5, kTolerance);
    EXPECT_EQ(wall->point.z, walls.heights[level]);
  }
  // The point found for the first level must serve the two below it, as the wall is upright.
  EXPECT_EQ(lines, 1);
}

}  // namespace
