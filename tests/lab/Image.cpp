/*
 * Turns pixels into a PNG file held in one string: the scanlines are built, deflated and wrapped
 * in chunks, then written at once. ReliefColour stands apart and gives callers a colour for a
 * pixel.
 */
#include "lab/Image.h"

#include <zlib.h>

#include <algorithm>

#include "cfiles/base/files/OutputFile.h"

namespace {

constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
constexpr char kBitsPerChannel = 8, kTrueColour = 2, kNoFilter = 0;

std::string BigEndian(std::uint32_t n) { return {char(n >> 24), char(n >> 16), char(n >> 8), char(n)}; }

const Bytef *BytesOf(const std::string &text) { return reinterpret_cast<const Bytef *>(text.data()); }

std::string Chunk(const char *type, const std::string &data) {
  // The length counts the data alone, but the checksum covers the type too, so even the empty IEND
  // has one over four bytes.
  const std::string body = type + data;
  return BigEndian(data.size()) + body + BigEndian(crc32_z(0, BytesOf(body), body.size()));
}

std::string Deflated(const std::string &plain) {
  uLongf size = compressBound(plain.size());
  std::string packed(size, '\0');
  // With that much room only memory can run out.
  if (compress(reinterpret_cast<Bytef *>(packed.data()), &size, BytesOf(plain), plain.size()) != Z_OK)
    throw std::bad_alloc();
  return packed.substr(0, size);
}

}  // namespace

std::string Image::Scanlines() const {
  std::string lines;
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    // A line starts with its filter byte: 2 x 2 pixels make 2 * (1 + 6) = 14 bytes.
    if (i % width == 0) lines += kNoFilter;
    const auto [red, green, blue] = pixels[i];
    lines += {char(red), char(green), char(blue)};
  }
  return lines;
}

Status Image::Save(const std::string &path) const {
  const std::string header = BigEndian(width) + BigEndian(height) + std::string{kBitsPerChannel, kTrueColour, 0, 0, 0};
  return file_Write(
      path, std::string(kSignature) + Chunk("IHDR", header) + Chunk("IDAT", Deflated(Scanlines())) + Chunk("IEND", ""));
}

RgbColor ReliefColour(double heightShare, const Vec3 &normal) {
  constexpr Vec3 kLow{70, 120, 230}, kHigh{255, 225, 120}, kToLight{-0.48, 0.6, 0.64};
  constexpr double kAmbient = 0.3;
  // The normal must have length 1 so that this stays within 0.3 to 1 and the channels within a
  // byte. Straight up gives 0.3 + 0.7 * 0.64 = 0.748.
  const double lit = kAmbient + (1 - kAmbient) * std::max(Dot(normal, kToLight), 0.0);
  const Vec3 colour = Lerp(kLow, kHigh, std::clamp(heightShare, 0.0, 1.0)) * lit;
  return {std::uint8_t(colour.x), std::uint8_t(colour.y), std::uint8_t(colour.z)};
}
