/*
 * Decodes fields from a run of bits while one position moves forward. Wider numbers, short forms
 * and handles all come down to Few, which moves by way of Skip, and that throws before the
 * position can pass the end. Readers made from the same bytes have positions of their own, so
 * several streams of an object can be read side by side.
 */
#include "kits/drawing/dwg/Bits.h"

#include <bit>
#include <cmath>

namespace {

double Finite(std::uint64_t pattern) {
  const double number = std::bit_cast<double>(pattern);
  RequireSound(std::isfinite(number));
  return number;
}

}  // namespace

Bits::Bits(std::string_view data, std::uint64_t firstBit, std::uint64_t endBit)
    : bytes(data), position(firstBit), end(endBit) {
  RequireSound(firstBit <= endBit && endBit <= 8 * bytes.size());
}

void Bits::Skip(std::uint64_t bits) {
  RequireSound(bits <= Left());
  position += bits;
}

Bits Bits::StringsBefore(std::uint64_t endBit) const {
  constexpr int kLongSize = 0x8000;
  // This is read backwards: a flag in the last bit, 16 bits of size before it, and 16 more before
  // those if the top bit is set. Sizes 0x8005 and 2 make 5 + 2 * 0x8000 = 65541 bits. A size that
  // is too large wraps round, and the constructor refuses it.
  if (!Between(endBit - 1, endBit).B()) return {};
  std::uint64_t sizeAt = endBit - 17, size = Between(sizeAt, endBit).RS();
  if (size & kLongSize) {
    sizeAt -= 16;
    size = size % kLongSize + std::uint64_t{kLongSize} * Between(sizeAt, endBit).RS();
  }
  return Between(sizeAt - size, sizeAt);
}

// Takes a number of `count` bits. They are at most 8, so they lie in two bytes.
int Bits::Few(int count) {
  const std::uint64_t first = position;
  Skip(count);
  const auto byte = [&](std::uint64_t bit) -> unsigned { return static_cast<unsigned char>(bytes[bit / 8]); };
  // Eight bits from bit 3 on end in the next byte, so the pair is shifted by 16 - 3 - 8 = 5.
  return (byte(first) << 8 | byte(position - 1)) >> (16 - first % 8 - count) & ((1 << count) - 1);
}

std::uint64_t Bits::Raw(int count) {
  std::uint64_t number = 0;
  for (int byte = 0; byte < count; ++byte) number |= static_cast<std::uint64_t>(RC()) << 8 * byte;
  return number;
}

int Bits::BS() {
  const int form = BB();
  return form == 0 ? RS() : form == 1 ? RC() : form == 2 ? 0 : 256;
}

std::uint32_t Bits::BL() {
  const int form = BB();
  RequireSound(form < 3);
  return form == 0 ? RL() : form == 1 ? RC() : 0;
}

int Bits::Count() {
  const std::uint32_t count = BL();
  // The limit keeps a damaged count from driving a huge loop.
  RequireSound(count <= 8 * bytes.size() && count <= INT32_MAX);
  return count;
}

double Bits::RD() { return Finite(Raw(8)); }

double Bits::BD() {
  const int form = BB();
  RequireSound(form < 3);
  return form == 0 ? RD() : form == 1;
}

double Bits::DD(double previous) {
  const int form = BB();
  if (form == 0 || form == 3) return form == 0 ? previous : RD();
  std::uint64_t pattern = std::bit_cast<std::uint64_t>(previous) >> 32;
  // Form 1 replaces the low four bytes of the previous number, form 2 the low six, of which the
  // upper two come first.
  if (form == 2) pattern = (pattern & 0xFFFF0000) | Raw(2);
  return Finite(pattern << 32 | Raw(4));
}

Handle Bits::H(Handle own) {
  const int code = Few(4);
  Handle number = 0;
  for (int left = Few(4); left > 0; --left) number = number << 8 | RC();
  switch (code) {
    case 6: return own + 1;
    case 8: return own - 1;
    case 10: return own + number;
    case 12: return own - number;
    default: return number;
  }
}
