/*
 * Checks the queries on standing stock, a block whose remaining heights lie in a map, against
 * plain loops over its nodes. The tests lay out the block with standing_Update and then overwrite
 * the heights directly. They ask how low a tool may go along a way and how high the stock stands
 * under its core, and they bound the time needed for very long ways.
 */
#include "cfiles/contact/stock/StandingStock.h"

#include "cfiles/curves/cv.h"
#include "support/Watchdog.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// The places of the nodes within reach of a way, each with its distance from that.
std::vector<std::pair<Vec3, double>> NodesNear(const Vec3 &from, const Vec3 &to, double reach, const HeightMap &map) {
  std::vector<std::pair<Vec3, double>> near;
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) {
      const Vec3 place = map.Point({i, j});
      const double distance = cv_ClosestPointOnSegment2D(place, from, to).distance;
      if (distance <= reach) near.emplace_back(place, distance);
    }
  }
  return near;
}

TEST(StandingStock, AgreesWithALookAtEveryNode) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    StandingStock stock;
    ASSERT_OK(standing_Update({.block = {{0, 0, 0}, {random.Real(5, 60), random.Real(5, 60), 10}}}, {}, stock));
    for (float &height : stock.map.heights) height = static_cast<float>(random.Real(-3, 10));
    const double radius = random.Real(1, 5), corner = random.Real(0, 1) * radius, cell = stock.map.cellSize;
    const ToolFigure figure{radius - corner, corner, radius, corner, radius, corner};
    const Vec3 from = random.Point(40), to = random.Chance(0.3) ? from : random.Point(40);
    double tip = -DBL_MAX, core = DBL_MAX;
    for (const auto &[node, distance] : NodesNear(from, to, radius + 1.5 * cell, stock.map)) {
      // Nodes at or below the bottom of the block, 0, hold no stock. The tool is judged 1.5 cells
      // nearer to its axis than the node is, where its profile is no higher, so the answer errs
      // upwards: with a cell of 1, a node at 4 counts as one at 2.5.
      if (node.z > 0) tip = std::max(tip, node.z - figure.HeightAt(std::max(distance - 1.5 * cell, 0.0)));
    }
    // The core is half the radius but at least one cell, so that a thin tool over the block still
    // finds a node.
    for (const auto &[node, distance] : NodesNear(from, from, std::max(radius / 2, cell), stock.map)) {
      core = std::min(core, node.z);
    }
    EXPECT_EQ(standing_LowestTip(stock, {.flutes = figure}, from, to), tip);
    EXPECT_EQ(standing_CoreTop(stock, radius, from), core < DBL_MAX ? core : -DBL_MAX);
  }
}

TEST(StandingStock, AWayShowsWhatItsPlacesShowHoweverLongItIs) {
  Random random;
  const Watchdog watchdog(20, "looking along a way");
  for (int trial = 0; trial < Trials(100); ++trial) {
    StandingStock stock;
    ASSERT_OK(standing_Update({.block = {{0, 0, 0}, {random.Real(5, 60), random.Real(5, 60), 10}}}, {}, stock));
    for (float &height : stock.map.heights) height = static_cast<float>(random.Real(0, 10));
    const double radius = random.Chance(0.2) ? 0 : random.Real(0, 9);
    const Vec3 from = random.Point(80), to = from + random.Direction() * random.Magnitude(0.1, 1e4);
    // A way of 10 with radius 3 is cut into ceil(3.33) = 4 steps, so five places 2.5 apart are
    // asked. The result is the highest of them, though each place reports its lowest node; the
    // exact comparison needs both sides to use the same places.
    const double steps = std::ceil(DistanceXY(from, to) / std::max(radius, stock.map.cellSize));
    double highest = -DBL_MAX;
    for (int i = 0; i <= steps; ++i) {
      highest = std::max(highest, standing_CoreTop(stock, radius, Lerp(from, to, i / steps)));
    }
    EXPECT_EQ(standing_CoreTop(stock, radius, from, to), highest);

    std::ranges::fill(stock.map.heights, 7.f);
    const Vec3 far = random.Direction() * random.Magnitude(1e9, 1e14), middle = bbox_Centre(stock.block);
    // With places at most 9 apart, such a way has far too many to visit one by one, so the part
    // beside the block has to be skipped.
    EXPECT_EQ(standing_CoreTop(stock, radius, middle - far, middle + far), 7);
    // Ending halfway to the middle, this way never reaches the block and must report no stock.
    EXPECT_EQ(standing_CoreTop(stock, radius, middle - far, middle - far * 0.5), -DBL_MAX);
  }
}

}  // namespace
