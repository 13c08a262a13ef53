// Height maps: one height for every node of a square grid, seen from above. A map is the stock that the simulation
// cuts, the top of a geometry, or the heights at which the tip of a tool comes to rest on the part.
//
//   Owned<HeightMap> map;
//   QX_TRY(GBUFF_CreateFromGeom(kMapHeights, geom, 0.5, map));
//   const Vec3 top = map->Point({i, j});
//
// Every maker may fail:
// - BadArgument: the cell size is not above kZeroTolerance, or the box is empty or not finite.
// - OutOfMemory: the map would have more than kMaxMapNodes nodes.
// - Aborted: the user cancelled while a tool was being dropped.
#pragma once

#include <cstdint>
#include <variant>
#include <vector>

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/trace/trace.h"

struct Geom;
struct Grid;
struct MillToolRecord;
struct Projection;

inline constexpr std::int64_t kMaxMapNodes = 250'000'000;

// How the heights were made. The numbers, here and below, are stored in files.
enum class HeightMapKind : std::int32_t { ToolTips = 0, Surface = 2, Box = 3, LayoutOnly = 4 };

// What a map is to hold: a sum of these.
using MapContent = std::int32_t;
inline constexpr MapContent kMapHeights = 0x1, kMapNormals = 0x10, kMapLayoutOnly = 0x100;
inline constexpr MapContent kMapFailed = -1;  // what a failed build leaves

// The flags of a node.
inline constexpr std::uint32_t kCellOnSilhouette = 0x1;  // the tool rests on the outline of the part
inline constexpr std::uint32_t kCellValid = 0x10;        // the tool rests on the part
inline constexpr std::uint32_t kCellMarkBits = 0x1FE0;   // a CellMark
inline constexpr int kCellMarkShift = 5;

// What the simulation has done to a node.
enum class CellMark : std::uint8_t { Untouched = 0, Cut = 2, CutByMarkedMove = 3 };

constexpr CellMark GBUFF_MarkOf(std::uint32_t flags) { return CellMark((flags & kCellMarkBits) >> kCellMarkShift); }
constexpr std::uint32_t GBUFF_WithMark(std::uint32_t flags, CellMark mark) {
  return (flags & ~kCellMarkBits) | std::uint32_t(mark) << kCellMarkShift;
}

struct MapBox {
  double xMin = 0, xMax = 0, yMin = 0, yMax = 0, zMin = 0, zMax = 0;
  friend bool operator==(const MapBox &, const MapBox &) = default;
};

// Puts swapped corners in order.
MapBox GBUFF_BoxFromBounds(const BoundingBox &bounds);
BoundingBox GBUFF_BoundsFromBox(const MapBox &box);

// The smallest cell size at which a map of the box has no more than about `mostNodes` nodes. It allows for the rim,
// which is nearly all of a map of a narrow strip. 0 for an empty box.
double GBUFF_FinestCell(double mostNodes, const BoundingBox &box);

// i counts along x, j along y.
struct MapNode {
  int i = 0, j = 0;
};

// What a map is filled from: nothing, the grid of offsets for its tool, or a geometry. Borrowed.
using MapPart = std::variant<std::monostate, Grid *, const Geom *>;

struct HeightMap;
void GBUFF_Free(HeightMap *&map);

struct HeightMap {
  static constexpr auto kFree = &GBUFF_Free;

  ObjectId id = 0;  // renewed by every build and clear
  HeightMapKind kind = HeightMapKind::ToolTips;
  MapContent content = 0;
  const MillToolRecord *tool = nullptr;  // borrowed
  std::vector<float> heights;            // by IndexOf, as the two arrays below, which may be empty
  std::vector<Vec3> normals;             // of the contact; straight up where there is none
  MapBox box;  // node (0, 0) lies at its low corner; in z what was filled in, which may be empty
  double cellSize = 0, dx = 0, dy = 0;
  int nx = 0, ny = 0;
  int capacity = 0;  // nx * ny
  double tolerance = 0;
  MapPart part;
  std::vector<std::uint32_t> cellFlags;
  double floorZ = 0;  // the bottom of the solid
  double baseZ = 0;   // the height of a node that nothing covers

  std::size_t IndexOf(MapNode node) const { return std::size_t(node.i) * ny + node.j; }
  float &Height(MapNode node) { return heights[IndexOf(node)]; }
  float Height(MapNode node) const { return heights[IndexOf(node)]; }
  double X(int i) const { return box.xMin + i * dx; }
  double Y(int j) const { return box.yMin + j * dy; }
  Vec3 Point(MapNode node) const { return {X(node.i), Y(node.j), Height(node)}; }
  // The floor as a node holds it. Compare heights with this: rounding may have put it above floorZ.
  float FloorHeight() const { return static_cast<float>(floorZ); }
};

// How finely a stock is modelled, in the part's unit.
struct MapResolution {
  double tolerance = 0;
  double cellSize = 0;
};

inline void GBUFF_Init(HeightMap &map) { map = {}; }

// Stocks. All have an odd number of nodes each way, for their triangles, and a rim of nodes at the floor.

// The box, grown by the margins sideways and upwards.
Status GBUFF_CreateBox(const BoundingBox &box, const Vec3 &margins, MapResolution resolution, Owned<HeightMap> &map);
// The same with cell flags.
Status GBUFF_CreateBoxStock(const BoundingBox &box, const Vec3 &margins, MapResolution resolution,
                            Owned<HeightMap> &map);
// All that lies within `offset` of the part, or below that. The part's mesh offsets are overwritten, so the part gets a
// new id whether or not this succeeds.
Status GBUFF_CreateOffsetStock(Geom &part, double offset, MapResolution resolution, Owned<HeightMap> &map);
// All that lies below the triangles. The map borrows the geometry.
Status GBUFF_CreateFromGeom(MapContent content, const Geom &geom, double cellSize, Owned<HeightMap> &map);

// The heights of the tip, and the normals at the contacts, of the projection's tool over a box that is drawn round some
// regions. The projection must be in grid mode, and is refreshed first.
Status GBUFF_CreateForRegions(const BoundingBox &around, double cellSize, Projection &projection,
                              Owned<HeightMap> &map);

// Lays a map over the box and two cells around it, and fills it: with a tool from a grid, without one from a geometry.
// BadArgument for a grid without a tool, or a geometry with one. After a failure the map is cleared, and its content is
// kMapFailed.
Status GBUFF_Build(MapContent content, MapPart part, const MillToolRecord *tool, const MapBox &box, double baseZ,
                   double cellSize, double tolerance, HeightMap &map);

// Zeroes heights, normals and flags.
void GBUFF_Clear(HeightMap &map);
// Makes room for the flags of all nodes. Flags that exist already stay as they are.
void GBUFF_AllocCellFlags(HeightMap &map);
void GBUFF_ClearCellMarks(HeightMap &map);
// Moves all of the map but its baseZ.
void GBUFF_Translate(HeightMap &map, const Vec3 &vector);
