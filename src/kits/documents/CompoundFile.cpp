/*
 * Reads a compound file, a small file system of folders and streams inside one file, from memory.
 * Open takes the header, then the table that links sectors into chains, then the folder records,
 * and flattens their tree into entries; Read later collects the bytes of one entry. The order in
 * Open is fixed, since no chain can be followed before the table is there. Short streams live in
 * small sectors, which are themselves the contents of one ordinary chain that starts at the root
 * record.
 */
#include "kits/documents/CompoundFile.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/WideString.h"

namespace {

using Numbers = std::vector<std::uint32_t>;

constexpr std::string_view kSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr std::uint32_t kFirstSpecialSector = 0xFFFFFFFA;  // ends of chains, free sectors
constexpr std::uint32_t kNoRecord = 0xFFFFFFFF;
constexpr int kDeepestFolder = 8;
constexpr std::size_t kSmallestSector = 512;
enum : std::uint8_t { kFolder = 1, kStream = 2 };

// Copies the bytes into records. Bytes at the end that fill no whole record are dropped.
template <class Record>
std::vector<Record> RecordsOf(const std::string &bytes) {
  std::vector<Record> records(bytes.size() / sizeof(Record));
  if (!records.empty()) std::memcpy(records.data(), bytes.data(), records.size() * sizeof(Record));
  return records;
}

}  // namespace

// Filled by copying raw bytes, so the order and width of the fields are those of the file and must
// add up to 512 bytes.
struct CompoundFile::Header {
  char signature[8], unused[16];
  std::uint16_t minorVersion, majorVersion, byteOrder, sectorBits, smallSectorBits, unused2[3];
  std::uint32_t folderSectors, tableSectors, firstFolderSector, transaction, smallestInSectors;
  std::uint32_t firstSmallTable, smallTables, firstTableList, tableLists;
  std::uint32_t tables[109];
};

struct CompoundFile::Record {
  char16_t name[32];
  std::uint16_t nameBytes;  // with the closing zero
  std::uint8_t type, color;
  std::uint32_t left, right, child;
  char classId[16];
  std::uint32_t state, times[4];
  std::uint32_t firstSector, size, sizeHigh;

  WideString Name() const {
    // A name of four letters has 10 bytes, and 10 / 2 - 1 gives 4. A count of 0 would give -1 and
    // a damaged one too many, so the length is kept between 0 and 32.
    const int length = std::clamp<int>(nameBytes / 2 - 1, 0, std::size(name));
    return std::u16string_view(name, length);
  }
};

bool CompoundFile::Recognises(std::string_view bytes) { return bytes.starts_with(kSignature); }

// Appends to data, so that a chain can be gathered in one string. The header is no longer in
// bytes, so sector 3 of 512 bytes starts at 1536.
Status CompoundFile::Sectors::Read(std::uint32_t sector, std::string &data) const {
  const std::size_t place = sector * size;
  if (place >= bytes.size()) return Status::ReadFailed;
  data.append(bytes, place, size);  // the last one may be cut short
  return Status::Ok;
}

// Replaces data, and only on success. A chain that starts with a special number is empty and no
// error.
Status CompoundFile::Sectors::ReadChain(std::uint32_t first, std::string &data) const {
  std::string read;
  for (std::uint32_t sector = first; sector < kFirstSpecialSector; sector = next[sector]) {
    // More bytes than the whole file holds can only come from sectors met twice, so a damaged
    // table can't keep the loop running for ever.
    const bool isRing = read.size() > bytes.size();
    if (isRing || sector >= next.size()) return Status::ReadFailed;
    QX_TRY(Read(sector, read));
  }
  data = std::move(read);
  return Status::Ok;
}

Status CompoundFile::Open(std::string bytes) {
  static_assert(sizeof(Header) == 512 && sizeof(Record) == 128);
  Header header;
  if (!Recognises(bytes) || bytes.size() < sizeof header) return Status::ReadFailed;
  std::memcpy(&header, bytes.data(), sizeof header);
  // Sectors have 512 or 4096 bytes, small ones 64.
  if ((header.sectorBits != 9 && header.sectorBits != 12) || header.smallSectorBits != 6) return Status::ReadFailed;
  sectors.size = std::size_t{1} << header.sectorBits;
  // The header takes up a whole sector, even one of 4096 bytes. With it gone, sector 0 starts at
  // the first byte.
  sectors.bytes = std::move(bytes.erase(0, sectors.size));
  QX_TRY(ReadSectorTable(header));

  std::string data;
  QX_TRY(sectors.ReadChain(header.firstFolderSector, data));
  const std::vector<Record> records = RecordsOf<Record>(data);
  if (records.empty()) return Status::ReadFailed;
  const Record &root = records.front();
  classId.assign(root.classId, sizeof root.classId);
  smallestInSectors = header.smallestInSectors;
  smallSectors.size = std::size_t{1} << header.smallSectorBits;
  // The root record has no stream of its own; its chain holds the small sectors one after another.
  QX_TRY(sectors.ReadChain(root.firstSector, smallSectors.bytes));
  QX_TRY(sectors.ReadChain(header.firstSmallTable, data));
  smallSectors.next = RecordsOf<std::uint32_t>(data);
  return ListFolders(records);
}

// Reads the table that names for every sector the one that follows it. The header lists the sectors that hold the
// table. If there are many, a chain of further lists goes on, each of which ends with the number of the next list.
Status CompoundFile::ReadSectorTable(const Header &header) {
  // One more than the whole sectors, for a last one that is cut short. With sectors of 512 bytes,
  // one sector of the table describes 128 others.
  const std::size_t count = sectors.bytes.size() / sectors.size + 1, perSector = sectors.size / sizeof(std::uint32_t);
  Numbers tables(std::begin(header.tables), std::end(header.tables));
  std::uint32_t next = header.firstTableList;
  // Stops as soon as the tables suffice. The 109 in the header cover 13952 sectors of 512 bytes,
  // about 7 MB. As each round adds tables, lists that form a ring end too.
  while (next < kFirstSpecialSector && tables.size() * perSector < count) {
    std::string data;
    QX_TRY(sectors.Read(next, data));
    const Numbers list = RecordsOf<std::uint32_t>(data);
    // A list that is cut short would lack the link in its last place.
    if (list.size() != perSector) return Status::ReadFailed;
    tables.insert(tables.end(), list.begin(), list.end() - 1);
    next = list.back();
  }
  std::string table;
  for (const std::uint32_t sector : tables) {
    // Unused places in the header's list hold special numbers, so the first of these ends the
    // table.
    if (sector >= kFirstSpecialSector || table.size() / sizeof(std::uint32_t) >= count) break;
    QX_TRY(sectors.Read(sector, table));
  }
  sectors.next = RecordsOf<std::uint32_t>(table);
  return Status::Ok;
}

// Goes through the folders level by level: entries grows while the loop runs, and folders found on
// the way get their turn later. Sharing listed between the calls makes a record that turns up in
// two folders an error.
Status CompoundFile::ListFolders(const std::vector<Record> &records) {
  std::vector<bool> listed(records.size());
  QX_TRY(ListFolder(records, records.front().child, "", listed));
  for (std::size_t i = 0; i < entries.size(); ++i) {
    // A copy, because ListFolder appends to entries and may move its elements.
    const StreamEntry folder = entries[i];
    // A folder with eight slashes in its path is still listed, but not opened.
    const bool isDeep = std::ranges::count(folder.path, '/') >= kDeepestFolder;
    if (folder.isFolder && !isDeep) QX_TRY(ListFolder(records, folder.place, folder.path + '/', listed));
  }
  return Status::Ok;
}

// Lists the members of a folder. They form a tree of records, which not every writer sorts right, so they are sorted
// anew.
Status CompoundFile::ListFolder(const std::vector<Record> &records, std::uint32_t top, const std::string &folder,
                                std::vector<bool> &listed) {
  // Shorter names come first and equal lengths go by capitals, so B stands before AA. Names that
  // are equal in this sense are all kept.
  std::multimap<std::pair<int, std::string>, StreamEntry> members;
  // A list of waiting records instead of recursion, so a tree that is one long branch can't
  // exhaust the stack.
  for (Numbers waiting{top}; !waiting.empty();) {
    const std::uint32_t index = waiting.back();
    waiting.pop_back();
    if (index == kNoRecord) continue;
    // Meeting a record again means that the links form a ring or that two branches share it.
    if (index >= records.size() || listed[index]) return Status::ReadFailed;
    listed[index] = true;
    const Record &record = records[index];
    if (record.type != kFolder && record.type != kStream) return Status::ReadFailed;
    waiting.insert(waiting.end(), {record.left, record.right});
    std::string upperName = record.Name().GetUtf8();
    MStr_ToUpper(upperName);
    members.emplace(std::pair(record.Name().GetLength(), std::move(upperName)), EntryOf(record, folder));
  }
  for (auto &[key, entry] : members) entries.push_back(std::move(entry));
  return Status::Ok;
}

StreamEntry CompoundFile::EntryOf(const Record &record, const std::string &folder) const {
  StreamEntry entry{.path = folder + record.Name().GetUtf8(), .isFolder = record.type == kFolder};
  // The place means two things: for a folder the record at the top of its members, for a stream
  // its first sector.
  entry.place = entry.isFolder ? record.child : record.firstSector;
  if (!entry.isFolder) entry.size = record.size;
  // Elsewhere the upper half may be rubbish.
  if (!entry.isFolder && sectors.size > kSmallestSector) entry.size |= std::uint64_t{record.sizeHigh} << 32;
  return entry;
}

// Chains consist of whole sectors, so the end is cut off: a stream of 100 bytes in small sectors
// is read as 128. A chain shorter than the stated size is an error, and data then stays as it was.
Status CompoundFile::Read(const StreamEntry &entry, std::string &data) const {
  if (entry.isFolder) return Status::ReadFailed;
  std::string chain;
  if (entry.size > 0) {
    const Sectors &home = entry.size < smallestInSectors ? smallSectors : sectors;
    QX_TRY(home.ReadChain(entry.place, chain));
  }
  if (chain.size() < entry.size) return Status::ReadFailed;
  chain.resize(entry.size);
  data = std::move(chain);
  return Status::Ok;
}
