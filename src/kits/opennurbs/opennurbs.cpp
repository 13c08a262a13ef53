// The top level of the file. Only one record is in memory at a time, and a table that isn't needed is stepped over.
#include "kits/opennurbs/opennurbs.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/text/text.h"
#include "kits/opennurbs/tables.h"

namespace {

constexpr std::string_view kSignature = "3D Geometry File Format ";
constexpr int kVersions[] = {2, 3, 4, 5, 50, 60, 70, 80};
// A file of 1 MB may thus ask for about 1 GB in all.
constexpr std::int64_t kBytesAllowed = 24 << 20, kBytesAllowedPerFileByte = 1000;

enum Code : std::uint32_t {
  kMaterials = 0x10000010,
  kLayers = 0x10000011,
  kObjects = 0x10000013,
  kProperties = 0x10000014,
  kSettings = 0x10000015,
  kBlocks = 0x10000021,
  kWriter = 0xA0000026,
  kUnits = 0x20008031,
  kMaterial = 0x20008040,
  kLayer = 0x20008050,
  kObject = 0x20008070,
  kBlock = 0x20008076,
  kEndOfTable = 0xFFFFFFFF,
  kEndOfFile = 0x00007FFF,
};

// The one kind of record that is wanted of each table.
const std::map<std::uint32_t, std::uint32_t> kRecords{{kProperties, kWriter},  {kSettings, kUnits},
                                                      {kMaterials, kMaterial}, {kLayers, kLayer},
                                                      {kBlocks, kBlock},       {kObjects, kObject}};

// Layers, materials and blocks are filled as their tables pass, while objects wait in `entries`
// and are placed after the last table. `bytes` is one buffer for heads and records alike, so a
// head is copied into Head before its record is read.
class Reader {
 public:
  Reader(InputFile &input, ON_DisplayMeshes displayMeshes)
      : file(input),
        archive{.bytesAllowed = kBytesAllowed + kBytesAllowedPerFileByte * input.Size(),
                .keepsDisplayMeshes = displayMeshes == ON_DisplayMeshes::AsObjects} {}

  Status Read(ON_Model &result) {
    QX_TRY(ReadSignature());
    bool whole = false;
    for (Head head; !file.AtEnd() && head.code != kEndOfFile;) {
      QX_TRY(ReadHead(file.Size(), head));
      if (kRecords.contains(head.code)) QX_TRY(ReadTable(head));
      QX_TRY(Demand(file.Seek(head.end) == Status::Ok));
      // A file cut before its object table fails the demand below, while one that has the table
      // passes without an end mark.
      whole |= head.code == kObjects || head.code == kEndOfFile;
    }
    PlaceEntries(std::move(entries), blocks, archive, model);
    QX_TRY(Demand(whole));
    // Set only on success, so after a failure the caller's model is as it was.
    result = std::move(model);
    return Status::Ok;
  }

 private:
  struct Head {
    std::uint32_t code = 0;
    std::int64_t value = 0, end = 0;
  };

  Status Demand(bool condition) { return archive.Require(condition) ? Status::Ok : Status::Unreadable3dm; }

  Status ReadBytes(std::int64_t count) {
    // ReadHead has held the length of a record to the rest of its table, so a false length can't
    // ask for more than the file has.
    bytes.resize(count);
    return Demand(file.Read(bytes.data(), count) == Status::Ok);
  }

  Status ReadSignature() {
    QX_TRY(ReadBytes(kSignature.size() + 8));
    archive.version = text_ParseInt(bytes.substr(kSignature.size())).value_or(0);
    // A version that is no number becomes 0 and makes the file unreadable; a number outside the
    // list makes it unsupported.
    QX_TRY(Demand(bytes.starts_with(kSignature) && archive.version > 0));
    return std::ranges::count(kVersions, archive.version) > 0 ? Status::Ok : Status::Unsupported;
  }

  // The chunk must end within `limit`.
  Status ReadHead(std::int64_t limit, Head &head) {
    QX_TRY(ReadBytes(archive.HeadBytes()));
    const Chunk chunk = Chunk(archive, bytes).Head();
    // A short chunk has its value in the head itself and no body, so the value must not be taken
    // for a length.
    const std::int64_t length = chunk.code & kShortChunk ? 0 : chunk.value;
    // Subtracting from the limit avoids the overflow that adding a huge length to the position
    // could cause.
    QX_TRY(Demand(length >= 0 && length <= limit - file.Position()));
    head = {chunk.code, chunk.value, file.Position() + length};
    return Status::Ok;
  }

  Status ReadTable(const Head &table) {
    // Only the end mark closes a table. Without it the next head lies past table.end and ReadHead
    // fails, as even a length of 0 exceeds the negative rest.
    for (Head head; head.code != kEndOfTable;) {
      if (appsup_CheckAbort()) return Status::Aborted;
      ProgressBar_SetPos(100 * file.Position() / file.Size());
      QX_TRY(ReadHead(table.end, head));
      if (head.code == kRecords.at(table.code)) {
        QX_TRY(ReadBytes(head.end - file.Position()));
        TakeRecord(head, {archive, bytes});
      }
      QX_TRY(Demand(file.Seek(head.end) == Status::Ok));
    }
    return Status::Ok;
  }

  void TakeRecord(const Head &head, Chunk record) {
    switch (head.code) {
      case kWriter: archive.writer = head.value; break;
      case kUnits: ReadUnits(record); break;
      // An index is a position in the table, so each record must add an entry.
      case kMaterial: model.materials.push_back(ReadMaterial(ReadObject(record))); break;
      case kLayer: model.layers.push_back(ReadLayer(ReadObject(record))); break;
      case kBlock: ReadBlock(ReadObject(record), blocks); break;
      default: entries.push_back(ReadEntry(record));
    }
  }

  void ReadUnits(Chunk &record) {
    const int version = record.Int();
    model.unitSystem = record.Int();
    model.absoluteTolerance = record.Real();
    // Older versions keep the default of 1.
    if (version < 102) return;
    record.Skip(24);
    model.metresPerUnit = record.Real();
  }

  InputFile &file;
  ON_BinaryArchive archive;
  std::string bytes;
  ON_Model model;
  BlockTable blocks;
  std::vector<Entry> entries;
};

}  // namespace

Status ON_ReadModel(InputFile &file, ON_Model &model, ON_DisplayMeshes displayMeshes) {
  return Reader(file, displayMeshes).Read(model);
}
