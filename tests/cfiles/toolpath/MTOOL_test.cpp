/*
 * Builds tools from their dimensions and compares shape, outline and widths with values worked out
 * by other means. Make fills in a flute length of 20 and a total length of 50, and the outline
 * check and the shank test count on them. An outline starts on the axis at the top and runs down
 * the side of negative x back to the axis, so a radius is -x. Random parametric tools pit closed
 * forms against the outline, while tables of literal numbers cover the general shapes.
 */
#include "cfiles/toolpath/tools/MTOOL.h"

#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/toolpath/tools/ToolOutline.h"
#include "cfiles/trace/TraceMake.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using enum MillToolShape;

Owned<MillToolRecord> Make(MillToolSpec spec) {
  if (spec.fluteLength == 0) spec.fluteLength = 20;
  if (spec.totalLength == 0) spec.totalLength = 50;
  Owned<MillToolRecord> tool;
  EXPECT_OK(MTOOL_Create(spec, tool));
  return tool;
}

double RadiusAt(const MillToolRecord &tool, double height) {
  double radius = 0;
  EXPECT_OK(MTOOL_CutRadiusAtHeight(tool, height, radius));
  // The engine's radius is 1e-5 wider than the nominal one; taking that off lets the tests compare
  // to 1e-9.
  return radius - 1e-5;
}

Owned<MillToolRecord> RandomParametric(Random &random) {
  const double taper = random.Chance() ? 0 : random.Real(1, 75), radius = random.Real(0.5, 8);
  // The largest corner that fits, since it leaves no flat at the bottom: radius 5 at a taper of 30
  // degrees gives 5.7735. The shares below make the tool sharp, partly rounded or a full ball.
  const double fullCorner = radius / std::cos(taper * kRadiansPerDegree);
  const double share[] = {0, random.Real(0.05, 0.95), 1};
  return Make({.diameter = 2 * radius, .cornerRadius = fullCorner * share[random.Int(0, 2)], .taperAngle = taper});
}

// Every piece runs square to the normals at its ends, with the tool on their inner side.
void ExpectSoundOutline(const Trace &outline, double slack) {
  EXPECT_TRUE(IsNear(trace_FirstPosition(outline), kAxisZ * 50));
  EXPECT_EQ(trace_LastPosition(outline).x, 0);
  EXPECT_EQ(std::ranges::count_if(outline, [](const TracePoint &point) { return point.flags == kPointFluteTop; }), 1);
  const TracePoint *before = &outline.front();
  for (const TracePoint &point : outline) {
    // Going down, along is -z and this gives -x, away from the axis. A sharp corner needs its
    // point twice, with one normal for each piece; the pair has no length between and is skipped.
    const Vec3 along = UnitOrZero(point.position - before->position, 1e-9), outward = Cross(kAxisY, along);
    if (along != Vec3{}) {
      EXPECT_TRUE(IsNear(before->vector, outward, slack)) << point.position;
      EXPECT_TRUE(IsNear(point.vector, outward, slack)) << point.position;
    }
    before = &point;
  }
}

TEST(MTOOL, DerivesItsShapeFromTheDimensions) {
  // The dimensions outweigh the shape asked for: Flat with corner 5 on diameter 10 becomes a Ball.
  // With a taper of 30 degrees, 5.7735 is taken as the exact 10 / sqrt(3), but 5 gives way to it
  // only when TaperBall is asked for.
  const struct {
    MillToolSpec spec;
    MillToolShape shape;
    double corner;
  } cases[] = {
      {{.diameter = 10, .cornerRadius = 5, .shape = Flat}, Ball, 5},
      {{.diameter = 10, .cornerRadius = 1e-7, .shape = Ball}, Flat, 0},
      {{.diameter = 10, .cornerRadius = 2}, CornerRadius, 2},
      {{.diameter = 0, .taperAngle = 30}, TaperFlat, 0},
      {{.diameter = 10, .cornerRadius = 5, .taperAngle = 30}, TaperCornerRadius, 5},
      {{.diameter = 10, .cornerRadius = 5.7735, .taperAngle = 30}, TaperBall, 10 / std::sqrt(3)},
      {{.diameter = 10, .cornerRadius = 5, .taperAngle = 30, .shape = TaperBall}, TaperBall, 10 / std::sqrt(3)}};
  for (const auto &[spec, shape, corner] : cases) {
    const Owned<MillToolRecord> tool = Make(spec);
    EXPECT_EQ(tool->shape, shape);
    EXPECT_NEAR(tool->cornerRadius, corner, 1e-12);
  }
}

TEST(MTOOL, RefusesWhatIsNoToolAndKeepsTheOldOne) {
  const Vec3 twisted[] = {{0, 0, 0}, {-3, 0, 0}, {-3, 5, 0}, {-2, 5, 4}};
  const Owned<Trace> profile = trace_MakePolyline(twisted);
  // Among the limits: at 30 degrees a corner of 6 exceeds the 5.7735 that fits, flutes of 50 take
  // up the whole length set below, and the dovetail would narrow from radius 5 by 6, past the
  // axis.
  const std::pair<MillToolSpec, Status> cases[] = {
      {{.diameter = 10, .cornerRadius = 5.1}, Status::BadArgument},
      {{.diameter = 10, .cornerRadius = 6, .taperAngle = 30}, Status::BadArgument},
      {{.diameter = 10, .fluteLength = 50}, Status::BadArgument},
      {{.diameter = NAN}, Status::BadArgument},
      {{.diameter = 10, .inserts = true, .insertWidth = 6}, Status::BadArgument},
      {{.diameter = 0, .shape = Face}, Status::BadArgument},
      {{.diameter = 10, .cornerRadius = 5, .shape = Lollipop, .shankDiameter = 11}, Status::BadArgument},
      {{.diameter = 10, .fluteLength = 6, .taperAngle = 45, .shape = Dovetail}, Status::AlgorithmFailed},
      {{.diameter = 10, .shape = UserDefined}, Status::NullReference},
      {{.diameter = 10, .shape = UserDefined, .profile = profile.get()}, Status::AlgorithmFailed}};
  const Owned<MillToolRecord> tool = ParseTool("ball:6");
  for (auto [spec, status] : cases) {
    spec.totalLength = 50;
    EXPECT_EQ(MTOOL_Rebuild(spec, *tool), status);
    EXPECT_TRUE(MTOOL_Equal(*tool, *ParseTool("ball:6")) && tool->outline);
  }
}

TEST(MTOOL, OutlineAndClosedFormsAgree) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const Owned<MillToolRecord> tool = RandomParametric(random);
    ExpectSoundOutline(*tool->outline, 0.12);
    for (const TracePoint &point : *tool->outline) {
      const double radius = -point.position.x, height = point.position.z;
      if (height < 1e-9 || height > tool->fluteLength) continue;
      ASSERT_NEAR(RadiusAt(*tool, height), radius, 1e-7);
      double back = 0;
      ASSERT_OK(MTOOL_HeightAtRadius(*tool, radius, back));
      // Without a taper the radius is the same from the corner up, and the lowest such height is
      // the answer: for a corner of 2, a point at 7 gives 2.
      ASSERT_NEAR(back, tool->taperAngle == 0 ? std::min(height, tool->cornerRadius) : height, 1e-6);
    }
    EXPECT_NEAR(RadiusAt(*tool, 0), RadiusAt(*tool, 1e-13), 1e-5);
  }
}

// How far the end of the tool reaches in a direction that points down, at an angle from the axis.
double Reach(const MillToolRecord &tool, double angle) {
  // The corner's arc has its centre at this radius and at height cornerRadius. With radius 5,
  // corner 2 and no taper it is 3, and at a right angle to the axis the reach is 3 + 2 = 5.
  const double flat = tool.radius - tool.cornerRadius * tool.taperCosine;
  return flat * std::sin(angle) - tool.cornerRadius * std::cos(angle) + tool.cornerRadius;
}

TEST(MTOOL, OffsetCopyIsParallelAndCanBeUndone) {
  Random random;
  for (int trial = 0; trial < Trials(400); ++trial) {
    const Owned<MillToolRecord> tool = RandomParametric(random);
    const double allowance = random.Real(-0.3, 1), side = kPi / 2 - tool->taperAngle * kRadiansPerDegree;
    Owned<MillToolRecord> grown, back;
    ASSERT_OK(MTOOL_CreateOffsetCopy(*tool, allowance, grown));
    // A negative allowance can use up the corner. Its arc then has no directions to compare, and
    // undoing the offset would not bring the corner back.
    const bool cornerLasts = tool->cornerRadius + allowance > 0;
    for (const double angle : {0.0, side, cornerLasts ? random.Real(0, side) : 0}) {
      // Each tool is measured from its own tip, and the grown tip lies lower by the allowance; the
      // cosine term brings both to one origin.
      ASSERT_NEAR(Reach(*grown, angle) + allowance * std::cos(angle), Reach(*tool, angle) + allowance, 1e-12);
    }
    ASSERT_NEAR(RadiusAt(*grown, grown->fluteLength), grown->topRadius, 1e-9);
    EXPECT_FALSE(MTOOL_Equal(*tool, *grown));
    if (!cornerLasts) continue;
    ASSERT_OK(MTOOL_CreateOffsetCopy(*grown, -allowance, back));
    EXPECT_EQ(back->shape, tool->shape);
    EXPECT_NEAR(back->topRadius, tool->topRadius, 1e-9);
  }
  Owned<MillToolRecord> none;
  EXPECT_EQ(MTOOL_CreateOffsetCopy(*ParseTool("ball:0.2"), -0.2, none), Status::NegativeTolerance);
}

TEST(MTOOL, GeneralShapesHaveTheirOutlines) {
  const struct {
    MillToolSpec spec;
    // Pairs of height and radius. The dovetail of radius 10 at 45 degrees has 10 - 2 = 8 at height
    // 2, and a ball of radius 5 has sqrt(25 - 9) = 4 at heights 2 and 8.
    std::vector<std::pair<double, double>> radiusByHeight;
  } cases[] = {
      {{.diameter = 40, .fluteLength = 8, .shape = Face, .shankDiameter = 16}, {{0, 20}, {7, 20}, {9, 20}}},
      {{.diameter = 3, .fluteLength = 8, .shape = Face, .shankDiameter = 6}, {{8, 1.5}, {9, 3}}},
      {{.diameter = 40, .fluteLength = 8, .taperAngle = 20, .shape = Face, .shankDiameter = 16}, {{7, 20}, {9, 20}}},
      {{.diameter = 20, .fluteLength = 6, .taperAngle = 45, .shape = Dovetail}, {{2, 8}, {30, 4}}},
      {{.diameter = 20, .cornerRadius = 1, .fluteLength = 6, .taperAngle = 30, .shape = Dovetail},
       {{1, 10}, {4, 9 + (2 - 3) / std::sqrt(3)}}},
      {{.diameter = 10, .cornerRadius = 5, .shape = Lollipop, .shankDiameter = 4}, {{2, 4}, {8, 4}, {12, 2}}},
      {{.diameter = 10, .cornerRadius = 5, .fluteLength = 7, .shape = Lollipop, .shankDiameter = 4}, {{2, 4}, {8, 4}}},
      {{.diameter = 10, .cornerRadius = 5, .shape = Lollipop, .shankDiameter = 10}, {{2, 4}, {8, 5}}},
      {{.diameter = 10, .cornerRadius = 2, .fluteLength = 3, .shape = Lollipop, .shankDiameter = 8}, {{2, 5}, {5, 4}}},
      {{.diameter = 10, .cornerRadius = 1, .fluteLength = 2, .shape = Lollipop, .shankDiameter = 4}, {{1, 5}, {3, 2}}}};
  for (const auto &[spec, radiusByHeight] : cases) {
    const Owned<MillToolRecord> tool = Make(spec);
    ExpectSoundOutline(*tool->outline, 0.12);
    for (const auto &[height, radius] : radiusByHeight) EXPECT_NEAR(RadiusAt(*tool, height), radius, 0.004) << height;
    ASSERT_OK(MTOOL_Rebuild(MTOOL_SpecOf(*tool), *tool));
    EXPECT_EQ(MTOOL_LargestRadius(*tool), spec.diameter / 2);
    double radius = 0;
    EXPECT_EQ(MTOOL_CutRadiusAtHeight(*MTOOL_Copy(*tool), 0, radius), Status::BadArgument);
  }
}

TEST(MTOOL, TheShankIsAsWideAsTypedFromTheTopOfTheFlutesUp) {
  const struct {
    MillToolSpec spec;
    // At 45 degrees the flutes widen to 3 + 20 = 23 at height 20. A shank of radius 10 does not
    // show behind that, while one of 25 does from just above; held says whether the shank is the
    // widest part there.
    double atTop, above;
    bool held;
  } cases[] = {{{.diameter = 6, .taperAngle = 45}, 23, 23, false},
               {{.diameter = 6, .taperAngle = 45, .shankDiameter = 20}, 23, 23, false},
               {{.diameter = 6, .taperAngle = 45, .shankDiameter = 50}, 23, 25, true},
               {{.diameter = 3, .cornerRadius = 1.5, .shankDiameter = 6}, 1.5, 3, true},
               {{.diameter = 3, .cornerRadius = 1, .shankDiameter = 2}, 1.5, 1.5, false}};
  for (const auto &[spec, atTop, above, held] : cases) {
    const Owned<MillToolRecord> tool = Make(spec);
    ExpectSoundOutline(*tool->outline, 0.12);
    EXPECT_NEAR(RadiusAt(*tool, 20), atTop, 1e-9);
    EXPECT_NEAR(RadiusAt(*tool, 21), above, 1e-9);
    EXPECT_EQ(MTOOL_IsShankWidest(*tool, 21), held);
    EXPECT_FALSE(MTOOL_IsShankWidest(*tool, 20));
  }
}

TEST(MTOOL, InsertsLeaveTheMiddleOpen) {
  for (const double corner : {0, 2}) {
    const auto tool = Make({.diameter = 20, .cornerRadius = corner, .inserts = true, .insertWidth = 2});
    ExpectSoundOutline(*tool->outline, 0.12);
    // The outline ends on the axis at height 2, the width of the insert, and not at the tip.
    EXPECT_TRUE(IsNear(trace_LastPosition(*tool->outline), {0, 0, 2}));
  }
}

TEST(MTOOL, UserProfileStandsUprightHoweverItWasDrawn) {
  const Vec3 shape[] = {{0, 0, 0}, {-1, 2, 0}, {-3, 2, 0}, {-3, 5, 0}, {0, 5, 0}};  // its first bend is hollow
  // The bits of variant mirror the profile, tilt it out of its plane, leave off its last point and
  // reverse it.
  for (int variant = 0; variant < 16; ++variant) {
    const double side = variant & 1 ? -1 : 1, tilt = variant & 2 ? 0.6 : 0;
    std::vector<Vec3> drawn;
    for (const Vec3 &p : std::span(shape, variant & 4 ? 4 : 5)) {
      drawn.push_back({side * p.x, 7 + p.y * std::cos(tilt), p.y * std::sin(tilt)});
    }
    if (variant & 8) std::ranges::reverse(drawn);
    // The drawn trace is gone after this statement, so the Rebuild below must work from what the
    // tool itself keeps.
    const auto tool = Make({.diameter = 12, .shape = UserDefined, .profile = trace_MakePolyline(drawn).get()});
    ASSERT_OK(MTOOL_Rebuild(MTOOL_SpecOf(*tool), *tool));
    ExpectSoundOutline(*tool->outline, 1e-9);
    // The half width of 3 is scaled to 6, and the heights with it: the first slope reaches radius
    // 2 at height 4, so height 2 gives 1.
    for (const auto &[height, radius] : {std::pair{2, 1}, {5, 6}, {9, 6}, {40, 6}}) {
      EXPECT_NEAR(RadiusAt(*tool, height), radius, 1e-9) << variant;
    }
  }
}

TEST(MTOOL, UserProfileMayBendInwards) {
  const Owned<Trace> cove = trace_MakePolyline(std::vector<Vec3>{{0, 0, 0}, {1, 0, 0}, {2.5, 3.5, 0}, {6, 5, 0}});
  // Marks the third point as the inside of an arc from the second to the fourth.
  cove->used.head->next->next->data.flags = kPointArcInterior;
  const auto tool = Make({.diameter = 12, .shape = UserDefined, .profile = cove.get()});
  ExpectSoundOutline(*tool->outline, 1e-9);
  EXPECT_NEAR(RadiusAt(*tool, 3.5), 2.5, 0.001);
}

TEST(MTOOL, WidthsOfCuts) {
  const auto ball = ParseTool("ball:10"), bull = ParseTool("bull:10:2"), flat = ParseTool("flat:10");
  EXPECT_NEAR(*MTOOL_CutWidthAtDepth(1, *ball), 6, 1e-12);
  // A negative depth counts as 0.001, which lies 4.999 from the centre.
  EXPECT_NEAR(*MTOOL_CutWidthAtDepth(-1, *ball), 2 * std::sqrt(25 - Square(4.999)), 1e-12);
  // The flat of 6 plus 2 * sqrt(4 - 1.6 * 1.6) = 2.4.
  EXPECT_NEAR(*MTOOL_CutWidthAtDepth(0.4, *bull), 8.4, 1e-12);
  EXPECT_NEAR(*MTOOL_CutWidthAtDepth(2, *bull), 9.99, 1e-12);
  EXPECT_NEAR(*MTOOL_CutWidthAtDepth(0, *flat), 9.99, 1e-12);
  EXPECT_NEAR(MTOOL_SphereCutWidthAtDepth(1, *flat), 6, 1e-12);
  // The flat tool counts as a ball of radius 5 here. Depth 9 is 4 past its centre and so as wide
  // as depth 1; depth 11 is beyond the ball.
  EXPECT_NEAR(MTOOL_BallWidthAtDepth(*flat, 9), 6, 1e-12);
  EXPECT_EQ(MTOOL_BallWidthAtDepth(*flat, 11), 0);
  EXPECT_NEAR(MTOOL_ProjectionStep(*ParseTool("taper:0:45", 20)), 5, 1e-12);
}

TEST(MTOOL, ParsesToolsForTestsAndLab) {
  EXPECT_EQ(ParseTool("taper:6:10:1")->shape, TaperCornerRadius);
  for (const char *bad : {"", "ball", "ball:", "ball:0", "ball:-1", "ball:3:1", "bull:4:3", "flat:3x", "saw:3"}) {
    EXPECT_FALSE(ParseTool(bad)) << bad;
  }
}

}  // namespace
