/*
 * Checks at which heights a part is cut, which curves count at a height, and what the ground
 * beside or inside a curve is. The level tests turn their results into plain lists of heights and
 * compare those. The ground tests put boxes or fans of triangles into a DropRig with a flat tool
 * and ask its projector or projection; the tool "flat:2" is 2 wide, so it reaches 1 to each side.
 */
#include <gmock/gmock.h>

#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/levels/LevelsFromPart.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

using Heights = std::vector<double>;

auto Are(const Heights &expected) { return testing::Pointwise(testing::DoubleNear(1e-9), expected); }

Heights HeightsOf(const ZLevels &levels) {
  Heights heights;
  for (const ZLevel &level : levels) heights.push_back(level.height);
  return heights;
}

// A refusal and a result without heights both come back empty, which is what Are({}) expects.
Heights Stepped(double top, double bottom, double step, const Heights &table = {}) {
  ElemArray<double> heights;
  return tah_ComputeStepHeights(top, bottom, step, table, heights) == Status::Ok ? heights.elements : Heights{};
}

Heights Levels(const StepDown &steps, const Heights &islandTops = {}) {
  ZLevels levels;
  return tah_ComputeStepDownLevels(steps, islandTops, levels) == Status::Ok ? HeightsOf(levels) : Heights{};
}

TEST(Levels, StepEquallyOrThroughATable) {
  // 10 in steps of at most 3 makes four equal ones of 2.5; the top itself is not listed.
  EXPECT_THAT(Stepped(10, 0, 3), Are({7.5, 5, 2.5, 0}));
  // In floating point 2.1 / 0.7 may come out a little above 3, which must not make a fourth step.
  EXPECT_THAT(Stepped(2.1, 0, 0.7), Are({1.4, 0.7, 0}));
  // With a table the steps stay full and start again at each of its heights: 7, then 6 instead of
  // 4, then 3, then 1 instead of 0, and last the bottom.
  EXPECT_THAT(Stepped(10, 0, 3, {6, 1}), Are({7, 6, 3, 1, 0}));
  EXPECT_THAT(Stepped(4, 4, 0), Are({4}));
  // These steps would never arrive, or in the case of 1e-9 would give 1e10 levels.
  for (const double step : {0.0, -1.0, 1e-9, std::nan("")}) EXPECT_THAT(Stepped(10, 0, step, {5}), Are({}));
}

// The heights of flats come out of other sums than those of the steps.
TEST(Levels, LieOnceWhereAFlatIsAtTheEndOfAStep) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const double top = random.Real(-50, 50), step = random.Real(0.1, 3), rounding = random.Magnitude(1e-15, 1e-7);
    const int steps = random.Int(1, 9);
    Heights flats;
    for (int i = 1; i <= steps; ++i) {
      if (random.Chance()) flats.push_back(top - i * step + random.Real(-rounding, rounding));
    }
    Heights expected;
    for (int i = 1; i <= steps; ++i) expected.push_back(top - i * step);
    if (flats.empty()) continue;
    // Pointwise also compares the lengths. As expected holds one height per step, a flat that
    // isn't merged with the step beside it fails by the count.
    ASSERT_THAT(Stepped(top, top - steps * step, step, flats), testing::Pointwise(testing::DoubleNear(1e-6), expected))
        << trial;
  }
}

TEST(Levels, RoughThenFinishAndClearTheTopsOfIslands) {
  // 10 is cut in four rough steps of 2.5, then 1 more in finishing steps of 0.5.
  EXPECT_THAT(Levels({0, 10, 3, 1, 0.5}), Are({-2.5, -5, -7.5, -10, -10.5, -11}));
  EXPECT_THAT(Levels({7, 0, 3}), Are({7}));
  // The tops at 1, 0 and -12 give no level, as they are not between 0 and -10. The others give one
  // 1e-5 above the top, and -4.9999905 also stands for the step at -5.
  EXPECT_THAT(Levels({0, 10, 5}, {1, 0, -5.0000005, -6, -12}), Are({-4.9999905, -5.99999, -10}));
  EXPECT_THAT(Levels({0, -1, 0.5}), Are({}));
  EXPECT_THAT(Levels({0, DBL_MAX, 1}), Are({}));
  // The depth of 0.8 is less than the 1 meant for finishing, so no rough step is left, and 0.8 in
  // steps of at most 0.5 makes two of 0.4.
  EXPECT_THAT(Levels(tah_StepDownTo(-0.8, {0, 99, 3, 1, 0.5})), Are({-0.4, -0.8}));
}

TEST(LevelCurves, AnIslandCountsUpToItsTop) {
  TraceList curves = ListOf(Circle({}, 50), Circle({-20, 0, -2}, 5), Circle({20, 0, -4}, 5));
  NestTree tree;
  tracenest_MakeNodes(curves, tree);
  tracenest_BuildTree(tree);
  EXPECT_THAT(tah_CollectLevelHeights(*tree.head).elements, Are({-2, -4}));
  // An island counts from its own height downwards: just above -2 there is the border alone, at -2
  // the first island joins it, and at -9 both are in.
  for (const auto &[height, count] : {std::pair{-2 + kAboveIsland, 1}, {-2, 2}, {-9, 3}}) {
    TraceList standing;
    tah_CollectListTraces(height, tree, standing);
    EXPECT_EQ(bslist_Count(standing), count);
  }
}

TEST(LevelCurves, OnlyTheWallsOfABorderAreKept) {
  const auto wallLengths = [](std::vector<std::uint32_t> flags) {
    const Owned<Trace> border = Polygon({{}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {0, 1, 0}});
    std::size_t i = 0;
    for (TracePoint &point : *border) point.flags = flags[i++ % flags.size()];
    TraceList walls;
    tah_SplitTraceAtFlaggedPoints(*border, walls);
    Heights lengths;
    for (const TraceListNode &wall : walls) lengths.push_back(trace_GetLength(*wall.trace));
    return lengths;
  };
  EXPECT_THAT(wallLengths({0}), Are({6}));
  EXPECT_THAT(wallLengths({2}), Are({}));
  // The three sides with a 2 at both ends are dropped. The others run from the fifth point across
  // the start to the second and must come back as one wall.
  EXPECT_THAT(wallLengths({1, 2, 2, 2, 2, 1}), Are({3}));
}

TEST(LevelsFromPart, TellSideDepthAndFlats) {
  // A round boss on a plate; the probe is as wide as it may be.
  Soup part = BoxSoup({{-30, -30, -8}, {30, 30, -5}}) + FanSoup(10, 0, 200);
  DropRig rig(part, *ParseTool("flat:2"));
  TraceList curves = ListOf(Circle({}, 10), Rectangle({-30, -30, 0}, {30, 30, 0}), Circle({20, 20, 0}, 3));
  const auto endsThere = [](const Trace &, GroundStep &) { return Status::Ok; };
  ASSERT_OK(tahzlevel_OrientRegions(false, 1, endsThere, *rig.projector, curves));
  const std::vector<const Trace *> traces = trace_TracesOf(curves);
  // Boss and plate have the material inside and are turned clockwise; the circle on the flat plate
  // has no step beside it and keeps its positive area.
  EXPECT_LT(SignedArea(*traces[0]), 0);
  EXPECT_LT(SignedArea(*traces[1]), 0);
  EXPECT_GT(SignedArea(*traces[2]), 0);

  // The depth comes from the part: 5 beside the boss and 8 at the edge of the plate. In steps of
  // at most 4 that makes two of 2.5 and two of 4.
  for (const auto &[curve, heights] : {std::pair{0, Heights{-2.5, -5}}, {1, {-4, -8}}}) {
    ZLevels levels;
    ASSERT_OK(tah_ComputeProfileStepDownLevels({.roughStep = 4}, 1, *traces[curve], {3, 6}, *rig.projector, levels));
    EXPECT_THAT(HeightsOf(levels), Are(heights));
  }
  // The flats at -5 and -8 come out raised by the 1 passed in and 1e-5 more.
  EXPECT_THAT(tah_CollectFlatHeights(0.01, *rig.geom, 0, 1).elements, Are({-3.99999, -6.99999}));
}

// A closed curve round a rib, whichever way it is drawn and however deep the ground lies behind the rib.
TEST(Ground, StepsUpToARibHoweverThin) {
  for (const double width : {0.3, 0.5, 1.0, 1.5, 4.0}) {
    for (const double behind : {-10, -5, -14}) {
      DropRig rig(BoxSoup({{-20, -20, -20}, {20, 0, -10}}) + BoxSoup({{-20, -1, -20}, {20, 20, behind}}) +
                      BoxSoup({{-15, 0, -20}, {15, width, 0}}),
                  *ParseTool("flat:2"));
      // Drawn counterclockwise, the curve has the rib on its left; reversing it must change the
      // side and nothing else.
      const Owned<Trace> around = Rectangle({-15, 0, 0}, {15, width, 0});
      GroundAcross across;
      ASSERT_OK(ground_LookAcross(*around, 1, *rig.projector, across));
      EXPECT_EQ(across.step, GroundStep::UpToTheLeft) << width << " " << behind;
      ring_Reverse(*around);
      ASSERT_OK(ground_LookAcross(*around, 1, *rig.projector, across));
      EXPECT_EQ(across.step, GroundStep::UpToTheRight) << width << " " << behind;
    }
  }
}

// Also where its teeth keep step with the places that are looked at, and where the far looks end between other teeth.
TEST(Ground, StepsUpToAToothedDisc) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const bool metric = random.Chance();
    const double unit = metric ? 1 : 1 / kMillimetresPerInch;
    bs_SetUnitTolerances(metric);
    const int teeth = random.Chance() ? 32 * random.Int(1, 4) : random.Int(8, 128);
    const double pitch = random.Real(1, 9) * unit, outer = teeth * pitch / kTwoPi,
                 inner = outer - random.Real(0.3, 0.7) * pitch;
    // A tooth takes at most 2 * 0.2 + 0.5 = 0.9 of a pitch, so the corners follow one another
    // round the disc and a gap is left before the next tooth.
    const double flank = random.Real(0.05, 0.2), top = random.Real(0.2, 0.5), start = random.Real(0, 1);
    std::vector<Vec3> corners;
    for (int tooth = 0; tooth < teeth; ++tooth) {
      for (const auto &[share, radius] :
           {std::pair{0.0, inner}, {flank, outer}, {flank + top, outer}, {2 * flank + top, inner}}) {
        const double angle = kTwoPi * (tooth + start + share) / teeth;
        corners.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
      }
    }
    Soup disc;
    for (std::size_t i = 0; i < corners.size(); ++i)
      disc.push_back({Vec3{}, corners[i], corners[(i + 1) % corners.size()]});
    const double probe = std::min(unit, pitch / 6);  // it fits between two teeth
    DropRig rig(disc, *ParseTool("flat:" + text_Fixed(2 * probe)));
    GroundAcross across;
    ASSERT_OK(ground_LookAcross(*Polygon(corners), unit, *rig.projector, across));
    EXPECT_EQ(across.step, GroundStep::UpToTheLeft)
        << teeth << " teeth, " << outer << " and " << inner << (metric ? " mm" : " inches");
  }
}

// A pin counts when it stands in the area, however near to its curves.
TEST(Ground, IsTheHighestInside) {
  constexpr double kMargin = 3, kProbe = 1, kOuter = 26, kIsland = 12, kInner = 7;
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const CoordFrame frame = random.FrameXY(2);
    const auto square = [&](double half) { return Moved(*Rectangle({-half, -half, 0}, {half, half, 0}), frame); };
    TraceList curves = ListOf(square(kOuter), square(kIsland), square(kInner));
    const NestTree tree = tah_NestOf(curves);
    const Vec3 pin = random.Point(30), local = ToLocal(frame, InXY(pin));
    // In the frame of the squares the larger coordinate tells how far out the pin is. room is its
    // distance to the nearest curve, negative on the island: at 10 it is min(16, -2) = -2, so the
    // pin doesn't count.
    const double away = std::max(std::abs(local.x), std::abs(local.y));
    const double room = away < kInner ? kInner - away : std::min(kOuter - away, away - kIsland);
    // Leaves out pins with a room between 0 and 2, so those that remain are at least 2 inside the
    // area or not in it.
    if (std::abs(room - kProbe) < kProbe) continue;
    DropRig rig(BoxSoup({{-50, -50, -9}, {50, 50, -5}}) +
                    BoxSoup({InXY(pin) - Vec3{0.01, 0.01, 6}, InXY(pin) + Vec3{0.01, 0.01, -1}}),
                *ParseTool("flat:2"));
    double height = 0;
    ASSERT_OK(ground_HighestInside(*tree.head, kMargin, *rig.projection, height));
    ASSERT_NEAR(height, room > kProbe ? -1 : -5, 1e-5) << local;
  }
}

// The land round a pocket doesn't count where the curve takes some of it in, unless that is all, as on a thin wall.
TEST(Ground, IsNotWhatGoesOnBeyondTheCurves) {
  for (const double land : {10.0, 0.1}) {
    Soup soup = BoxSoup({{-50, -50, -9}, {50, 50, -5}});
    // The curve runs on the land, 1.5 outside the pocket. With 10 of land beyond it the floor at
    // -5 is the answer; with 0.1 the land is a wall, and its top at 0 counts.
    const double inner = 20, outer = 21.5 + land;
    for (const double side : {-1.0, 1.0}) {
      const double from = std::min(side * inner, side * outer), to = std::max(side * inner, side * outer);
      soup = soup + BoxSoup({{from, -outer, -9}, {to, outer, 0}}) + BoxSoup({{-outer, from, -9}, {outer, to, 0}});
    }
    const DropRig rig(soup, *ParseTool("flat:2"));
    const Owned<Trace> curve = Rectangle({-21.5, -21.5, 0}, {21.5, 21.5, 0});
    NestNode region;
    region.boundary = curve.get();
    double height = 0;
    ASSERT_OK(ground_HighestInside(region, 3, *rig.projection, height));
    EXPECT_NEAR(height, land > 1 ? -5 : 0, 1e-5);
  }
}

TEST(Ground, CountsInTheMiddleWhereAnAreaIsNarrow) {
  DropRig rig(BoxSoup({{-50, -50, -9}, {50, 50, -5}}) + BoxSoup({{20, -1, -9}, {22, 1, -2}}), *ParseTool("flat:2"));
  // The block with its top at -2 stands at x 20 to 22 and y -1 to 1. The first three areas run
  // over it, one of them just 0.1 wide. The fourth stays 1.5 away, more than the tool reaches, and
  // the last lies off the plate, where -DBL_MAX says that no ground was found.
  const struct {
    Owned<Trace> area;
    double expected;
  } kCases[] = {
      {Rectangle({-40, -1, 0}, {40, 1, 0}), -2},
      {Rectangle({-40, -0.05, 0}, {40, 0.05, 0}), -2},
      {Polygon({{-40, -20, 0}, {0, -20, 0}, {0, -2, 0}, {40, -2, 0}, {40, 2, 0}, {0, 2, 0}, {-40, 20, 0}}), -2},
      {Rectangle({-40, 2.5, 0}, {40, 4, 0}), -5},
      {Rectangle({60, 0, 0}, {70, 10, 0}), -DBL_MAX}};
  for (const auto &[area, expected] : kCases) {
    NestNode region;
    region.boundary = area.get();
    double height = 0;
    ASSERT_OK(ground_HighestInside(region, 5, *rig.projection, height));
    EXPECT_EQ(height, expected) << trace_GetTightBox(*area).min;
  }
}

}  // namespace
