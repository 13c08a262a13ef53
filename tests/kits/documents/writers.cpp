/*
 * Builds in memory the containers and encodings that the document tests read back.
 * CompoundWriter::File turns paths into a tree of members, stores their data in chained sectors,
 * and adds the directory, the tables and the header. PackedFileOf and Wrapped both rely on
 * Deflated, the one for raw streams and the other for pieces with a zlib header. Imploder looks
 * for repeats in the data and writes them through BitWriter, using the code tables of
 * implodecodes.h.
 */
#include "kits/documents/writers.h"

#include <zlib.h>

#include <algorithm>
#include <cstdint>

#include "kits/documents/implodecodes.h"

using namespace std::string_view_literals;

namespace {

// kFree marks an unused sector and also, in the directory, a missing link.
constexpr std::uint32_t kEndOfChain = 0xFFFFFFFE, kFree = 0xFFFFFFFF, kTable = 0xFFFFFFFD, kTableList = 0xFFFFFFFC;
constexpr std::size_t kSmallest = 4096, kSmallSector = 64;

void Put(std::string &bytes, std::uint64_t number, int width) {
  for (int i = 0; i < width; ++i) bytes += static_cast<char>(number >> 8 * i);
}

std::string BytesOf(const std::vector<std::uint32_t> &numbers) {
  std::string bytes;
  for (const std::uint32_t number : numbers) Put(bytes, number, 4);
  return bytes;
}

// Sectors in chains.
struct Sectors {
  std::size_t size;
  std::string bytes{};
  std::vector<std::uint32_t> next{};

  // next[i] is the sector that follows i. With 512-byte sectors and nothing stored yet, 1000 bytes
  // are filled up to 1024, next becomes {1, kEndOfChain} and the result is 0. There must be one
  // entry in next for each sector in bytes, or a later chain would start at a wrong number.
  std::uint32_t Add(std::string_view data) {
    if (data.empty()) return kEndOfChain;
    const std::uint32_t first = next.size();
    bytes += data;
    bytes.resize((bytes.size() + size - 1) / size * size);
    while (next.size() < bytes.size() / size) next.push_back(next.size() + 1);
    next.back() = kEndOfChain;
    return first;
  }
};

struct Member {
  std::string name;
  bool isFolder = true;
  std::string data{};
  std::vector<int> members{};  // of a folder
};

struct DirectoryWriter {
  // Index 0 is the root, on which File relies. Members refer to one another by index because the
  // vector moves its elements as it grows.
  std::vector<Member> all{{"Root Entry"}};

  int Child(int folder, const std::string &name) {
    for (const int index : all[folder].members) {
      if (all[index].name == name) return index;
    }
    all.push_back({name});
    all[folder].members.push_back(all.size() - 1);
    return all.size() - 1;
  }

  void Add(const NamedData &stream) {
    int folder = 0;
    std::size_t start = 0;
    for (std::size_t end; (end = stream.path.find('/', start)) != stream.path.npos; start = end + 1) {
      folder = Child(folder, stream.path.substr(start, end - start));
    }
    // A path ending in '/' has made its folders by now and adds no stream.
    if (start == stream.path.size()) return;
    all.push_back({stream.path.substr(start), false, stream.data});
    all[folder].members.push_back(all.size() - 1);
  }
};

struct Links {
  std::uint32_t left = kFree, right = kFree;
};

// The members as a tree; gives its top.
std::uint32_t Tree(const std::vector<int> &members, std::size_t from, std::size_t to, std::vector<Links> &links) {
  if (from == to) return kFree;
  const std::size_t middle = (from + to) / 2;
  const int top = members[middle];
  links[top] = {Tree(members, from, middle, links), Tree(members, middle + 1, to, links)};
  return top;
}

}  // namespace

std::string CompoundWriter::File(const std::vector<NamedData> &streams) const {
  DirectoryWriter directory;
  for (const NamedData &stream : streams) directory.Add(stream);
  Sectors sectors{std::size_t{1} << sectorBits}, smallSectors{kSmallSector};
  std::vector<Links> links(directory.all.size());
  std::vector<std::uint32_t> places, tops;
  for (const Member &member : directory.all) {
    places.push_back((member.data.size() < kSmallest ? smallSectors : sectors).Add(member.data));
    tops.push_back(Tree(member.members, 0, member.members.size(), links));
  }
  // The small sectors are themselves stored as the data of the root, so this has to wait until the
  // last small stream is in.
  places[0] = sectors.Add(smallSectors.bytes);

  std::string records;
  for (std::size_t i = 0; i < directory.all.size(); ++i) {
    const Member &member = directory.all[i];
    const std::size_t start = records.size();
    for (const char letter : member.name) Put(records, letter, 2);
    records.resize(start + 64);
    Put(records, 2 * (member.name.size() + 1), 2);
    Put(records, i == 0 ? 5 : member.isFolder ? 1 : 2, 1);
    Put(records, 1, 1);
    for (const std::uint32_t link : {links[i].left, links[i].right, tops[i]}) Put(records, link, 4);
    // classId must have 16 bytes: 64 + 2 + 1 + 1 + 12 + 16 + 20 + 4 + 8 make a record of 128, four
    // to a sector of 512.
    records += i == 0 ? classId : std::string(16, '\0');
    records.append(20, '\0');
    Put(records, places[i], 4);
    Put(records, i == 0 ? smallSectors.bytes.size() : member.data.size(), 8);
  }
  const std::uint32_t firstFolderSector = sectors.Add(records);
  const std::uint32_t firstSmallTable = sectors.Add(BytesOf(smallSectors.next));

  // The table covers itself and its lists.
  const std::size_t perSector = sectors.size / 4, inHeader = 109;
  std::size_t tables = 1, lists = 0;
  // More tables need more entries, so this repeats until the counts settle. For 1000 sectors of
  // 512 bytes, with 128 entries to a table, it gets (1000 + 1 + 127) / 128 = 8 and then (1000 + 8
  // + 127) / 128 = 8 again. Lists start with the 110th table and hold 127 places, as their last
  // entry leads to the next list.
  for (std::size_t used = 0; used != tables + lists;) {
    used = tables + lists;
    tables = (sectors.next.size() + used + perSector - 1) / perSector;
    lists = tables > inHeader ? (tables - inHeader + perSector - 2) / (perSector - 1) : 0;
  }
  std::vector<std::uint32_t> tablePlaces, listPlaces;
  // Tables and then lists go right behind the stored sectors; their places must be worked out
  // before next grows below.
  for (std::size_t i = 0; i < tables; ++i) tablePlaces.push_back(sectors.next.size() + i);
  for (std::size_t i = 0; i < lists; ++i) listPlaces.push_back(sectors.next.size() + tables + i);
  sectors.next.insert(sectors.next.end(), tables, kTable);
  sectors.next.insert(sectors.next.end(), lists, kTableList);
  // From here on next may have entries for sectors that do not exist, so Add must not be called
  // any more.
  sectors.next.resize(tables * perSector, kFree);
  sectors.bytes += BytesOf(sectors.next);
  for (std::size_t i = 0; i < lists; ++i) {
    const std::size_t from = inHeader + i * (perSector - 1), to = std::min(from + perSector - 1, tables);
    std::vector<std::uint32_t> list(tablePlaces.begin() + from, tablePlaces.begin() + to);
    list.resize(perSector, kFree);
    list.back() = i + 1 < lists ? listPlaces[i + 1] : kEndOfChain;
    sectors.bytes += BytesOf(list);
  }

  std::string file("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"sv);
  file.resize(24);
  for (const int number : {0x3E, sectorBits == 9 ? 3 : 4, 0xFFFE, sectorBits, 6, 0, 0, 0}) Put(file, number, 2);
  Put(file, sectorBits == 9 ? 0 : records.size() / sectors.size + 1, 4);
  Put(file, tables, 4);
  Put(file, firstFolderSector, 4);
  Put(file, 0, 4);
  Put(file, kSmallest, 4);
  Put(file, firstSmallTable, 4);
  Put(file, smallSectors.next.size() * 4 / sectors.size + 1, 4);
  Put(file, lists > 0 ? listPlaces.front() : kEndOfChain, 4);
  Put(file, lists, 4);
  // Places beyond the first 109 are already in the lists. The fields so far take 76 bytes, which
  // with 436 for the places make 512.
  tablePlaces.resize(inHeader, kFree);
  file += BytesOf(tablePlaces);
  // With larger sectors the header is padded to a whole one, so that sector n begins at (n + 1) *
  // size.
  file.resize(sectors.size);
  return file + sectors.bytes;
}

std::string PackedFileOf(const std::vector<NamedData> &streams) {
  std::string file("\x12\x34\x56\x78\0\0\0\x04"sv);
  for (const auto &[path, data] : streams) {
    const std::string packed = Deflated(data, true);
    file += "some bytes in between \x14\0\x06\0\x08\0time"sv;
    Put(file, crc32_z(0, reinterpret_cast<const Bytef *>(data.data()), data.size()), 4);
    for (const std::size_t size : {packed.size(), data.size(), path.size()}) Put(file, size, 4);
    // Swaps the halves of the byte: 'C', 0x43, becomes 0x34. The letter is unsigned because the
    // right shift would otherwise bring in sign bits.
    for (const unsigned char letter : path) file += static_cast<char>(letter << 4 | letter >> 4);
    file += packed;
  }
  return file;
}

std::string Wrapped(std::string_view data, std::size_t pieceSize) {
  std::string wrapped("\x23\x1D\xD5\x71\xDA\x81\x48\xA2\xA8\x58\x98\xB2\x1B\x89\xEF\x99"sv);
  for (std::size_t place = 0; place < data.size(); place += pieceSize) {
    const std::string_view piece = data.substr(place, pieceSize);
    const std::string packed = Deflated(piece, false);
    Put(wrapped, piece.size(), 4);
    Put(wrapped, packed.size(), 4);
    wrapped += packed;
  }
  // Two sizes of zero end the pieces. The length put in front counts the mark, the pieces and this
  // end, but not itself.
  Put(wrapped, 0, 8);
  std::string length;
  Put(length, wrapped.size(), 4);
  return length + wrapped;
}

std::string Deflated(std::string_view data, bool raw) {
  z_stream stream{};
  // Negative window bits make zlib leave out its header and checksum.
  deflateInit2(&stream, 9, Z_DEFLATED, raw ? -MAX_WBITS : MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, data.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(data.data()));
  stream.avail_in = data.size();
  stream.next_out = reinterpret_cast<Bytef *>(packed.data());
  stream.avail_out = packed.size();
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

// Implode.

namespace {

class BitWriter {
 public:
  void Number(int number, int count) {
    for (int i = 0; i < count; ++i) Put(number >> i & 1);
  }
  void Symbol(std::string_view lengths, int symbol) {
    const int length = CodeLength(lengths, symbol);
    int code = 0;  // counts on from the shorter ones, and from the earlier ones of this length
    // With the lengths 1, 2, 2 the third symbol gets 2 for the shorter code and 1 for its equal
    // before it, which makes 3, binary 11.
    for (int other = 0; other < std::ssize(lengths); ++other) {
      const int otherLength = CodeLength(lengths, other);
      if (otherLength < length) code += 1 << (length - otherLength);
      if (otherLength == length && other < symbol) ++code;
    }
    // Codes go out inverted and from the highest bit, 11 as 00, whereas Number starts with the
    // lowest.
    for (int bit = length - 1; bit >= 0; --bit) Put(~code >> bit & 1);
  }
  std::string bytes;

 private:
  void Put(int bit) {
    if (filled % 8 == 0) bytes += '\0';
    bytes.back() = static_cast<char>(bytes.back() | bit << filled++ % 8);
  }
  int filled = 0;
};

void PutLength(int length, BitWriter &out) {
  const auto holds = [&](const LengthRange &range) {
    return length >= range.base && length < range.base + (1 << range.extraBits);
  };
  const LengthRange *range = std::ranges::find_if(kLengthRanges, holds);
  out.Symbol(kLengthCodeLengths, range - kLengthRanges);
  out.Number(length - range->base, range->extraBits);
}

int MatchingBytes(std::string_view data, std::size_t place, std::size_t distance) {
  int count = 0;
  // Stops one short of kLengthOfEnd, which is reserved for the end. The count may exceed the
  // distance: the copy then reads bytes it has itself produced, as in a run of dashes at distance
  // 1.
  while (place + count < data.size() && count < kLengthOfEnd - 1 &&
         data[place + count] == data[place + count - distance])
    ++count;
  return count;
}

}  // namespace

std::string Imploder::operator()(std::string_view data) const {
  BitWriter out;
  out.Number(codedLiterals, 8);
  out.Number(windowBits, 8);
  for (std::size_t place = 0; place < data.size();) {
    int length = 0;
    std::size_t distance = 0;
    for (std::size_t tried = 1; tried <= std::min<std::size_t>(place, 64 << windowBits); ++tried) {
      const int matching = MatchingBytes(data, place, tried);
      // Asking for a longer match keeps the nearest of equals. Two bytes are copied from at most
      // 256 back, since their distance has just 2 low bits: 255 >> 2 is 63, as 4095 >> 6 is with
      // windowBits 6.
      if (matching > length && (matching > 2 || tried <= 256)) {
        length = matching;
        distance = tried;
      }
    }
    if (length < 2) {
      const auto literal = static_cast<unsigned char>(data[place++]);
      out.Number(0, 1);
      if (codedLiterals) {
        out.Symbol(kLiteralCodeLengths, literal);
      } else {
        out.Number(literal, 8);
      }
      continue;
    }
    const int nearBits = length == 2 ? 2 : windowBits;
    out.Number(1, 1);
    PutLength(length, out);
    // For a distance of 300 and 6 near bits, 299 >> 6 = 4 goes out as a code and the remaining 43
    // as a plain number.
    out.Symbol(kDistanceCodeLengths, (distance - 1) >> nearBits);
    out.Number(distance - 1, nearBits);
    place += length;
  }
  // The end is written like a copy of length kLengthOfEnd, but without a distance.
  out.Number(1, 1);
  PutLength(kLengthOfEnd, out);
  return out.bytes;
}
