// Watches what this thread takes with `new` from the moment it is made. One at a time.
//
// Records from a Pool count by the chunk, and only when the pool has to grow.
#pragma once

#include <cstdint>
#include <limits>

class HeapWatch {
 public:
  // An allocation that would lift Bytes() above the limit throws std::bad_alloc.
  explicit HeapWatch(std::int64_t limitBytes = std::numeric_limits<std::int64_t>::max());
  ~HeapWatch();

  std::int64_t Allocations() const;
  std::int64_t Bytes() const;  // taken less given back
  std::int64_t PeakBytes() const;
  bool HitLimit() const;
};
