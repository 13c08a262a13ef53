// The stock after random moves, against a search along each move that knows nothing of grids.
#include "MWorksInterface/KitWindow.h"
#include "Simulation/Rig.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr BoundingBox kBlock{{0, 0, 0}, {60, 12, 8}};
constexpr double kCell = 60.0 / 500;

// A flat, a corner and a side that leans, without end.
struct Cutter {
  const char *text;
  // The bottom is level out to radius flat, then rounds with radius corner into a side that leans
  // by degrees from the axis. For "bull:6:1.5" that is 1.5 + 1.5 = 3, half the diameter; for the
  // last taper, flat + cos 20° = 2 is the radius where the corner meets the side.
  double flat, corner, degrees;

  // In the section: from the nearer of the two rays that bound the core, less the corner.
  double Distance(const Vec3 &fromTip) const {
    // The origin is moved to the corner's centre, where both rays start: one up along the side,
    // one level towards the axis. At the tip of "ball:5" p is (0, -2.5), the gap is 2.5, and less
    // the corner of 2.5 the distance is 0, on the surface.
    const Vec3 p{LengthXY(fromTip) - flat, fromTip.z - corner, 0};
    const Vec3 side{std::sin(degrees * kRadiansPerDegree), std::cos(degrees * kRadiansPerDegree), 0};
    const double gap = std::min(Length(p - side * std::max(Dot(p, side), 0.0)), std::hypot(std::max(p.x, 0.0), p.y));
    const bool inCore = p.y > 0 && CrossXY(side, p) > 0;
    return (inCore ? -gap : gap) - corner;
  }
};

const Cutter kCutters[] = {{"flat:4", 2, 0, 0},
                           {"ball:5", 0, 2.5, 0},
                           {"bull:6:1.5", 1.5, 1.5, 0},
                           {"taper:2:15", 1, 0, 15},
                           {"taper:4:20:1", 2 - std::cos(20 * kRadiansPerDegree), 1, 20}};

struct Stroke {
  const Cutter *cutter;
  CoordFrame frame;
  Vec3 from, to;

  double Distance(const Vec3 &world) const {
    const Vec3 point = ToLocal(frame, world);
    const auto at = [&](double t) { return cutter->Distance(point - Lerp(from, to, t)); };
    double low = 0, high = 1;
    for (int round = 0; round < 28; ++round) {
      // The cutter is convex, so along a straight move the distance falls and then rises.
      // Comparing two points close together tells which half holds the lowest value, and 28
      // halvings narrow t to about 4e-9.
      const double middle = (low + high) / 2;
      (at(middle) < at(middle + 1e-9) ? high : low) = middle;
    }
    return at(low);
  }
};

// Above 0 outside what is left.
double StockDistance(const std::vector<Stroke> &strokes, const Vec3 &point) {
  double distance = -DBL_MAX;
  for (int axis = 0; axis < 3; ++axis)
    distance = std::max({distance, kBlock.min[axis] - point[axis], point[axis] - kBlock.max[axis]});
  // Inside a stroke its distance is negative, so the minus makes the point count as outside the
  // stock. The largest value wins, because a point is in the material only if it is within the
  // block and outside all strokes.
  for (const Stroke &stroke : strokes) distance = std::max(distance, -stroke.Distance(point));
  return distance;
}

// Level moves, plunges and ramps, long and short, with each cutter in a frame of its own.
std::vector<Stroke> CutAtRandom(Random &random, double tilt, Rig &rig) {
  std::vector<Stroke> strokes;
  for (const Cutter &cutter : kCutters) {
    CoordFrame frame = random.FrameXY(0);
    frame.origin = {random.Real(10, 50), 6, 6};
    // Without tilt the cutter's axis stays upright, as the height map test needs.
    if (tilt > 0) {
      EXPECT_OK(bs_FrameFromNormal(kAxisZ + random.Point(tilt), frame.axes));
    }
    std::vector<Vec3> points{random.Point(3)};
    for (int move = 0; move < 5; ++move) {
      Vec3 next = points.back() + random.Direction() * random.Magnitude(0.3, 15);
      // The frame's origin is at 6, so an upright cutter's tip stays between 3 and 8 after the
      // first point, no higher than the block's top. Three in ten moves keep their level.
      next.z = random.Chance(0.3) ? points.back().z : random.Real(-3, 2);
      if (random.Chance(0.15)) next = {points.back().x, points.back().y, next.z};
      strokes.push_back({&cutter, frame, points.back(), next});
      points.push_back(next);
    }
    EXPECT_EQ(rig.Cut(ParseToolEntry(cutter.text), Gotos(points), frame), SimOutcome::Finished);
  }
  return strokes;
}

using Corner = std::array<float, 3>;

std::vector<std::array<Corner, 3>> ReadBinaryStl(const std::string &bytes) {
  std::uint32_t count;
  std::memcpy(&count, &bytes[80], sizeof count);
  EXPECT_EQ(bytes.size(), 84 + 50 * count);
  std::vector<std::array<Corner, 3>> triangles(count);
  for (std::size_t k = 0; k < count; ++k) std::memcpy(&triangles[k], &bytes.at(84 + 50 * k + 12), 36);
  return triangles;
}

bool IsClosed(const std::vector<std::array<Corner, 3>> &triangles) {
  std::vector<std::pair<Corner, Corner>> forwards, backwards;
  for (const auto &corners : triangles) {
    for (int k = 0; k < 3; ++k) {
      // Each edge is stored with its smaller corner first, in a list chosen by its direction. On a
      // closed surface every edge is run through once each way, so the sorted lists agree. Corners
      // must match exactly, and an edge of no length goes only to backwards and fails the check.
      const Corner &a = corners[k], &b = corners[(k + 1) % 3];
      (a < b ? forwards : backwards).push_back(std::minmax(a, b));
    }
  }
  std::ranges::sort(forwards);
  std::ranges::sort(backwards);
  return forwards == backwards;
}

TEST(SimulatedSurface, TheStlIsClosedAndTrue) {
  Random random;
  Rig rig(kBlock);
  const std::vector<Stroke> strokes = CutAtRandom(random, 0.5, rig);
  ASSERT_OK(CutSim_ExportStockStl(0.1, *rig.stock, TempPath("stock.stl")));
  const std::string bytes = ReadFile(TempPath("stock.stl"));
  EXPECT_TRUE(bytes.starts_with("QX Simulation Model"));
  const auto triangles = ReadBinaryStl(bytes);
  ASSERT_GT(triangles.size(), 1000u);
  EXPECT_TRUE(IsClosed(triangles));

  const int samples = Trials(4000);
  int astray = 0;
  for (int k = 0; k < samples; ++k) {
    Vec3 centre;
    for (const Corner &c : triangles[random.Int(0, triangles.size() - 1)]) centre += Vec3{c[0], c[1], c[2]} / 3;
    // The limit is a tenth of a cell, 0.012. Two in a hundred may miss it, as a facet that bridges
    // a sharp edge has its centre off the true surface.
    astray += std::abs(StockDistance(strokes, centre)) > kCell / 10;
  }
  EXPECT_LE(astray, 0.02 * samples);
}

TEST(SimulatedSurface, TheHeightMapsNodesLieOnIt) {
  Random random;
  Rig rig(kBlock, ModelChoice::Map);
  const std::vector<Stroke> strokes = CutAtRandom(random, 0, rig);
  const HeightMap &map = *rig.stock->SimulatedMap();
  int cut = 0;
  for (int k = 0; k < Trials(3000); ++k) {
    const MapNode node{random.Int(2, 499), random.Int(2, 99)};
    const bool isLower = map.Height(node) < kBlock.max.z;
    cut += isLower;
    ASSERT_NEAR(StockDistance(strokes, map.Point(node)), 0, 0.001) << map.Point(node);
    // The mark must agree with the height: lowered nodes are Cut, and the others still Untouched.
    ASSERT_EQ(GBUFF_MarkOf(map.cellFlags[map.IndexOf(node)]), isLower ? CellMark::Cut : CellMark::Untouched);
    // On a wall any height lies on the surface: only the lowest has material below it.
    ASSERT_LT(StockDistance(strokes, map.Point(node) - kAxisZ * 0.01), 0) << map.Point(node);
  }
  EXPECT_GT(cut, 0);
}

TEST(SimulatedSurface, OnlyCutTilesAreMadeAgainAndNoneIsMissed) {
  Random random;
  Rig rig(kBlock);
  std::vector<Vec3> points{{3, 3, 7}};
  while (points.size() < 30) points.push_back(points.back() + random.Point(0.7) + Vec3{0.5, 0.2, -0.1});
  rig.Add(ParseToolEntry("ball:2"), Gotos(points));
  const OperationSelection all = mop_SelectAll(rig.ring);
  Owned<ClStepper> stepper;
  SimOutcome outcome;
  sim_Start(all, 1, stepper);
  ASSERT_OK(simrun_Enter(rig.Job(), *stepper, outcome));
  // This first drawing has the tiles made before the run goes on. It must come before drawStock is
  // set, so that it does not add to the stamps.
  DrawnFacets(*rig.stock);

  std::vector<std::vector<std::uint64_t>> stamps;
  host_Table().display.drawStock = [&](const StockScene &scene) {
    stamps.emplace_back();
    for (const StockTile &tile : scene.tiles) stamps.back().push_back(tile.stamp);
  };
  const auto draw = [](const ClStepper &) { return KitWindow_Render() == LiResult::Ok; };
  ASSERT_OK(simrun_Continue(draw, *stepper, outcome));
  // The 30 points have 29 moves between them, and one drawing is made for each.
  ASSERT_EQ(stamps.size(), 29u);
  // Newer tiles carry higher stamps, so whatever exceeds the highest of the drawing before was
  // made for the last move.
  const auto isNew = [&](std::uint64_t stamp) { return stamp > std::ranges::max(stamps[27]); };
  EXPECT_LT(std::ranges::count_if(stamps[28], isNew), std::ssize(stamps[28]) / 3);

  // The facets pieced together during the run are kept, to be compared with those drawn after
  // stock_Move. The corners must be equal and in the same order, so a tile that was wrongly left
  // as it was would show.
  const Facets patched = DrawnFacets(*rig.stock);
  stock_Move(nullptr, *rig.stock, {});
  const Facets fresh = DrawnFacets(*rig.stock);
  EXPECT_TRUE(std::ranges::equal(patched, fresh, {}, &StockFacet::corners, &StockFacet::corners));
}

}  // namespace
