// Deflate data, unpacked piece by piece, so that memory is taken only as real bytes arrive.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "cfiles/base/status.h"

// Packed data may claim to become so much. Parts grow five times at most; what grows without end is refused.
constexpr std::int64_t unpack_MostBytes(std::size_t packedBytes) { return (16 << 20) + 50 * std::int64_t(packedBytes); }

enum class DeflateForm { Raw, Zlib };

// Takes the packed data off the front of `packed` and appends the rest to `data`, at most `most` bytes. ReadFailed for
// damaged data and for more than that; what has arrived until then is appended all the same.
Status inflate_Append(DeflateForm form, std::int64_t most, std::string_view &packed, std::string &data);

// The CRC-32 that stands beside packed data.
std::uint32_t inflate_SumOf(std::string_view data);
