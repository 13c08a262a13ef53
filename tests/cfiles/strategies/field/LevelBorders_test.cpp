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

TraceList BordersAt(double height, RunRig &rig) {
  const BoundingBox box = path_BoxWithinReach(*rig.projection, 1);
  HeightMap field;
  Require(path_SampleField(kMapHeights, *rig.projection, box,
                           path_ChooseFieldStep(rig.run, rig.run.job.samplingStep, box), field));
  LevelBorders borders;
  Require(path_TraceLevel(rig.run, field, 0, height, borders));
  TraceList loops;
  for (const FieldAreas *kind : {&borders.solids, &borders.hollows}) {
    for (const FieldArea &area : *kind) trace_AppendToList(std::move(borders.contours.at(&area)), loops);
  }
  return loops;
}

// The farthest that a point of the first lies from the second.
double Stray(const TraceList &traces, const TraceList &from) {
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
    const double angle = halfAngle * kRadiansPerDegree, tip = kInradius / std::sin(angle),
                 half = (tip + kInradius) * std::tan(angle);
    const std::string pocket =
        text_Format("loft 0 0 1.5 0 1.5 9 1 9 1 2 0 2 polygon %.12f 0 -6 %.12f -6 %.12f", tip, half, -half);
    const CoordFrame frame = random.FrameXY(50);
    RunRig rig(Placed(SolidOf(pocket), frame), "flat:6");
    TraceList loops = BordersAt(frame.origin.z + 5, rig);
    ASSERT_EQ(bslist_Count(loops), 2);
    bslist_PopHead(loops);
    const double scale = 1 - kToolRadius / kInradius;
    const TraceList exact = Moved(
        ListOf(Polygon({{tip * scale, 0, 5}, {-6 * scale, half * scale, 5}, {-6 * scale, -half * scale, 5}})), frame);
    EXPECT_LE(Stray(loops, exact), kTolerance);
    EXPECT_LE(Stray(exact, loops) * std::sin(angle), kTolerance);  // square to the walls
    EXPECT_GT(SignedArea(*loops.head->trace), 0);
  }
}

TEST(LevelBorders, LiesWhollyAtItsHeightAndClearOfARoundBoss) {
  RunRig rig(SolidOf("prism 0 9 circle 0 0 10"), "flat:10");
  const TraceList loops = BordersAt(4, rig);
  ASSERT_EQ(bslist_Count(loops), 1);
  EXPECT_LT(SignedArea(*loops.head->trace), 0);
  const Owned<Trace> &loop = loops.head->trace;
  DropRig drops(SoupOf(*rig.part), *ParseTool("flat:10"));
  for (const Vec3 &point : Samples(*loop, 8)) {
    ASSERT_EQ(point.z, 4);
    ASSERT_NEAR(LengthXY(point), 15, 0.01 + kTolerance);  // the boss has facets
    ASSERT_FALSE(drops.Drop(point).valid) << point;
  }
}

}  // namespace
