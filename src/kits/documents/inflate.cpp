/*
 * Runs zlib over a view of packed bytes, collecting the output through a small buffer on the
 * stack, and computes checksums.
 */
#include "kits/documents/inflate.h"

#include <zlib.h>

#include <algorithm>
#include <limits>
#include <memory>

Status inflate_Append(DeflateForm form, std::int64_t most, std::string_view &packed, std::string &data) {
  z_stream stream{};
  if (inflateInit2(&stream, form == DeflateForm::Raw ? -MAX_WBITS : MAX_WBITS) != Z_OK) throw std::bad_alloc();
  const std::unique_ptr<z_stream, int (*)(z_stream *)> ended(&stream, inflateEnd);
  stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.data()));
  stream.avail_in = std::min<std::size_t>(packed.size(), std::numeric_limits<uInt>::max());
  int result = Z_OK;
  // Truncated input ends this too, as inflate then reports Z_BUF_ERROR. At a `most` of 0 it still
  // runs, to reach the end of the stream.
  while (result == Z_OK && most >= 0) {
    char piece[1 << 14];
    stream.next_out = reinterpret_cast<Bytef *>(piece);
    stream.avail_out = sizeof piece;
    result = inflate(&stream, Z_NO_FLUSH);
    const std::int64_t got = sizeof piece - stream.avail_out;
    data.append(piece, std::min(got, most));
    // Going below zero marks the excess: with 10 allowed and 16 got, 10 are appended and -6
    // remains.
    most -= got;
  }
  packed.remove_prefix(stream.total_in);
  return result == Z_STREAM_END && most >= 0 ? Status::Ok : Status::ReadFailed;
}

std::uint32_t inflate_SumOf(std::string_view data) {
  return static_cast<std::uint32_t>(crc32_z(0, reinterpret_cast<const Bytef *>(data.data()), data.size()));
}
