// Explode: unpacks what was imploded, a form of packing from before deflate.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "cfiles/base/status.h"

// ReadFailed for damaged data, and for more than `most` bytes.
Status explode_Unpack(std::string_view packed, std::int64_t most, std::string &data);
