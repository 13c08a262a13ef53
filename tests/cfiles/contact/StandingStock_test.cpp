#include "cfiles/contact/stock/StandingStock.h"

#include "support/Watchdog.h"
#include "support/check.h"
#include "support/random.h"

namespace {

TEST(StandingStock, AWayShowsWhatItsPlacesShowHoweverLongItIs) {
  Random random;
  const Watchdog watchdog(20, "looking along a way");
  for (int trial = 0; trial < Trials(100); ++trial) {
    StandingStock stock;
    ASSERT_OK(standing_Follow({.block = {{0, 0, 0}, {random.Real(5, 60), random.Real(5, 60), 10}}}, {}, stock));
    for (float &height : stock.map.heights) height = static_cast<float>(random.Real(0, 10));
    const double radius = random.Chance(0.2) ? 0 : random.Real(0, 9);
    const Vec3 from = random.Point(80), to = from + random.Direction() * random.Magnitude(0.1, 1e4);
    const double steps = std::ceil(DistanceXY(from, to) / std::max(radius, stock.map.cellSize));
    double highest = -DBL_MAX;
    for (int i = 0; i <= steps; ++i) {
      highest = std::max(highest, standing_CoreTop(stock, radius, Lerp(from, to, i / steps)));
    }
    EXPECT_EQ(standing_CoreTop(stock, radius, from, to), highest);

    std::ranges::fill(stock.map.heights, 7.f);
    const Vec3 far = random.Direction() * random.Magnitude(1e9, 1e14), middle = bbox_Centre(stock.block);
    EXPECT_EQ(standing_CoreTop(stock, radius, middle - far, middle + far), 7);
    EXPECT_EQ(standing_CoreTop(stock, radius, middle - far, middle - far * 0.5), -DBL_MAX);
  }
}

}  // namespace
