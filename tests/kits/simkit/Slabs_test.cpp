#include "kits/simkit/cut/Slabs.h"

#include "kits/simkit/stock/GridBuilder.h"
#include "support/check.h"

namespace simkit {
namespace {

// Inside, the bar's tiles are all alike, so they are one tile until the threads cut them, at the same time.
TEST(Slabs, ThreadsCutTilesThatWereShared) {
  constexpr BoundingBox kBar{{0, 0, 0}, {256, 20, 20}};
  constexpr double kLength = 50, kRadius = 15, kFloor = 19.6;
  const auto mill = std::make_shared<const std::vector<ToolPiece>>(RoundedCylinder(kLength, kRadius, {kRadius}));
  const auto cutBy = [&](int threads) {
    NodeGrid grid = LayOutGrid(kBar, 256);
    FillWithBox(kBar, grid);
    std::vector<Stroke> strokes;
    AddStrokes(mill, {{-20, 10, kFloor}}, {{276, 10, kFloor}}, {}, grid, strokes);
    EXPECT_EQ(CarveAll(strokes, threads, grid), std::vector<bool>{true});
    return grid;
  };
  const NodeGrid one = cutBy(1);
  EXPECT_NEAR(one.Bounds().max.z, kFloor, 1e-4);
  for (int trial = 0; trial < 20 && !HasFailure(); ++trial) {  // the threads meet there only now and then
    const NodeGrid many = cutBy(8);
    many.ForEachTile([&](Int3 place) {
      const Tile *tile = many.TileAt(place), *expected = one.TileAt(place);
      EXPECT_TRUE(tile && expected ? *tile == *expected : tile == expected) << place.x;
    });
  }
}

}  // namespace
}  // namespace simkit
