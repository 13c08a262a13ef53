/*
 * Tests the grid that lists mesh elements and their tool offsets by cell, so that a search along a
 * segment need look at only a few of them. Offsets are made for each mesh first, GRID_Update fills
 * the grid from them, and GRID_CollectNearSegment gathers hits, which must include what an
 * exhaustive search finds. Other tests bound the hits and the memory, and check layout, refilling,
 * statistics and a search that runs out of memory.
 */
#include "cfiles/mesh/GRID.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "cfiles/base/host/appsup.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/files.h"
#include "support/heap.h"

namespace {

constexpr GridLists kAllLists = GridLists::Offsets | GridLists::Vertices | GridLists::Edges | GridLists::Triangles;

void Offset(Geom &geom, const char *tool) {
  for (Owned<Mesh> &mesh : geom.meshes) ASSERT_OK(MOFF_OffsetMesh(0.01, *ParseTool(tool), *mesh, mesh->offsets));
}

// Only a proper crossing counts: an end lying on the other line makes a product zero and gives
// false.
bool SegmentsCross(const Vec3 &a, const Vec3 &b, const Vec3 &p, const Vec3 &q) {
  return CrossXY(b - a, p - a) * CrossXY(b - a, q - a) < 0 && CrossXY(q - p, a - p) * CrossXY(q - p, b - p) < 0;
}

// Testing `p` alone is enough: if `q` is inside and `p` is not, the segment crosses a side.
bool Meets(const Triangle &c, const Vec3 &p, const Vec3 &q) {
  return tri_ContainsPointXY(p, c) || SegmentsCross(c[0], c[1], p, q) || SegmentsCross(c[1], c[2], p, q) ||
         SegmentsCross(c[2], c[0], p, q);
}

// Addresses identify the elements, so a triangle and its offset record count separately: the
// record is met through its `tips`, the mesh triangle through its `contacts`.
std::set<const void *> AllThatMeets(const Geom &geom, const Vec3 &p, const Vec3 &q) {
  std::set<const void *> all;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (const TriangleOffset &record : mesh->offsets->triangles) {
      const OffsetTriangle points = MOFF_TriangleOffsetPoints(record);
      if (Meets(points.tips, p, q)) all.insert(&record);
      if (Meets(points.contacts, p, q)) all.insert(record.triangle);
    }
    for (const EdgeOffset &record : mesh->offsets->edges) {
      const auto [a, b, c, d] = MOFF_EdgeOffsetQuad(record);
      if (Meets({a, b, d}, p, q) || Meets({a, c, d}, p, q)) all.insert(&record);
      if (SegmentsCross(record.edge->Start(), record.edge->End(), p, q)) all.insert(record.edge);
    }
    for (const VertexOffset &record : mesh->offsets->vertices) {
      const double t = std::clamp(DotXY(record.Centre() - p, q - p) / DotXY(q - p, q - p), 0.0, 1.0);
      if (DistanceXY(Lerp(p, q, t), record.Centre()) <= record.radius) all.insert(&record);
    }
  }
  return all;
}

TEST(Grid, GivesOnceEachWhatASearchThroughEverythingFinds) {
  Random random;
  for (const char *tool : {"ball:0.5", "ball:20", "flat:6", "taper:1:5:0.3"}) {
    const CoordFrame frame = random.FrameXY(5000);
    const Owned<Geom> geom = GeomOf(Placed(TerrainSoup(random, 8, 20, 0.1) + ShardsSoup(random, 40, 100), frame));
    geom_AddMesh(MeshOf(Placed(FanSoup(30, 5, 200), frame)), *geom);
    Offset(*geom, tool);
    Owned<Grid> grid;
    ASSERT_OK(GRID_Update(kAllLists, *geom, geom->box, 3, grid));
    for (int query = 0; query < Trials(400); ++query) {
      const Vec3 p = frame.origin + random.Point(random.Magnitude(5, 60));
      const Vec3 q = p + (random.Chance(0.2) ? kAxisY : random.Direction()) * random.Magnitude(1e-3, 200);
      ElemArray<GridHit> hits;
      GRID_CollectNearSegment(kAllLists, p, q, *grid, hits);
      std::set<const void *> found;
      // `vertex` serves here only as an address, whatever the kind of hit. A failed insertion
      // means that an element was reported twice, as could happen to one that lies in several
      // cells.
      for (const GridHit &hit : hits) ASSERT_TRUE(found.insert(hit.vertex).second);
      // Farther out no tip can stand, though a corner of a record may lie there.
      if (!bbox_ContainsPoint2D(p, grid->box) || !bbox_ContainsPoint2D(q, grid->box)) continue;
      // `includes` needs both ranges sorted alike, which the two sets of pointers are. Extra hits
      // are allowed, since the grid finds what is near, not only what is met.
      ASSERT_TRUE(std::ranges::includes(found, AllThatMeets(*geom, p, q))) << tool << p << q;
    }
  }
}

TEST(Grid, OffersADropFewRecordsOnAFinePart) {
  const Owned<Geom> geom =
      GeomOf(HeightFieldSoup(20, 140, [](double x, double y) { return std::sin(x / 2) * std::cos(y / 3); }));
  Offset(*geom, "ball:6");
  Owned<Grid> grid;
  ASSERT_OK(GRID_Update(GridLists::Offsets, *geom, geom->box, 3, grid));
  Random random;
  ElemArray<GridHit> hits;
  for (int drop = 0; drop < 1000; ++drop) {
    const Vec3 place = Vec3{10, 10, 0} + random.Point(6.5);
    // Hits pile up over all drops, so the limits below mean more than one and fewer than eight
    // records per drop on average.
    GRID_CollectNearSegment(GridLists::Offsets, place, place + kAxisX * 0.001, *grid, hits);
  }
  EXPECT_GT(hits.size(), 1000);
  EXPECT_LT(hits.size(), 8 * 1000);
}

TEST(Grid, TakesBoundedMemoryWhenEveryOffsetIsAsWideAsTheTool) {
  Random random;
  const Owned<Geom> geom = GeomOf(TerrainSoup(random, 10, 70, 1e-3));
  Offset(*geom, "flat:10");
  Owned<Grid> grid;
  const HeapWatch heap;
  ASSERT_OK(GRID_Update(GridLists::Offsets, *geom, geom->box, 5, grid));
  EXPECT_LT(heap.PeakBytes(), 25e6);
}

TEST(Grid, LeavesNoMarkWhenMemoryRunsOutInASearch) {
  const Owned<Geom> geom = GeomOf(SphereSoup(5, 2000));
  Offset(*geom, "ball:6");
  Owned<Grid> grid;
  ASSERT_OK(GRID_Update(kAllLists, *geom, geom->box, 3, grid));
  const auto countHits = [&] {
    ElemArray<GridHit> hits;
    GRID_CollectNearSegment(kAllLists, {-9, -1, 0}, {9, 1, 0}, *grid, hits);
    return hits.size();
  };
  const int all = countHits();
  {
    // Half the bytes of a full result let the search begin and then fail midway. Marks it left on
    // elements would make the next search skip them, and the last count would fall short.
    const HeapWatch heap(all * sizeof(GridHit) / 2);
    EXPECT_THROW(countHits(), std::bad_alloc);
  }
  EXPECT_EQ(countHits(), all);
}

TEST(Grid, WithoutOffsetsHasAtMostAHundredCellsAcrossTheBox) {
  const GridLayout large = GRID_LayOut({{0, 0, 0}, {1000, 1000, 5}}, 1), small = GRID_LayOut({{}, {50, 49.5, 5}}, 1);
  // Spreading 1000 over 100 cells makes them 10 wide instead of the 1 asked for, and a cell of
  // margin on each side gives 102. In the small box 49.5 needs 50 rows, plus 2.
  EXPECT_EQ(std::tuple(large.cellSize, large.columns, large.rows), std::tuple(10, 102, 102));
  EXPECT_EQ(std::tuple(small.cellSize, small.columns, small.rows), std::tuple(1, 52, 52));
  EXPECT_EQ(small.box, (BoundingBox{{-1, -1, -2}, {51, 50.5, 7}}));
  EXPECT_EQ(GRID_CellOfPoint(small, {3, 3.5, 0}), (GridCell{3, 4}));
  // Bounds outside the box are clamped to the first and last cell. 1e300 fits no integer index, so
  // the clamp has to come before the conversion.
  EXPECT_EQ(GRID_CellRange(small, {{-1e300, 3, 0}, {-20, 1e300, 0}}), (CellRange{{0, 4}, {0, 51}}));
}

TEST(Grid, IsFilledAgainOnlyWhenSomethingHasChanged) {
  const Owned<Geom> geom = GeomOf(BoxSoup({{0, 0, 0}, {20, 20, 5}}));
  Owned<Grid> grid;
  // A refill shows only in its allocations, because the grid gets a new id on every update, kept
  // or not.
  const auto refills = [&](double cellSize) {
    const ObjectId before = NextObjectId();
    const HeapWatch heap;
    EXPECT_OK(GRID_Update(GridLists::Offsets, *geom, geom->box, cellSize, grid));
    EXPECT_GT(grid->id, before);
    return heap.PeakBytes() > 500;
  };
  Offset(*geom, "ball:6");
  EXPECT_TRUE(refills(300));
  EXPECT_FALSE(refills(300));
  EXPECT_FALSE(refills(1));
  EXPECT_TRUE(refills(400));
  Offset(*geom, "ball:60");
  EXPECT_TRUE(refills(400));
  geom_Translate(*geom, {});
  EXPECT_TRUE(refills(400));
  GRID_Clear(GridLists::EdgeOffsets, *grid);
  EXPECT_TRUE(refills(400));
  EXPECT_EQ(GRID_Create(GridLists::Triangles, *geom, geom->box, 0, grid), Status::BadArgument);
}

TEST(Grid, LogsItsStatisticsAndThoseOfTheOffsets) {
  const Owned<Geom> geom = GeomOf({{Vec3{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}});
  Offset(*geom, "ball:0.1");
  Owned<Grid> grid;
  ASSERT_OK(GRID_Update(GridLists::TriangleOffsets, *geom, geom->box, 1, grid));
  appsup_SetLogPath(TempPath("log"));
  GRID_LogStatistics(*grid);
  MOFF_LogStatistics(*geom);
  appsup_SetLogPath("");
  // One cell of margin around a triangle 1 wide gives 3 by 3. Only triangle offsets were asked
  // for, so the largest edge count is 0 while the smallest is printed as 1000000.
  for (const char *line : {"Grid Statistics: 3 X 3 \r", "Maxtcount: 1, Maxecount: 0, Maxvcount: 0",
                           "Mintcount: 1, Minecount: 1000000,", "Total Memory for 1 offset meshes:  0 Kb"}) {
    EXPECT_THAT(ReadFile(TempPath("log")), testing::HasSubstr(line));
  }
}

}  // namespace
