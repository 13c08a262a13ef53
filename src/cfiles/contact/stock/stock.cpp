/*
 * Creates stocks of every kind, moves, turns and scales them, and makes the height maps on which
 * they are simulated. Creation fills in box, margin, offset or mesh according to the kind, and the
 * later functions choose their way by the same kind. Changes to the shape assign a new id, by
 * which others such as the standing stock notice that their copy is out of date. A stock may also
 * own a file, which is removed when the stock is freed or given another file.
 */
#include "cfiles/contact/stock/stock.h"

#include <unistd.h>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/util.h"
#include "cfiles/contact/stock/StockArchiveNodes.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "cfiles/trace/regions/TraceTwins.h"
#include "cfiles/trace/regions/tracenest.h"

namespace {

double SurfaceTolerance(bool metric) { return metric ? 0.03 : 0.001; }
// How far the plane from which the regions are cut reaches beyond them.
double RegionSurround(bool metric) { return metric ? 3.81 : 0.15; }

// The bottom stays where it is: a box from 0 to 10 on each axis with a margin of 2 becomes -2 to
// 12 in X and Y, but 0 to 12 in Z.
BoundingBox GrownButDown(const BoundingBox &box, const Vec3 &margin) {
  return {box.min - InXY(margin), box.max + margin};
}

// The box must be copied before the mesh is moved away.
Status TakeMesh(Owned<Geom> mesh, StockRecord &stock) {
  if (!mesh) return Status::BadArgument;
  stock.box = mesh->box;
  stock.mesh = std::move(mesh);
  return Status::Ok;
}

// A Box keeps its bare box and its margin apart. The other kinds store the grown box and leave the
// margin zero. So box and margin together, as BuildMapOfKind passes them on, count the margin just
// once.
Status MakeBox(const BoundingBox &box, const Vec3 &margin, StockRecord &stock) {
  if (stock.kind == StockKind::Box) stock.margin = margin;
  stock.box = stock.kind == StockKind::Box ? box : GrownButDown(box, margin);
  return geom_CreateBoxStock(box, margin, stock.mesh);
}

// Makes no mesh: the shape follows from the part and the offset, so functions that need a mesh
// must treat this kind separately.
Status MakePartOffset(const BoundingBox &partBox, std::optional<double> offset, StockRecord &stock) {
  if (!offset) return Status::BadArgument;
  stock.offset = *offset;
  stock.box = GrownButDown(partBox, {*offset, *offset, *offset});
  return Status::Ok;
}

// Works on prepared copies of the regions, with arcs turned into strokes and everything at the
// base height, so that the nesting is found among flat polylines.
Status MakeExtrusion(const TraceList *regions, StockExtrusion extrusion, StockRecord &stock) {
  if (!regions) return Status::NullReference;
  const double tolerance = SurfaceTolerance(stock.metric), surround = RegionSurround(stock.metric);
  TraceList boundaries;
  QX_TRY(trace_PrepareRegions({.doubles = DoubleHeights::Any}, tolerance, *regions, boundaries));
  trace_DropDoubles(DoubleHeights::Any, boundaries);
  trace_StrokeArcsInList(tolerance, boundaries);
  trace_SetZTraceList(extrusion.baseHeight, boundaries);

  NestTree tree;
  tracenest_MakeNodes(boundaries, tree);
  tracenest_BuildTree(tree);
  if (bslist_Count(tree) > 1) return Status::MoreThanOneLoop;

  // The plane must reach beyond the outermost boundary, since the regions are cut from it.
  BoundingBox plane = tracenest_GetNodeListBoundingBox(tree);
  bbox_Expand(plane, {surround, surround, 0});
  plane.min.z = plane.max.z = extrusion.baseHeight;
  Owned<Geom> mesh;
  QX_TRY(geom_CreateExtrudedStock(extrusion.height, tolerance, tree, plane, mesh));
  stock.extrusion = extrusion;
  return TakeMesh(std::move(mesh), stock);
}

// The export works on the model loaded in the stock, so the wanted state is loaded for a while and
// the former one put back, even when the export fails. An error of the export takes precedence
// over one of the restoring.
Status ExportState(double tolerance, const std::string &path, StockRecord &stock, StockStateFile &state) {
  StockStateFile *const before = stock.loadedState;
  QX_TRY(CutSim_RestoreModel(state, stock));
  const Status exported = CutSim_ExportStockStl(tolerance, stock, path);
  const Status restored = before ? CutSim_RestoreModel(*before, stock) : Status::Ok;
  return exported != Status::Ok ? exported : restored;
}

bool IsAnyBox(StockKind kind) {
  return kind == StockKind::Box || kind == StockKind::PartBox || kind == StockKind::ToolpathBox;
}

// Whether each axis runs along a coordinate axis, in either direction. A quarter turn about Z
// passes; with a turn of 45 degrees the largest component is 0.707 and fails.
bool KeepsBoxes(const Matrix3 &axes) {
  const auto liesAlongAnAxis = [](const Vec3 &v) {
    return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}) > 1 - kZeroTolerance;
  };
  return liesAlongAnAxis(axes.x) && liesAlongAnAxis(axes.y) && liesAlongAnAxis(axes.z);
}

// A file that the stock names but doesn't own must be neither overwritten nor removed.
bool IsForeignPath(const StockRecord &stock, const std::string &path) { return !stock.ownsFile && path == stock.file; }

// In inches, for a stock that is so many inches wide.
double CoarsestStep(double width) {
  return width < 1 ? 0.003 : width < 2.5 ? 0.0075 : width < 10 ? 0.015 : width < 20 ? 0.02 : 0.03;
}

Status BuildMapOfKind(MapResolution resolution, Geom *part, const StockRecord &stock, Owned<HeightMap> &map) {
  switch (stock.kind) {
    case StockKind::PartBox:
      // The map is made from box and margin; the mesh is only required to be there.
      if (!stock.mesh) return Status::BadArgument;
      [[fallthrough]];
    case StockKind::Box:
    case StockKind::ToolpathBox: return GBUFF_CreateBoxStock(stock.box, stock.margin, resolution, map);
    case StockKind::PartOffset:
      if (!part || stock.offset == 0) return Status::BadArgument;
      return GBUFF_CreateOffsetStock(*part, stock.offset, resolution, map);
    case StockKind::Import:
    case StockKind::Regions:
    case StockKind::Cylinder:
    case StockKind::PartCylinder:
      if (!stock.mesh) return Status::BadArgument;
      return GBUFF_CreateFromGeom(kMapHeights, *stock.mesh, resolution.cellSize, map);
  }
  // Reached only by a value that is none of the kinds above: it gives no map, but no error either.
  map.reset();
  return Status::Ok;
}

}  // namespace

// Null is allowed. The file goes first, while the record can still tell whether it owns it, and
// the caller's pointer is null afterwards.
void stock_Free(StockRecord *&stock) {
  if (stock) stock_DeleteFile(*stock, stock->file);
  delete std::exchange(stock, nullptr);
}

// The new stock is built apart, and `stock` is replaced only at the end, so a failure leaves the
// former one in place. Which arguments are needed depends on the kind: an offset for PartOffset,
// regions and extrusion for Regions, and a mesh for Import and the cylinders.
Status stock_Create(bool metric, StockKind kind, const BoundingBox &box, const Vec3 &margin,
                    std::optional<double> offset, Owned<Geom> mesh, const TraceList *regions, StockExtrusion extrusion,
                    const std::string &path, Owned<StockRecord> &stock) {
  Owned<StockRecord> made = MakeOwned<StockRecord>();
  made->kind = kind;
  made->metric = metric;
  switch (kind) {
    case StockKind::Box:
    case StockKind::PartBox:
    case StockKind::ToolpathBox: QX_TRY(MakeBox(box, margin, *made)); break;
    case StockKind::PartOffset: QX_TRY(MakePartOffset(box, offset, *made)); break;
    case StockKind::Import:
    case StockKind::Cylinder:
    case StockKind::PartCylinder: QX_TRY(TakeMesh(std::move(mesh), *made)); break;
    case StockKind::Regions: QX_TRY(MakeExtrusion(regions, extrusion, *made)); break;
  }
  made->stateFile = StockStateFile_Create();
  made->current = true;
  made->id = NextObjectId();
  stock_SetFile(*made, path);
  stock = std::move(made);
  return Status::Ok;
}

// Goes by way of an STL file at `path`, which is read back as the mesh of an imported stock. The
// new stock doesn't own that file, and it stays on disk.
Status stock_CreateFromSimulation(double tolerance, const std::string &path, StockRecord &stock, StockStateFile &state,
                                  Owned<StockRecord> &made) {
  if (!stock.stateFile) return Status::BadArgument;
  if (IsForeignPath(stock, path)) return Status::WriteFailed;
  const Abortable busy;
  QX_TRY(ExportState(tolerance, path, stock, state));
  Owned<Geom> mesh;
  QX_TRY(host_Table().simulation.readStl(path, mesh));
  return stock_Create(stock.metric, StockKind::Import, {}, {}, {}, std::move(mesh), {}, {}, kStockWithoutFile, made);
}

// The former file must be deleted before the name changes, because ownership is judged by the name
// still in the record. Setting the same path again keeps the file and makes the stock its owner.
void stock_SetFile(StockRecord &stock, const std::string &path) {
  if (path != stock.file) stock_DeleteFile(stock, stock.file);
  stock.file = path;
  stock.ownsFile = path != kStockWithoutFile;
}

// Ownership protects only the path that the stock names. Any other path is removed if it can be
// written.
void stock_DeleteFile(const StockRecord &stock, const std::string &path) {
  if (!IsForeignPath(stock, path) && access(path.c_str(), W_OK) == 0) util_RemoveFile(path);
}

Status stock_GetBox(const CoordFrame *frame, const BoundingBox *partBox, const StockRecord &stock, BoundingBox &box) {
  if (stock.kind == StockKind::PartOffset) {
    box = partBox ? *partBox : stock.box;
    if (partBox) bbox_ExpandBy(box, stock.offset);
    return Status::Ok;
  }
  if (!stock.mesh) return Status::BadArgument;
  box = frame ? geom_BBoxInFrame(*frame, *stock.mesh) : stock.mesh->box;
  return Status::Ok;
}

// The mesh shows the stock only while `current` is set. Otherwise the simulation's model is asked,
// and without one the result is NullReference.
Status stock_GetCurrentBox(const StockRecord &stock, BoundingBox &box) {
  if (!stock.current || !stock.mesh)
    return stock.simulationModel ? CutSim_GetModelBox(*stock.simulationModel, box) : Status::NullReference;
  box = stock.mesh->box;
  return Status::Ok;
}

// All lengths must be scaled together, or the stored sizes would no longer fit the mesh.
void stock_Scale(double factor, StockRecord &stock) {
  if (stock.mesh) geom_Scale(*stock.mesh, factor);
  for (Vec3 *length : {&stock.box.min, &stock.box.max, &stock.margin}) *length *= factor;
  for (double *length : {&stock.offset, &stock.extrusion.height, &stock.extrusion.baseHeight}) *length *= factor;
  stock.id = NextObjectId();
}

void stock_Move(const Geom *part, StockRecord &stock, const Vec3 &vector) {
  stock_MoveMesh(stock, vector);
  if (stock.simulationModel) CutSim_TranslateModel(part, stock, vector);
  stock.id = NextObjectId();
}

// Leaves the id and the simulation's model alone; stock_Move sees to both.
void stock_MoveMesh(StockRecord &stock, const Vec3 &vector) {
  if (stock.mesh) geom_Translate(*stock.mesh, vector);
  stock.box = {stock.box.min + vector, stock.box.max + vector};
}

void stock_TransformMesh(FrameMapping direction, StockRecord &stock, const CoordFrame &frame) {
  if (!stock.mesh) return;
  geom_Transform(direction, *stock.mesh, frame);
  stock.box = stock.mesh->box;
  // The box now comes from the mesh, which already includes the margin, so a margin kept here
  // would be added twice.
  stock.margin = {};
}

void stock_Turn(FrameMapping direction, const CoordFrame &frame, const BoundingBox &partBox, StockRecord &stock) {
  if (stock.kind == StockKind::PartOffset) {
    stock.box = GrownButDown(partBox, {stock.offset, stock.offset, stock.offset});
  } else {
    stock_TransformMesh(direction, stock, frame);
    // A box turned askew can't be described by box and margin any more. As an Import its map is
    // made from the mesh instead.
    if (IsAnyBox(stock.kind) && !KeepsBoxes(frame.axes)) stock.kind = StockKind::Import;
  }
  stock.id = NextObjectId();
}

// A metric box 127 wide is 5 inches, which gives 0.015 inches or 0.381 mm. Quality 5 makes that
// 0.0762. Quality 10 would give 0.0381, but 2000 cells across is the limit, so it becomes 0.0635.
// Quality 1 is brought down to 0.254, for at least 500 cells.
double stock_ChooseGridStep(bool metric, int quality, const BoundingBox &box) {
  constexpr double kFewestCells = 500, kMostCells = 2000;
  constexpr int kBestQuality = 10;
  const double width = std::max(std::abs(bbox_Size(box).x), std::abs(bbox_Size(box).y));
  const double inch = metric ? kMillimetresPerInch : 1;
  const double step = CoarsestStep(width / inch) * inch / std::clamp(quality, 1, kBestQuality);
  return std::clamp(step, width / kMostCells, width / kFewestCells);
}

// The quality is remembered even if the map can't be made, while `current` and the id change only
// on success.
Status stock_BuildHeightMap(bool metric, int quality, Geom *part, StockRecord &stock, Owned<HeightMap> &map) {
  stock.gridQuality = quality;
  const MapResolution resolution{SurfaceTolerance(metric), stock_ChooseGridStep(metric, quality, stock.box)};
  QX_TRY(BuildMapOfKind(resolution, part, stock, map));
  stock.current = true;
  stock.id = NextObjectId();
  return Status::Ok;
}

// Stores only the id and the nodes, not the size of the grid, so the file fits only a map with the
// same layout. The path is checked before the file is opened, so that a foreign file stays
// untouched.
Status stock_WriteHeightMap(const StockRecord &stock, const std::string &path) {
  const HeightMap *map = stock.SimulatedMap();
  if (!map) return Status::BadArgument;
  OutputFile file;
  if (IsForeignPath(stock, path) || file.Open(path) != Status::Ok) return Status::WriteFailed;
  archive_Write(map->id, file);
  StockArchive_WriteNodes<float>(file, *map);
  return file.Commit(Outlives::Process);
}

Status stock_ReadHeightMap(StockRecord &stock, const std::string &path) {
  HeightMap *map = stock.SimulatedMap();
  InputFile file;
  if (!map || file.Open(path) != Status::Ok) return Status::BadArgument;
  ObjectId id;
  QX_TRY(archive_Read(id, file));
  // The rest must match the map exactly: 1000 nodes need 8000 bytes, 4 for each height and 4 for
  // each flag.
  if (file.Remaining() != map->capacity * kStoredNodeBytes<float>) return Status::ReadFailed;
  QX_TRY(StockArchive_ReadNodes<float>(file, *map));
  // Taken over last, so that after a failed read the map still has the id that belongs to its
  // nodes.
  map->id = id;
  return Status::Ok;
}
