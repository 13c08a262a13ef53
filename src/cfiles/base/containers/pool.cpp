#include "cfiles/base/containers/pool.h"

void Pool::AddChunk() {
  constexpr std::size_t kChunkBytes = 64 * 1024;
  const std::size_t slots = kChunkBytes / slotSize + 1;
  auto *chunk = static_cast<std::byte *>(::operator new(sizeof(Link) + slots * slotSize));
  chunks = new (chunk) Link{chunks};
  // Backwards, so that records made one after the other lie one after the other.
  for (std::size_t slot = slots; slot-- > 0;) Give(chunk + sizeof(Link) + slot * slotSize);
}
