/*
 * Times the basic containers with a million elements or fewer: refilling a ring that has been full
 * before, growing an array from nothing, and sorting the linked list inside a ring. The ring
 * benchmarks keep one ring for all passes, while the array starts anew in each. Refilling also
 * counts heap allocations, which shows how far a cleared ring manages without new memory.
 */
#include <benchmark/benchmark.h>

#include "cfiles/base/containers/array.h"
#include "cfiles/base/containers/ring.h"
#include "cfiles/base/geometry/vec3.h"
#include "support/heap.h"
#include "support/random.h"

namespace {

constexpr int kMillion = 1'000'000;

void Fill(Ring<Vec3> &ring) {
  for (int i = 0; i < kMillion; ++i) ring_Append(ring, kAxisX * i);
}

void RingRefill(benchmark::State &state) {
  Ring<Vec3> ring;
  // The first filling is outside the loop, so its allocations are not counted.
  Fill(ring);
  std::int64_t allocations = 0;
  for (auto _ : state) {
    const HeapWatch heap;
    ring_Clear(ring);
    Fill(ring);
    allocations += heap.Allocations();
  }
  // This is the sum over all passes, not the number for one.
  state.counters["allocations"] = allocations;
}
BENCHMARK(RingRefill)->Unit(benchmark::kMillisecond);

void ArrayAppend(benchmark::State &state) {
  for (auto _ : state) {
    ElemArray<Vec3> array;
    for (int i = 0; i < state.range(0); ++i) array_Append(kAxisX * i, array);
    benchmark::DoNotOptimize(array.data());
  }
}
BENCHMARK(ArrayAppend)->RangeMultiplier(10)->Range(10'000, kMillion)->Unit(benchmark::kMillisecond);

void ListSort(benchmark::State &state) {
  Random random(1);
  Ring<double> ring;
  for (int i = 0; i < state.range(0); ++i) ring_Append(ring, 0);
  for (auto _ : state) {
    // The pass before left the list in order, so new keys are needed; drawing them is part of the
    // time. They are whole numbers from a small range, so long lists hold many equal ones.
    for (double &key : ring) key = random.Int(0, 1000);
    // The sign of the difference gives the order: keys 3 and 7 give -4, so 3 comes first.
    bslist_Sort([](const auto &a, const auto &b) { return a.data - b.data; }, ring.used);
  }
}
BENCHMARK(ListSort)->RangeMultiplier(10)->Range(1000, 100'000)->Unit(benchmark::kMillisecond);

}  // namespace
