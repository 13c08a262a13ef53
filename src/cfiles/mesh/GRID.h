// The spatial grid: finds the few elements and offset records of a geometry that lie at a place, seen from above.
//
//   for (Owned<Mesh> &mesh : geom.meshes) QX_TRY(MOFF_OffsetMesh(tolerance, tool, *mesh, mesh->offsets));
//   QX_TRY(GRID_Update(GridLists::Offsets, geom, geom.box, toolRadius, grid));
//   GRID_CollectNearSegment(GridLists::Offsets, from, to, *grid, hits);
//
// Other searches go to a list itself: `grid->triangles.ForEachNear(celllists_Circle(point, 0), visit)`.
//
// A grid only points to what it lists: after a change of the geometry or its offsets, update it before it is used.
#pragma once

#include <vector>

#include "cfiles/mesh/MOFF.h"
#include "cfiles/mesh/celllists.h"
#include "cfiles/mesh/geom.h"

// The kinds of list, or a set of them.
enum class GridLists : std::int32_t {
  None = 0,
  Vertices = 0x1,
  Edges = 0x10,  // only those that have an offset
  Triangles = 0x100,
  TriangleOffsets = 0x1000,
  EdgeOffsets = 0x10000,
  VertexOffsets = 0x100000,
  Offsets = TriangleOffsets | EdgeOffsets | VertexOffsets,
};

constexpr GridLists operator|(GridLists a, GridLists b) { return GridLists(int(a) | int(b)); }
constexpr bool GRID_HasAny(GridLists set, GridLists kinds) { return (int(set) & int(kinds)) != 0; }

struct Grid;
void GRID_Free(Grid *&grid);

struct Grid : GridLayout {
  static constexpr auto kFree = &GRID_Free;

  ObjectId id = 0;  // renewed by every update
  GridLists lists = GridLists::None;
  Geom *geom = nullptr;

  // Lists that `lists` does not name stay empty.
  CellLists<MeshVertex> vertices;
  CellLists<MeshEdge> edges;
  CellLists<MeshTriangle> triangles;
  CellLists<TriangleOffset> triangleOffsets;
  CellLists<EdgeOffset> edgeOffsets;
  CellLists<VertexOffset> vertexOffsets;

  // What it was made for, and the ids of what GRID_Update filled it with.
  double askedCellSize = 0;
  BoundingBox askedBox;
  std::vector<ObjectId> filledWith;
};

// Calls `visit(CellLists<...> &)` for the lists that `lists` names.
template <class Visit>
void GRID_ForEachList(GridLists lists, Grid &grid, Visit &&visit) {
  if (GRID_HasAny(lists, GridLists::Vertices)) visit(grid.vertices);
  if (GRID_HasAny(lists, GridLists::Edges)) visit(grid.edges);
  if (GRID_HasAny(lists, GridLists::Triangles)) visit(grid.triangles);
  if (GRID_HasAny(lists, GridLists::TriangleOffsets)) visit(grid.triangleOffsets);
  if (GRID_HasAny(lists, GridLists::EdgeOffsets)) visit(grid.edgeOffsets);
  if (GRID_HasAny(lists, GridLists::VertexOffsets)) visit(grid.vertexOffsets);
}

// Making and filling.

// Leaves a filled grid with a new id; the work is done again only when something has changed. After a failure, which is
// one of GRID_Create or GRID_Fill, there is no grid.
Status GRID_Update(GridLists lists, Geom &geom, const BoundingBox &box, double cellSize, Owned<Grid> &grid);

// An empty grid. Without offset lists its layout is that of GRID_LayOut. With them it also takes in the tool's reach
// around the box, and its cells are two typical triangles wide, whatever is asked for.
// BadArgument for a cell size that is not above 0, or a box that is not finite.
Status GRID_Create(GridLists lists, Geom &geom, const BoundingBox &box, double cellSize, Owned<Grid> &grid);

// Cells of the given size, or larger so that at most 100 span the box, with one more on every side and two in height.
GridLayout GRID_LayOut(const BoundingBox &box, double cellSize);

// True without a grid, for other lists or another geometry, for larger cells, and when the geometry is newer.
bool GRID_IsStale(GridLists lists, const Geom &geom, double cellSize, const Grid *grid);

// Empties these lists; the grid gets a new id.
void GRID_Clear(GridLists lists, Grid &grid);

// Adds the elements of these kinds of every mesh. NullReference, and nothing is added, when offset lists are asked for
// and a mesh has no complete offsets. Aborted leaves the lists half filled.
Status GRID_Fill(GridLists lists, Geom &geom, Grid &grid);

// These routines pass over dead elements, and the first four also over what lies wholly above or below the grid's range
// of heights.
void GRID_AddVertex(Grid &grid, MeshVertex &vertex);
void GRID_AddEdge(Grid &grid, MeshEdge &edge);
void GRID_AddTriangle(Grid &grid, MeshTriangle &triangle);
void GRID_AddTriangleOffset(Grid &grid, TriangleOffset &record);
void GRID_AddEdgeOffset(Grid &grid, EdgeOffset &record);
void GRID_AddVertexOffset(Grid &grid, VertexOffset &record);

// Cells. A place outside the grid counts for the nearest cell.

struct GridCell {
  int column = 0, row = 0;
  friend bool operator==(const GridCell &, const GridCell &) = default;
};

// Both ends included.
struct CellRange {
  GridCell first, last;
  friend bool operator==(const CellRange &, const CellRange &) = default;
};

// A point on the border of two cells belongs to the lower.
GridCell GRID_CellOfPoint(const GridLayout &grid, const Vec3 &point);
CellRange GRID_CellRange(const GridLayout &grid, const BoundingBox &area);
// The inside of these cells, to add to them or to search them.
Footprint GRID_FootprintOfCells(const GridLayout &grid, const CellRange &cells);

// Searching along a segment.

struct GridHit {
  GridLists kind = GridLists::None;  // tells which of the pointers is the one
  std::uint32_t flags = 0;           // the caller's
  union {
    MeshVertex *vertex = nullptr;
    MeshEdge *edge;
    MeshTriangle *triangle;
    TriangleOffset *triangleOffset;
    EdgeOffset *edgeOffset;
    VertexOffset *vertexOffset;
  };
};

// Appends, once each and kind by kind, all that meets the segment (which may be a point) and a little that lies close
// by. Of vertices it gives those that have an offset and lie in a cell that the segment crosses. It uses the elements'
// "visited" and "searched" flags and leaves none set.
void GRID_CollectNearSegment(GridLists lists, const Vec3 &p0, const Vec3 &p1, Grid &grid, ElemArray<GridHit> &hits);

// Clears the flag by which a search knows that it has met the element of a hit.
void mesh_ClearSearchMarks(std::span<const GridHit> hits);

// Logs the number of cells, the longest and shortest offset lists, and their memory.
void GRID_LogStatistics(Grid &grid);
