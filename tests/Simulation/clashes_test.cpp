/*
 * Checks which moves the simulation marks as clashes, and how clashes and the comparison with a
 * part colour the stock. The tests give a Rig tools and CL text, run the operations, and read the
 * marks back with ClashesOf or the colours with DrawnFacets. A tool clashes when it cuts in a
 * rapid; holder and shank clash when they touch material, and both are reported as the holder. Cut
 * and SimulateAndSave store the state that later operations start from, while simrun_Operation
 * alone only runs the moves.
 */
#include <map>

#include "Simulation/Rig.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"

namespace {

constexpr BoundingBox kBlock{{0, 0, 0}, {60, 14, 10}};

// Its holder of 8 begins 5 above the tip.
Owned<ToolEntry> ShortTool(const char *text) {
  Owned<ToolEntry> tool = ParseToolEntry(text);
  EXPECT_OK(MountInHolder({8, 20}, 5, *tool));
  return tool;
}

std::string TextOf(const std::vector<Clash> &clashes) {
  std::string text;
  for (const auto &[ofHolder, at] : clashes)
    text += text_Format("%s %g %g %g;", ofHolder ? "holder" : "tool", at.x, at.y, at.z);
  return text;
}

TEST(Clashes, AreMarkedOnTheirRecords) {
  const struct {
    // The block's top is at 10. A flat cutter of 3 at y -1.4 reaches 0.1 into the side at y 0.
    // With the tip at 4.9 the holder's face is at 9.9 and clashes, while at 5 it only rests on the
    // top, which is none. The first arc peaks at y -11.4 + 10 = -1.4, so the tool just reaches the
    // block; the second peaks at -3.9, where only the holder's radius of 4 does. The drill goes
    // 5.1 down from each point, so from 10 its tip ends at 4.9, but from 11 at 5.9.
    const char *tool, *text, *clashes;
  } kCases[] = {
      {"ball:3", "RAPID\nGOTO/-9,7,20\nGOTO/-9,7,9.9\nGOTO/70,8,9.9\nGOTO/70,8,20", "tool 70 8 9.9;"},
      {"flat:3", "RAPID\nGOTO/-9,-1.4,6\nGOTO/70,-1.4,6", "tool 70 -1.4 6;"},
      {"flat:3", "RAPID\nGOTO/-9,7,10\nGOTO/70,7,10", ""},
      {"flat:3", "GOTO/30,7,20\nGOTO/30,7,4.9\nGOTO/30,7,20", "holder 30 7 4.9;"},
      {"flat:3", "GOTO/30,7,20\nGOTO/30,7,5\nGOTO/40,7,5", ""},
      {"flat:3", "GOTO/30,7,20\nRAPID\nGOTO/30,7,4", "tool 30 7 4;holder 30 7 4;"},
      // Only the middles of these arcs reach the block.
      {"flat:3", "GOTO/40,-11.4,6\nRAPID\nCIRCLE/30,-11.4,6,0,0,1,10\nGOTO/20,-11.4,6", "tool 20 -11.4 6;"},
      {"flat:3", "GOTO/40,-13.9,2\nCIRCLE/30,-13.9,2,0,0,1,10\nGOTO/20,-13.9,2", "holder 20 -13.9 2;"},
      {"drill:3", "GOTO/10,7,20\nCYCLE/DRILL,5.1,MMPM,100,CLEAR,2\nGOTO/10,7,11\nGOTO/30,7,10\nGOTO/50,7,11\nCYCLE/OFF",
       "holder 30 7 10;"},
      {"ball:3",
       "GOTO/40,7,20\nGOTO/40,7,7\nCIRCLE/30,7,7,0,0,1,10\nGOTO/20,7,7\nRAPID\nCIRCLE/30,7,7,0,0,-1,10\nGOTO/40,7,7",
       ""},
  };
  Rig rig(kBlock);
  for (const auto &[tool, text, clashes] : kCases) {
    MopRecord &op = rig.Add(ShortTool(tool), text);
    SimOutcome outcome;
    ASSERT_OK(simrun_Operation(rig.Job(), op, outcome));
    EXPECT_EQ(TextOf(ClashesOf(op)), clashes) << text;
  }
}

// As after a failure: its last cuts are made when the next one looks at the stock, and their records may be gone by
// then.
TEST(Clashes, ARunThatIsGivenUpLeavesNoneToTheNext) {
  Rig rig(kBlock);
  MopRecord &first = rig.Add(ShortTool("flat:3"), "RAPID\nGOTO/-9,7,4\nGOTO/70,7,4");
  const OperationSelection all = mop_SelectAll(rig.ring);
  Owned<ClStepper> stepper;
  SimOutcome outcome;
  sim_Start(all, 1, stepper);
  ASSERT_OK(simrun_Enter(rig.Job(), *stepper, outcome));
  ASSERT_OK(simrun_Step(*stepper, outcome));
  // The run was entered and took one step, so cuts may still be pending. With the records gone,
  // marking a clash on them later would write to freed memory.
  first.toolpath.reset();
  MopRecord &next = rig.Add(ShortTool("flat:3"), "GOTO/30,7,20\nGOTO/30,7,5");
  ASSERT_OK(simrun_Operation(rig.Job(), next, outcome));
  EXPECT_EQ(TextOf(ClashesOf(next)), "");
  // What may be missing is a single plunge, 3 wide and 5 deep: 8400 - 35.3 is about 8364.7.
  EXPECT_NEAR(rig.Volume(), 60 * 14 * 10 - kPi / 4 * 9 * 5, 1) << "the cut that was given up is gone too";
}

TEST(Clashes, AreRedAndGoWhenTheStockIsOutOfTheWay) {
  Rig rig(kBlock);
  const std::string across = Gotos({{20, -9, 9}, {22, 20, 9}});
  // Both follow the same path, 1 deep. The rapid is first run alone and meets the full stock;
  // after the feed has cut the slot there is nothing left for it to touch, so its earlier mark and
  // the red must go.
  MopRecord &feed = rig.Add(ParseToolEntry("flat:4"), across),
            &rapid = rig.Add(ParseToolEntry("flat:4"), "RAPID\n" + across);
  const auto isRed = [](const StockFacet &facet) { return facet.color == RgbColor{255, 0, 0}; };
  SimOutcome outcome;
  ASSERT_OK(SimulateAndSave(rig.Job(), rapid, outcome));
  EXPECT_EQ(ClashesOf(rapid).size(), 1u);
  EXPECT_TRUE(std::ranges::any_of(DrawnFacets(*rig.stock), isRed));

  for (MopRecord *op : {&feed, &rapid}) ASSERT_OK(SimulateAndSave(rig.Job(), *op, outcome));
  EXPECT_TRUE(ClashesOf(rapid).empty());
  EXPECT_FALSE(std::ranges::any_of(DrawnFacets(*rig.stock), isRed));
}

// However it gets there, and each operation that comes there clashes anew.
TEST(Clashes, WhatHolderAndShankTouchStays) {
  Random random;
  for (const ModelChoice choice : {ModelChoice::Voxel, ModelChoice::Polygonal}) {
    Rig held(kBlock, choice), bare(kBlock, choice);
    for (int k = 0; k < Trials(20); ++k) {
      // The holder begins 6 above the tip, so between 6 and 10, where it can reach into the block.
      // Adding 30 lifts the tool clear of it at both ends.
      const Vec3 from{random.Real(0, 60), random.Real(0, 14), random.Real(0, 4)}, way = random.Point(20);
      const std::string moves = Gotos({from + kAxisZ * 30, from, from + InXY(way), from + kAxisZ * 30});
      std::string clashes;
      // The second pass repeats the same moves. The flutes find their cut empty by then, but what
      // the holder and shank touched must still be there and give the same clashes.
      for (const bool again : {false, true}) {
        Owned<ToolEntry> tool = ParseToolEntry("flat:3", 4);
        ASSERT_OK(GiveShank(6, 6, *tool->mill));
        ASSERT_OK(MountInHolder({12, 20}, 6, *tool));
        held.Cut(std::move(tool), moves);
        bare.Cut(ParseToolEntry("flat:3", 4), moves);
        const std::string now = TextOf(ClashesOf(*held.ring.back()));
        EXPECT_TRUE(!again || now == clashes) << now << clashes << moves;
        clashes = now;
      }
    }
    // Both rigs make the same cuts, so the volumes have to agree exactly, not just nearly.
    EXPECT_TRUE(held.Volume() == bare.Volume());
  }
}

double RedArea(const Rig &rig) {
  double area = 0;
  for (const auto &[corners, normal, colour] : DrawnFacets(*rig.stock)) {
    if (colour == RgbColor{255, 0, 0})
      area += tri_Area({Widened(corners[0]), Widened(corners[1]), Widened(corners[2])});
  }
  return area;
}

// A short one finds nearly all that its holder touches in its colour already.
TEST(Clashes, ManyShortMovesTouchWhatALongOneDoes) {
  Random random;
  Rig whole(kBlock), pieces(kBlock);
  double most = 0;
  for (int k = 0; k < Trials(8); ++k) {
    const double height = k == 0 ? 0 : random.Real(0, 6);  // the first holder runs in the block
    const Vec3 from{random.Real(0, 60), random.Real(0, 14), height}, way = InXY(random.Point(20));
    std::vector<Vec3> points;
    // The same straight way is cut once as a single move and once in 10 to 60 pieces, each time in
    // the rig kept for that.
    for (const int count : {1, random.Int(10, 60)}) {
      points = {from + kAxisZ * 30, from};
      for (int piece = 1; piece <= count; ++piece) points.push_back(from + way * piece / count);
      Owned<ToolEntry> tool = ParseToolEntry("bull:3:1");
      ASSERT_OK(MountInHolder({12, 20}, 5, *tool));
      (count == 1 ? whole : pieces).Cut(std::move(tool), Gotos(points));
    }
    const auto clashes = [](const Rig &rig) { return !ClashesOf(*rig.ring.back()).empty(); };
    // More records can be marked in the divided path, so only whether there is a clash is
    // compared, not how many.
    EXPECT_EQ(clashes(whole), clashes(pieces)) << Gotos(points);
    const double red = RedArea(whole);
    EXPECT_NEAR(RedArea(pieces), red, 0.01 * red + 0.5) << Gotos(points);
    most = std::max(most, red);
  }
  // Without this the test would also pass if nothing had ever been coloured.
  EXPECT_GT(most, 100);
  EXPECT_NEAR(pieces.Volume(), whole.Volume(), 1);
}

TEST(Clashes, GoingBackThroughACutIsNone) {
  Random random;
  Rig rig(kBlock);
  for (const char *tool : {"flat:3", "ball:2", "bull:4:1", "taper:0:20", "drill:3"}) {
    CoordFrame frame{{random.Real(10, 50), 7, 8}};
    if (random.Chance()) {
      ASSERT_OK(bs_FrameFromNormal(kAxisZ + random.Point(0.6), frame.axes));
    }
    std::vector<Vec3> points;
    for (int k = 0; k < 2 + Trials(20); ++k) points.push_back(random.Point(4));
    // The text must be made before the points are reversed. Both ways print the same digits, so
    // the rapid runs back exactly through its own cut.
    const std::string there = Gotos(points);
    std::ranges::reverse(points);
    ASSERT_EQ(rig.Cut(ParseToolEntry(tool), there + "RAPID\n" + Gotos(points), frame), SimOutcome::Finished);
    EXPECT_EQ(TextOf(ClashesOf(*rig.ring.back())), "") << tool;
  }
}

// At a feed too, but not where it follows its own flutes along a wall.
TEST(Clashes, TheShankOnlyMayFollowItsFlutes) {
  const struct {
    double shank;
    // In the first case each level goes 2 deeper beside the same wall, and the shank of 3 follows
    // the cutter of 3. The second goes 6 deep at once, so the shank meets material that was never
    // cut. In the third the shank of 5 is wider than the slot and clashes at the second level.
    const char *text, *clashes;
  } kCases[] = {
      {3, "GOTO/-9,2,8\nGOTO/70,2,8\nGOTO/70,2,6\nGOTO/-9,2,6\nGOTO/-9,2,4\nGOTO/70,2,4", ""},
      {3, "GOTO/-9,7,4\nGOTO/70,7,4", "holder 70 7 4;"},
      {5, "GOTO/-9,12,8\nGOTO/70,12,8\nGOTO/70,12,6\nGOTO/-9,12,6", "holder -9 12 6;"},
  };
  for (const ModelChoice choice : {ModelChoice::Voxel, ModelChoice::Polygonal}) {
    Rig rig(kBlock, choice);
    for (const auto &[shank, text, clashes] : kCases) {
      Owned<ToolEntry> tool = ParseToolEntry("flat:3", 3);
      ASSERT_OK(GiveShank(shank, 40, *tool->mill));
      MopRecord &op = rig.Add(std::move(tool), text);
      SimOutcome outcome;
      ASSERT_OK(simrun_Operation(rig.Job(), op, outcome));
      EXPECT_EQ(TextOf(ClashesOf(op)), clashes) << text;
    }
  }
}

// Each level may cut a wall anywhere within the tolerance of its operation.
TEST(Clashes, AShankAsWideAsItsFlutesHasTheToleranceAsPlay) {
  constexpr double kTolerance = 0.1;
  Random random;
  Rig rig(kBlock);
  for (int k = 0; k < Trials(20); ++k) {
    const bool isClash = random.Chance();
    // The lower level is shifted 0 to 0.1 further into the wall for a fit, or 0.15 to 0.3 for a
    // clash. The shank is at most 0.01 narrower on each side, so even a shift of 0.15 leaves it
    // 0.14 into the wall, beyond the play of 0.1.
    const double in = 2 + (isClash ? random.Real(1.5, 3) : random.Real(0, 1)) * kTolerance;
    Owned<ToolEntry> tool = ParseToolEntry("flat:3", 3);
    ASSERT_OK(GiveShank(3 - random.Real(0, 0.02), 40, *tool->mill));
    MopRecord &op = rig.Add(std::move(tool), Gotos({{-9, 2, 8}, {70, 2, 8}, {70, in, 5}, {-9, in, 5}}));
    op.strategy = MopStrategy{.cut = {.intol = kTolerance, .outtol = kTolerance}};
    SimOutcome outcome;
    ASSERT_OK(simrun_Operation(rig.Job(), op, outcome));
    EXPECT_EQ(ClashesOf(op).size(), isClash ? 1u : 0u) << in;
  }
}

// Slots right across, whose floors lie in one band each.
TEST(Comparison, SortsTheSurfaceIntoBands) {
  constexpr double kTop = 9;
  const Soup closed = BoxSoup({{-5, -5, -5}, {65, 19, kTop}});
  const Soup open{{{{-5, -5, kTop}, {65, -5, kTop}, {65, 19, kTop}}},
                  {{{-5, -5, kTop}, {65, 19, kTop}, {-5, 19, kTop}}}};
  Rig rig(kBlock);
  // Measured from the part's top at 9. With a tolerance of 0.3 they fall in the red, orange, green
  // and cyan bands in turn: -0.31 is just past the tolerance, and 0.09 and 0.11 lie on either side
  // of a band's limit.
  const double floors[] = {-0.31, -0.2, 0.09, 0.11};
  for (int k = 0; k < 4; ++k)
    rig.Cut(ParseToolEntry("flat:8"),
            Gotos({{8 + 12.0 * k, -9, kTop + floors[k]}, {8 + 12.0 * k, 23, kTop + floors[k]}}));
  const Facets before = DrawnFacets(*rig.stock);

  // For the closed part the red area is the first slot's floor of 112, the bottom of 840 and the
  // sides, with an outline of 148 and a height of 8.7: about 2240 in all. For the open one it is
  // the 112 alone.
  for (const Soup &part : {closed, open}) {
    BandAreas areas;
    ASSERT_OK(MeasureBands(0.3, *GeomOf(part), *rig.stock, areas));
    std::map<RgbColor, double, decltype([](RgbColor a, RgbColor b) { return bs_RgbToColor(a) < bs_RgbToColor(b); })>
        flats;
    for (const auto &[corners, normal, colour] : DrawnFacets(*rig.stock)) {
      // Only faces that look up are counted, so slot walls and the stock's sides do not add to the
      // floors.
      if (normal.z > 0.99) flats[colour] += tri_Area({Widened(corners[0]), Widened(corners[1]), Widened(corners[2])});
    }
    for (const RgbColor colour : {RgbColor{255, 0, 0}, {255, 128, 0}, {0, 255, 0}, {0, 255, 255}})
      EXPECT_NEAR(flats[colour], 8 * 14, 1);
    // The stock's sides and bottom lie deep in the closed part, but an open one has no such depth.
    EXPECT_NEAR(areas[0], part == open ? 8 * 14 : 8 * 14 + 60 * 14 + 148 * (kTop - 0.3), 20);
  }

  MWInterface_EndCompare(rig.Model());
  EXPECT_TRUE(std::ranges::equal(DrawnFacets(*rig.stock), before, {}, &StockFacet::color, &StockFacet::color));
  EXPECT_EQ(MWInterface_Compare(0, *GeomOf(open), *rig.stock), Status::SimulationFailed);
}

}  // namespace
