/*
 * Reads a part file into a fresh PartFileContents, which reaches the caller only when the header
 * was good. ChunkReader first notes where each chunk lies, and then the reader for the file's
 * version fetches the bodies in the order of their needs: layers before objects, tools and curves
 * before operations, operations before programs. A chunk that fails sets its bit in `lost`, and
 * reading goes on with the next. At the end the id counter is raised above the ids that were read,
 * so this must happen before new objects are made.
 */
#include "CmdTargets/files/OperationChunk.h"
#include "CmdTargets/files/PartFileChunks.h"
#include "CmdTargets/files/ProgramChunk.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/contact/stock/StockArchive.h"
#include "objects/ObjectChunks.h"

namespace {

// These are compared exactly, so a version must be the very double that was written; one in
// between, such as 3.5, is refused.
constexpr double kKnownVersions[] = {5, 4, 3, 2.54, 2.5, 2, 1.5, 1};

struct NamedChunk {
  PartChunks chunk;
  std::string_view name;
};

// The chunks whose loss the user is told of, with their names. The camera and the preview may be missing without harm.
constexpr NamedChunk kNamedChunks[] = {{kChunkUnits, "units"},
                                       {kChunkLayers, "layers"},
                                       {kChunkCsys, "coordinate systems"},
                                       {kChunkPlane, "construction plane"},
                                       {kChunkSurfaces, "surfaces"},
                                       {kChunkCurves, "curves"},
                                       {kChunkStock, "stock"},
                                       {kChunkTools, "tools"},
                                       {kChunkMachine, "machine"},
                                       {kChunkOperations, "operations"}};

Status ReadHeader(InputFile &file, double &version) {
  std::string signature;
  // A file too short for the signature counts as a foreign file, while one that ends within the
  // version has a bad version. On success the position is at the first chunk, as ChunkReader needs
  // it.
  if (archive_ReadText(signature, kSignatureBytes, file) != Status::Ok || signature != kPartFileSignature) {
    return Status::NotAPartFile;
  }
  const bool known = archive_Read(version, file) == Status::Ok && std::ranges::count(kKnownVersions, version) > 0;
  return known ? Status::Ok : Status::BadFileVersion;
}

Status ReadCamera(InputFile &file, StoredCamera &camera) {
  camera.bytes.resize(StoredCamera::kBytes);
  return file.Read(camera.bytes.data(), camera.bytes.size());
}

Status ReadProgrammedPoint(InputFile &file, std::optional<ProgrammedPoint> &point) {
  std::int32_t stored = 0;
  QX_TRY(archive_Read(stored, file));
  // The value is checked before the cast, so that the enum can't hold a number that it has no
  // meaning for.
  if (stored != 0 && stored != 1) return Status::ReadFailed;
  point = static_cast<ProgrammedPoint>(stored);
  return Status::Ok;
}

void ReadLayers(ChunkReader &chunks, PartFileContents &part) {
  LayerList layers;
  chunks.ReadInto(layers, kChunkLayers, [&](auto &read) { return CLayerMan::ReadChunk(chunks.file, read); });
  // An empty list is treated like a missing one: the default layer from partfile_ReadPart stays,
  // because the objects need a layer to lie on.
  part.hasOwnLayers = !layers.empty();
  if (part.hasOwnLayers) part.layers = std::move(layers);
}

// Reads the list of posted programs. If the list is damaged, posting asks about each program.
void ReadPrograms(ChunkReader &chunks, PartFileContents &part) {
  if (!chunks.IsWanted(kChunkPrograms) || !chunks.IsPresent(kChunkPrograms)) return;
  // `posted` gets its value before the body is read. A damaged list thus leaves an empty one, and
  // not nullopt, which stands for a file without any list.
  chunks.ReadInto(part.posted.emplace(), kChunkPrograms,
                  [&](auto &read) { return ReadPrograms(chunks.file, part.operations, read); });
}

void ReadCurrentPart(ChunkReader &chunks, PartFileContents &part) {
  InputFile &file = chunks.file;
  const Toolpaths toolpaths = chunks.IsWanted(kWithToolpaths) ? Toolpaths::With : Toolpaths::Without;
  for (const auto &[chunk, name] : kNamedChunks) {
    // Stock is exempt, because the writer leaves out its chunk when the part has none. For the
    // other named chunks, absence is a loss.
    if (chunk != kChunkStock && chunks.IsWanted(chunk) && !chunks.IsPresent(chunk)) part.lost |= chunk;
  }
  chunks.ReadInto(part.units, kChunkUnits, [&](auto &read) { return partfile_ReadUnits(file, read); });
  // The chunk says only that the part is convertible; the unit is the file's own. So the units
  // must be read first, and if they are lost, this stays empty, too.
  if (chunks.IsWanted(kChunkConvertible) && chunks.IsPresent(kChunkConvertible)) part.convertible = part.units;
  chunks.ReadInto(part.camera, kChunkCamera, [&](auto &read) { return ReadCamera(file, read); });
  ReadLayers(chunks, part);
  chunks.ReadInto(part.coordinateSystems, kChunkCsys, [&](auto &read) { return CCsysMan::ReadChunk(file, read); });
  chunks.ReadInto(part.grid, kChunkPlane, [&](auto &read) { return CPlaneMan::ReadChunk(file, read.emplace()); });
  chunks.ReadInto(part.surfaces, kChunkSurfaces,
                  [&](auto &read) { return objects_ReadSurfaces(file, part.layers, read); });
  chunks.ReadInto(part.curves, kChunkCurves, [&](auto &read) { return objects_ReadCurves(file, part.layers, read); });
  chunks.ReadInto(part.stock, kChunkStock,
                  [&](auto &read) { return StockArchive_ReadStock(part.version, file, read); });
  chunks.ReadInto(part.tools, kChunkTools, [&](auto &read) { return Tool_ReadList(part.version, file, {}, read); });
  chunks.ReadInto(part.machine, kChunkMachine, [&](auto &read) { return Machine_ReadChunk(file, read.emplace()); });
  chunks.ReadInto(part.programmedPoint, kChunkProgrammedPoint,
                  [&](auto &read) { return ReadProgrammedPoint(file, read); });
  chunks.ReadInto(part.stockMaterial, kChunkStockMaterial,
                  [&](auto &read) { return archive_ReadLongText(read, file); });
  chunks.ReadOperations([&](auto &read) { return ReadOperations(file, toolpaths, part.tools, part.curves, read); });
  ReadPrograms(chunks, part);
  // The user is not told of these, so damage in them must not leave a bit in `lost`.
  part.lost &= ~(kChunkCamera | kChunkProgrammedPoint | kChunkStockMaterial | kChunkPrograms);
}

// Ids.

// An id from here on is damage, because no session counts that far. After such an id the counter would soon wrap, and
// then stale values would pass for good ones.
constexpr ObjectId kImpossibleId = 2'000'000'000;

void ReserveId(ObjectId id) {
  // Impossible ids are passed over, or a single damaged one would push the counter to its end.
  if (id < kImpossibleId) RaiseObjectId(id + 1);
}

// Gives new ids to all tools and operations once one of them was impossible. None of the ids can
// be relied on then, and so neither can the comparisons that tell whether a toolpath is up to
// date.
void RenewAllIds(PartFileContents &part) {
  for (ToolEntry &tool : part.tools) Tool_Record(tool).id = NextObjectId();
  for (Owned<MopRecord> &op : part.operations) {
    // `holeAux` is used without a check, so it must exist wherever `hole` does.
    if (op->hole) op->hole->id = op->holeAux->id = 0;
    if (op->rotation) op->rotation->id = 0;
    mop_RenewIds(*op);
    // Must follow mop_RenewIds, as it copies the new id.
    op->toolStamp = op->id;
    part_Outdate(*op);  // nobody can tell any more whether its toolpath is good
  }
}

void ReserveIds(PartFileContents &part) {
  for (const OwnedObjects *objects : {&part.surfaces, &part.curves}) {
    for (const MGraphic *object : objects_Borrow(*objects)) ReserveId(object->GetId());
  }
  if (part.stock) ReserveId(part.stock->id);
  // With 1200 as the largest id of the tools and 3500 of the operations, the counter is raised to
  // 3501. With 2'100'000'000 it is left alone, and all tools and operations are numbered anew from
  // where it stands.
  const ObjectId largest = std::max(Tool_GetMaxId(part.tools), mop_GetMaxId(part.operations));
  ReserveId(largest);
  if (largest >= kImpossibleId) RenewAllIds(part);
}

// Drops the operations that damage within the file may have spoiled: all from the first one of no known kind on, and
// then the last one that is left, which may hold damaged bytes, too.
void DropDoubtful(OperationRing &operations) {
  // Once false, this stays false, so known kinds behind an unknown one go as well. Of known,
  // known, unknown, known the first two are left, and then the second of them is dropped, too.
  bool good = true;
  ring_RemoveIf(
      [&](const Owned<MopRecord> &op) { return !(good = good && mop_GetCategory(*op) != MopCategory::Unknown); },
      operations);
  if (!operations.empty()) ring_RemoveNode(bslist_GetLast(operations.used), operations);
}

}  // namespace

ChunkReader::ChunkReader(InputFile &input, PartChunks asked, PartFileContents &read)
    : file(input), wanted(asked), contents(read) {
  for (PartFileChunkHeader header; archive_ReadAll(file, header.tag, header.length) == Status::Ok;) {
    const std::int64_t start = file.Position();
    // A body at 100 with length 60 ends at 160, where the next header is expected. A negative
    // length takes the rest of the file, so nothing can follow such a chunk.
    const std::int64_t end = header.length < 0 ? file.Size() : start + header.length;
    // Noted before the seek, so that a body that was cut off still counts as present and its
    // beginning can be read.
    bodies.emplace(header.tag, Body{start, end});
    if (file.Seek(end) != Status::Ok) return;
  }
}

// A chunk that is absent gives false but is not marked as lost; whether absence matters is for the
// caller to decide.
bool ChunkReader::Read(PartChunks chunk, const std::function<Status()> &readBody) {
  if (!IsWanted(chunk) || !IsPresent(chunk)) return false;
  const Body body = bodies.at(partfile_TagOf(chunk));
  const bool read = file.Seek(body.start) == Status::Ok && readBody() == Status::Ok;
  // The position shows a reader that went astray in damaged bytes and still returned Ok: for a
  // body from 100 to 160, stopping at 156 is a loss.
  const bool whole = read && (contents.version < version_GetCurrent() || file.Position() == body.end);
  if (!whole) contents.lost |= chunk;
  return whole;
}

// Fills the operations of the contents directly, where ReadInto would throw away a partial result.
// The tools must have been read before, because their bit in `lost` is looked at here.
void ChunkReader::ReadOperations(const std::function<Status(OperationRing &)> &readBody) {
  OperationRing &kept = contents.operations;
  std::int32_t count = 0;
  bool isCutOff = false;
  const bool whole = Read(kChunkOperations, [&] {
    if (contents.lost & kChunkTools) return Status::ReadFailed;  // or the user would cut with the wrong ones
    const auto [start, end] = bodies.at(kChunkOperations);
    // In a file that merely ends too early, the bytes before the end are as they were written.
    // Operations that were read from them are kept, with no need for DropDoubtful.
    isCutOff = end > file.Size();
    std::int32_t stored = 0;
    QX_TRY(archive_Read(stored, file));
    // Each record takes at least the bytes of its name, so a body as long as ten names can't hold
    // eleven operations. This stops a damaged count from being reported as missing operations.
    if (stored < 0 || stored > (end - start) / kMopNameBytes) return Status::ReadFailed;
    count = stored;
    // `readBody` reads the count itself, so it has to start at the beginning again.
    QX_TRY(file.Seek(start));
    return readBody(kept);
  });
  if (whole) return;
  if (!isCutOff) DropDoubtful(kept);
  // If the file says 7 and reading stops after 3, a file that was cut off misses 4. Otherwise the
  // last of the 3 is dropped as well, and 5 are missing. With no usable count both numbers are 0.
  contents.missingOperations = count - ring_Count(kept);
}

Status partfile_ReadUnits(InputFile &file, std::optional<UnitMode> &units) {
  UnitMode stored{};
  QX_TRY(archive_Read(stored, file));
  // Any bytes can be read into the enum, so the value must be one of the known units before it is
  // passed on.
  if (std::ranges::count(kUnitModes, stored) == 0) return Status::ReadFailed;
  units = stored;
  return Status::Ok;
}

Status partfile_ReadPart(InputFile &file, PartChunks chunks, UnitMode usualUnits, PartFileContents &contents) {
  // Collects apart from `contents`, which stays untouched if the header is refused.
  PartFileContents read;
  QX_TRY(ReadHeader(file, read.version));
  // Must be there before any object is read: old parts put all their objects on it, and newer ones
  // fall back on it when their layers are lost.
  read.layers.push_back(layers_MakeDefault());
  ChunkReader reader(file, chunks, read);
  if (read.version < version_GetCurrent()) {
    partfile_ReadOldPart(reader, usualUnits, read);
  } else {
    ReadCurrentPart(reader, read);
  }
  ReserveIds(read);
  contents = std::move(read);
  return Status::Ok;
}

std::string partfile_NameLost(const PartFileContents &contents) {
  std::string names;
  for (const auto &[chunk, name] : kNamedChunks) {
    if (contents.lost & chunk) names += (names.empty() ? "" : ", ") + appsup_Text({0, name});
  }
  // The operations are the last of the named chunks, so the numbers land right behind their name.
  // The total is the sum of both: 1 missing and 6 kept give 7.
  const int missing = contents.missingOperations, kept = ring_Count(contents.operations);
  if (missing == 0) return names;
  return names + appsup_Text({0, " (%1 of %2)", {std::to_string(missing), std::to_string(missing + kept)}});
}
