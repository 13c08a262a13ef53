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
    if (move.feed != job.operations[0].record->feeds->cutFeed || move.from.z != move.to.z) continue;
    const std::string word = (move.to.x < 30 ? "A" : "B") + std::to_string(std::lround(3 - move.to.z / 3)) + " ";
    if (!order.ends_with(word)) order += word;
  }
  return order;
}

TEST(HorizontalFinishing, GoesWallByWallUnlessToldLevelByLevel) {
  EXPECT_EQ(OrderOfContours(), "A1 A2 A3 B1 B2 B3 ");
  setenv("QRX_HFINISH_LEVELFIRST", "", 1);
  EXPECT_EQ(OrderOfContours(), "A1 B1 B2 A2 A3 B3 ");
  unsetenv("QRX_HFINISH_LEVELFIRST");
}

// Unrolled, the square on a slope of 60 degrees is twice as long.
TEST(SurfaceDistance, IsThatOnTheUnrolledSlope) {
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
    const double exact = std::min({2 * (x - 10.05), 2 * (20.05 - x), y - 10.05, 25.05 - y});
    ASSERT_NEAR(distances[node], exact < 0 ? kOutsideRegion : exact, 0.03 * std::abs(exact) + 0.15) << x << " " << y;
  }
}

}  // namespace
