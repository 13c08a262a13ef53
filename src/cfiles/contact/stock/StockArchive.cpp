/*
 * Stores stocks and height maps in part files and reads them back. Each stock begins with the same
 * head; what follows depends on the version: a simulation part, which readers skip or load, and
 * then the mesh. A reader fills a new object and hands it over only when everything was read, so
 * the caller's pointer is untouched by a failure. Fields have no names in the file, so writers and
 * readers must keep the same order.
 */
#include "cfiles/contact/stock/StockArchive.h"

#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/StockArchiveNodes.h"
#include "cfiles/mesh/GeomArchive.h"
#include "cfiles/mesh/mesharchive.h"

namespace {

constexpr int kMaxPathBytes = 1024;  // with the zero at its end
// Up to the first version the simulation is a map with double heights, then up to the second a map
// with float heights, and after that a model.
constexpr double kLastWithDoubleHeights = 2.5, kLastWithHeightMap = 3;

// Hands the fields before a map's nodes to `use`, in their order in the file.
auto WithMapHead(auto &map, auto &&use) {
  // Writing and reading share this one list, so their order can't drift apart. `map` is const for
  // the writer and changeable for the reader.
  auto &box = map.box;
  return use(map.id, map.kind, map.content, box.xMin, box.xMax, box.yMin, box.yMax, box.zMin, box.zMax, map.cellSize,
             map.dx, map.dy, map.nx, map.ny, map.tolerance, map.floorZ, map.baseZ);
}

template <class Height>
Status WriteMap(OutputFile &file, const HeightMap &map) {
  WithMapHead(map, [&](const auto &...fields) { archive_WriteAll(file, fields...); });
  StockArchive_WriteNodes<Height>(file, map);
  return file.status();
}

// Afterwards the file is known to hold `capacity` nodes.
template <class Height>
Status ReadMapHead(InputFile &file, HeightMap &map) {
  QX_TRY(WithMapHead(map, [&](auto &...fields) { return archive_ReadAll(file, fields...); }));
  // Multiplied in 64 bits, as the product of two stored ints may overflow an int. The signs are
  // tested one by one because two negative counts give a positive product.
  const std::int64_t nodes = std::int64_t(map.nx) * map.ny;
  if (map.nx < 0 || map.ny < 0 || nodes > kMaxMapNodes) return Status::ReadFailed;
  if (nodes == 0) map.nx = map.ny = 0;
  map.capacity = static_cast<int>(nodes);
  return archive_CheckCount(nodes, kStoredNodeBytes<Height>, file);
}

// If the far corner is finite, so are the origin and steps that it is computed from.
bool HasSoundLayout(const HeightMap &map) {
  return map.dx > 0 && map.dy > 0 && IsFinite({map.X(map.nx), map.Y(map.ny), map.floorZ});
}

template <class Height>
Status ReadMap(InputFile &file, Owned<HeightMap> &map) {
  Owned<HeightMap> read = MakeOwned<HeightMap>();
  QX_TRY(ReadMapHead<Height>(file, *read));
  // A map without nodes may have any layout, since no place in it is ever looked up.
  if (read->capacity > 0 && !HasSoundLayout(*read)) return Status::ReadFailed;
  QX_TRY(StockArchive_ReadNodes<Height>(file, *read));
  map = std::move(read);
  return Status::Ok;
}

// The head must be read even so, for it tells how much follows: 1000 nodes take 12000 bytes with
// double heights and 8000 with floats.
template <class Height>
Status SkipMap(InputFile &file) {
  HeightMap map;
  QX_TRY(ReadMapHead<Height>(file, map));
  return archive_Skip(map.capacity * kStoredNodeBytes<Height>, file);
}

// The stored count includes the closing zero: "a.stl" is written with the count 6. Longer paths
// are cut to fit the limit.
void WritePath(OutputFile &file, const std::string &path) {
  const std::string text = text_Utf8ToCp1252(path);
  const int length = std::min<int>(text.size() + 1, kMaxPathBytes);
  archive_WriteCount(length, file);
  archive_WriteText(text, length, file);
}

// Reads the text without its last byte, which must be zero. A count of 0 is refused, as even an
// empty path has its zero.
Status ReadPath(InputFile &file, std::string &path) {
  int length;
  QX_TRY(archive_ReadCount(length, 1, file));
  if (length < 1 || length > kMaxPathBytes) return Status::ReadFailed;
  std::string text;
  std::uint8_t last;
  QX_TRY(archive_ReadText(text, length - 1, file));
  QX_TRY(archive_Read(last, file));
  path = text_Cp1252ToUtf8(text);
  return last == 0 ? Status::Ok : Status::ReadFailed;
}

void WriteHead(OutputFile &file, const StockRecord &stock) {
  archive_Write(stock.kind, file);
  archive_WriteFlag(stock.metric, file);
  archive_WriteAll(file, stock.box, stock.margin, stock.offset, stock.id);
  archive_WriteFlag(stock.current, file);
  WritePath(file, stock.file);
}

Status ReadHead(InputFile &file, StockRecord &stock) {
  QX_TRY(archive_Read(stock.kind, file));
  QX_TRY(archive_ReadFlag(stock.metric, file));
  QX_TRY(archive_ReadAll(file, stock.box, stock.margin, stock.offset, stock.id));
  QX_TRY(archive_ReadFlag(stock.current, file));
  // Sizes that are not finite would spoil every box and map computed from them.
  if (!IsFinite(stock.box.min) || !IsFinite(stock.box.max) || !IsFinite(stock.margin) || !std::isfinite(stock.offset))
    return Status::ReadFailed;
  return ReadPath(file, stock.file);
}

// The head, which all versions share, and then what `readRest` reads.
Status ReadStockWith(InputFile &file, Owned<StockRecord> &stock, auto &&readRest) {
  Owned<StockRecord> read = MakeOwned<StockRecord>();
  QX_TRY(ReadHead(file, *read));
  QX_TRY(readRest(*read));
  // The file holds no simulation states, so the stock starts with an empty record of them.
  read->stateFile = StockStateFile_Create();
  stock = std::move(read);
  return Status::Ok;
}

// A flag other than 1 means that nothing was stored, and the mesh follows at once.
Status ReadSimulation(double version, InputFile &file, StockRecord &stock) {
  std::int32_t flag;
  QX_TRY(archive_Read(flag, file));
  if (flag != 1) return Status::Ok;
  if (version > kLastWithHeightMap) return CutSim_ReadModel(file, stock.simulationModel);
  return version <= kLastWithDoubleHeights ? SkipMap<double>(file) : SkipMap<float>(file);
}

Status ReadLoneMesh(InputFile &file, StockRecord &stock) {
  bool hasMesh;
  QX_TRY(archive_ReadFlag(hasMesh, file));
  if (!hasMesh) return Status::Ok;
  Owned<Mesh> mesh;
  QX_TRY(mesharchive_ReadV1(file, mesh));
  stock.mesh = geom_Create(stock.metric, GeomSource::Built);
  geom_AddMesh(std::move(mesh), *stock.mesh);
  return Status::Ok;
}

}  // namespace

// From version 4 on the flag is always written as false, so no simulation is stored, only the head
// and the mesh.
Status StockArchive_WriteStock(double version, OutputFile &file, const StockRecord *stock) {
  if (!stock) return Status::Ok;
  const HeightMap *map = version <= kLastWithHeightMap ? stock->SimulatedMap() : nullptr;
  WriteHead(file, *stock);
  archive_WriteFlag(map != nullptr, file);
  if (map) QX_TRY(version <= kLastWithDoubleHeights ? WriteMap<double>(file, *map) : WriteMap<float>(file, *map));
  return GeomArchive_Write(version, file, stock->mesh.get());
}

Status StockArchive_ReadStock(double version, InputFile &file, Owned<StockRecord> &stock) {
  return ReadStockWith(file, stock, [&](StockRecord &read) {
    QX_TRY(ReadSimulation(version, file, read));
    return GeomArchive_Read(version, file, read.mesh);
  });
}

// These older versions have no flag before the map, so its head is always there to be read.
Status StockArchive_ReadStockV2(InputFile &file, Owned<StockRecord> &stock) {
  return ReadStockWith(file, stock, [&](StockRecord &read) {
    QX_TRY(SkipMap<double>(file));
    return GeomArchive_ReadV1(file, read.mesh);
  });
}

Status StockArchive_ReadStockV1(InputFile &file, Owned<StockRecord> &stock) {
  return ReadStockWith(file, stock, [&](StockRecord &read) {
    QX_TRY(SkipMap<double>(file));
    return ReadLoneMesh(file, read);
  });
}

// Unlike the readers above, this gives the stock a new id, because stock_Create makes it. The test
// for the kind relies on the order of StockKind, in which the kinds that can be made from sizes
// alone run from Box to PartOffset.
Status StockArchive_RemakeStock(InputFile &file, Owned<StockRecord> &stock) {
  StockRecord head;
  bool hasModel = false;
  QX_TRY(ReadHead(file, head));
  QX_TRY(archive_ReadFlag(hasModel, file));
  if (!hasModel || head.kind < StockKind::Box || head.kind > StockKind::PartOffset) return Status::ReadFailed;
  QX_TRY(
      stock_Create(head.metric, head.kind, head.box, head.margin, head.offset, {}, {}, {}, kStockWithoutFile, stock));
  if (head.kind == StockKind::PartOffset) stock->box = head.box;  // which was grown by the offset already
  return Status::Ok;
}

Status StockArchive_WriteHeightMap(OutputFile &file, const HeightMap &map) { return WriteMap<float>(file, map); }
Status StockArchive_ReadHeightMap(InputFile &file, Owned<HeightMap> &map) { return ReadMap<float>(file, map); }
Status StockArchive_WriteHeightMapV25(OutputFile &file, const HeightMap &map) { return WriteMap<double>(file, map); }
Status StockArchive_ReadHeightMapV25(InputFile &file, Owned<HeightMap> &map) { return ReadMap<double>(file, map); }
