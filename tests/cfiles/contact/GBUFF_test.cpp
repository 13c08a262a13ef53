/*
 * Checks maps of heights over a regular grid by building them from boxes, triangle soups, dropped
 * tools, regions and offset stock. The tests mostly walk the nodes with ForEachNode and compare
 * the stored height with an independent answer: TopOf for bare geometry, BruteForceDrop for a
 * tool, or a formula where the shape is simple. The rest cover sizes that are refused, an abort,
 * translation and the flag bits of cells.
 */
#include "cfiles/contact/stock/GBUFF.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

constexpr double kFloatSlack = 1e-5;

// An ASSERT inside the visitor returns from that one call, so the walk goes on and a single
// mismatch can be reported for many nodes.
void ForEachNode(const HeightMap &map, auto &&visit) {
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) visit(MapNode{i, j});
  }
}

// By barycentric coordinates; `grown` moves the sides of the triangles outwards by that share.
double TopOf(const Soup &soup, const Vec3 &p, double grown, double base) {
  for (const auto &[a, b, c] : soup) {
    // Dividing by the signed area makes the winding irrelevant. For (0,0,1), (4,0,5), (0,4,1) and
    // p = (1,1) the area term is 16, u and v are 0.25, and the height becomes 1 + 0.25 * 4 = 2.
    const double area = CrossXY(b - a, c - a), u = CrossXY(p - a, c - a) / area, v = CrossXY(b - a, p - a) / area;
    // The area is tested first, so the quotients of a triangle that is vertical or degenerate in
    // XY are never looked at.
    if (std::abs(area) > 1e-9 && u >= -grown && v >= -grown && u + v <= 1 + grown)
      base = std::max(base, a.z + u * (b.z - a.z) + v * (c.z - a.z));
  }
  return base;
}

}  // namespace

TEST(HeightMap, ABoxHasAllItsNodesAtTheTopAndARimAtTheFloor) {
  for (const double cell : {1.0, 0.05, 0.1, 0.3}) {
    for (int cells = 1; cells < 45; ++cells) {
      Owned<HeightMap> map;
      const BoundingBox box{{cell, 7, -3}, {(cells - 1) * cell + 2 * cell, 7 + 3 * cell, 2}};
      // Growing by one cell on both sides in x gives cells + 2 whole cells, hence the solid nodes
      // 1 to cells + 3; y keeps its 3 cells and nodes 1 to 4. The top rises from 2 to 3 while the
      // floor stays at -3. Steps such as 0.1 and 0.3 have no exact binary form, so counting the
      // cells must tolerate rounding.
      ASSERT_OK(GBUFF_CreateBoxStock(box, {cell, 0, 1}, {0.03, cell}, map));
      ASSERT_TRUE(map->nx % 2 == 1 && map->ny % 2 == 1 && map->nx > cells + 4 && map->ny > 5);
      ASSERT_EQ(std::ssize(map->cellFlags), map->nx * map->ny);
      ForEachNode(*map, [&](MapNode node) {
        const bool solid = node.i >= 1 && node.i <= cells + 3 && node.j >= 1 && node.j <= 4;
        ASSERT_EQ(map->Height(node), solid ? 3 : -3) << cell << " x " << cells;
      });
    }
  }
}

TEST(HeightMap, RefusesWhatItCannotLayOut) {
  const Owned<Geom> cube = GeomOf(BoxSoup({{}, {10, 10, 10}})), nothing = geom_Create(true, GeomSource::Built);
  Owned<HeightMap> map;
  // On a side of 10 the first step would need 1e15 cells and is refused as an argument; the second
  // asks for about 1e10 nodes and fails for memory.
  for (const auto &[cell, status] : {std::pair{1e-14, Status::BadArgument}, {1e-4, Status::OutOfMemory}}) {
    EXPECT_EQ(GBUFF_CreateBox(cube->box, {}, {0.1, cell}, map), status);
    EXPECT_EQ(GBUFF_CreateOffsetStock(*cube, 1, {0.1, cell}, map), status);
    EXPECT_EQ(GBUFF_CreateFromGeom(kMapHeights, *cube, cell, map), status);
  }
  // A geometry without triangles is refused too, and none of the failed calls may leave a map
  // behind.
  EXPECT_EQ(GBUFF_CreateFromGeom(kMapHeights, *nothing, 1, map), Status::BadArgument);
  EXPECT_FALSE(map);

  HeightMap layout;
  // A layout needs neither geometry nor tool. It sets the counts, here five more than length /
  // cell (10 + 5 and 5 + 5), but allocates no heights.
  ASSERT_OK(GBUFF_Build(kMapLayoutOnly, {}, nullptr, {0, 10, 0, 5, 0, 1}, 0, 1, 0.1, layout));
  EXPECT_TRUE(layout.nx == 15 && layout.ny == 10 && layout.heights.empty());
}

TEST(HeightMap, KeepsToItsNodesOverABoxOfAnyShape) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const double most = random.Magnitude(1e5, 1e8);
    const BoundingBox box{{}, {random.Magnitude(1, 1e12), random.Magnitude(1, 1e12), 1}};
    HeightMap map;
    ASSERT_OK(
        GBUFF_Build(kMapLayoutOnly, {}, nullptr, GBUFF_BoxFromBounds(box), 0, GBUFF_FinestCell(most, box), 0.1, map));
    // The sides may differ by a factor of up to 1e12, so the cell cannot come from the area alone
    // without rounding effects on the short side; the capacity may miss the wanted number, but by
    // a bounded factor.
    ASSERT_TRUE(map.capacity > 0.4 * most && map.capacity < 2 * most) << most << ", " << box.max.x << ", " << box.max.y;
  }
}

TEST(HeightMap, OfAGeometryIsTheTopOfItsTriangles) {
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const Soup soup = Placed(HardPart(trial, random), random.FrameXY(100));
    const Owned<Geom> geom = GeomOf(soup);
    Owned<HeightMap> map;
    ASSERT_OK(GBUFF_CreateFromGeom(kMapHeights, *geom, random.Real(0.7, 2), map));
    // The floor is the bottom of the part, which is why TopOf starts from it for nodes that no
    // triangle covers.
    EXPECT_EQ(map->floorZ, geom->box.min.z);
    ForEachNode(*map, [&](MapNode node) {
      ASSERT_NEAR(map->Height(node), TopOf(soup, map->Point(node), 0, map->floorZ), kFloatSlack) << trial;
    });
  }
}

// Rounding puts such nodes a hair beyond the high end of their scan line.
TEST(HeightMap, NodesOnTheSidesOfTrianglesGetTheirFullHeight) {
  Random random;
  const Soup soup = HeightFieldSoup(6, 20, [&](double, double) { return random.Real(0, 5); });
  const Owned<Geom> geom = GeomOf(soup);
  HeightMap map;
  ASSERT_OK(GBUFF_Build(kMapHeights, geom.get(), nullptr, {0, 6, 0, 6, 0, 5}, -1, 0.1, 0.01, map));
  ForEachNode(map, [&](MapNode node) {
    // Sixty steps of 0.1 lead from node 2 at 0 to node 62 at 6, the sides of the box. Rounding may
    // put these outermost nodes outside the soup, so the floor of -1 is accepted there, but
    // nowhere further in.
    const bool onRim = node.i == 2 || node.i == 62 || node.j == 2 || node.j == 62;
    if (onRim && map.Height(node) == -1) return;
    ASSERT_NEAR(map.Height(node), TopOf(soup, map.Point(node), 1e-9, -1), kFloatSlack) << map.Point(node);
  });
}

TEST(HeightMap, HasNoPinholesBetweenTrianglesFarFromTheOrigin) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    // Every triangle is level at 5, so a node that slips between two of them shows the floor of -1
    // instead.
    const Vec3 corner{1.0 * random.Int(-5000, 5000), 1.0 * random.Int(-5000, 5000), 0};
    const Owned<Geom> geom = GeomOf(Placed(HeightFieldSoup(2, 10, [](double, double) { return 5; }), {corner}));
    HeightMap map;
    const MapBox box = GBUFF_BoxFromBounds(geom->box);
    ASSERT_OK(GBUFF_Build(kMapHeights, geom.get(), nullptr, box, -1, 2.0 / random.Int(20, 100), 0.01, map));
    ForEachNode(map, [&](MapNode node) {
      // Three nodes at either end are left out, as they may lie on or beyond the rim.
      const bool inside = std::min(node.i, node.j) > 2 && node.i < map.nx - 3 && node.j < map.ny - 3;
      ASSERT_TRUE(!inside || map.Height(node) == 5) << map.Point(node);
    });
  }
}

TEST(HeightMap, ALoneTriangleCoversTheNodesOnItsRim) {
  const Owned<Geom> geom = GeomOf({{{{0, 0, 1}, {4, 0, 5}, {0, 4, 1}}}});
  HeightMap map;
  ASSERT_OK(GBUFF_Build(kMapHeights, geom.get(), nullptr, {0, 4, 0, 4, 0, 5}, -1, 1, 0.01, map));
  ForEachNode(map, [&](MapNode node) {
    const auto [x, y, z] = map.Point(node);
    // The triangle lies in the plane z = 1 + x, and its sides belong to it: node (4,0) gets 5 and
    // (2,2) gets 3. Whole coordinates allow an exact comparison.
    EXPECT_EQ(z, x >= 0 && y >= 0 && x + y <= 4 ? 1 + x : -1) << x << ", " << y;
  });
}

TEST(HeightMap, OfAToolAgreesWithBruteForce) {
  Random random;
  for (int trial = 0; trial < Trials(48); ++trial) {
    const Soup soup = Placed(HardPart(trial, random), random.FrameXY(50));
    const Owned<MillToolRecord> tool = ParseTool(kToolsOfEveryShape[trial % std::size(kToolsOfEveryShape)], 20);
    DropRig rig(soup, *tool);
    const BruteForceDrop judge(*tool, SoupOf(*rig.geom));
    BoundingBox box = rig.geom->box;
    bbox_ExpandBy(box, 4);
    HeightMap map;
    ASSERT_OK(GBUFF_Build(kMapHeights | kMapNormals, rig.projection->grid.get(), rig.projection->tool.get(),
                          GBUFF_BoxFromBounds(box), -1000, 2.3, 0.01, map));
    ForEachNode(map, [&](MapNode node) {
      const bool valid = map.cellFlags[map.IndexOf(node)] & kCellValid;
      const Vec3 point = map.Point(node);
      ASSERT_NEAR(judge.ErrorOf(valid ? std::optional(point.z) : std::nullopt, point), 0, 4e-5) << trial << point;
      // The floor of -1000 lies far below any tip here, so finding exactly that height is the same
      // as finding the valid flag unset.
      ASSERT_EQ(point.z == -1000, !valid);
      // On a floor that is level but for rounding, a flat end may as well be touched at its rim.
      if (valid && tool->cornerRadius == 0) return;
      // Nodes without contact carry the upward axis as their normal.
      ASSERT_TRUE(IsNear(map.normals[map.IndexOf(node)], valid ? rig.Drop(point).normal : kAxisZ, 1e-3)) << trial;
    });
  }
}

TEST(HeightMap, ForRegionsMarksTheSilhouette) {
  DropRig rig(BoxSoup({{}, {10, 10, 4}}), *ParseTool("ball:10"), {1, 1});
  Owned<HeightMap> map;
  ASSERT_OK(GBUFF_CreateForRegions({{-35, -35}, {45, 45}}, 3, *rig.projection, map));
  EXPECT_EQ(map->box, (MapBox{-41, 51, -41, 51, map->box.zMin, 4}));
  EXPECT_TRUE(map->cellSize == 3 && map->nx == 31 && map->Height({0, 0}) == -30);
  // Node 15 is the middle of 0 to 30 and stands over the block. Node 13 is two steps of 3 from it,
  // while the block reaches just 5 from its centre; there the tool still makes contact, so the
  // mark comes on top of the valid flag.
  EXPECT_EQ(map->cellFlags[map->IndexOf({15, 15})], kCellValid);
  EXPECT_EQ(map->cellFlags[map->IndexOf({13, 15})], kCellValid | kCellOnSilhouette);
}

TEST(HeightMap, OfAnOffsetStockLiesThatFarFromThePart) {
  const BoundingBox box{{0, 0, -40.1}, {10, 6, -35}};
  DropRig rig(BoxSoup(box), *ParseTool("flat:1"));
  Owned<HeightMap> map;
  ASSERT_OK(GBUFF_CreateOffsetStock(*rig.geom, 2, {0.03, 0.37}, map));
  EXPECT_TRUE(!map->tool && map->part == MapPart{} && map->nx % 2 == 1 && map->ny % 2 == 1);
  EXPECT_TRUE(map->box.zMin == -40.1 && map->box.zMax == -33);
  ForEachNode(*map, [&](MapNode node) {
    const Vec3 p = map->Point(node);
    const double away = DistanceXY(p, {std::clamp(p.x, 0.0, 10.0), std::clamp(p.y, 0.0, 6.0)});
    // At a distance of 2 the expected height drops from -35 to the floor, so nodes this close to
    // the jump may fall on either side.
    if (std::abs(away - 2) < 1e-3) return;
    // The offset surface rounds the upper edges with radius 2: at 1.2 from the block the height is
    // -35 + sqrt(4 - 1.44) = -33.4.
    ASSERT_NEAR(p.z, away < 2 ? -35 + std::sqrt(4 - away * away) : -40.1, kFloatSlack) << p;
  });
  // The flat end has a radius of 0.5, so at 1 beside the block it touches nothing unless the
  // offset of 2 is still in force.
  EXPECT_FALSE(rig.Drop({-1, 3}).valid) << "the projection works with its own offsets again";

  const Abortable busy;
  appsup_RequestAbort();
  EXPECT_EQ(GBUFF_CreateOffsetStock(*rig.geom, 2, {0.03, 0.37}, map), Status::Aborted);
  EXPECT_GT(rig.geom->id, rig.projection->id);
  HeightMap cancelled;
  // The single request is still pending after the call above, so this build stops as well. Its map
  // is marked as failed yet can still be read, with a height of 0 rather than the floor of 5.
  EXPECT_EQ(GBUFF_Build(kMapHeights, rig.projection->grid.get(), rig.projection->tool.get(), {}, 5, 1, 1, cancelled),
            Status::Aborted);
  EXPECT_TRUE(cancelled.content == kMapFailed && cancelled.Height({0, 0}) == 0);
}

TEST(HeightMap, MovesWithItsFloorAndKeepsOtherFlagsWhenMarksGo) {
  Random random;
  Owned<HeightMap> map;
  ASSERT_OK(GBUFF_CreateBoxStock({{0, 0, 0.1}, {2, 2, 5}}, {}, {0.03, 1}, map));
  Vec3 corner{0, 0, 5};
  for (int i = 0; i < 20; ++i) {
    const Vec3 move = random.Point(100);
    GBUFF_Translate(*map, move);
    ASSERT_TRUE(IsNear(map->Point({1, 1}), corner += move, 1e-3));
    // Compared exactly, so after many moves the heights stored at the rim and the floor must have
    // been shifted in the same way.
    ASSERT_EQ(map->Height({0, 0}), map->FloorHeight());
  }
  // The base keeps its original height, unlike the floor.
  EXPECT_EQ(map->baseZ, 0.1);
  // This mark sets bits 0x60, turning 0xE01F into 0xE07F; clearing has to remove just these and
  // keep the rest.
  map->cellFlags[3] = GBUFF_WithMark(0xE01F, CellMark::CutByMarkedMove);
  EXPECT_EQ(map->cellFlags[3], 0xE07Fu);
  GBUFF_ClearCellMarks(*map);
  EXPECT_EQ(map->cellFlags[3], 0xE01Fu);
}
