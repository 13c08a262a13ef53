/*
 * Unpacks items that each begin with one flag bit: 0 for a literal byte, 1 for a length and a
 * distance that copy earlier output. Bits hands single bits to Code, whose tables are built once
 * from the strings of code lengths. Reading past the end gives zeros and sets a flag, which the
 * main loop tests between items. The caller's data is replaced only when the end symbol has been
 * reached.
 */
#include "kits/documents/explode.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "kits/documents/implodecodes.h"

namespace {

constexpr int kLongestCode = 13;

// A canonical code. It is complete: whatever bits come, some symbol has them.
class Code {
 public:
  explicit Code(std::string_view lengths) : symbols(lengths.size()) {
    const auto lengthOf = [&](int symbol) { return CodeLength(lengths, symbol); };
    std::iota(symbols.begin(), symbols.end(), 0);
    // Symbols of equal length must stay in ascending order, since their codes are numbered that
    // way.
    std::ranges::stable_sort(symbols, {}, lengthOf);
    for (const int symbol : symbols) ++counts[lengthOf(symbol)];
  }

  template <class NextBit>
  int Decode(NextBit &&nextBit) const {
    int code = 0, firstCode = 0, firstSymbol = 0;  // of this length
    // In the length code one symbol has 2 bits and three have 3. For 011, the code 01 is past the
    // only one of length 2; at length 3 the first code is 2, so 3 gives symbols[1 + 3 - 2].
    for (int length = 1;; ++length) {
      code = 2 * code + nextBit();
      firstCode *= 2;
      if (code - firstCode < counts[length]) return symbols[firstSymbol + code - firstCode];
      firstCode += counts[length];
      firstSymbol += counts[length];
    }
  }

 private:
  std::vector<int> symbols;  // the shortest codes first
  std::array<int, kLongestCode + 1> counts{};
};

const Code kLiteralCode(kLiteralCodeLengths), kLengthCode(kLengthCodeLengths), kDistanceCode(kDistanceCodeLengths);

// The lowest bit of each byte first; zeros, and short, beyond the end.
class Bits {
 public:
  explicit Bits(std::string_view packed) : bytes(packed) {}

  int Take() {
    const std::size_t byte = position / 8;
    if (byte >= bytes.size()) {
      isShort = true;
      return 0;
    }
    return bytes[byte] >> position++ % 8 & 1;
  }
  int Number(int bits) {
    int number = 0;
    for (int i = 0; i < bits; ++i) number |= Take() << i;
    return number;
  }
  // The bits of codes are stored inverted.
  int Symbol(const Code &code) {
    return code.Decode([&] { return 1 - Take(); });
  }
  bool IsShort() const { return isShort; }

 private:
  std::string_view bytes;
  std::size_t position = 0;
  bool isShort = false;
};

}  // namespace

Status explode_Unpack(std::string_view packed, std::int64_t most, std::string &data) {
  if (packed.size() < 2) return Status::ReadFailed;
  const bool codedLiterals = packed[0] == 1;
  const int windowBits = packed[1];
  if ((packed[0] != 0 && !codedLiterals) || windowBits < 4 || windowBits > 6) return Status::ReadFailed;

  std::string unpacked;
  Bits bits(packed.substr(2));
  // The limit is tested between items, so a copy may overshoot it, but then no end is accepted.
  while (!bits.IsShort() && std::ssize(unpacked) <= most) {
    if (bits.Take() == 0) {
      unpacked += static_cast<char>(codedLiterals ? bits.Symbol(kLiteralCode) : bits.Number(8));
      continue;
    }
    const LengthRange range = kLengthRanges[bits.Symbol(kLengthCode)];
    const int length = range.base + bits.Number(range.extraBits);
    // Only the last range with all its extra bits set, 264 + 255, gets here; the longest copy is
    // thus 518.
    if (length == kLengthOfEnd) {
      if (bits.IsShort()) break;
      data = std::move(unpacked);
      return Status::Ok;
    }
    // Copies of two bytes reach back 256 bytes at most, (63 << 2) + 3 + 1; longer ones up to 4096.
    const int nearBits = length == 2 ? 2 : windowBits;
    const int far = bits.Symbol(kDistanceCode);
    const std::size_t distance = (far << nearBits) + bits.Number(nearBits) + 1;
    if (distance > unpacked.size()) return Status::ReadFailed;
    for (int i = 0; i < length; ++i) unpacked += unpacked[unpacked.size() - distance];  // it may reach into itself
  }
  return Status::ReadFailed;
}
