// The 3-axis operations on hills 300 wide, with the projection built, default tolerances and links included.
//
// `units` is the processor time over that of a million single drops of a 6 mm ball on a million triangles; `growth` is
// over the row before, on a tenth of the triangles. `MB` is the most that the heap has grown by, `silence` the longest
// time without a poll, in seconds.
#include <benchmark/benchmark.h>

#include <ctime>

#include "cfiles/base/text/text.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/job/Watch.h"
#include "cfiles/toolpath/tools.h"
#include "support/heap.h"

namespace {

constexpr double kPartSize = 300;
constexpr int kMillion = 1'000'000;

template <class Work>
double SecondsOf(Work &&work) {
  const std::clock_t start = std::clock();
  work();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

double MeasureUnit() {
  DropRig rig(HillsSoup(kPartSize, kMillion), *ParseTool("ball:6"));
  Random random(1);
  return SecondsOf([&] {
    for (int i = 0; i < kMillion; ++i) {
      benchmark::DoNotOptimize(rig.Drop({random.Real(0, kPartSize), random.Real(0, kPartSize), 0}));
    }
  });
}

struct Hills {
  double size = kPartSize, noise = 0;
};

// `statements` have `;` between them.
void Operation(benchmark::State &state, std::string statements, Hills hills = {}) {
  static const double unit = MeasureUnit();
  static double lastSeconds = 0;
  std::ranges::replace(statements, ';', '\n');
  const int triangles = static_cast<int>(state.range(0));
  MillJob job = ReadJob(text_Format("solid hills %g %d %g\n", hills.size, triangles, hills.noise) + statements);
  Workpiece workpiece = WorkpieceOf(job);
  if (ComputeJob(job, workpiece)) return state.SkipWithError("no toolpath");
  const auto compute = [&] { ComputeJob(job, workpiece); };
  double seconds = 0;
  for (auto _ : state) seconds = SecondsOf(compute);
  state.counters["units"] = seconds / unit;
  if (state.range(0) == kMillion) state.counters["growth"] = seconds / lastSeconds;
  lastSeconds = seconds;

  // Watching costs time, so it gets a run of its own.
  job.operations.back().record->toolpath.reset();
  const Watch watch;
  const HeapWatch heap;
  compute();
  state.counters["MB"] = heap.PeakBytes() / 1e6;
  state.counters["silence"] = watch.LongestSilence();
}

void Sizes(benchmark::internal::Benchmark *benchmark) {
  benchmark->Arg(kMillion / 10)->Arg(kMillion)->Iterations(1)->Unit(benchmark::kMillisecond);
}

void Dense(benchmark::internal::Benchmark *benchmark) {
  benchmark->Arg(600'000)->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Operation, Roughing,
                  "stock box 0 0 -30 300 300 30; tool flat:12; operation HorizontalRoughing; cut stepdownMode 0; cut "
                  "stepdownCount 20")
    ->Apply(Sizes);
// A small part, dense and rough as from a scanner: it should take at most twice as long as its levels.
BENCHMARK_CAPTURE(Operation, RoughingOfScan,
                  "stock box 0 0 -5 50 50 5; tool flat:12; operation HorizontalRoughing; cut stepdownMode 0; cut "
                  "stepdownCount 20",
                  Hills{50, 0.02})
    ->Apply(Dense);
BENCHMARK_CAPTURE(Operation, LevelsOfScan,
                  "tool ball:6; operation HorizontalFinishing; cut stepdownMode 0; cut stepdownCount 100",
                  Hills{50, 0.02})
    ->Apply(Dense);
BENCHMARK_CAPTURE(Operation, Plunges, "stock box 0 0 -30 300 300 30; tool flat:12; operation PlungeRoughing")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, Lines,
                  "tool ball:6; operation ParallelFinishing; cut stepoverMode 1; cut stepoverDistance 1")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, Levels,
                  "tool ball:6; operation HorizontalFinishing; cut stepdownMode 0; cut stepdownCount 100")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, FineLevels,
                  "tool ball:1; operation HorizontalFinishing; cut stepdownMode 0; cut stepdownCount 100")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, BetweenLevels, "tool ball:6; operation HorizontalFinishing; cut optimizeBetweenLevels 1")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, Pencil, "solid box 140 140 0 160 160 60; tool ball:6; operation PencilTracing")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, Valleys,
                  "solid box 140 140 0 160 160 60; tool ball:6; operation ValleyReMachining; cut refToolDiameter 30")
    ->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, Spiral, "region circle 150 150 140; tool ball:6; operation SpiralMachining")->Apply(Sizes);
BENCHMARK_CAPTURE(Operation, SurfaceOffsets,
                  "region circle 150 150 140; tool ball:6; operation PocketFinishing; cut pattern 3")
    ->Apply(Sizes);

}  // namespace
