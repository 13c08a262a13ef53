// How the time grows with the size of the input.
//
//   void Join(benchmark::State &state) {
//     TimeGrowth(state, MakePieces, [](TraceList &list) { ... });
//   }
//   BENCHMARK(Join)->Apply(LinesAndArcs);
//
// The row for 100,000 elements shows `growth`, its time over that of the row for 1,000: 100 is linear, 10,000
// quadratic.
#pragma once

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <climits>

#include "cfiles/trace/trace.h"

inline constexpr int kFewElements = 1000, kManyElements = 100'000;

inline void LinesOnly(benchmark::internal::Benchmark *benchmark) {
  benchmark->ArgNames({"elements", "arcs"})->Args({kFewElements, false})->Args({kManyElements, false});
  benchmark->UseManualTime()->MinTime(0.3)->Unit(benchmark::kMillisecond);
}

inline void LinesAndArcs(benchmark::internal::Benchmark *benchmark) {
  benchmark->Apply(LinesOnly)->Args({kFewElements, true})->Args({kManyElements, true});
}

// Gives small and large runs the same start: freed memory is used again rather than fetched from the system, and the
// points of the input lie in a row, as those of a file just read do, however the run before has shuffled the free ones.
inline void LevelTheHeap(int elements) {
  constexpr int kPointsPerElement = 6;
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  Trace points;
  for (int i = 0; i < kPointsPerElement * elements; ++i) ring_Append(points, {});
  bslist_Sort([](const TraceNode &a, const TraceNode &b) { return std::less()(&a, &b); }, points.used);
}

// Times work(input) on a fresh make(elements, arcs). The growth is that of the fastest runs, which other programs on
// the machine have disturbed least.
template <class Make, class Work>
void TimeGrowth(benchmark::State &state, Make &&make, Work &&work) {
  static double fastestOfFew = 0;
  const int elements = static_cast<int>(state.range(0));
  double fastest = 1e9;
  for (auto _ : state) {
    LevelTheHeap(elements);
    auto input = make(elements, state.range(1) != 0);
    const auto start = std::chrono::steady_clock::now();
    work(input);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    state.SetIterationTime(seconds);
    fastest = std::min(fastest, seconds);
  }
  if (elements == kFewElements) {
    fastestOfFew = fastest;
  } else if (fastestOfFew > 0) {
    state.counters["growth"] = fastest / fastestOfFew;
  }
}
