/*
 * Replaces the global operator new and delete so that a HeapWatch can count and limit what its
 * thread allocates. The forms of new lead to Take and those of delete to Give, which update one
 * set of figures per thread. HeapWatch resets and switches on these figures, and its getters read
 * them.
 */
#include "support/heap.h"

#include <malloc.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <new>

namespace {

struct Figures {
  bool watching = false, hitLimit = false;
  std::int64_t limit = 0, allocations = 0, bytes = 0, peak = 0;
};
// constinit rules out initialisation at run time, so operator new can use this even before main.
constinit thread_local Figures figures;

void *FromHeap(std::size_t size, std::size_t alignment) noexcept {
  return alignment > alignof(std::max_align_t) ? aligned_alloc(alignment, size) : std::malloc(size);
}

void *Take(std::size_t size, std::size_t alignment = 0) noexcept {
  if (!figures.watching) return FromHeap(size, alignment);
  // Added as doubles, because a huge size would overflow the integers: 2^64 - 1 would turn into -1
  // and pass. Reaching the limit exactly is allowed.
  if (static_cast<double>(size) + figures.bytes > static_cast<double>(figures.limit)) {
    figures.hitLimit = true;
    return nullptr;
  }
  void *memory = FromHeap(size, alignment);
  ++figures.allocations;
  // Counts the block's real size, which may exceed the request, so that Give can subtract the same
  // amount without being told a size.
  figures.bytes += malloc_usable_size(memory);
  figures.peak = std::max(figures.peak, figures.bytes);
  return memory;
}

void *TakeOrThrow(std::size_t size, std::size_t alignment = 0) {
  if (void *memory = Take(size, alignment)) return memory;
  throw std::bad_alloc();
}

void Give(void *memory) noexcept {
  // Memory taken before the watch began is subtracted too, so `bytes` can fall below zero. A null
  // pointer counts as 0.
  if (figures.watching) figures.bytes -= malloc_usable_size(memory);
  std::free(memory);
}

}  // namespace

HeapWatch::HeapWatch(std::int64_t limitBytes) { figures = {.watching = true, .limit = limitBytes}; }
HeapWatch::~HeapWatch() { figures.watching = false; }
std::int64_t HeapWatch::Allocations() const { return figures.allocations; }
std::int64_t HeapWatch::Bytes() const { return figures.bytes; }
std::int64_t HeapWatch::PeakBytes() const { return figures.peak; }
bool HeapWatch::HitLimit() const { return figures.hitLimit; }

// Every form, because the address sanitizer brings its own of those that are left out.
void *operator new(std::size_t size) { return TakeOrThrow(size); }
void *operator new[](std::size_t size) { return TakeOrThrow(size); }
// At the limit this gives null instead of throwing, but hitLimit is set all the same.
void *operator new(std::size_t size, const std::nothrow_t &) noexcept { return Take(size); }
void *operator new[](std::size_t size, const std::nothrow_t &) noexcept { return Take(size); }
void *operator new(std::size_t size, std::align_val_t alignment) { return TakeOrThrow(size, std::size_t(alignment)); }
void *operator new[](std::size_t size, std::align_val_t alignment) { return TakeOrThrow(size, std::size_t(alignment)); }
void operator delete(void *memory) noexcept { Give(memory); }
void operator delete[](void *memory) noexcept { Give(memory); }
void operator delete(void *memory, std::size_t) noexcept { Give(memory); }
void operator delete[](void *memory, std::size_t) noexcept { Give(memory); }
// Memory from aligned_alloc also goes back through free, so the alignment isn't needed.
void operator delete(void *memory, std::align_val_t) noexcept { Give(memory); }
void operator delete[](void *memory, std::align_val_t) noexcept { Give(memory); }
void operator delete(void *memory, std::size_t, std::align_val_t) noexcept { Give(memory); }
void operator delete[](void *memory, std::size_t, std::align_val_t) noexcept { Give(memory); }
