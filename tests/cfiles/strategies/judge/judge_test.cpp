// The judge is judged by cuts whose faults are known.
#include "cfiles/strategies/judge/Compensation.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/strategies/judge/Shape.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Joins the points by straight moves, one fewer than there are points. A feed of 0 makes them
// rapids.
std::vector<Move> Through(const std::vector<Vec3> &points, double feed = 600) {
  std::vector<Move> moves;
  for (std::size_t i = 1; i < points.size(); ++i) moves.push_back({{points[i - 1], points[i]}, feed});
  return moves;
}

const BoundingBox kStock{{-20, -20, -10}, {20, 20, 0}};

// The volume taken is the tool's cross-section at depth 3 times the length of the groove within
// the stock.
TEST(Needles, LoseWhatAGrooveHolds) {
  // The full rectangle is 6 * 3 = 18. The bull loses two corners of 1 - pi/4 each, which leaves 16
  // + pi/2; the taper is a triangle 6 wide and 3 deep, so 9; the drill loses 5.408 beside its
  // point.
  const std::pair<const char *, double> kSections[] = {
      {"flat:6", 18}, {"ball:6", 4.5 * kPi}, {"bull:6:1", 16 + kPi / 2}, {"taper:0:45", 9}, {"drill:6", 18 - 5.408}};
  for (const auto &[tool, section] : kSections) {
    Needles stock(kStock, 0.1);
    Measures measures =
        CutAndMeasure(Cutter(*ParseToolEntry(tool)), Through({{-40, -10, -3}, {40, 10, -3}}), 0.01, stock);
    // The line starts and ends outside the stock, so the tool's round ends do not count. It
    // crosses 40 in x while it rises 10 in y, hence the hypotenuse.
    EXPECT_NEAR(measures["volume"].value, section * std::hypot(40, 10), section * 0.2) << tool;
  }
}

// Checks the results for a whole stretch against the tool standing at 2001 places along it.
TEST(Cutter, CutsOnASlopeAsInSmallSteps) {
  Random random;
  for (const char *tool : {"flat:6", "ball:6", "bull:6:1", "taper:2:20:0.5"}) {
    const Cutter cutter(*ParseToolEntry(tool, 10));
    for (int trial = 0; trial < Trials(200); ++trial) {
      const Stretch way{random.Point(3), random.Point(3)};
      const Vec3 needle = random.Point(4);
      // The height starts at the needle's own top, as a cut can only lower it. The depth starts at
      // minus infinity, as a tool that stays clear can give a negative one.
      double height = needle.z, depth = -HUGE_VAL;
      for (int i = 0; i <= 2000; ++i) {
        const Vec3 tip = Lerp(way.from, way.to, i / 2000.0);
        height = std::min(height, cutter.Lowers({tip, tip}, needle));
        depth = std::max(depth, cutter.DepthAlong({tip, tip}, needle));
      }
      EXPECT_NEAR(cutter.Lowers(way, needle), height, 0.02) << tool;
      EXPECT_NEAR(cutter.DepthAlong(way, needle), depth, 0.005) << tool;
    }
  }
}

// The cuts share one stock and build on each other, so their order matters.
TEST(Cutting, TellsRampsSlotsClimbingAndRapids) {
  const Cutter cutter(*ParseToolEntry("flat:6"));
  Needles stock(kStock, 0.2);
  // Going down 2 over a length of 2 makes 45 degrees. What follows is a slot in full stock, 6 wide
  // from y = -3 to 3.
  Measures first = CutAndMeasure(cutter, Through({{-15, 0, 0}, {-13, 0, -2}, {15, 0, -2}}), 0.01, stock);
  EXPECT_NEAR(first["steepest"].value, 45, 1e-6);
  EXPECT_EQ(first["ramps"].value, 1);
  EXPECT_GT(first["slot"].value, 0.9);
  EXPECT_NEAR(first["middle"].value, 2, 1e-6);
  // This widens the slot to y = -5. Going towards +x the stock is on the right, which is climbing;
  // the next cut has it on the left and widens the slot to y = 5.
  Measures beside = CutAndMeasure(cutter, Through({{-13, -2, -2}, {15, -2, -2}}), 0.01, stock);
  EXPECT_EQ(beside["climb"].value, 1);
  EXPECT_EQ(beside["middle"].value, 0);
  EXPECT_EQ(CutAndMeasure(cutter, Through({{-13, 2, -2}, {15, 2, -2}}), 0.01, stock)["climb"].value, 0);
  // The rapid stays within what has been cleared, from y = -5 to 5.
  EXPECT_EQ(CutAndMeasure(cutter, Through({{15, 2, -2}, {-13, 0, -2}}, 0), 0.01, stock)["rapid"].value, 0);
  // At y = 2.3 the side of the tool reaches 5.3, which is 0.3 into the wall left at 5.
  EXPECT_NEAR(CutAndMeasure(cutter, Through({{-13, 2.3, -2}, {15, 2.3, -2}}, 0), 0.01, stock)["rapid"].value, 0.3,
              0.01);
}

// A row of 20 needles, one to a unit, shows what a tool touches as it comes straight down to -4.
// One needle counts as a sliver: it shows in `deepest` but not in `deepcut`. With 2 of flutes the
// shank starts at -2 and reaches 2 farther than the flutes, so beside the stock it alone goes in,
// 2 deep, and the descent does not count as steep.
TEST(Cutting, TellsSliversAndTheShankFromCuts) {
  const BoundingBox oneRow{{0, 0, -10}, {20, 1, 0}};
  const struct {
    const char *tool;
    double inStock;  // as the tool comes down at the end of the row, its side is so far in
    double deepest, deepcut, steepest;
  } kCases[] = {{"flat:6", 1, 4, 0, 90},
                {"flat:6", 2, 4, 4, 90},
                {"flat:6 flutes 2 shank 10", 0, 2, 2, 0},
                {"flat:6 flutes 2 shank 10", 2, 4, 4, 90}};
  for (const auto &[tool, inStock, deepest, deepcut, steepest] : kCases) {
    const MillJob job = ReadJob(std::string("tool ") + tool);
    // The radius is 3, so the tool's near side is at 20 - inStock.
    const double x = oneRow.max.x + 3 - inStock;
    Needles stock(oneRow, 1);
    Measures measures = CutAndMeasure(Cutter(*job.tools.head), Through({{x, 0.5, 1}, {x, 0.5, -4}}), 0.01, stock);
    EXPECT_NEAR(measures["deepest"].value, deepest, 1e-6) << tool << " " << inStock;
    EXPECT_NEAR(measures["deepcut"].value, deepcut, 1e-6) << tool << " " << inStock;
    EXPECT_NEAR(measures["steepest"].value, steepest, 1e-6) << tool << " " << inStock;
  }
}

struct Outcome {
  double gouge, left;
};

// Cuts fresh stock along the points and measures both ways. The cutting has to come before
// MostLeft, which looks at the needles that remain, and the entry has to live as long as the shape
// that refers to it.
Outcome Cut(const std::string &regions, const ShapeSpec &spec, const char *tool, const std::vector<Vec3> &points) {
  const MillJob job = ReadJob(regions);
  const Owned<ToolEntry> entry = ParseToolEntry(tool);
  const Cutter cutter(*entry);
  Needles stock(kStock, 0.2);
  const WantedShape shape = job.part ? ShapeOfPart(spec, *job.part, *entry, stock.cells)
                                     : ShapeOfRegions(spec, mop_RegionsOf(job.curves), cutter, stock.cells);
  for (const Move &move : Through(points)) stock.Cut(cutter, move);
  return {DeepestGouge(shape, cutter, Through(points), stock.cells).depth, MostLeft(shape, cutter, stock).depth};
}

TEST(Shape, ShowsGougesAndWhatIsLeft) {
  const ShapeSpec pocket{.kind = "pocket", .floor = -2, .tolerance = 0.01};
  const ShapeSpec thicker{.kind = "outside", .floor = -2, .allowance = 0.5, .tolerance = 0.01};
  const ShapeSpec part{.kind = "part", .allowance = 0.2, .tolerance = 0.01};
  const char *slot = "region rect -10 -3 10 3";
  // The slot is as wide as the tool. Stopping halfway leaves stock 2 high, 0.1 to the side gouges
  // one wall and leaves as much at the other, and 0.3 too low gouges the floor. With an allowance
  // of 0.5 the wall stands at y = 3.5 while the tool's side is at 6.3 - 3 = 3.3, so 0.2 too deep.
  // The box's top at -1 becomes -0.8 with its allowance: a tip at -0.9 is 0.1 too deep, and
  // untouched stock at 0 is 0.8 too high.
  const struct {
    const char *regions;
    ShapeSpec spec;
    const char *tool;
    std::vector<Vec3> points;
    Outcome expected;
  } kCases[] = {
      {slot, pocket, "flat:6", {{-7, 0, -2}, {7, 0, -2}}, {0, 0}},
      {slot, pocket, "flat:6", {{-7, 0, -2}, {0, 0, -2}}, {0, 2}},
      {slot, pocket, "flat:6", {{-7, 0.1, -2}, {7, 0.1, -2}}, {0.1, 0.1}},
      {slot, pocket, "flat:6", {{-7, 0, -2.3}, {7, 0, -2.3}}, {0.3, 0}},
      {"region circle 0 0 3.55", pocket, "flat:7", {{0, 0, 0}, {0, 0, -1.5}}, {0, 0.5}},
      {"region polygon -3 0 via 0 3 3 0 via 0 -3 -3 0", pocket, "flat:6", {{0, 0, -2}, {0.2, 0, -2}}, {0.2, 0}},
      {slot, thicker, "flat:6", {{-15, 6.3, -2}, {15, 6.3, -2}}, {0.2, 2}},
      {"solid box -20 -20 -10 20 20 -1", part, "ball:6", {{0, 0, 0}, {5, 5, -0.9}}, {0.1, 0.8}}};
  for (const auto &[regions, spec, tool, points, expected] : kCases) {
    const Outcome outcome = Cut(regions, spec, tool, points);
    EXPECT_NEAR(outcome.gouge, expected.gouge, 0.01) << regions << " " << points[1];
    EXPECT_NEAR(outcome.left, expected.left, 0.01) << regions << " " << points[1];
  }
}

// A cut along the wall without compensation counts as 0.02 too deep, and one compensated to the
// wrong side as twice that.
TEST(Compensation, IsNeededWhereverTheToolTouchesItsWall) {
  const ShapeSpec pocket{.kind = "pocket", .floor = -2, .tolerance = 0.01};
  const MillJob job = ReadJob("region rect 0 0 40 30");
  const Cutter cutter(*ParseToolEntry("flat:6"));
  const Cells cells({{-5, -5, -2}, {45, 35, 0}}, 0.5);
  const WantedShape shape = ShapeOfRegions(pocket, mop_RegionsOf(job.curves), cutter, cells);
  // Counterclockwise, 3 inside the rectangle, so the tool of radius 3 just touches all four walls,
  // and they are on its right.
  const std::vector<Vec3> round{{20, 3, -2}, {37, 3, -2}, {37, 27, -2}, {3, 27, -2}, {3, 3, -2}, {20, 3, -2}};
  const struct {
    int side;
    Vec3 from;
    std::vector<Vec3> way;
    double deepest;
  } kCases[] = {{1, {20, 8, -2}, {{20, 8, -2}}, 0},
                {1, {25, 8, -2}, {{15, 8, -2}}, 0},
                {-1, {20, 8, -2}, {{20, 8, -2}}, 0.04},               // the wrong way
                {1, {15, 3, -2}, {{20, 8, -2}}, 0.02},                // along the wall on the way to it,
                {1, {20, 8, -2}, {{26, 3, -2}}, 0.02},                // and on the way from it
                {1, {20, 8, -2}, {{20, 8, -2}, {30, 3, -2}}, 0.02}};  // another cut ends on it
  for (const auto &[side, from, way, deepest] : kCases) {
    std::vector<Vec3> points{from};
    std::ranges::copy(round, std::back_inserter(points));
    std::vector<Move> moves = Through(points);
    // The move that leads in from `from` is compensated too, while those of `way`, added below,
    // are not.
    for (Move &move : moves) move.compensation = side;
    points = way;
    // The way out has to start where the round ended, or there would be a gap between the moves.
    points.insert(points.begin(), round.back());
    std::ranges::copy(Through(points), std::back_inserter(moves));
    EXPECT_NEAR(DeepestWhenWorn(shape, pocket, cutter, 600, moves, cells).depth, deepest, 0.002) << from << way.back();
  }
}

}  // namespace
