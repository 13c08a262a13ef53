/*
 * Turns one document on disk into partitions of the kernel. The extension picks a row of kKinds,
 * and the root's class id must agree with it; "Contents" then decides whether "XmitData" has to be
 * unpacked, and ReceiveRecords hands the plain records one by one to a MemoryPartitionReader. The
 * inner helpers report a Status, while a3ds_ReadDocument and ReceiveRecords give 0, a negative
 * A3dsError or the kernel's own error.
 */
#include "converters/A3dsDocument.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/text/MStr.h"
#include "converters/MemoryPartitionReader.h"
#include "kits/documents/CompoundFile.h"
#include "kits/documents/inflate.h"

namespace {

// The id of a class, as its 16 bytes stand in a file.
struct ClassId {
  std::uint32_t first;
  std::uint16_t second, third;
  std::uint8_t rest[8];

  // The view points into this object, so it lasts no longer than the object does.
  std::string_view Bytes() const { return {reinterpret_cast<const char *>(this), sizeof *this}; }
};
// Padding would end up in Bytes() and spoil the comparisons, and Decompress would cut off too much
// by sizeof kCompressedMark.
static_assert(sizeof(ClassId) == 16);

// The class of the compressed form of "XmitData".
constexpr ClassId kCompressedMark{0x090A07B5, 0xEE27, 0x13E3, {0x88, 0x90, 0xF0, 0x52, 0xD4, 0xC8, 0x31, 0x18}};

using Signature = std::array<std::uint32_t, 2>;

struct A3dsKind {
  std::string_view extension;
  ClassId classId;  // of the root
  Signature signature;
  // Lowers the newest version that ReadContents accepts from 3 to 1.
  bool isTemplate = false;  // with a shorter "Contents"
};

// The first halves of the signatures all differ, so ReadContents can tell a kind by that half
// alone.
constexpr A3dsKind kKinds[] = {
    {".a3mod",
     {0x804D403A, 0xD05B, 0x11D0, {0xAB, 0x60, 0xD8, 0x04, 0x36, 0x00, 0x00, 0x00}},
     {0xA3D5CAD1, 0x375B07AA}},
    {".a3drw",
     {0xA628D250, 0xB1F0, 0x11D1, {0xAC, 0xDE, 0x60, 0x99, 0xC3, 0x00, 0x00, 0x00}},
     {0xA3D5CAD2, 0x9839E71E}},
    {".a3des",
     {0x2F03ED30, 0xB7DD, 0x11D3, {0x92, 0x22, 0x00, 0x10, 0x4B, 0x2C, 0x64, 0x95}},
     {0xA3D5CAD4, 0x69928164}},
    {".a3dmt",
     {0x53D4ACE7, 0x49B8, 0x11D2, {0x86, 0x12, 0x00, 0x60, 0x08, 0xAF, 0x28, 0x36}},
     {0xA3D5CAD5, 0xD69DA565},
     true},
    {".a3prf",
     {0x53D4ACE3, 0x49B8, 0x11D2, {0x86, 0x12, 0x00, 0x60, 0x08, 0xAF, 0x28, 0x36}},
     {0xA3D5CAD7, 0x64619275},
     true},
    {".", {0x53D4ACEF, 0x49B8, 0x11D2, {0x86, 0x12, 0x00, 0x60, 0x08, 0xAF, 0x28, 0x36}}, {0xA3D5CADF, 0x85B88BF8}},
};

const A3dsKind *KindOfPath(const std::string &path) {
  const auto *found =
      std::ranges::find_if(kKinds, [&](const A3dsKind &kind) { return bs_HasExtension(path, kind.extension); });
  return found == std::end(kKinds) ? nullptr : found;
}

// Both halves must match. The row "." counts here, though ReadContents leaves it out when it has
// only the first half.
const A3dsKind *KindOfSignature(const Signature &signature) {
  const auto *found = std::ranges::find(kKinds, signature, &A3dsKind::signature);
  return found == std::end(kKinds) ? nullptr : found;
}

// The serialised classes. Their fields are read only to tell a sound document from a damaged one.

// Seven bits a byte, the lowest first.
Status ReadNumber(std::uint32_t largest, std::uint32_t &number, InputFile &file) {
  // The fifth byte is shifted by 28 and can reach beyond bit 31. In 64 bits the excess survives
  // until it is compared with the largest number; in 32 bits it would be lost unnoticed.
  std::uint64_t read = 0;
  // The set top bit only lets the loop begin. The bytes 0xAC 0x02 give 44 + (2 << 7) = 300.
  std::uint8_t byte = 0x80;
  for (int shift = 0; byte & 0x80; shift += 7) {
    // Five bytes use the shifts 0 to 28; a sixth is refused.
    if (shift > 28) return Status::ReadFailed;
    QX_TRY(archive_Read(byte, file));
    read |= std::uint64_t{byte & 0x7Fu} << shift;
  }
  if (read > largest) return Status::ReadFailed;
  number = static_cast<std::uint32_t>(read);
  return Status::Ok;
}

// Only version 0 passes, as the largest number allowed is 0; any other is ReadFailed.
Status SkipVersion(InputFile &file) {
  std::uint32_t version = 0;
  return ReadNumber(0, version, file);
}

// Behind its length, which takes one byte, or after 255 two more, or after 65535 four more.
Status SkipText(InputFile &file) {
  std::uint8_t tiny = 0;
  std::uint16_t small = 0;
  std::uint32_t length = 0;
  QX_TRY(archive_Read(tiny, file));
  length = tiny;
  // 255 is a marker and not a length: 300 stands as 255, 300, and 70000 as 255, 65535, 70000. A
  // text of exactly 255 bytes therefore needs the longer form, too.
  if (tiny == std::numeric_limits<std::uint8_t>::max()) {
    QX_TRY(archive_Read(small, file));
    length = small;
    if (small == std::numeric_limits<std::uint16_t>::max()) QX_TRY(archive_Read(length, file));
  }
  return archive_Skip(length, file);
}

// UtFileHistory: of each saving a number, a text and an A3AppVersion.
Status SkipHistory(InputFile &file) {
  // The least that an entry takes, with an empty text and a version of one byte: 4 + 1 + 1 + 19 =
  // 25 bytes.
  constexpr int kAppVersionBytes = 5 * 2 + 9, kFewestBytes = 4 + 1 + 1 + kAppVersionBytes;
  QX_TRY(SkipVersion(file));
  int count = 0;
  QX_TRY(archive_ReadCount(count, kFewestBytes, file));
  for (int i = 0; i < count; ++i) {
    QX_TRY(archive_Skip(4, file));
    QX_TRY(SkipText(file));
    QX_TRY(SkipVersion(file));
    QX_TRY(archive_Skip(kAppVersionBytes, file));
  }
  return Status::Ok;
}

// UtFileInfoLst.
Status SkipFileInfos(InputFile &file) {
  // Again the least, here 1 + 1 + 28 = 30 bytes.
  constexpr int kNumberBytes = 8 + 16 + 4, kFewestBytes = 1 + 1 + kNumberBytes;
  QX_TRY(SkipVersion(file));
  int count = 0;
  QX_TRY(archive_ReadCount(count, kFewestBytes, file));
  for (int i = 0; i < count; ++i) {
    QX_TRY(SkipVersion(file));
    QX_TRY(SkipText(file));
    QX_TRY(archive_Skip(kNumberBytes, file));
  }
  return Status::Ok;
}

// Whether "XmitData" is compressed. Contents without a known signature are of the oldest version, in which it is not.
Status ReadContents(InputFile &file, bool &compressed) {
  constexpr std::uint32_t kAnyVersion = std::numeric_limits<std::uint32_t>::max();
  constexpr int kIdentifierBytes = 16 + 4;
  // Set first, because several ways out below return Ok without touching it again.
  compressed = false;
  Signature signature{};
  QX_TRY(archive_ReadAll(file, signature[0], signature[1]));
  const A3dsKind *kind = KindOfSignature(signature);
  if (!kind && signature[1] == 0) {  // the second half may be left out
    const auto *found = std::ranges::find(kKinds, signature[0], [](const A3dsKind &each) { return each.signature[0]; });
    if (found != std::end(kKinds) && found->extension != ".") kind = found;
  }
  // An unknown signature is no error here, whereas ReceiveRecords refuses one in "XmitData".
  if (!kind) return Status::Ok;
  std::uint32_t version = 0;
  QX_TRY(ReadNumber(kAnyVersion, version, file));
  if (version == 0) return Status::Ok;
  // The layout of a newer version isn't known, so reading stops instead of taking its bytes for
  // something else.
  if (version > (kind->isTemplate ? 1 : 3)) return Status::UnknownArchiveVersion;
  // The fields follow in this order: version 1 has the flag and the history, version 2 puts 20
  // bytes before them, and version 3 adds the file infos behind them.
  if (version >= 2) QX_TRY(archive_Skip(kIdentifierBytes, file));
  std::uint8_t flag = 0;
  QX_TRY(archive_Read(flag, file));
  QX_TRY(SkipHistory(file));
  if (version == 3) QX_TRY(SkipFileInfos(file));
  compressed = flag != 0;
  return Status::Ok;
}

// The document.

Status ReadStream(const CompoundFile &document, std::string_view name, std::string &data) {
  // The first match counts, whatever its case. Folders are passed over, so one of the same name
  // can't hide the stream.
  for (const StreamEntry &entry : document.Entries()) {
    if (!entry.isFolder && MStr_EqualNoCase(entry.path, name)) return document.Read(entry, data);
  }
  return Status::NoValidData;
}

// False as well for data shorter than the mark. Decompress relies on this check, since it cuts the
// mark off without looking at it.
bool IsCompressed(std::string_view data) { return data.starts_with(kCompressedMark.Bytes()); }

// The checksum stands behind the packed data. Where it is wrong the part is, too.
Status Decompress(std::string &data) {
  std::string_view packed = std::string_view(data).substr(sizeof kCompressedMark);
  std::string unpacked;
  QX_TRY(inflate_Append(DeflateForm::Raw, unpack_MostBytes(packed.size()), packed, unpacked));
  std::uint32_t sum = 0;
  // What inflate_Append leaves in packed begins with the checksum.
  InputFile tail{std::string(packed)};
  QX_TRY(archive_Read(sum, tail));
  if (sum != inflate_SumOf(unpacked)) return Status::ReadFailed;
  // Packed looks into data, so data is replaced last, and only once the sum agrees.
  data = std::move(unpacked);
  return Status::Ok;
}

// Records of version 0 have no flag and count as flagged. An unwanted record is read in full all
// the same, or the file wouldn't stand at the next one.
Status ReadRecord(std::uint32_t version, InputFile &file, std::string &record, bool &wanted) {
  std::uint8_t flag = 1;
  if (version > 0) QX_TRY(archive_Read(flag, file));
  int length = 0;
  QX_TRY(archive_ReadCount(length, 1, file));
  record.resize(length);
  QX_TRY(file.Read(record.data(), length));
  wanted = flag != 0 && length > 0;
  return Status::Ok;
}

std::int32_t ReceiveRecords(InputFile &file, std::vector<KernelTag> &partitions) {
  constexpr std::uint32_t kNewestVersion = 1;
  constexpr int kFewestBytes = 4;
  Signature signature{};
  if (archive_ReadAll(file, signature[0], signature[1]) != Status::Ok) return kA3dsDamagedData;
  if (!KindOfSignature(signature)) return kA3dsBadSignature;
  std::uint32_t version = 0;
  int count = 0;
  if (ReadNumber(kNewestVersion, version, file) != Status::Ok) return kA3dsDamagedData;
  if (archive_ReadCount(count, kFewestBytes, file) != Status::Ok) return kA3dsDamagedData;
  std::string record;
  for (int i = 0; i < count; ++i) {
    bool wanted = false;
    if (ReadRecord(version, file, record, wanted) != Status::Ok) return kA3dsDamagedData;
    // An empty record must not go on to the reader, whose OpenRead refuses to open without data.
    if (!wanted) continue;
    KernelTag partition = 0;
    // The reader only looks at the record's bytes, so the buffer may be used again once Receive
    // has returned.
    if (const std::int32_t error = MemoryPartitionReader().Receive(record, partition); error != kPkOk) return error;
    partitions.push_back(partition);
  }
  return 0;
}

}  // namespace

// Each step has its own error, so the code tells how far the reading came.
std::int32_t a3ds_ReadDocument(const std::string &path, std::vector<KernelTag> &partitions) {
  partitions.clear();
  std::string bytes, contents, data;
  CompoundFile document;
  const A3dsKind *kind = KindOfPath(path);
  const bool isOpen = kind && file_Read(path, bytes) == Status::Ok && document.Open(std::move(bytes)) == Status::Ok;
  // The kind is looked at only when isOpen holds, which includes that it isn't null.
  if (!isOpen || document.ClassId() != kind->classId.Bytes()) return kA3dsNotOpened;

  bool compressed = false;
  if (ReadStream(document, "Contents", contents) != Status::Ok) return kA3dsBadContents;
  InputFile contentsFile(std::move(contents));
  if (ReadContents(contentsFile, compressed) != Status::Ok) return kA3dsBadContents;

  if (ReadStream(document, "XmitData", data) != Status::Ok) return kA3dsNoData;
  // A flag in "Contents" without the mark in the data is an error. The mark without the flag is
  // not unpacked, and then fails in ReceiveRecords as a bad signature.
  if (compressed && !IsCompressed(data)) return kA3dsNoData;
  if (compressed && Decompress(data) != Status::Ok) return kA3dsDamagedData;
  InputFile dataFile(std::move(data));
  return ReceiveRecords(dataFile, partitions);
}
