// Cheap memory for small records that are made by the million: `struct Node : Pooled<Node>`, then new and delete as
// usual. All records of one size share a pool, which keeps what it has got until pools_GiveBack.
//
// Under the address sanitizer every record is an allocation of its own, so that it sees each fault.
#pragma once

#include <cstddef>
#include <new>

class Pool {
 public:
  constexpr explicit Pool(std::size_t size) : slotSize(size < sizeof(Link) ? sizeof(Link) : size) {}

  void *Take() {
    if (!freeSlots) AddChunk();
    Link *slot = freeSlots;
    freeSlots = slot->next;
    return slot;
  }
  void Give(void *slot) { freeSlots = new (slot) Link{freeSlots}; }
  void GiveBack();  // the chunks in which no record lives

 private:
  struct Link {
    Link *next;
  };
  void AddChunk();
  std::size_t SlotsOfChunk() const;

  std::size_t slotSize;
  Link *freeSlots = nullptr;
  Link *chunks = nullptr;  // so that a leak checker finds them
};

// Gives the heap back the memory in which no record lives, unless it is little. For the end of a computation: when it
// has run out of memory, the next picture and the next save need some.
void pools_GiveBack();

template <std::size_t kSize>
inline constinit Pool poolOfSize{kSize};

// T is the most derived type: the pool knows no other size.
template <class T>
struct Pooled {
#ifndef __SANITIZE_ADDRESS__
  static void *operator new(std::size_t) {
    static_assert(alignof(T) == alignof(void *), "pool slots are aligned as pointers are");
    return poolOfSize<sizeof(T)>.Take();
  }
  static void operator delete(void *record) { poolOfSize<sizeof(T)>.Give(record); }
#endif
};
