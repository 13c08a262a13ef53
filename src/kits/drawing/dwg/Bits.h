// Bits: the fields of a DWG object, which are aligned to nothing. The routines have the names of the format's codes: R
// is raw, B a choice of short forms; C, S, L and D are byte, 16 bits, 32 bits and double. All throws OdError.
#pragma once

#include "kits/drawing/dwg/sections.h"

using Handle = std::uint64_t;

class Bits {
 public:
  Bits() = default;
  Bits(std::string_view data, std::uint64_t firstBit, std::uint64_t endBit);

  std::uint64_t Position() const { return position; }
  std::uint64_t Left() const { return end - position; }
  void Skip(std::uint64_t bits);
  // Others of the same bytes.
  Bits Between(std::uint64_t firstBit, std::uint64_t endBit) const { return {bytes, firstBit, endBit}; }
  // The texts that stand before this bit; none are left in it when there are none.
  Bits StringsBefore(std::uint64_t endBit) const;

  int Few(int count);
  bool B() { return Few(1); }
  int BB() { return Few(2); }
  int RC() { return Few(8); }
  int RS() { return Raw(2); }
  std::uint32_t RL() { return Raw(4); }
  // Little-endian.
  std::uint64_t Raw(int count);
  int BS();
  std::uint32_t BL();
  // A count of things that take at least a bit each.
  int Count();

  // All finite.
  double RD();
  double BD();
  double DD(double previous);
  Vec3 P() { return {BD(), BD(), BD()}; }

  // Some count from the handle of the object that they are in.
  Handle H(Handle own = 0);

 private:
  std::string_view bytes;
  std::uint64_t position = 0, end = 0;
};
