/*
 * Lays square cells over a geometry as seen from above and enters its elements, or their offset
 * records, into one list for each kind. GRID_Update drives this: it keeps a grid that still fits,
 * and otherwise has GRID_Create lay out empty lists and GRID_Fill fill them. Filling runs from
 * FillList through the AddMesh overloads to the GRID_Add functions, which give the list a
 * footprint for each element. Ids serve as a clock: a geometry with a higher id than the grid is
 * newer than it.
 */
#include "cfiles/mesh/GRID.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr double kMaxCellsAcross = 100;  // of a grid without offsets
constexpr double kTrianglesAcrossCell = 2;
constexpr double kSpareCells = 10000;  // an offset grid may have these and one for each triangle
constexpr int kWidthSamples = 1000;
constexpr int kElementsPerPoll = 50000;

// The layout.

int CountTriangles(const Geom &geom) {
  int count = 0;
  for (const Owned<Mesh> &mesh : geom.meshes) count += mesh->triangles.size();
  return count;
}

// The median of a sample, not the mean: a few large faces must not decide for a finely divided feature.
double TypicalTriangleWidth(const Geom &geom) {
  // 5000 triangles give a stride of 6, so about 834 are measured. The count starts again in each
  // mesh, so even a small one is represented by its first triangle if that is live.
  const int stride = CountTriangles(geom) / kWidthSamples + 1;
  std::vector<double> areas;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    for (int i = 0; i < mesh->triangles.size(); i += stride) {
      if (mesh->triangles[i].IsLive()) areas.push_back(tri_Area(mesh_GetTriangleCorners(mesh->triangles[i])));
    }
  }
  if (areas.empty()) return 0;
  std::ranges::sort(areas);
  // A right-angled triangle with two legs of length w has the area w * w / 2, so an area of 2
  // gives a width of 2.
  return std::sqrt(2 * areas[areas.size() / 2]);
}

int CellsAlong(double length, double cellSize) {
  const int whole = static_cast<int>(length / cellSize);
  // The comparison adds 1 for a cell that is only partly filled: length 10 with cells of 3 gives 3
  // + 1 = 4. A remainder within kZeroTolerance is taken for rounding and adds none. A length of 0
  // still gets one cell.
  return std::max(whole + (length - whole * cellSize > kZeroTolerance), 1);
}

GridLayout LayOutCells(BoundingBox box, double cellSize) {
  // Taken before the box grows, because the counts below add the two border cells themselves: 10
  // long with cells of 2 gives 14 / 2 = 7.
  const Vec3 size = bbox_Size(box);
  bbox_Expand(box, {cellSize, cellSize, 2 * cellSize});
  return {cellSize, box, CellsAlong(size.x + 2 * cellSize, cellSize), CellsAlong(size.y + 2 * cellSize, cellSize)};
}

// Offset tips may lie `reach` to any side and `depth` below, so the box grows sideways and
// downwards but not upwards. Meshes without offsets add nothing.
BoundingBox BoxOfTips(const Geom &geom, const BoundingBox &box) {
  BoundingBox all = box;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    if (!mesh->offsets) continue;
    const double reach = mesh->offsets->reach;
    all = bbox_Union(all, {box.min - Vec3{reach, reach, mesh->offsets->depth}, box.max + Vec3{reach, reach, 0}});
  }
  return all;
}

GridLayout LayOutForOffsets(const Geom &geom, const BoundingBox &partBox) {
  const BoundingBox box = BoxOfTips(geom, partBox);
  const Vec3 size = bbox_Size(box);
  const double maxCells = CountTriangles(geom) + kSpareCells;
  // The first limit keeps the number of cells near maxCells: 200 by 100 with 10000 triangles
  // allows 20000 cells, so none is smaller than 1. The second does this for a box so narrow that
  // its area is almost 0, and the third keeps the size above 0 when the box is a point.
  const double smallest = std::max({std::sqrt(size.x * size.y / maxCells), LengthXY(size) / maxCells, kPointTolerance});
  return LayOutCells(box, std::max(kTrianglesAcrossCell * TypicalTriangleWidth(geom), smallest));
}

// Limited while it is still a double, since converting a value that doesn't fit an int is
// undefined. NaN fails the first test and goes to cell 0.
int CellAt(double place, int count) { return place > 0 ? static_cast<int>(std::min(place, count - 1.0)) : 0; }

// `bias` is added after the division, so it is a fraction of a cell, not a length.
GridCell CellAt(const GridLayout &grid, const Vec3 &point, double bias) {
  const Vec3 place = (point - grid.box.min) / grid.cellSize;
  return {CellAt(place.x + bias, grid.columns), CellAt(place.y + bias, grid.rows)};
}

// Filling.

bool MeetsHeights(const Grid &grid, const BoundingBox &box) {
  return box.min.z <= grid.box.max.z + kZeroTolerance && box.max.z >= grid.box.min.z - kZeroTolerance;
}

bool HasCompleteOffsets(const Owned<Mesh> &mesh) { return mesh->offsets && mesh->offsets->complete; }

// Incomplete offsets are left out. Once they are completed their id joins the list, the comparison
// in GRID_Update fails, and the grid is filled again.
std::vector<ObjectId> IdsOf(const Geom &geom) {
  std::vector<ObjectId> ids{geom.id};
  for (const Owned<Mesh> &mesh : geom.meshes) {
    ids.push_back(mesh->id);
    if (HasCompleteOffsets(mesh)) ids.push_back(mesh->offsets->id);
  }
  return ids;
}

// The count starts afresh for each mesh, so small meshes may never reach a poll here. FillList
// therefore polls once more at the end of each list.
template <class Array, class Element>
Status AddAll(Array &elements, void (*add)(Grid &, Element &), Grid &grid) {
  int count = 0;
  for (Element &element : elements) {
    if (++count % kElementsPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    add(grid, element);
  }
  return Status::Ok;
}

// The unnamed list only selects the overload: its element type decides which array of the mesh is
// read and which function adds from it.
Status AddMesh(const CellLists<MeshVertex> &, Mesh &mesh, Grid &grid) {
  return AddAll(mesh.vertices, GRID_AddVertex, grid);
}
Status AddMesh(const CellLists<MeshEdge> &, Mesh &mesh, Grid &grid) { return AddAll(mesh.edges, GRID_AddEdge, grid); }
Status AddMesh(const CellLists<MeshTriangle> &, Mesh &mesh, Grid &grid) {
  return AddAll(mesh.triangles, GRID_AddTriangle, grid);
}
Status AddMesh(const CellLists<TriangleOffset> &, Mesh &mesh, Grid &grid) {
  return AddAll(mesh.offsets->triangles, GRID_AddTriangleOffset, grid);
}
Status AddMesh(const CellLists<EdgeOffset> &, Mesh &mesh, Grid &grid) {
  return AddAll(mesh.offsets->edges, GRID_AddEdgeOffset, grid);
}
Status AddMesh(const CellLists<VertexOffset> &, Mesh &mesh, Grid &grid) {
  return AddAll(mesh.offsets->vertices, GRID_AddVertexOffset, grid);
}

template <class Element>
Status FillList(Geom &geom, CellLists<Element> &list, Grid &grid) {
  for (Owned<Mesh> &mesh : geom.meshes) QX_TRY(AddMesh(list, *mesh, grid));
  // Done once for the list, after the last mesh. An abort while adding returns before this.
  list.SortAdded();
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}

// The statistics.

struct ListLengths {
  // If all cells of a kind are empty, these starting values remain and are what the log shows.
  int longest = 0, shortest = 1000000;  // of those that are not empty
};

ListLengths MeasureLists(const GridLayout &grid, CellStore &lists) {
  ListLengths lengths;
  for (int column = 0; column < grid.columns; ++column) {
    for (int row = 0; row < grid.rows; ++row) {
      const int count = lists.CountInCell(column, row);
      if (count > 0) lengths = {std::max(lengths.longest, count), std::min(lengths.shortest, count)};
    }
  }
  return lengths;
}

}  // namespace

void GRID_Free(Grid *&grid) { delete std::exchange(grid, nullptr); }

GridLayout GRID_LayOut(const BoundingBox &box, double cellSize) {
  const Vec3 size = bbox_Size(box);
  // A box of 500 by 200 with cells of 2 would need 250 across, so the size becomes 500 / 100 = 5.
  return LayOutCells(box, std::max(cellSize, std::max(size.x, size.y) / kMaxCellsAcross));
}

Status GRID_Create(GridLists lists, Geom &geom, const BoundingBox &box, double cellSize, Owned<Grid> &grid) {
  // An invalid box is replaced by a single point at the origin. `askedBox` below still keeps the
  // box as it was given, for GRID_Update to compare with the next request.
  const BoundingBox area = bbox_IsValid(box) ? box : BoundingBox{{}, {}};
  // The sum is finite only if the cell size and the box both are, so one test covers them.
  if (!(cellSize > 0) || !std::isfinite(cellSize + Length(bbox_Size(area)))) return Status::BadArgument;
  const GridLayout layout =
      GRID_HasAny(lists, GridLists::Offsets) ? LayOutForOffsets(geom, area) : GRID_LayOut(area, cellSize);
  Owned<Grid> made(new Grid{layout, NextObjectId(), lists, &geom});
  made->askedCellSize = cellSize;
  made->askedBox = box;
  GRID_ForEachList(lists, *made, [&](CellStore &list) { list.Reset(layout, CountTriangles(geom)); });
  grid = std::move(made);
  return Status::Ok;
}

bool GRID_IsStale(GridLists lists, const Geom &geom, double cellSize, const Grid *grid) {
  // Smaller cells than asked for are no reason to rebuild, so an offset grid that chose its own
  // size is also judged by the size it was asked for. Asked for 10 and laid out with 4, it stays
  // valid for another request of 10.
  return !grid || grid->geom != &geom || grid->lists != lists || geom.id > grid->id ||
         std::max(grid->cellSize, grid->askedCellSize) < cellSize;
}

Status GRID_Update(GridLists lists, Geom &geom, const BoundingBox &box, double cellSize, Owned<Grid> &grid) {
  // GRID_IsStale looks at neither the box nor the ids of meshes and offsets, hence the two further
  // tests. A grid that was only created or has been cleared has an empty `filledWith`, which never
  // matches, as IdsOf gives at least the geometry's id.
  if (!GRID_IsStale(lists, geom, cellSize, grid.get()) && grid->askedBox == box && grid->filledWith == IdsOf(geom)) {
    grid->id = NextObjectId();
    return Status::Ok;
  }
  grid.reset();  // first, so that there are never two in memory
  Owned<Grid> made;
  QX_TRY(GRID_Create(lists, geom, box, cellSize, made));
  QX_TRY(GRID_Fill(lists, geom, *made));
  made->filledWith = IdsOf(geom);
  grid = std::move(made);
  return Status::Ok;
}

void GRID_Clear(GridLists lists, Grid &grid) {
  GRID_ForEachList(lists, grid, [](CellStore &list) { list.Clear(); });
  grid.filledWith.clear();
  grid.id = NextObjectId();
}

Status GRID_Fill(GridLists lists, Geom &geom, Grid &grid) {
  // The AddMesh overloads for offset records follow `mesh.offsets` without a test of their own and
  // depend on this one.
  if (GRID_HasAny(lists, GridLists::Offsets) && !std::ranges::all_of(geom.meshes, HasCompleteOffsets)) {
    return Status::NullReference;
  }
  Status status = Status::Ok;
  GRID_ForEachList(lists, grid, [&](auto &list) {
    // The loop over the lists can't be left early, so after a failure the remaining lists are
    // passed over and the first status is kept.
    if (status == Status::Ok) status = FillList(geom, list, grid);
  });
  return status;
}

void GRID_AddVertex(Grid &grid, MeshVertex &vertex) {
  if (!vertex.IsLive() || !MeetsHeights(grid, {vertex.position, vertex.position})) return;
  // The footprint is the inside of one cell, so a vertex on a border is not listed on both sides.
  const GridCell cell = GRID_CellOfPoint(grid, vertex.position);
  grid.vertices.Add(vertex, GRID_FootprintOfCells(grid, {cell, cell}));
}

void GRID_AddEdge(Grid &grid, MeshEdge &edge) {
  if (!edge.IsLive() || !(edge.flags & MeshEdge::kHasOffset)) return;
  if (!MeetsHeights(grid, bbox_Union({edge.Start(), edge.Start()}, {edge.End(), edge.End()}))) return;
  grid.edges.Add(edge, celllists_Segment(edge.Start(), edge.End()));
}

void GRID_AddTriangle(Grid &grid, MeshTriangle &triangle) {
  if (!triangle.IsLive()) return;
  const Triangle corners = mesh_GetTriangleCorners(triangle);
  if (MeetsHeights(grid, tri_Box(corners))) grid.triangles.Add(triangle, celllists_Triangle(corners));
}

void GRID_AddTriangleOffset(Grid &grid, TriangleOffset &record) {
  if (!record.triangle->IsLive()) return;
  // A record is listed where its tips lie, not where its triangle does, and the test of heights
  // uses the tips too.
  const Triangle tips = MOFF_TriangleOffsetPoints(record).tips;
  if (MeetsHeights(grid, tri_Box(tips))) grid.triangleOffsets.Add(record, celllists_Triangle(tips));
}

void GRID_AddEdgeOffset(Grid &grid, EdgeOffset &record) {
  if (!record.edge->IsLive()) return;
  const auto quad = MOFF_EdgeOffsetQuad(record);
  grid.edgeOffsets.Add(record, celllists_Quad(quad[0], quad[1], quad[3], quad[2]));
}

void GRID_AddVertexOffset(Grid &grid, VertexOffset &record) {
  if (record.vertex->IsLive()) grid.vertexOffsets.Add(record, celllists_Circle(record.Centre(), record.radius));
}

// The bias pulls a point at place 3.0 down into cell 2. GRID_CellRange has no bias, so there a
// maximum at 3.0 takes in cell 3.
GridCell GRID_CellOfPoint(const GridLayout &grid, const Vec3 &point) { return CellAt(grid, point, -kPointTolerance); }

CellRange GRID_CellRange(const GridLayout &grid, const BoundingBox &area) {
  return {CellAt(grid, area.min, 0), CellAt(grid, area.max, 0)};
}

Footprint GRID_FootprintOfCells(const GridLayout &grid, const CellRange &cells) {
  constexpr double kInset = 1.0 / 1024;  // of a cell: clear of the neighbours, and finer than the lists tell places
  // Columns 2 to 4 run from just above 2 to just below 5: the last cell is included, hence the +
  // 1.
  const double x0 = cells.first.column + kInset, x1 = cells.last.column + 1 - kInset;
  const double y0 = cells.first.row + kInset, y1 = cells.last.row + 1 - kInset;
  const auto at = [&](double x, double y) { return grid.box.min + Vec3{x, y, 0} * grid.cellSize; };
  return {{at(x0, y0), at(x1, y0), at(x1, y1), at(x0, y1)}, 4};
}

void GRID_LogStatistics(Grid &grid) {
  const ListLengths t = MeasureLists(grid, grid.triangleOffsets), e = MeasureLists(grid, grid.edgeOffsets),
                    v = MeasureLists(grid, grid.vertexOffsets);
  std::int64_t bytes = 0;
  GRID_ForEachList(GridLists::Offsets, grid, [&](const CellStore &list) { bytes += list.MemorySize(); });
  appsup_LogWrite(text_Format("Grid Statistics: %d X %d ", grid.columns, grid.rows));
  appsup_LogWrite(text_Format("Maxtcount: %d, Maxecount: %d, Maxvcount: %d", t.longest, e.longest, v.longest));
  appsup_LogWrite(text_Format("Mintcount: %d, Minecount: %d, Minvcount: %d", t.shortest, e.shortest, v.shortest));
  // Divided before the cast, so that a total in bytes that is too large for an int can still be
  // shown.
  appsup_LogWrite(text_Format("Memory for Grid Cells:  %d  Kb", static_cast<int>(bytes / 1024)));
}
