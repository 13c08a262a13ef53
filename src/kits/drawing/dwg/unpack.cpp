// The two ways in which the pages of a DWG file are packed. Both alternate runs of plain bytes and repeats.
#include "kits/drawing/dwg/sections.h"

namespace {

// `in` loses its front as bytes are taken, and `out` grows to at most `most`. Both Copy and Repeat
// check this before they write, so that `most - out.size()` cannot wrap around.
class Unpacker {
 protected:
  Unpacker(std::string_view packed, std::size_t size) : in(packed), most(size) {}

  std::size_t Byte() { return Take(in); }

  void Copy(std::string_view plain) {
    RequireSound(plain.size() <= most - out.size());
    out += plain;
  }

  std::string_view TakeRun(std::size_t length) {
    const std::string_view run = Piece(in, 0, length);
    in.remove_prefix(length);
    return run;
  }

  // Repeats what stands `distance` bytes back. The repeated bytes may run into what is being written.
  void Repeat(std::size_t length, std::size_t distance) {
    // Byte by byte, because the source may not be written yet: "ab" with distance 2 and length 5
    // becomes "abababa". A block copy would read beyond the end.
    RequireSound(distance > 0 && distance <= out.size() && length <= most - out.size());
    while (length-- > 0) out += out[out.size() - distance];
  }

  std::string_view in;
  std::string out;
  const std::size_t most;
};

class Unpacker2004 : Unpacker {
 public:
  Unpacker2004(std::string_view packed, std::size_t size) : Unpacker(packed, size) {}

  std::string Run() {
    constexpr std::size_t kEnd = 0x11;
    for (std::size_t plain = 0;;) {
      // A low byte is a length only when the last repeat announced no plain bytes. 0x05 means 8
      // bytes; 0x00 0x00 0x02 means 15 + 255 + 2 + 3 = 275. A byte from 0x10 on is left for the
      // repeat, and the plain run is empty.
      if (plain == 0 && NumberAt<std::uint8_t>(in, 0) < 0x10) plain = Length(Byte(), 15) + 3;
      Copy(TakeRun(plain));
      const std::size_t code = Byte();
      if (code == kEnd) return std::move(out);
      plain = TakeRepeat(code);
    }
  }

 private:
  // The masked bits, or when they are 0 a longer count.
  std::size_t Length(std::size_t code, std::size_t mask) {
    if (code & mask) return code & mask;
    std::size_t length = mask, byte = 0;
    while ((byte = Byte()) == 0) length += 255;
    return length + byte;
  }

  // Gives the length of the next run.
  std::size_t TakeRepeat(std::size_t code) {
    RequireSound(code >= 0x10);
    if (code >= 0x40) {
      // Code 0x4D followed by 2 repeats 3 bytes from 4 * 2 + 3 + 1 = 12 back, and 1 plain byte
      // follows.
      Repeat((code >> 4) - 1, 4 * Byte() + (code >> 2 & 3) + 1);
      return code & 3;
    }
    // A longer count stands before the word, so Length must run first. Code 0x22 with word 0x0015
    // repeats 4 bytes from 5 + 1 = 6 back, then 1 plain byte. Codes under 0x20 reach further back,
    // from 0x4000 or 0x8000 on.
    const std::size_t length = Length(code, code >= 0x20 ? 31 : 7) + 2, word = Take<std::uint16_t>(in);
    Repeat(length, (word >> 2) + (code >= 0x20 ? 1 : code & 8 ? 0x8000 : 0x4000));
    return word & 3;
  }
};

class Unpacker2007 : Unpacker {
 public:
  Unpacker2007(std::string_view packed, std::size_t size) : Unpacker(packed, size) {}

  std::string Run() {
    // When the first byte has 2 in its upper half, four bytes go ahead of the data, and the last
    // of them gives the first plain length.
    std::size_t plain = NumberAt<std::uint8_t>(in, 0) >> 4 == 2 ? TakeRun(4).back() & 7 : 0;
    while (!in.empty()) {
      if (plain == 0 && NumberAt<std::uint8_t>(in, 0) < 0x10) plain = RunLength();
      CopyShuffled(TakeRun(plain));
      // There is no end code: the data may stop after a plain run as well as after a repeat.
      if (in.empty()) break;
      const std::size_t code = Byte();
      // Straight after another repeat a byte under 0x10 would be taken as a run length. Such codes
      // are then written with 0xF0 added, so 0xF3 stands for 3.
      plain = TakeRepeat(plain == 0 && code >= 0xF0 ? code & 15 : code) & 7;
    }
    return std::move(out);
  }

 private:
  std::size_t RunLength() {
    // 0x05 gives 13. 0x0F adds a byte: 0x0F 0x04 gives 27. If that byte is 0xFF, words are added
    // until one is not 0xFFFF: 0xFF and the word 3 give 23 + 255 + 3 = 281.
    std::size_t length = Byte() + 8, more = length == 23 ? Byte() : 0;
    length += more;
    for (bool goesOn = more == 0xFF; goesOn; goesOn = more == 0xFFFF) length += more = Take<std::uint16_t>(in);
    return length;
  }

  // Up to 32 bytes are cut into pieces of these sizes, which stand in reverse order.
  void CopyShuffled(std::string_view run) {
    // The digits of entry n - 1 add up to n, and the number of entries sets the length of a full
    // piece.
    constexpr std::string_view kPieces[] = {"1",    "11",    "111",    "4",    "41",    "141",    "1411",    "8",
                                            "81",   "181",   "1811",   "84",   "841",   "1841",   "18411",   "88",
                                            "818",  "1881",  "88111",  "884",  "8841",  "88411",  "884111",  "888",
                                            "8818", "88181", "881811", "8884", "88841", "888411", "1188841", "8888"};
    for (std::size_t start = 0; start < run.size(); start += std::size(kPieces)) {
      std::string_view left = run.substr(start, std::size(kPieces));
      const std::string_view sizes = kPieces[left.size() - 1];
      // Both the digits and the bytes are taken from the end: "abcde" with sizes "41" gives "e",
      // then "abcd".
      for (auto digit = sizes.rbegin(); digit != sizes.rend(); ++digit) {
        Copy(left.substr(left.size() - (*digit - '0')));
        left.remove_suffix(*digit - '0');
      }
    }
  }

  // Gives its last byte.
  std::size_t TakeRepeat(std::size_t code) {
    // How many bytes follow depends on the code, and they are read in this order. The last one is
    // shared: its upper five bits belong to this repeat, its lower three give the next plain
    // length.
    const std::size_t near = code < 0x30 ? Byte() : 0, far = code >= 0x20 && code < 0x30 ? Byte() : 0;
    const std::size_t extra = code >= 0x28 && code < 0x30 ? Byte() : 0, last = Byte(), high = last >> 3;
    if (code < 0x10) {
      Repeat(code + 19 + (high & 16), near + 256 * (high & 15) + 1);
    } else if (code < 0x20) {
      Repeat((code & 15) + 3, near + 256 * high + 1);
    } else if (code < 0x28) {
      Repeat((code & 7) + 8 * high, near + 256 * far);
    } else if (code < 0x30) {
      Repeat((code & 7) + 8 * extra + 2048 * high + 256, near + 256 * far + 1);
    } else {
      // Code 0x35 with last byte 0x0A repeats 3 bytes from 5 + 16 + 1 = 22 back, and 2 plain bytes
      // follow.
      Repeat(code >> 4, (code & 15) + 16 * high + 1);
    }
    return last;
  }
};

}  // namespace

// The result may be shorter than `size`; data that unpacks to more throws.
std::string Unpack2004(std::string_view packed, std::size_t size) { return Unpacker2004(packed, size).Run(); }
std::string Unpack2007(std::string_view packed, std::size_t size) { return Unpacker2007(packed, size).Run(); }
