/*
 * Checks a grid over XY that is kept from one use to the next while it covers the new segment with
 * the same cell size. Each update leaves it empty and with a new id; triangles are then added in
 * the coordinates of a frame and looked up near a point. One test follows the keeping and
 * replacing, the other checks the lookup against random points of the triangles.
 */
#include "cfiles/mesh/Grid4Ax.h"

#include <set>

#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

TEST(Grid4Ax, IsKeptWhileItCoversTheSegmentWithTheSameCells) {
  const Owned<Geom> geom = GeomOf(BoxSoup({{1, -1, 0}, {3, 1, 9}}));
  Owned<Grid> grid;
  // Cells of 0.5 are asked for, but a length of 100 gets cells of 1; one more cell at each end
  // makes 102 columns. The heights 7 and 9 leave no trace in the box.
  ASSERT_OK(Grid4Ax_UpdateForSegment({}, {}, {0, 0, 7}, {100, 0, 9}, 0.5, grid));
  EXPECT_EQ(grid->cellSize, 1);
  EXPECT_EQ(grid->columns, 102);
  EXPECT_EQ(grid->rows, 2);
  EXPECT_EQ(grid->box, (BoundingBox{{-1, -1, 0}, {101, 1, 0}}));
  for (MeshTriangle &triangle : geom->meshes.front()->triangles) Grid4Ax_AddTriangle({}, *grid, triangle);
  ASSERT_GT(grid->triangles.CountInCell(2, 0), 0);

  const ObjectId id = grid->id;
  ASSERT_OK(Grid4Ax_UpdateForSegment({}, {}, {20, 0, 0}, {10, 0, 0}, 1, grid));
  EXPECT_EQ(grid->columns, 102);
  EXPECT_GT(grid->id, id);
  EXPECT_EQ(grid->triangles.CountInCell(2, 0), 0);

  // The box is covered, but cells of 0.5 over so short a length do not match the grid's cells of
  // 1.
  EXPECT_TRUE(Grid4Ax_IsStale({{10, 0, 0}, {20, 0, 0}}, 0.5, grid.get()));
  ASSERT_OK(Grid4Ax_UpdateForSegment({}, {}, {200, 0, 0}, {210, 0, 0}, 1, grid));
  EXPECT_EQ(grid->box.min.x, 199);
  EXPECT_EQ(Grid4Ax_UpdateForSegment({}, {}, {}, kAxisX, 0, grid), Status::BadArgument);
  EXPECT_EQ(Grid4Ax_UpdateForSegment({}, {}, {}, {NAN, 0, 0}, 1, grid), Status::BadArgument);
  EXPECT_EQ(Grid4Ax_Create({}, {}, 1, grid), Status::BadArgument);
}

TEST(Grid4Ax, FindsEveryTriangleWithAPointNearbyAndFewOthers) {
  Random random;
  const Owned<Geom> geom = GeomOf(Placed(SphereSoup(20, 3000), random.Frame(5)) + ShardsSoup(random, 25, 50));
  PtrDArray<MeshTriangle> triangles;
  for (MeshTriangle &triangle : geom->meshes.front()->triangles) darray_AppendPtr(triangle, triangles);
  triangles[0]->flags |= MeshTriangle::kDeleted;
  Owned<Grid> grid;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const CoordFrame frame = random.Frame(5);
    const double radius = random.Magnitude(0.1, 3);
    ASSERT_OK(Grid4Ax_Update(triangles, {{-20, -20, 0}, {20, 20, 0}}, radius / 2, grid));
    Grid4Ax_AddTriangles(frame, triangles, *grid);
    // 17 and the largest radius of 3 add up to 20, the half width of the grid's box.
    const Vec3 place = random.Point(17);
    Ring<GridCell> cells;
    Grid4Ax_CollectCellsNearPoint(ToWorld(frame, place), radius, frame, *grid, cells);
    std::set<const MeshTriangle *> found;
    Grid4Ax_ForEachTriangle(cells, *grid, [&](const MeshTriangle &triangle) { found.insert(&triangle); });
    ASSERT_LT(std::ssize(found), triangles.size() / 3);
    for (const MeshTriangle *triangle : triangles) {
      const auto [p, q, r] = mesh_GetTriangleCorners(*triangle);
      const Vec3 point = Lerp(Lerp(p, q, random.Real(0, 1)), r, random.Real(0, 1));
      // A live triangle with its random point inside the radius must be found, and the deleted one
      // must not be, wherever it lies. For a point farther out nothing is asked, since the cells
      // may offer more than needed.
      if (!triangle->IsLive() || DistanceXY(ToLocal(frame, point), place) <= radius) {
        ASSERT_EQ(found.contains(triangle), triangle->IsLive());
      }
    }
  }
}

}  // namespace
