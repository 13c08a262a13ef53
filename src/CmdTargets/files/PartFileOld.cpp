// Part files of versions 1 to 4. They know no layers, coordinate systems, names or colours, and hold their chunks in
// any order.
#include "CmdTargets/files/PartFileChunks.h"
#include "cfiles/contact/stock/StockArchive.h"
#include "cfiles/machining/MopArchive.h"
#include "cfiles/mesh/GeomArchive.h"
#include "cfiles/trace/TraceBinary.h"

namespace {

constexpr double kFirstWithMachine = 2.5;  // and with today's forms of geometry, stock and tools
constexpr double kFirstWithKitModel = 4;

// Versions 1, 1.5 and 2 share the first form of geometry, whose reader needs no version.
Status ReadGeometry(double version, InputFile &file, Owned<Geom> &geom) {
  return version < kFirstWithMachine ? GeomArchive_ReadV1(file, geom) : GeomArchive_Read(version, file, geom);
}

// Version 1 has a form of its own, 1.5 and 2 share the next, and from 2.5 on the versioned reader
// does it. Only version 4 gets a second try when that reader fails.
Status ReadStock(double version, InputFile &file, Owned<StockRecord> &stock) {
  if (version == 1) return StockArchive_ReadStockV1(file, stock);
  if (version < kFirstWithMachine) return StockArchive_ReadStockV2(file, stock);
  const std::int64_t start = file.Position();
  const Status status = StockArchive_ReadStock(version, file, stock);
  if (status == Status::Ok || version < kFirstWithKitModel) return status;
  // The failed try may have stopped anywhere, so the second one must start again at the first byte
  // of the body.
  QX_TRY(file.Seek(start));
  return StockArchive_RemakeStock(file, stock);
}

Status ReadTools(double version, InputFile &file, ToolList &tools) {
  QX_TRY(version < kFirstWithMachine ? Tool_ReadOldList(file, {}, tools) : Tool_ReadList(version, file, {}, tools));
  // One tool without a holder fails the whole list. The operations are then not read either,
  // because ChunkReader::ReadOperations refuses them once the tools are lost.
  for (ToolEntry &tool : tools) QX_TRY(Tool_SetDefaultHolder(tool));
  return Status::Ok;
}

// The units, tools and regions of the part must be settled before this runs.
Status ReadOperations(InputFile &file, Toolpaths toolpaths, const TraceList &regions, const PartFileContents &part,
                      OperationRing &operations) {
  const bool metric = part.units == UnitMode::Millimetre;
  // The status is held back until the loop is done, because operations that were read before an
  // error are kept and need the same upgrade as the others.
  const Status status = mop_ReadOpList(part.version, metric, file, toolpaths, part.tools, regions, operations);
  for (Owned<MopRecord> &op : operations) {
    mop_UpgradeParams(metric, *op);
    if (op->regions) std::erase(op->regions->traces, nullptr);
  }
  return status;
}

// Gives the machine a rotary axis if the part turns its table. Otherwise the part would be posted without the axis.
void GiveTableAnAxis(PartFileContents &part) {
  const auto turns = [](const Owned<MopRecord> &op) { return op->type == MopType::RotateTable; };
  if (std::ranges::none_of(part.operations, turns)) return;
  // Below version 2.5 no machine is read, so a part that turns its table gets a new one here.
  if (!part.machine) part.machine = part_NewMachine();
  // Only a three-axis machine is changed; other kinds stay as they were read. The X axis is filled
  // in only where the axis is still zero.
  if (part.machine->kind == MachineKind::ThreeAxis) part.machine->kind = MachineKind::FourAxis;
  if (part.machine->primaryAxis == Vec3{}) part.machine->primaryAxis = kAxisX;
}

// Hands the meshes and traces over to objects on the first layer, which must exist by now. The
// traces are moved and not copied, because the operations already point to them.
void MakeObjects(Owned<Geom> geom, TraceList regions, PartFileContents &part) {
  CLayer &layer = *part.layers.front();
  if (geom) {
    for (Owned<Mesh> &mesh : geom->meshes) part.surfaces.emplace_back(new MSurface(std::move(mesh), layer));
  }
  for (TraceListNode &node : regions) {
    // A node without a trace makes no curve, so the list can get shorter. That does no harm here,
    // as the operations hold pointers by now and no places.
    if (node.trace) part.curves.emplace_back(new MCurve(std::move(node.trace), layer));
  }
}

void FitGrid(PartFileContents &part) {
  const BoundingBox box = bbox_Union(objects_GetBoundingBox(objects_Borrow(part.surfaces)),
                                     objects_GetBoundingBox(objects_Borrow(part.curves)));
  // A part without surfaces and curves has no valid box and is left without a grid.
  if (bbox_IsValid(box)) part.grid.emplace().FitToBox(box);
}

}  // namespace

// Geometry comes first because it can tell the unit, and the operations come after the units,
// curves and tools they depend on. Only then may the objects take over the traces, and the grid is
// fitted to those objects.
void partfile_ReadOldPart(ChunkReader &chunks, UnitMode usualUnits, PartFileContents &part) {
  InputFile &file = chunks.file;
  const double version = part.version;
  const Toolpaths toolpaths = chunks.IsWanted(kWithToolpaths) ? Toolpaths::With : Toolpaths::Without;
  Owned<Geom> geom;
  TraceList regions;
  chunks.ReadInto(geom, kChunkSurfaces, [&](auto &read) { return ReadGeometry(version, file, read); });
  // Without geometry, be it missing, damaged or not asked for, the caller's unit holds. A readable
  // units chunk overrides either choice in the next step.
  part.units = geom ? UnitModeOf(geom->metric) : usualUnits;
  chunks.ReadInto(part.units, kChunkUnits, [&](auto &read) { return partfile_ReadUnits(file, read); });
  // A damaged units chunk is no loss here, since a unit has already been chosen.
  part.lost &= ~kChunkUnits;
  chunks.ReadInto(regions, kChunkCurves, [&](auto &read) { return trace_ReadBinaryList(version, file, read); });
  chunks.ReadInto(part.stock, kChunkStock, [&](auto &read) { return ReadStock(version, file, read); });
  chunks.ReadInto(part.tools, kChunkTools, [&](auto &read) { return ReadTools(version, file, read); });
  if (version >= kFirstWithMachine) {
    chunks.ReadInto(part.machine, kChunkMachine, [&](auto &read) { return Machine_Read(file, read.emplace()); });
  }
  chunks.ReadOperations([&](auto &read) { return ReadOperations(file, toolpaths, regions, part, read); });
  GiveTableAnAxis(part);
  MakeObjects(std::move(geom), std::move(regions), part);
  FitGrid(part);
}
