#include "cfiles/base/containers/array.h"

#include <sys/mman.h>

#include <memory>

// Half the time of building a large mesh goes into touching its memory one small page after the other. It is only a
// hint, so a refusal does no harm.
void array_detail::AskForHugePages(void *memory, std::size_t bytes) {
  constexpr std::size_t kHugePage = 2 << 20, kWorthAsking = 4 * kHugePage;
  if (bytes >= kWorthAsking && std::align(kHugePage, kHugePage, memory, bytes)) {
    madvise(memory, bytes - bytes % kHugePage, MADV_HUGEPAGE);
  }
}
