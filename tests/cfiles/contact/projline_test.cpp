/*
 * Projects lines and passes onto a part and checks the positions that come back: their spacing,
 * the pairs that bracket a change of contact, and the rim where the tool leaves the part. A rig
 * returns the positions of a line in order, so neighbours can be compared and their midpoint
 * tested. A pass takes points from a source, projects line after line and hands the positions to
 * an output. Expected values come from simple solids, or from brute-force drops where a wide shank
 * holds the tool up.
 */
#include "cfiles/base/host/display.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/contact/projection/projpass.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 0.01;
// A floor at 0, and from x = 20 on one at 5.
const Soup kStep = BoxSoup({{0, 0, -1}, {40, 40, 0}}) + BoxSoup({{20, 0, 0}, {40, 40, 5}});

int CountOf(ContactClass contactClass, const ElemArray<ToolPosition> &positions) {
  return std::ranges::count(positions, contactClass, &ToolPosition::contactClass);
}

TEST(Line, KeepsTheCentreOfABallOnTheSphereAboutAHemisphere) {
  constexpr double kFacetSag = 0.005;
  // A ball of radius 5 resting on a sphere of 20 has its centre 25 from the middle, less the
  // little by which flat facets lie inside the sphere.
  DropRig rig(HemisphereSoup(20, 25'000), *ParseTool("ball:10"));
  Random random;
  for (int line = 0; line < 30; ++line) {
    const CoordFrame frame = random.FrameXY(0);
    const double y = random.Real(0, 24);
    const ElemArray<ToolPosition> &all = rig.Project(ToWorld(frame, {-30, y, 0}), ToWorld(frame, {30, y, 0}));
    EXPECT_LT(all.size(), 400);
    for (int i = 1; i < all.size(); ++i) {
      // Within the sag of the rim the ball may touch or miss, so there `valid` is not judged.
      if (std::abs(LengthXY(all[i].query) - 25) > kFacetSag) {
        ASSERT_EQ(all[i].valid, LengthXY(all[i].query) < 25);
      }
      if (!all[i].valid || !all[i - 1].valid) continue;
      ASSERT_NEAR(Length(all[i].tip + kAxisZ * 5), 25, kFacetSag);
      ASSERT_NEAR(Length(Midpoint(all[i - 1].tip, all[i].tip) + kAxisZ * 5), 25, kTolerance + kFacetSag);
    }
  }
}

TEST(Line, TakesOnlyItsStepsOnALevelFaceEvenBesideAWall) {
  DropRig rig(kStep, *ParseTool("flat:6"));
  // Steps of the tool's radius, 3, lead from 4 to 34 in 11 positions, and the end at 35 is the
  // twelfth.
  EXPECT_EQ(rig.Project({5, 4, 9}, {5, 35, 9}).size(), 12);
  EXPECT_EQ(rig.positions[1].tip, (Vec3{5, 7, 0}));
  EXPECT_EQ(rig.Project({5, 4, 0}, {5, 5, 0}).size(), 3);
  EXPECT_EQ(rig.Project({17 - 1e-9, 4, 0}, {17 - 1e-9, 35, 0}).size(), 12);
  ASSERT_EQ(rig.Project({25, 4, 0}, {25, 4, 0}).size(), 2);
  EXPECT_EQ(TipHeightOf(rig.positions[1]), 5);
}

TEST(Line, BracketsAStepWithOnePair) {
  DropRig rig(kStep, *ParseTool("flat:6"));
  // Moved either way, the tool of radius 3 meets the wall at x = 20 when its axis is at 17, and
  // the tip jumps by 5.
  for (const auto &[from, to] : {std::pair{4.3, 33.0}, {33.3, 4.0}}) {
    const ElemArray<ToolPosition> &all = rig.Project({from, 9, 0}, {to, 9, 0});
    ASSERT_EQ(CountOf(ContactClass::BeforeChange, all), 1);
    ASSERT_EQ(CountOf(ContactClass::AfterChange, all), 1);
    const ToolPosition *pair = std::ranges::find(all, ContactClass::BeforeChange, &ToolPosition::contactClass);
    EXPECT_TRUE(proj_IsKindPairClose(pair[0], pair[1], kTolerance));
    EXPECT_NEAR(pair[0].tip.x, 17, kTolerance);
    EXPECT_EQ(std::abs(pair[1].tip.z - pair[0].tip.z), 5);
  }
}

TEST(Line, MarksAValleyButNotARidge) {
  for (const int sign : {1, -1}) {
    DropRig rig(HeightFieldSoup(40, 2, [&](double x, double) { return sign * std::abs(x - 20); }),
                *ParseTool("ball:6"));
    // In a valley the contact jumps from one flank to the other; over a ridge the ball rolls about
    // the edge. So one pair is expected for sign 1 and none for -1.
    EXPECT_EQ(CountOf(ContactClass::BeforeChange, rig.Project({8.3, 9, 0}, {31, 9, 0})), sign > 0);
  }
}

TEST(Line, FindsWhereTheToolLeavesThePartOrChangesFloors) {
  DropRig rig(kStep, *ParseTool("flat:6"));
  const ElemArray<ToolPosition> &all = rig.Project({-10.3, 9, 0}, {30, 9, 0});
  const ToolPosition *first = std::ranges::find(all, true, &ToolPosition::valid);
  EXPECT_NEAR(first[0].query.x, -3, kTolerance / 4);
  EXPECT_NEAR(first[-1].query.x, -3, kTolerance / 4);

  LineProjector &line = *rig.projector;
  ToolPosition a = rig.At({5, 9, 0}), b = rig.At({30, 9, 0});
  EXPECT_TRUE(IsNear(proj_FindPartBoundary(LineEnd::Start, 1e-4, line, a)->tip, {-3, 9, 0}, 1e-4));
  EXPECT_FALSE(proj_FindPartBoundary(LineEnd::End, 1e-4, line, a));
  EXPECT_FALSE(proj_BisectLine(
      1e-4, line, [](auto &, auto &) { return false; }, a, b));
  // a and b start at heights 0 and 5 and are moved together in place, until they stand close on
  // both sides of the jump at 17.
  ASSERT_TRUE(proj_BisectLine(
      1e-4, line, [](auto &p, auto &q) { return p.tip.z != q.tip.z; }, a, b));
  EXPECT_TRUE(IsNear(a.tip, {17, 9, 0}, 1e-4));
  EXPECT_TRUE(IsNear(b.tip, {17, 9, 5}, 1e-4));
}

TEST(Line, FindsThePartsRimWithinACoarseToleranceToo) {
  constexpr double kCoarse = 5;
  DropRig rig(BoxSoup({{0, 0, 0}, {500, 500, 50}}), *ParseTool("flat:200"), {kCoarse, kCoarse});
  const ElemArray<ToolPosition> &all = rig.Project({-299, 9, 0}, {300, 9, 0});
  const ToolPosition *first = std::ranges::find(all, true, &ToolPosition::valid);
  EXPECT_LE(Distance(first[-1].query, first[0].query), kCoarse);
}

TEST(Line, WithStockIsThatOfTheGrownToolRaised) {
  Random random;
  const Soup posts = PostsSoup(random, 20, 60) + BoxSoup({{-20, -20, -1}, {20, 20, 0}});
  // Stock of 0.5 grows the flat tool from 6 to 7 and rounds its rim by 0.5; the tip of the grown
  // shape lies 0.5 lower.
  DropRig withStock(posts, *ParseTool("flat:6"), {kTolerance, kTolerance, 0.5}), grown(posts, *ParseTool("bull:7:0.5"));
  for (int line = 0; line < 50; ++line) {
    const Vec3 from = random.Point(20), to = random.Point(20);
    ASSERT_EQ(withStock.Project(from, to).size(), grown.Project(from, to).size());
    for (int i = 0; i < grown.positions.size(); ++i) {
      ASSERT_TRUE(IsNear(withStock.positions[i].tip, grown.positions[i].tip + kAxisZ * 0.5, 1e-6));
    }
  }
}

// Flutes and shank, each dropped alone. What the rim only just touches may count or not.
struct WideTool {
  WideTool(const MillToolRecord &tool, const Soup &part)
      : flutes(tool, part),
        shank(*ParseTool(text_Format("flat:%.17g", tool.shankDiameter)), part),
        height(tool.fluteLength) {}

  // The shank's end stands a flute length above the tip, so its drop is lowered by that. Whichever
  // of the two meets nothing counts as -DBL_MAX and loses to the other.
  double TipAt(const Vec3 &place, double wider) const {
    const double ofShank = shank.TipAt(place, wider).value_or(-DBL_MAX) - height;
    return std::max(flutes.TipAt(place, wider).value_or(-DBL_MAX), ofShank);
  }

  BruteForceDrop flutes, shank;
  double height;
};

TEST(Line, RestsOnAWiderShankWhereThatTouchesFirst) {
  Random random;
  int held = 0;
  for (int trial = 0; trial < Trials(3 * kHardPartCount) && !HasFailure(); ++trial) {
    const Soup part = HardPart(trial, random);
    const char *text = std::array{"flat:3", "ball:4", "bull:5:1", "taper:2:10:0.5"}[random.Int(0, 3)];
    const Owned<MillToolRecord> tool = ParseTool(text, random.Real(2, 8));
    ASSERT_OK(GiveShank(random.Real(6, 12), 50, *tool));
    SCOPED_TRACE(text_Format("part %d, %s, flutes %g, shank %g", trial, text, tool->fluteLength, tool->shankDiameter));
    const WideTool wide(*tool, part);
    DropRig rig(part, *tool);
    for (int line = 0; line < 20; ++line) {
      const Vec3 from = random.Point(25), to = random.Point(25);
      const ElemArray<ToolPosition> &all = rig.Project(from, to);
      for (int i = 0; i < all.size(); ++i) {
        // Thinning and widening the tool by the doubt about its rim gives the lowest and the
        // highest tip that count as right.
        const double least = wide.TipAt(all[i].query, -kRimDoubt), most = wide.TipAt(all[i].query, kRimDoubt);
        if (least <= rig.geom->box.min.z + 1e-5) continue;  // no pass goes there
        ASSERT_TRUE(all[i].valid);
        held += all[i].heldUp > 0;
        ASSERT_GE(all[i].tip.z, least - 1e-5) << all[i].query;
        ASSERT_LE(all[i].tip.z, most + 1e-5) << all[i].query;
        if (i == 0 || !all[i - 1].valid || all[i - 1].tip.z < rig.geom->box.min.z) continue;
        const Vec3 middle = Midpoint(all[i - 1].tip, all[i].tip);
        // A straight move between neighbours may cut in a little: the midpoint is held against a
        // tool thinner by two tolerances, with two more allowed in height.
        ASSERT_GE(middle.z, wide.TipAt(middle, -2 * kTolerance) - 2 * kTolerance) << middle;
      }
    }
  }
  EXPECT_GT(held, 0);
}

TEST(Line, RefusesWhatIsNoLine) {
  DropRig rig(kStep, *ParseTool("flat:6"));
  proj_SetLine({}, {NAN, 0, 0}, *rig.projector);
  EXPECT_EQ(proj_ProjectLine(*rig.projector), Status::BadArgument);
  EXPECT_FALSE(DropRig(geom_Create(true, GeomSource::Built), *ParseTool("flat:6")).Drop({}).valid);
}

// The closure counts what it has given and returns false along with the last point, which is still
// filled in. It needs at least one point.
PassSource SourceOf(std::vector<PassPoint> points) {
  return [points, taken = std::size_t{0}](PassPoint &next) mutable {
    next = points[taken++];
    return taken < points.size();
  };
}

TEST(Pass, JoinsItsLinesAndKeepsAboveAFloor) {
  DropRig rig(kStep, *ParseTool("flat:6"));
  int drawn = 0;
  host_Table().display.drawTempLine = [&](DisplayColor, const Vec3 &, const Vec3 &) { ++drawn; };
  ElemArray<ToolPosition> positions;
  Owned<PassProjector> pass;
  const PassSource source =
      SourceOf({{{5, 5, 9}}, {{5, 11, -2}}, {{5, 11, 7}, true}, {{11, 11, 2}, true}, {{11, 17, 9}}});
  ASSERT_OK(proj_CreatePassProjector(*rig.projection, source, proj_AppendTo(positions), pass));
  ASSERT_OK(proj_RunPass(*pass));
  // Each of the three lines gives three positions, so shared ends come twice. At (11, 11) the line
  // that ends there is held up at 2, while the next one starts on the floor at 0.
  const Vec3 tips[] = {{5, 5, 0},   {5, 8, 0},   {5, 11, 0},  {5, 11, 0}, {8, 11, 0},
                       {11, 11, 2}, {11, 11, 0}, {11, 14, 0}, {11, 17, 0}};
  ASSERT_EQ(positions.size(), std::ssize(tips));
  for (int i = 0; i < positions.size(); ++i) EXPECT_TRUE(IsNear(positions[i].tip, tips[i])) << i;
  // Two strokes within each of the three lines, and none where one line joins the next.
  EXPECT_EQ(drawn, 6);

  array_Clear(positions);
  proj_SetPassSource(SourceOf({{{5, 5, 0}}}), *pass);
  ASSERT_OK(proj_RunPass(*pass));
  EXPECT_TRUE(positions.empty());

  proj_SetPassSource(source, *pass);
  pass->output = [](const ToolPosition &) { return Status::DiskFull; };
  EXPECT_EQ(proj_RunPass(*pass), Status::DiskFull);
}

}  // namespace
