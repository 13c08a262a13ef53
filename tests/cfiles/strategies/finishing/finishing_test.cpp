// What the simulated cut does not see: order and spacing. The cuts themselves are judged in cases/finishing.txt.
#include <cstdlib>

#include "cfiles/strategies/RunRig.h"
#include "cfiles/strategies/finishing/SurfaceOffsets.h"
#include "cfiles/strategies/judge/moves.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// Of the bosses A and B, as "A1 B1 ...".
std::string OrderOfContours() {
  MillJob job = ReadJob(
      "solid box 0 0 0 9 9 9\nsolid box 50 0 0 59 9 9\ntool flat:6\noperation HorizontalFinishing\n"
      "cut stock 0\ncut stepdownMode 0\ncut stepdownCount 3");
  EXPECT_FALSE(ComputeJob(job));
  std::string order;
  for (const Move &move : MovesOf(job, 0.01)) {
    // Leaves out approaches, lifts and moves between levels: only cuts that stay at one height
    // tell the order.
    if (move.feed != job.operations[0].record->feeds->cutFeed || move.from.z != move.to.z) continue;
    // Three levels on a height of 9 lie at 6, 3 and 0, which become 1, 2 and 3. The bosses are 41
    // apart, so x = 30 divides them.
    const std::string word = (move.to.x < 30 ? "A" : "B") + std::to_string(std::lround(3 - move.to.z / 3)) + " ";
    // A contour has many moves; a name is added only when it differs from the last one.
    if (!order.ends_with(word)) order += word;
  }
  return order;
}

TEST(HorizontalFinishing, GoesWallByWallUnlessToldLevelByLevel) {
  EXPECT_EQ(OrderOfContours(), "A1 A2 A3 B1 B2 B3 ");
  setenv("QRX_HFINISH_LEVELFIRST", "", 1);
  EXPECT_EQ(OrderOfContours(), "A1 B1 B2 A2 A3 B3 ");
  // The environment belongs to the whole process, so the variable must not outlast this test.
  unsetenv("QRX_HFINISH_LEVELFIRST");
}

std::vector<Move> CutsOf(const std::string &text) {
  MillJob job = ReadJob(text);
  EXPECT_FALSE(ComputeJob(job));
  std::vector<Move> moves = MovesOf(job, 0.01);
  const double cutFeed = job.operations[0].record->feeds->cutFeed;
  // The feed tells cuts from the other moves; it is compared exactly with the value the operation
  // holds.
  std::erase_if(moves, [&](const Move &move) { return move.feed != cutFeed; });
  return moves;
}

// Seen from above every half a millimetre: the degrees a metre by which the cuts turn back on the turn before.
double Wriggle(const std::vector<Move> &cuts) {
  // Sampling at even distances makes the measure independent of how the path is divided into
  // blocks.
  constexpr double kStep = 0.5;
  double turnedBack = 0, lastTurn = 0, walked = 0, length = 0;
  std::optional<Vec3> last, way;
  Vec3 end;
  for (const Move &cut : cuts) {
    // A cut that does not start where the last one ended begins a new run; without the reset, the
    // jump would count as a turn.
    if (std::exchange(end, cut.to) != cut.from) {  // after a lift
      last = way = std::nullopt;
      lastTurn = walked = 0;
    }
    const double along = DistanceXY(cut.from, cut.to);
    length += along;
    // walked is the distance since the last sample. With 0.3 carried over and a cut of 0.4 it is
    // 0.7, so the sample lies 1 - 0.2 / 0.4 = 0.5 of the way along, and 0.2 is carried on. An
    // upright cut adds nothing and never gets in, so along is not 0 in the division.
    for (walked += along; walked >= kStep; walked -= kStep) {
      const Vec3 at = InXY(Lerp(cut.from, cut.to, 1 - (walked - kStep) / along));
      const std::optional<Vec3> before = std::exchange(way, last ? std::optional(at - *last) : std::nullopt);
      last = at;
      // A turn takes two directions, and so three samples since the last lift.
      if (!before) continue;
      const double turn = std::atan2(CrossXY(*before, *way), DotXY(*before, *way));
      // Only a change of sign counts, and only by the smaller turn: 10 degrees left and then 4
      // right add 4. A steady curve adds nothing.
      if (turn * lastTurn < 0) turnedBack += std::min(std::abs(turn), std::abs(lastTurn));
      lastTurn = turn;
    }
  }
  // Radians a millimetre become degrees a metre.
  return turnedBack * kDegreesPerRadian / length * 1000;
}

TEST(PocketFinishing, LoopsAlongTheSurfaceRunSmoothlyOverCreasesAndDownWalls) {
  const std::string operation =
      "\ntool ball:6\noperation PocketFinishing\ncut pattern 3\ncut stepoverMode 1\ncut stepoverDistance 1";
  EXPECT_LT(Wriggle(CutsOf("solid loft 0 0 1 0 0.05 14 0 14 star 25 25 5 30 22\nregion circle 25 25 20" + operation)),
            40);
  EXPECT_LT(Wriggle(CutsOf("solid box -20 -20 -3 70 70 0\nsolid loft 0 0 1 0 0.9 12 0 13 star 25 25 7 25 20\n"
                           "region rect -3 -3 53 53" +
                           operation)),
            250);
}

TEST(HorizontalFinishing, CutsBetweenLevelsAreNotAllShortBlocks) {
  const std::vector<Move> cuts =
      CutsOf("solid hills 40 800\ntool ball:6\noperation HorizontalFinishing\ncut optimizeBetweenLevels 1");
  double length = 0;
  for (const Move &cut : cuts) length += Distance(cut.from, cut.to);
  // Fewer than 2.5 blocks a millimetre means that they are longer than 0.4 on average.
  EXPECT_LT(cuts.size() / length, 2.5);  // a millimetre
}

// Unrolled, the square on a slope of 60 degrees is twice as long.
TEST(SurfaceDistance, IsThatOnTheUnrolledSlope) {
  // Height rises by 1.732 for each unit of x, which is 60 degrees; a step along x is 1 / cos(60) =
  // 2 long on the slope, one along y stays 1.
  RunRig rig(HeightFieldSoup(40, 1, [](double x, double) { return x * std::sqrt(3.0); }), "ball:2");
  TraceList square = ListOf(Rectangle({10.05, 10.05, 0}, {20.05, 25.05, 0}));
  NestTree region;
  tracenest_MakeNodes(square, region);
  HeightMap field;
  ASSERT_OK(path_SampleField(kMapHeights, *rig.projection, {{10, 10, 0}, {21, 26, 0}}, 0.3, field));
  std::vector<float> distances;
  ASSERT_OK(path_SurfaceDistance(field, *region.head, distances));
  for (int node = 0; node < field.capacity; ++node) {
    const double x = field.X(node / field.ny), y = field.Y(node % field.ny);
    // The nearest of the four sides, with distances along x doubled. It is negative outside the
    // square, where the field must hold kOutsideRegion instead.
    const double exact = std::min({2 * (x - 10.05), 2 * (20.05 - x), y - 10.05, 25.05 - y});
    ASSERT_NEAR(distances[node], exact < 0 ? kOutsideRegion : exact, 0.03 * std::abs(exact) + 0.15) << x << " " << y;
  }
}

}  // namespace
