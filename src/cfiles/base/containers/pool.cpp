#include "cfiles/base/containers/pool.h"

#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace {

// A chunk is aligned to its pitch, so that the address of each part tells its chunk. The heap puts a word of its own
// before it; without room for that every second place would stay empty.
constexpr std::size_t kChunkPitch = 32 * 1024, kChunkBytes = kChunkPitch - 2 * sizeof(void *);
constexpr std::size_t kFewChunks = 64 * 1024 * 1024 / kChunkPitch;

// Begins a chunk. The pool's link to the next chunk follows, then the slots.
struct ChunkHead {
  std::size_t freeSlots = 0;  // counted while the pool gives back
};

ChunkHead &HeadOf(void *part) {
  return *reinterpret_cast<ChunkHead *>(reinterpret_cast<std::uintptr_t>(part) & ~(kChunkPitch - 1));
}

std::size_t chunkCount = 0;

// Never freed, since records die until the very end of the program.
std::vector<Pool *> &Pools() {
  static auto *pools = new std::vector<Pool *>;
  return *pools;
}

}  // namespace

std::size_t Pool::SlotsOfChunk() const { return (kChunkBytes - sizeof(ChunkHead) - sizeof(Link)) / slotSize; }

void Pool::AddChunk() {
  if (!chunks && std::ranges::find(Pools(), this) == Pools().end()) Pools().push_back(this);
  auto *chunk = static_cast<std::byte *>(::operator new (kChunkBytes, std::align_val_t{kChunkPitch}));
  new (chunk) ChunkHead;
  chunks = new (chunk + sizeof(ChunkHead)) Link{chunks};
  ++chunkCount;
  // Backwards, so that records made one after the other lie one after the other.
  std::byte *const slots = chunk + sizeof(ChunkHead) + sizeof(Link);
  for (std::size_t slot = SlotsOfChunk(); slot-- > 0;) Give(slots + slot * slotSize);
}

void Pool::GiveBack() {
  const std::size_t slots = SlotsOfChunk();
  for (Link *slot = freeSlots; slot; slot = slot->next) ++HeadOf(slot).freeSlots;
  for (Link **link = &freeSlots; *link;) {
    if (HeadOf(*link).freeSlots == slots) {
      *link = (*link)->next;
    } else {
      link = &(*link)->next;
    }
  }
  for (Link **link = &chunks; *link;) {
    ChunkHead &chunk = HeadOf(*link);
    if (std::exchange(chunk.freeSlots, 0) < slots) {
      link = &(*link)->next;
    } else {
      *link = (*link)->next;
      ::operator delete (&chunk, std::align_val_t{kChunkPitch});
      --chunkCount;
    }
  }
}

void pools_GiveBack() {
  if (chunkCount < kFewChunks) return;
  for (Pool *pool : Pools()) pool->GiveBack();
  malloc_trim(0);  // what draws the screen takes its memory from the system, not from our heap
}
