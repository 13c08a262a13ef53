// The grid of a rotary pass: it finds the triangles under a tool whose axis is the Z axis of a frame. It is a Grid that
// lists only triangles, has no geometry, and lies in the frame's own X and Y; it is filled anew for every segment.
//
//   QX_TRY(Grid4Ax_UpdateForSegment(frame, candidates, from, to, cellSize, grid));
//   Grid4Ax_AddTriangles(frame, candidates, *grid);
//   Grid4Ax_CollectCellsNearPoint(point, toolRadius, frame, *grid, cells);
//
// It ends one cell beyond its box and keeps nothing that lies farther out: make the box as wide as the tool reaches.
#pragma once

#include "cfiles/base/containers/ring.h"
#include "cfiles/mesh/GRID.h"

// An empty grid, laid out as by GRID_LayOut, over a box in the frame's coordinates. `triangles` only tells how many are
// to come. BadArgument for a cell size that is not above 0, or a box that is empty or not finite.
Status Grid4Ax_Create(const PtrDArray<MeshTriangle> &triangles, const BoundingBox &box, double cellSize,
                      Owned<Grid> &grid);

// False for a grid that covers the box with cells of the size that a new one would have.
bool Grid4Ax_IsStale(const BoundingBox &box, double cellSize, const Grid *grid);

// Both leave an empty grid with a new id: the old one unless it is stale. The points are in the world.
Status Grid4Ax_Update(const PtrDArray<MeshTriangle> &triangles, const BoundingBox &box, double cellSize,
                      Owned<Grid> &grid);
Status Grid4Ax_UpdateForSegment(const CoordFrame &frame, const PtrDArray<MeshTriangle> &triangles, const Vec3 &p0,
                                const Vec3 &p1, double cellSize, Owned<Grid> &grid);

// Enters a live triangle into the cells that it reaches into, at whatever height.
void Grid4Ax_AddTriangle(const CoordFrame &frame, Grid &grid, MeshTriangle &triangle);
void Grid4Ax_AddTriangles(const CoordFrame &frame, const PtrDArray<MeshTriangle> &triangles, Grid &grid);

// Appends, column by column, the cells of the square about a point of the world, and one more on every side.
void Grid4Ax_CollectCellsNearPoint(const Vec3 &point, double radius, const CoordFrame &frame, const Grid &grid,
                                   Ring<GridCell> &cells);

// Calls `visit(MeshTriangle &)` for the triangles of these cells, for some more than once.
template <class Visit>
void Grid4Ax_ForEachTriangle(const Ring<GridCell> &cells, Grid &grid, Visit &&visit) {
  for (const GridCell &cell : cells) grid.triangles.ForEachNear(GRID_FootprintOfCells(grid, {cell, cell}), visit);
}
