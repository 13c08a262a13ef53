/*
 * Sorts triangles into the cells of a grid in a frame's XY plane and picks the cells around a tool
 * position. Update either clears the grid or has Create replace it, so triangles must be added
 * again after each call. World points and corners go through ToLocal with a frame, which has to be
 * the same one for updating, filling and collecting.
 */
#include "cfiles/mesh/Grid4Ax.h"

#include "cfiles/curves/cv.h"

Status Grid4Ax_Create(const PtrDArray<MeshTriangle> &triangles, const BoundingBox &box, double cellSize,
                      Owned<Grid> &grid) {
  if (!(cellSize > 0) || !std::isfinite(cellSize + Length(bbox_Size(box)))) return Status::BadArgument;
  GridLayout layout = GRID_LayOut(box, cellSize);
  // Keeps the height range of `box`, whatever the layout made of it.
  layout.box.min.z = box.min.z, layout.box.max.z = box.max.z;
  grid.reset(new Grid{layout, NextObjectId(), GridLists::Triangles});
  grid->triangles.Reset(layout, triangles.size());
  return Status::Ok;
}

bool Grid4Ax_IsStale(const BoundingBox &box, double cellSize, const Grid *grid) {
  if (!grid || !bbox_Contains2D(box, grid->box)) return true;
  // Compares with the size GRID_LayOut would choose now, not with the requested one, as the two
  // may differ.
  return !bs_IsEqualTol(GRID_LayOut(box, cellSize).cellSize, grid->cellSize, kTouchTolerance);
}

Status Grid4Ax_Update(const PtrDArray<MeshTriangle> &triangles, const BoundingBox &box, double cellSize,
                      Owned<Grid> &grid) {
  // The size is tested first so that a bad one goes straight to Create, which returns BadArgument,
  // and never reaches GRID_LayOut.
  if (!(cellSize > 0) || Grid4Ax_IsStale(box, cellSize, grid.get())) {
    return Grid4Ax_Create(triangles, box, cellSize, grid);
  }
  GRID_Clear(GridLists::Triangles, *grid);
  return Status::Ok;
}

Status Grid4Ax_UpdateForSegment(const CoordFrame &frame, const PtrDArray<MeshTriangle> &triangles, const Vec3 &p0,
                                const Vec3 &p1, double cellSize, Owned<Grid> &grid) {
  // The difference is not finite if any coordinate of either point is NaN or infinite.
  if (!IsFinite(p1 - p0)) return Status::BadArgument;
  const BoundingBox box = cv_BoxOfTwoPoints(InXY(ToLocal(frame, p0)), InXY(ToLocal(frame, p1)));
  return Grid4Ax_Update(triangles, box, cellSize, grid);
}

void Grid4Ax_AddTriangle(const CoordFrame &frame, Grid &grid, MeshTriangle &triangle) {
  if (!triangle.IsLive()) return;
  // Only the corners used for choosing cells are transformed; the grid refers to the triangle
  // itself.
  const auto [p, q, r] = mesh_GetTriangleCorners(triangle);
  grid.triangles.Add(triangle, celllists_Triangle({ToLocal(frame, p), ToLocal(frame, q), ToLocal(frame, r)}));
}

void Grid4Ax_AddTriangles(const CoordFrame &frame, const PtrDArray<MeshTriangle> &triangles, Grid &grid) {
  for (MeshTriangle *triangle : triangles) Grid4Ax_AddTriangle(frame, grid, *triangle);
}

void Grid4Ax_CollectCellsNearPoint(const Vec3 &point, double radius, const CoordFrame &frame, const Grid &grid,
                                   Ring<GridCell> &cells) {
  const Vec3 local = ToLocal(frame, point);
  BoundingBox square{local, local};
  // With radius 5 and cells of 2, the square reaches 7 plus the tolerance to each side.
  bbox_ExpandBy(square, radius + bs_GetTolerance(Tolerance::General) + grid.cellSize);
  const auto [first, last] = GRID_CellRange(grid, square);
  for (int column = first.column; column <= last.column; ++column) {
    for (int row = first.row; row <= last.row; ++row) ring_Append(cells, {column, row});
  }
}
