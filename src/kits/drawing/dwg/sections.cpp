/*
 * Takes a DWG file apart into the sections that the other readers use. ReadSections picks one of
 * three layouts by the release: a plain table of addresses up to 2000, and numbered pages for 2007
 * and for the other later releases. Both paged readers first list where the pages lie, then go
 * through the sections and put the pages of the wanted ones in place. Sizes that the file claims
 * are charged to a common allowance before memory is taken for them.
 */
#include "kits/drawing/dwg/sections.h"

#include <algorithm>
#include <map>

namespace {

using U32 = std::uint32_t;
using U64 = std::uint64_t;
using Bytes = std::string_view;

// A file of 1 MiB may thus grow to 8 + 60 = 68 MiB, counted over its lists, pages and sections
// together.
constexpr U64 kBytesAllowed = 8 << 20, kBytesAllowedPerFileByte = 60;

[[noreturn]] void ThrowUnreadable() { throw OdError("This DWG drawing cannot be read. Please save it as DXF."); }

Release ReleaseOf(Bytes file) {
  constexpr Bytes kNames[] = {"AC1012", "AC1014", "AC1015", "AC1018", "AC1021", "AC1024", "AC1027", "AC1032"};
  const auto found = std::ranges::find(kNames, file.substr(0, 6));
  if (found == std::end(kNames)) ThrowUnreadable();
  // The place in the list becomes the Release, so the names must keep the order of its
  // enumerators.
  return static_cast<Release>(found - kNames);
}

int CodePageOf(int number) {
  // Number 30 is the third entry, 1252. Numbers outside the list get the usual code page.
  constexpr int kFirst = 28, kPages[] = {1250, 1251, 1252, 1252, 1253, 1254, 1255, 1256, 1257, 874, 932, 936, 949, 950};
  return number >= kFirst && number - kFirst < std::ssize(kPages) ? kPages[number - kFirst] : kUsualCodePage;
}

void ReadUpTo2000(std::string file, DwgSections &sections) {
  constexpr int kEntryBytes = 9;
  const std::map<int, std::string *> wanted{
      {0, &sections.header}, {1, &sections.classes}, {2, &sections.map}, {4, &sections.templates}};
  const U64 count = NumberAt<U32>(file, 21);
  RequireSound(count < 256);
  for (Bytes list = Piece(file, 25, kEntryBytes * count); !list.empty();) {
    const auto section = wanted.find(Take(list));
    const U32 address = Take<U32>(list), size = Take<U32>(list);
    if (section != wanted.end() && size > 0) *section->second = Piece(file, address, size);
  }
  // The whole file becomes the objects, since the offsets in the map count from its start. It is
  // moved last because the pieces above are copied out of it.
  sections.objects = std::move(file);
}

// What the later releases share: sections that are put together from numbered pages.
class PagedFile {
 protected:
  PagedFile(Bytes bytes, DwgSections &filled)
      : file(bytes), sections(filled), allowed(kBytesAllowed + kBytesAllowedPerFileByte * bytes.size()) {}

  // Call this before taking memory for a size that was read from the file. What is spent is not
  // given back.
  U64 Spend(U64 size) {
    RequireSound(size <= allowed);
    allowed -= size;
    return size;
  }

  U64 AddressOf(U64 page) const {
    RequireSound(pages.contains(page));
    return pages.at(page);
  }

  // Where to put the section, filled with zeros until then; null for a section that isn't needed.
  std::string *StartSection(Bytes name, U64 size) {
    const std::map<Bytes, std::string *> wanted{{"AcDb:AcDbObjects", &sections.objects},
                                                {"AcDb:Handles", &sections.map},
                                                {"AcDb:Classes", &sections.classes},
                                                {"AcDb:Template", &sections.templates},
                                                {"AcDb:Header", &sections.header}};
    return wanted.contains(name) ? &wanted.at(name)->assign(Spend(size), '\0') : nullptr;
  }

  static void Put(Bytes page, U64 offset, std::string &section) {
    PollForCancel();
    // A last page may be longer than what is left of the section; the surplus is cut off.
    if (offset < section.size()) page.copy(section.data() + offset, section.size() - offset);
  }

  const Bytes file;
  std::map<U64, U64> pages;

 private:
  DwgSections &sections;
  U64 allowed;
};

class File2004 : PagedFile {
 public:
  File2004(Bytes bytes, DwgSections &filled) : PagedFile(bytes, filled) {}

  void Read() {
    const std::string head = Unmasked(Piece(file, 128, 108));
    RequireSound(head.starts_with("AcFssFcAJMB"));
    // The page list has to come first: the section list is given only by its page number, which
    // AddressOf looks up.
    ReadPageList(ListAt(NumberAt<U64>(head, 84) + kFirstPage));
    const std::string list = ListAt(AddressOf(NumberAt<U32>(head, 92)));
    Bytes rest = list;
    Piece(rest, 0, 20);
    rest.remove_prefix(20);
    for (U32 left = NumberAt<U32>(list, 0); left > 0; --left) ReadSection(rest);
  }

 private:
  static constexpr U64 kFirstPage = 256, kEntryBytes = 96, kPageEntryBytes = 16, kPageHeadBytes = 32;

  static std::string Unmasked(Bytes masked) {
    std::string plain(masked);
    U32 state = 1;
    // XOR with the same sequence masks and unmasks. The first state is 214013 + 2531011 = 2745024,
    // whose bits from 16 on give 0x29 for the first byte.
    for (char &byte : plain) byte ^= (state = 214013 * state + 2531011) >> 16;
    return plain;
  }

  std::string ListAt(U64 address) {
    const Bytes head = Piece(file, address, 20);
    return Unpack2004(Piece(file, address + head.size(), NumberAt<U32>(head, 8)), Spend(NumberAt<U32>(head, 4)));
  }

  void ReadPageList(Bytes list) {
    // Pages lie one behind the other, so addresses are sums of sizes: after a first page of 1024
    // bytes the next is at 1280. Holes get no entry but still take up room.
    for (U64 address = kFirstPage; !list.empty();) {
      const std::int32_t number = Take<std::int32_t>(list);
      if (number >= 0) pages[number] = address;
      address += Take<U32>(list);
      if (number < 0) Take<std::array<char, 16>>(list);  // of a hole
    }
  }

  void ReadSection(Bytes &rest) {
    const Bytes entry = Piece(rest, 0, kEntryBytes), name = entry.substr(32);
    Bytes ownPages = Piece(rest, kEntryBytes, kPageEntryBytes * NumberAt<U32>(entry, 8));
    // Moves past the page entries even when the section isn't needed, so that the next one is
    // found.
    rest.remove_prefix(kEntryBytes + ownPages.size());
    std::string *section = StartSection(name.substr(0, name.find('\0')), NumberAt<U64>(entry, 0));
    while (section && !ownPages.empty()) {
      const U64 address = AddressOf(Take<U32>(ownPages)) + kPageHeadBytes;
      const Bytes stored = Piece(file, address, Take<U32>(ownPages));
      const bool packed = NumberAt<U32>(entry, 20) == 2;
      // The unpacked page is a temporary that lives until Put has copied it.
      Put(packed ? Unpack2004(stored, Spend(NumberAt<U32>(entry, 12))) : stored, Take<U64>(ownPages), *section);
    }
  }
};

class File2007 : PagedFile {
 public:
  File2007(Bytes bytes, DwgSections &filled) : PagedFile(bytes, filled) {}

  void Read() {
    const std::string head = Head();
    // The fields of the head are 64-bit numbers, counted from 0.
    const auto field = [&](int index) { return NumberAt<U64>(head, 8 * index); };
    ReadPageList(Page(kFirstPage + field(7), field(10), field(11), field(3), kListBlock));
    const std::string list = Page(AddressOf(field(24)), field(22), field(25), field(27), kListBlock);
    for (Bytes rest = list; !rest.empty();) ReadSection(rest);
  }

 private:
  static constexpr U64 kFirstPage = 1152, kListBlock = 239, kDataBlock = 251;

  // The first bytes of so many interleaved blocks; the rest of each only corrects errors.
  std::string Unweave(U64 address, U64 blocks, U64 blockSize, U64 size) {
    const Bytes woven = Piece(file, address, blocks * blockSize);
    RequireSound(size <= woven.size());
    std::string bytes(Spend(size), '\0');
    // The first bytes of all blocks come first, then the second ones. With 3 blocks of 239, byte 1
    // is at 3 and byte 239 at 1. The correcting bytes come after all these and are not touched.
    for (U64 i = 0; i < size; ++i) bytes[i] = woven[i / blockSize + blocks * (i % blockSize)];
    return bytes;
  }

  std::string Page(U64 address, U64 stored, U64 size, U64 repeats, U64 blockSize) {
    // Keeps the product below from overflowing and the blocks in proportion to the file.
    RequireSound(stored <= file.size() && repeats <= file.size() / (stored + 1) + 1);
    // A copy is padded to 8 bytes: 100 stored bytes, repeated 3 times, make 312 and need 2 blocks
    // of 239. Only the first copy is then taken out.
    const U64 blocks = (repeats * ((stored + 7) / 8 * 8) + blockSize - 1) / blockSize;
    const std::string bytes = Unweave(address, blocks, blockSize, stored);
    return stored < size ? Unpack2007(bytes, Spend(size)) : bytes;
  }

  std::string Head() {
    constexpr U64 kHeadBytes = 34 * 8;
    const std::string outer = Unweave(128, 3, kListBlock, 3 * kListBlock);
    const std::int32_t packed = NumberAt<std::int32_t>(outer, 24);
    // A size that is not positive means that the head is stored unpacked.
    return packed > 0 ? Unpack2007(Piece(outer, 32, packed), kHeadBytes) : outer.substr(32);
  }

  void ReadPageList(Bytes list) {
    for (U64 address = kFirstPage; !list.empty();) {
      const U64 size = Take<U64>(list), number = Take<U64>(list);
      // A negative number is entered without its sign.
      pages[static_cast<std::int64_t>(number) < 0 ? -number : number] = address;
      address += size;
    }
  }

  void ReadSection(Bytes &rest) {
    const auto entry = Take<std::array<U64, 8>>(rest);
    std::string name;
    for (U64 unit = 0; unit < entry[4] / 2; ++unit) name += static_cast<char>(Take<char16_t>(rest));
    // c_str() ends the name at its first zero, so a stored terminator does not spoil the
    // comparison.
    std::string *section = StartSection(name.c_str(), entry[0]);
    for (U64 left = entry[7]; left > 0; --left) {
      // The entry is taken for unneeded sections too, as the next section begins right behind the
      // last page.
      const auto page = Take<std::array<U64, 7>>(rest);
      if (section) Put(Page(AddressOf(page[2]), page[4], page[3], 1, kDataBlock), page[0], *section);
    }
  }
};

}  // namespace

DwgSections ReadSections(std::string file) {
  DwgSections sections{ReleaseOf(file), CodePageOf(NumberAt<std::uint16_t>(file, 19))};
  const bool hasPassword = sections.release >= Release::R2004 && NumberAt<U32>(file, 24) & 1;
  if (hasPassword) ThrowUnreadable();
  // The paged readers only view the file, which stays alive here until they have copied what they
  // need.
  if (sections.release <= Release::R2000) {
    ReadUpTo2000(std::move(file), sections);
  } else if (sections.release == Release::R2007) {
    File2007(file, sections).Read();
  } else {
    File2004(file, sections).Read();
  }
  return sections;
}

std::uint16_t DwgCrc(Bytes bytes) {
  // The lowest bit goes first, and no bytes at all give this start value. Header, map and objects
  // are checked with it.
  std::uint16_t crc = 0xC0C1;
  for (const unsigned char byte : bytes) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xA001 : 0);
  }
  return crc;
}
