/*
 * Checks the triangles that a height map is turned into, both as drawn through the host's display
 * table and as written to a text STL. Slab makes a level map that the tests then change, Drawn
 * collects what the drawing callbacks receive, and StlOf collects the written bytes. The callbacks
 * sit in one shared host table, so they have to be set before GbuffTri_Draw is called.
 */
#include "Simulation/GbuffTri_Fly.h"

#include <map>

#include "cfiles/base/host/display.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"
#include "support/files.h"

namespace {

HeightMap Slab(int nx, int ny, double floor = 0) {
  return {.heights = std::vector<float>(nx * ny, 5),
          .dx = 1,
          .dy = 1,
          .nx = nx,
          .ny = ny,
          .tolerance = 2.5,
          .cellFlags = std::vector<std::uint32_t>(nx * ny),
          .floorZ = floor};
}

struct Picture {
  Soup tops, bottoms;
  std::vector<StockColorClass> colors;  // of the tops
};

Picture Drawn(const HeightMap &map) {
  Picture picture;
  StockColorClass color{};
  host_Table().display.setStockColorClass = [&](StockColorClass chosen) { color = chosen; };
  host_Table().display.drawTriangleFlat = [&](const Vec3 &a, const Vec3 &b, const Vec3 &c) {
    // The comparison is exact: a triangle is a bottom only if its highest corner is at floorZ
    // itself, so a top that slopes down to the floor stays a top.
    const bool bottom = tri_Box({a, b, c}).max.z == map.floorZ;
    (bottom ? picture.bottoms : picture.tops).push_back({a, b, c});
    if (!bottom) picture.colors.push_back(color);
  };
  GbuffTri_Draw(map, GbuffTri_WholeMap(map));
  return picture;
}

std::string StlOf(const HeightMap &map) {
  OutputFile file;
  EXPECT_OK(GbuffTri_WriteStl(file, map, GbuffTri_WholeMap(map)));
  return file.Bytes();
}

}  // namespace

TEST(StockTriangles, APatchHasAsFewAsItsBendsAllow) {
  struct Case {
    std::vector<float> heights;  // column by column, from the south
    std::size_t triangles;
  };
  // The 3 by 3 nodes are two cells each way. A centre raised by 0.12 still gives 2 triangles, one
  // raised by 0.125 gives all 8, two to a cell. The last case needs only 2, since the surface is
  // flat on either side of the fold from south-west to north-east, where the heights are 5, 5 and
  // 5.
  for (const Case &test : {Case{{5, 5, 5, 5, 5, 5, 5, 5, 5}, 2},
                           {{5, 5, 5, 5, 5.12f, 5, 5, 5, 5}, 2},
                           {{5, 5, 5, 5, 5.125f, 5, 5, 5, 5}, 8},  // exactly the threshold
                           {{5, 5, 5, 5, 5, 6, 5, 5, 5}, 6},
                           {{5, 6, 5, 5, 6, 5, 5, 6, 5}, 4},
                           {{5, 6, 7, 6, 5, 6, 7, 6, 5}, 2}}) {  // along the other diagonal
    HeightMap map = Slab(3, 3);
    map.heights = test.heights;
    const Soup tops = Drawn(map).tops;
    EXPECT_EQ(tops.size(), test.triangles);
    for (const auto &[a, b, c] : tops) EXPECT_GT(Cross(b - a, c - a).z, 0);
  }
}

TEST(StockTriangles, CoverARandomMapOnceAndFollowItsHeights) {
  Random random;
  HeightMap map = Slab(131, 67);
  for (float &height : map.heights) height += random.Chance(0.05) ? random.Int(1, 3) : 0;
  const Picture picture = Drawn(map);
  EXPECT_EQ(picture.bottoms.size(), picture.tops.size());
  for (int trial = 0; trial < Trials(500); ++trial) {
    const MapNode node{random.Int(1, 129), random.Int(1, 65)};
    // Right on a node the point would touch the corners of several triangles and be counted more
    // than once, so it is shifted a little. The outermost nodes are left out because the shift
    // could carry it off the map.
    const Vec3 place = map.Point(node) + random.Point(1e-4);
    int covering = 0;
    for (const Triangle &triangle : picture.tops) {
      if (!tri_ContainsPointXY(place, triangle)) continue;
      ++covering;
      // Divided by normal.z, the dot product is the height of the point above the triangle's
      // plane, measured straight up.
      const Vec3 normal = Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]);
      EXPECT_NEAR(Dot(place - triangle[0], normal) / normal.z, 0, 0.01);
    }
    ASSERT_EQ(covering, 1);
  }
}

TEST(StockTriangles, AreWrittenWithPointsInAnyLocale) {
  const CommaLocale comma;
  const std::string text = StlOf(Slab(3, 3));
  EXPECT_TRUE(
      text.starts_with("SOLID\r\n"
                       "  FACET NORMAL 0.000000e+00 0.000000e+00 1.000000e+00\r\n"
                       "    OUTER LOOP\r\n"
                       "      VERTEX   0.000000e+00 2.000000e+00 5.000000e+00\r\n"
                       "      VERTEX   2.000000e+00 0.000000e+00 5.000000e+00\r\n"
                       "      VERTEX   2.000000e+00 2.000000e+00 5.000000e+00\r\n"
                       "    ENDLOOP\r\n"
                       "  ENDFACET\r\n"))
      << text;
  EXPECT_EQ(text.find("-1.0"), std::string::npos) << "a facet faces down";
  EXPECT_EQ(StlOf(Slab(2, 3)), "SOLID\r\nENDSOLID\r\n");
  OutputFile full(100);
  EXPECT_EQ(GbuffTri_WriteStl(full, Slab(3, 3), {0, 9, 0, 9}), Status::WriteFailed);
}

TEST(StockTriangles, NoneLiesAtAFloorThatAFloatRoundsUp) {
  HeightMap map = Slab(3, 3, -100.1);
  map.heights.assign(9, -100.1f);
  // As a float, -100.1 becomes about -100.0999985, some 1.5e-6 above the double, so a plain
  // comparison with the floor would find a layer of stock where there is none.
  ASSERT_GT(map.heights[0], map.floorZ + 1e-6);
  EXPECT_EQ(StlOf(map), "SOLID\r\nENDSOLID\r\n");
  EXPECT_TRUE(Drawn(map).tops.empty());
}

TEST(StockTriangles, AreColouredByTheMarksOfTheirCorners) {
  using enum StockColorClass;
  struct Case {
    CellMark mark;
    float height;  // of the south-west node
    StockColorClass color;
  };
  // Only the second of the two triangles has the south-west corner, so the first stays Uncut. A
  // Cut mark shows when the height has dropped by 0.01 but not by 0.0005, a lower height without a
  // mark does not show, and a marked move shows even at full height.
  for (const Case &test : {Case{CellMark::Untouched, 4.99f, Uncut},
                           {CellMark::Cut, 4.99f, Cut},
                           {CellMark::Cut, 4.9995f, Uncut},
                           {CellMark::CutByMarkedMove, 5, Marked}}) {
    HeightMap map = Slab(3, 3);
    map.heights[0] = test.height;
    map.cellFlags[0] = GBUFF_WithMark(kCellValid, test.mark);
    EXPECT_EQ(Drawn(map).colors, (std::vector{Uncut, test.color}));
  }
}

TEST(StockTriangles, AViewThatKeepsTilesIsOnlySentThoseThatChanged) {
  std::map<int, std::uint64_t> kept;
  int sent = 0;
  host_Table().display.drawKept = [&](int slot, std::uint64_t fingerprint, auto &) {
    sent += std::exchange(kept[slot], fingerprint) != fingerprint;
  };
  HeightMap map = Slab(193, 193);
  const auto repaint = [&] { return sent = 0, GbuffTri_Draw(map, GbuffTri_WholeMap(map)), sent; };
  EXPECT_EQ(repaint(), 9);
  EXPECT_EQ(repaint(), 0);
  // The 192 cells each way make 3 by 3 tiles of 64. Node 64 is on the seam of two tiles that both
  // use its height, so both are sent again; flag 5 below is away from the seams and changes one.
  map.Height({64, 10}) = 4;
  EXPECT_EQ(repaint(), 2);
  map.cellFlags[5] = GBUFF_WithMark(0, CellMark::Cut);
  EXPECT_EQ(repaint(), 1);
  GBUFF_Translate(map, {1, 0, 0});
  EXPECT_EQ(repaint(), 9);
}
