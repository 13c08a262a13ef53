#include "cfiles/base/containers/pool.h"

#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "cfiles/base/containers/pools.h"

namespace {

// A chunk is aligned to its pitch, so that the address of each part tells its chunk. The heap puts a word of its own
// before it; without room for that every second place would stay empty.
constexpr std::size_t kChunkPitch = 32 * 1024, kChunkBytes = kChunkPitch - 2 * sizeof(void *);
constexpr std::size_t kFewChunks = 64 * 1024 * 1024 / kChunkPitch;

// Begins a chunk. The pool's link to the next chunk follows, then the slots.
struct ChunkHead {
  std::size_t freeSlots = 0;  // counted while the pool is emptied
};

ChunkHead &HeadOf(void *part) {
  return *reinterpret_cast<ChunkHead *>(reinterpret_cast<std::uintptr_t>(part) & ~(kChunkPitch - 1));
}

struct Taken {
  Taken *next;
};

std::size_t chunkCount = 0;
bool isEmptying = false;
Taken *taken = nullptr;  // what the pool that is emptied had free
Taken endOfPool{};       // what it gives when it has no more

// Never freed, since records die until the very end of the program.
std::vector<Pool *> &Pools() {
  static auto *pools = new std::vector<Pool *>;
  return *pools;
}

}  // namespace

// Take comes here when no slot is free: all are in use, or pools_GiveBack has just taken them.
void Pool::AddChunk() {
  const std::size_t headBytes = sizeof(ChunkHead) + sizeof(Link), slots = (kChunkBytes - headBytes) / slotSize;
  if (!isEmptying) {
    if (std::ranges::find(Pools(), this) == Pools().end()) Pools().push_back(this);
    auto *chunk = static_cast<std::byte *>(::operator new (kChunkBytes, std::align_val_t{kChunkPitch}));
    new (chunk) ChunkHead;
    chunks = new (chunk + sizeof(ChunkHead)) Link{chunks};
    ++chunkCount;
    // Backwards, so that records made one after the other lie one after the other.
    for (std::size_t slot = slots; slot-- > 0;) Give(chunk + headBytes + slot * slotSize);
    return;
  }
  while (taken) {
    void *slot = std::exchange(taken, taken->next);
    if (HeadOf(slot).freeSlots < slots) Give(slot);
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
  freeSlots = new (&endOfPool) Link{freeSlots};
}

void pools_GiveBack() {
  if (chunkCount < kFewChunks) return;
  isEmptying = true;
  for (Pool *pool : Pools()) {
    for (void *slot; (slot = pool->Take()) != &endOfPool;) {
      ++HeadOf(slot).freeSlots;
      taken = new (slot) Taken{taken};
    }
  }
  isEmptying = false;
  malloc_trim(0);  // what draws the screen takes its memory from the system, not from our heap
}
