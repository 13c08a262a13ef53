/*
 * Turns the bytes of a chunk into numbers, text and further chunks. All reads come down to Bytes,
 * which takes from the front of `rest` and breaks the archive when too little is left.
 */
#include "kits/opennurbs/Chunk.h"

#include <zlib.h>

#include <cmath>

#include "cfiles/base/text/WideString.h"

// The sum is taken over what is left, so this must come before the first read from the body.
void Chunk::CheckSum() {
  if (sum) archive.Require(crc32_z(0, reinterpret_cast<const Bytef *>(rest.data()), rest.size()) == *sum);
}

Chunk Chunk::Head() {
  Chunk head(archive, {});
  head.code = Read<std::uint32_t>();
  head.value = archive.HeadBytes() == 8 ? Read<std::int32_t>() : Read<std::int64_t>();
  return head;
}

Chunk Chunk::Next() {
  Chunk next = Head();
  if (next.code & kShortChunk) return next;
  // The sum is the last 4 bytes of the body and is counted in its length: a value of 20 means 16
  // bytes and a sum.
  const bool summed = next.code & kChunkWithSum && next.value >= 4;
  next.rest = Bytes(summed ? next.value - 4 : next.value);
  if (summed) next.sum = Read<std::uint32_t>();
  return next;
}

Chunk Chunk::Wrapper() {
  const Chunk next = Next();
  archive.Require(next.code == kWrapperChunk);
  return next;
}

std::string_view Chunk::Bytes(std::int64_t count) {
  if (!archive.Require(count >= 0 && count <= std::ssize(rest))) return {};
  const std::string_view bytes = rest.substr(0, count);
  rest.remove_prefix(count);
  return bytes;
}

int Chunk::Count(int bytesEach) {
  const int count = Int();
  // Dividing avoids the overflow that a product with a huge count could have.
  return archive.Require(count >= 0 && count <= std::ssize(rest) / bytesEach) ? count : 0;
}

double Chunk::Real() {
  const double number = Read<double>();
  return archive.Require(std::isfinite(number)) ? number : 0;
}

// Braces fix the order of the reads from left to right, which parentheses would not.
Vec3 Chunk::Point() { return {Real(), Real(), Real()}; }
Interval Chunk::Range() { return {Real(), Real()}; }

CoordFrame Chunk::Plane() {
  const CoordFrame frame{Point(), {Point(), Point(), Point()}};
  Skip(32);
  return frame;
}

RgbColor Chunk::Color() {
  const RgbColor color{Read<std::uint8_t>(), Read<std::uint8_t>(), Read<std::uint8_t>()};
  Skip(1);
  return color;
}

ChunkVersion Chunk::Version() {
  // 0x31 is version 3.1.
  const int byte = Byte();
  return {byte >> 4, byte & 15};
}

std::string Chunk::Text() {
  std::u16string text(Count(2), 0);
  for (char16_t &unit : text) unit = Read<char16_t>();
  return WideString(text.c_str()).GetAnsi();
}
