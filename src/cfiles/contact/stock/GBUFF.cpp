/*
 * Lays height maps over a box and fills them. Build resets a map, LayOut sizes it, and Fill either
 * drops the tool on its nodes or has the triangles rasterised; a plain box skips Build and writes
 * its heights itself. The makers that take an Owned map replace it only on success, so the
 * caller's old map outlives a failure, whereas GBUFF_Build works in the caller's map and has to
 * clear it. A built map borrows its tool and its part, which must live as long as it refers to
 * them.
 */
#include "cfiles/contact/stock/GBUFF.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/drop/TPOSIndex.h"
#include "cfiles/contact/projection/proj.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"

namespace {

constexpr double kBuildRimCells = 2, kToolRimCells = 10;
constexpr double kBorderSlackCells = 1e-6;  // what rounding has pushed off a border still lies on it
constexpr double kSurfaceSurround = 0.0001;
constexpr int kNodesPerPoll = 10'000;

enum class NodeCounts { Plain, Odd };

// Plain ends on the last node within the extent: 10 at a cell size of 1 gives 11 nodes.
double CountNodes(double extent, double cellSize, NodeCounts counts) {
  if (counts == NodeCounts::Plain) return std::trunc(extent / cellSize) + 1;
  // Without the slack the last node might lie on the border, and the stock have no wall there.
  const double within = std::trunc(extent / cellSize + kBorderSlackCells) + 1;
  // An odd count gets two more nodes and an even one gets one, so the sum is odd and the last node
  // lies beyond the border. At a cell size of 1, an extent of 10 gives 11 + 1 + 1 = 13, and one of
  // 11 gives 12 + 0 + 1 = 13.
  return within + std::fmod(within, 2) + 1;
}

// Sets the spacing and the counts for the map's box.
Status LayOut(double cellSize, NodeCounts counts, HeightMap &map) {
  // The cell size stands in for z so that IsFinite tests it along with the extents.
  const Vec3 size{map.box.xMax - map.box.xMin, map.box.yMax - map.box.yMin, cellSize};
  if (!(cellSize > kZeroTolerance) || !IsFinite(size) || size.x < 0 || size.y < 0) return Status::BadArgument;
  // The counts stay doubles until their product has passed the limit; cast earlier, a huge box
  // would overflow an int. The negated test refuses NaN too.
  const double nx = CountNodes(size.x, cellSize, counts), ny = CountNodes(size.y, cellSize, counts);
  if (!(nx * ny <= kMaxMapNodes)) return Status::OutOfMemory;
  map.cellSize = map.dx = map.dy = cellSize;
  map.nx = static_cast<int>(nx);
  map.ny = static_cast<int>(ny);
  map.capacity = map.nx * map.ny;
  return Status::Ok;
}

// Heights and normals may be absent, depending on the content, but the flags must have been
// allocated. The node's old flags are replaced, marks included.
void Record(const ToolPosition &position, std::size_t node, HeightMap &map) {
  if (!map.heights.empty()) map.heights[node] = static_cast<float>(position.tip.z);
  if (!map.normals.empty()) map.normals[node] = position.normal;
  map.cellFlags[node] = kCellValid | (TPOS_IsOnMarkedEdge(position) ? kCellOnSilhouette : 0);
  map.box.zMin = std::min(map.box.zMin, position.tip.z);
  map.box.zMax = std::max(map.box.zMax, position.tip.z);
}

// What lies under a column is gathered once and serves all its nodes.
Status DropToolOnNodes(Grid &grid, HeightMap &map) {
  ElemArray<GridHit> hits;
  ElemArray<TipSegment> segments;
  TipSegmentIndex index;
  for (int i = 0; i < map.nx; ++i) {
    if (appsup_CheckAbort()) return Status::Aborted;
    // The end lies one cell past the last node, so the segment has a length even when the map has
    // a single row.
    const Vec3 start{map.X(i), map.Y(0)}, end{map.X(i), map.Y(map.ny)};
    array_Clear(hits);
    GRID_CollectNearSegment(GridLists::Offsets, start, end, grid, hits);
    TPOS_BuildTipSegments(start, end, *map.tool, hits, segments);
    // Nodes that no tool rests on keep what Fill gave them: baseZ, a normal straight up and no
    // flags.
    if (segments.empty()) continue;
    TPOS_FillTipSegmentIndex(start, end, segments, index);
    for (int j = 0; j < map.ny; ++j) {
      if (j % kNodesPerPoll == kNodesPerPoll - 1 && appsup_CheckAbort()) return Status::Aborted;
      ToolPosition position;
      TPOS_DropTool(*map.tool, {map.X(i), map.Y(j)}, *grid.geom, index, position);
      if (position.valid) Record(position, map.IndexOf({i, j}), map);
    }
  }
  return Status::Ok;
}

Status Fill(HeightMap &map) {
  if (map.content & kMapHeights) map.heights.assign(map.capacity, 0);
  if (map.content & kMapNormals) map.normals.assign(map.capacity, kAxisZ);
  GBUFF_AllocCellFlags(map);
  // The outer pointer tells which alternative the part holds, the inner one whether that is null.
  // With no part, or a null one that passes the test below, the kind stays LayoutOnly and the
  // heights stay 0.
  Grid *const *grid = std::get_if<Grid *>(&map.part);
  const Geom *const *geom = std::get_if<const Geom *>(&map.part);
  if ((grid && !map.tool) || (geom && map.tool)) return Status::BadArgument;
  if (grid && *grid) {
    map.kind = HeightMapKind::ToolTips;
    std::fill(map.heights.begin(), map.heights.end(), static_cast<float>(map.baseZ));
    return DropToolOnNodes(**grid, map);
  }
  if (geom && *geom) {
    map.kind = HeightMapKind::Surface;
    GBUFFSCAN_RasteriseGeom(**geom, map);
  }
  return Status::Ok;
}

Status Build(NodeCounts counts, MapContent content, MapPart part, const MillToolRecord *tool, const MapBox &box,
             double baseZ, MapResolution resolution, HeightMap &map) {
  const double rim = kBuildRimCells * resolution.cellSize;
  // In z the box starts inside out, so that the first recorded height sets both ends. The floor is
  // kept apart in floorZ.
  map = {.kind = HeightMapKind::LayoutOnly,
         .content = content,
         .tool = tool,
         .box = {box.xMin - rim, box.xMax + rim, box.yMin - rim, box.yMax + rim, DBL_MAX, -DBL_MAX},
         .tolerance = resolution.tolerance,
         .part = part,
         .floorZ = box.zMin,
         .baseZ = baseZ};
  QX_TRY(LayOut(resolution.cellSize, counts, map));
  if (!(content & kMapLayoutOnly)) QX_TRY(Fill(map));
  map.id = NextObjectId();
  return Status::Ok;
}

// BadArgument for the box of nothing.
Status MapBoxAround(BoundingBox bounds, const Vec3 &margin, MapBox &box) {
  if (!bbox_IsValid(bounds)) return Status::BadArgument;
  bbox_Expand(bounds, margin);
  box = GBUFF_BoxFromBounds(bounds);
  return Status::Ok;
}

// Offsets every mesh by the ball, then enters the offsets in the grid that DropToolOnNodes
// searches. The first mesh that fails ends it.
Status GridForBall(Geom &part, const MillToolRecord &ball, double tolerance, Owned<Grid> &grid) {
  part.id = NextObjectId();  // first, for a failure may leave some meshes with the ball's offsets
  for (Owned<Mesh> &mesh : part.meshes) QX_TRY(MOFF_OffsetMesh(tolerance, ball, *mesh, mesh->offsets));
  return GRID_Update(GridLists::Offsets, part, part.box, ball.radius, grid);
}

// Turns the heights of a ball's tip into those of its centre: while the ball rolls over the part, its centre runs on
// the offset surface. The nodes where it touches nothing lie at the floor already.
void RaiseTipsToCentres(double radius, HeightMap &map) {
  map.box.zMin = map.box.zMax = map.floorZ;
  for (int node = 0; node < map.capacity; ++node) {
    // Without this test the untouched nodes would rise from the floor by the radius and become
    // material.
    if (!(map.cellFlags[node] & kCellValid)) continue;
    // A ball of radius 5 that rests on a flat top at 20 has its tip at 20 and its centre at 25,
    // which is the offset surface.
    map.heights[node] = static_cast<float>(std::max(map.heights[node] + radius, map.floorZ));
    map.box.zMax = std::max<double>(map.box.zMax, map.heights[node]);
  }
}

}  // namespace

// The union with the same corners exchanged yields the lower and the higher value on each axis: x
// from 5 to 2 becomes 2 to 5.
MapBox GBUFF_BoxFromBounds(const BoundingBox &bounds) {
  const auto [low, high] = bbox_Union(bounds, {bounds.max, bounds.min});
  return {low.x, high.x, low.y, high.y, low.z, high.z};
}

BoundingBox GBUFF_BoundsFromBox(const MapBox &box) {
  return {{box.xMin, box.yMin, box.zMin}, {box.xMax, box.yMax, box.zMax}};
}

// The first term shares the area out among the nodes, the second takes over for strips. A strip
// 100 long and 0 wide with 1000 nodes gets 10 * 100 / 1000 = 1: about 100 nodes along it and 10
// across, rim included.
double GBUFF_FinestCell(double mostNodes, const BoundingBox &box) {
  constexpr double kNodesAcross = 10;  // of a strip that is narrower than a cell
  if (!bbox_IsValid(box)) return 0;
  const Vec3 size = bbox_Size(box);
  return std::max(std::sqrt(size.x * size.y / mostNodes), kNodesAcross * std::max(size.x, size.y) / mostNodes);
}

void GBUFF_Free(HeightMap *&map) { delete std::exchange(map, nullptr); }

Status GBUFF_CreateBox(const BoundingBox &box, const Vec3 &margins, MapResolution resolution, Owned<HeightMap> &map) {
  const double cell = resolution.cellSize, slack = kBorderSlackCells * cell;
  MapBox solid;
  // The margins are added afterwards, since the one in z may only raise the top and must leave the
  // floor alone.
  QX_TRY(MapBoxAround(box, {}, solid));
  solid = {solid.xMin - margins.x, solid.xMax + margins.x, solid.yMin - margins.y, solid.yMax + margins.y, solid.zMin,
           solid.zMax + margins.z};
  // Only the low sides are moved out, by one cell, which puts node 1 on the solid's border and
  // leaves node 0 for the wall. On the high sides the odd count supplies the nodes beyond.
  Owned<HeightMap> made = MakeOwned<HeightMap>();
  *made = {.id = NextObjectId(),
           .kind = HeightMapKind::Box,
           .content = kMapHeights,
           .box = {solid.xMin - cell, solid.xMax, solid.yMin - cell, solid.yMax, solid.zMin, solid.zMax},
           .tolerance = resolution.tolerance,
           .floorZ = solid.zMin,
           .baseZ = solid.zMin};
  QX_TRY(LayOut(cell, NodeCounts::Odd, *made));
  made->heights.assign(made->capacity, made->FloorHeight());
  // For a solid from 0 to 10 at a cell size of 1, the 13 nodes run from -1 to 11; nodes 1 to 11
  // get the top, while 0 and 12 stay at the floor.
  for (int i = 1; i < made->nx && made->X(i) <= solid.xMax + slack; ++i) {
    for (int j = 1; j < made->ny && made->Y(j) <= solid.yMax + slack; ++j)
      made->Height({i, j}) = static_cast<float>(solid.zMax);
  }
  map = std::move(made);
  return Status::Ok;
}

Status GBUFF_CreateBoxStock(const BoundingBox &box, const Vec3 &margins, MapResolution resolution,
                            Owned<HeightMap> &map) {
  QX_TRY(GBUFF_CreateBox(box, margins, resolution, map));
  // The map is new, so all its flags come out as 0, which reads as CellMark::Untouched.
  GBUFF_AllocCellFlags(*map);
  return Status::Ok;
}

Status GBUFF_CreateOffsetStock(Geom &part, double offset, MapResolution resolution, Owned<HeightMap> &map) {
  // LayOut would refuse this too, but only after the meshes had been offset.
  if (!(resolution.cellSize > kZeroTolerance)) return Status::BadArgument;
  // Build adds two more cells. With an offset of 5 and cells of 0.5, the map reaches 5 + 5 + 1 =
  // 11 beyond the part and the material at most 5, which leaves 12 cells of floor.
  const double rim = offset + kToolRimCells * resolution.cellSize;
  MapBox box;
  QX_TRY(MapBoxAround(part.box, {rim, rim, 0}, box));
  Owned<MillToolRecord> ball;
  QX_TRY(MTOOL_Create({.name = "Temporary",
                       .diameter = 2 * offset,
                       .cornerRadius = offset,
                       .fluteLength = 5 * offset,
                       .totalLength = 10 * offset},
                      ball));
  Owned<Grid> grid;
  QX_TRY(GridForBall(part, *ball, resolution.tolerance, grid));

  Owned<HeightMap> made = MakeOwned<HeightMap>();
  QX_TRY(Build(NodeCounts::Odd, kMapHeights, grid.get(), ball.get(), box, box.zMin, resolution, *made));
  RaiseTipsToCentres(offset, *made);
  // The ball and the grid die with this function, but the map lives on, so it must let go of both.
  made->tool = nullptr;
  made->part = {};
  map = std::move(made);
  return Status::Ok;
}

Status GBUFF_CreateFromGeom(MapContent content, const Geom &geom, double cellSize, Owned<HeightMap> &map) {
  MapBox box;
  QX_TRY(MapBoxAround(geom.box, {kSurfaceSurround, kSurfaceSurround, kSurfaceSurround}, box));
  Owned<HeightMap> made = MakeOwned<HeightMap>();
  QX_TRY(Build(NodeCounts::Odd, content, &geom, nullptr, box, geom.box.min.z, {kPointTolerance, cellSize}, *made));
  // Rasterising leaves the range of the raised heights only, or an empty one if no node was
  // raised. The solid reaches down to the floor in either case.
  made->box.zMin = made->floorZ;
  made->box.zMax = std::max(made->box.zMax, made->floorZ);
  map = std::move(made);
  return Status::Ok;
}

Status GBUFF_CreateForRegions(const BoundingBox &around, double cellSize, Projection &projection,
                              Owned<HeightMap> &map) {
  QX_TRY(proj_Refresh(projection));
  // The grid can be judged only after the refresh. The finished map keeps pointers to it and to
  // the projection's tool.
  if (!projection.grid) return Status::BadArgument;
  MapBox box;
  QX_TRY(MapBoxAround(around, {}, box));
  Owned<HeightMap> made = MakeOwned<HeightMap>();
  // Nodes without contact lie ten cells below the geometry: at -5 for cells of 0.5 and a bottom at
  // 0.
  QX_TRY(GBUFF_Build(kMapHeights | kMapNormals, projection.grid.get(), projection.tool.get(), box,
                     projection.geom->box.min.z - kToolRimCells * cellSize, cellSize, projection.tolerances.Mean(),
                     *made));
  map = std::move(made);
  return Status::Ok;
}

Status GBUFF_Build(MapContent content, MapPart part, const MillToolRecord *tool, const MapBox &box, double baseZ,
                   double cellSize, double tolerance, HeightMap &map) {
  const Status status = Build(NodeCounts::Plain, content, part, tool, box, baseZ, {tolerance, cellSize}, map);
  if (status != Status::Ok) {
    GBUFF_Clear(map);
    // As -1, kMapFailed has every content bit set, so compare with it before testing for single
    // bits.
    map.content = kMapFailed;
  }
  return status;
}

// The layout and the sizes of the arrays stay. Heights become 0, which need not be the floor, and
// normals become null vectors rather than straight up.
void GBUFF_Clear(HeightMap &map) {
  std::fill(map.heights.begin(), map.heights.end(), 0.0f);
  std::fill(map.normals.begin(), map.normals.end(), Vec3{});
  std::fill(map.cellFlags.begin(), map.cellFlags.end(), 0u);
  map.id = NextObjectId();
}

void GBUFF_AllocCellFlags(HeightMap &map) { map.cellFlags.resize(map.capacity); }

// Only the mark goes; kCellValid and kCellOnSilhouette stay.
void GBUFF_ClearCellMarks(HeightMap &map) {
  for (std::uint32_t &flags : map.cellFlags) flags &= ~kCellMarkBits;
}

void GBUFF_Translate(HeightMap &map, const Vec3 &vector) {
  // This refers to the map's own box. The new box is complete before it is assigned, so all its
  // terms still read the old values.
  const MapBox &box = map.box;
  map.box = {box.xMin + vector.x, box.xMax + vector.x, box.yMin + vector.y,
             box.yMax + vector.y, box.zMin + vector.z, box.zMax + vector.z};
  // Rounded twice, a node at the floor might come to lie above it and be taken for material.
  const float oldFloor = map.FloorHeight();
  // The old floor must be taken before this, and the heights moved after it, for the loop compares
  // with the one and writes the other.
  map.floorZ += vector.z;
  for (float &height : map.heights) height = height == oldFloor ? map.FloorHeight() : float(height + vector.z);
}
