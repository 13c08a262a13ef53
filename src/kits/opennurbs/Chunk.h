// Chunk: the bytes of one chunk of a 3DM file, being read.
//
// A read that can't be done marks the archive as broken and gives zeros, as do all after it; so a routine reads on, and
// the failure is looked at once a record. A count is never more than the bytes that are left can hold.
#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "cfiles/base/color.h"
#include "cfiles/base/geometry/vec3.h"

// What the chunks of one file share.
struct ON_BinaryArchive {
  int version = 0;
  std::uint32_t writer = 0;       // a date, as a number
  std::int64_t bytesAllowed = 0;  // for what is unpacked, copied and placed
  bool keepsDisplayMeshes = false;
  bool broken = false;

  int HeadBytes() const { return version < 50 ? 8 : 12; }
  // False, and it is broken from then on, unless the condition holds.
  bool Require(bool condition) { return !(broken |= !condition); }
  bool Spend(std::int64_t bytes) { return Require((bytesAllowed -= bytes) >= 0); }
};

inline constexpr std::uint32_t kShortChunk = 0x80000000, kChunkWithSum = 0x8000, kWrapperChunk = 0x40008000;

struct Interval {
  double from = 0, to = 0;

  double Length() const { return to - from; }
  // The same share of this one.
  double MappedFrom(const Interval &other, double t) const {
    return t == other.to ? to : from + Length() * ((t - other.from) / other.Length());
  }
};

struct ChunkVersion {
  int major = 0, minor = 0;
};

// In the order of the file.
using ON_Uuid = std::string_view;

class Chunk {
 public:
  Chunk(ON_BinaryArchive &file, std::string_view body) : archive(file), rest(body) {}

  ON_BinaryArchive &archive;
  std::uint32_t code = 0;
  std::int64_t value = 0;

  bool AtEnd() const { return rest.empty() || archive.broken; }
  std::string_view Rest() const { return rest; }
  // Only a body without chunks inside has a sum that can be checked.
  void CheckSum();

  // The head of the next chunk, without its body; and the whole of it, which is then passed here.
  Chunk Head();
  Chunk Next();
  Chunk Wrapper();

  std::string_view Bytes(std::int64_t count);
  void Skip(std::int64_t count) { Bytes(count); }
  template <class Number>
  Number Read() {
    Number number{};
    if (const std::string_view bytes = Bytes(sizeof number); !bytes.empty())
      std::memcpy(&number, bytes.data(), sizeof number);
    return number;
  }
  int Byte() { return Read<std::uint8_t>(); }
  int Int() { return Read<std::int32_t>(); }
  // A count of things that take at least so many bytes each.
  int Count(int bytesEach);
  double Real();  // finite
  Vec3 Point();
  Interval Range();
  CoordFrame Plane();
  RgbColor Color();
  ChunkVersion Version();
  ON_Uuid Id() { return Bytes(16); }
  std::string Text();

 private:
  std::string_view rest;
  std::optional<std::uint32_t> sum;
};
