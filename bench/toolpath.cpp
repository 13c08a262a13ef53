// A toolpath of up to a million moves. Time must grow in step with their number; a move may take 110 bytes and a hole
// 700; and writing the text may take a third of the time in which mawk prints the same numbers.
#include <benchmark/benchmark.h>

#include <ctime>

#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsdisplay.h"
#include "cfiles/toolpath/edit/ClsArc.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/files/clsread.h"
#include "support/files.h"
#include "support/heap.h"

namespace {

constexpr int kMillion = 1'000'000;
constexpr ClsFeeds kFeeds{.engage = 200, .cut = 600};

// Runs 10,000, 100,000 and 1,000,000 and fits the times to a straight line; each benchmark that
// uses this must set its complexity number.
void Sizes(benchmark::internal::Benchmark *run) {
  run->RangeMultiplier(10)->Range(kMillion / 100, kMillion)->Unit(benchmark::kMillisecond)->Complexity(benchmark::oN);
}

// Rows of 1000 points along x, with y growing by the whole-number division and z falling in a
// sawtooth of 77. Point 1234 is at 32.058, 0.211, -0.026.
Vec3 PointNumber(int i) { return {i % 1000 * 0.137, i / 1000 * 0.211, i % 77 * -0.013}; }
// The formulas of PointNumber once more, and the two must change together, or the programs no
// longer print the same numbers. Division in awk isn't whole, hence the int().
constexpr const char *kMawkProgram =
    "BEGIN { for (i = 0; i < 1000000; i++) "
    "printf \"GOTO/%f,%f,%f\\r\\n\", i % 1000 * 0.137, int(i / 1000) * 0.211, i % 77 * -0.013 > \"/dev/null\" }";

Owned<ClsToolpath> Empty() {
  Owned<ClsToolpath> toolpath;
  cls_CreateToolpath(true, "Bench", "", nullptr, {}, toolpath);
  return toolpath;
}

// The motion type changes every 500 moves: Engage at 0, Cut at 500, Engage again at 1000. So the
// path has marks among its moves, but few of them.
Owned<ClsToolpath> Moves(std::int64_t count) {
  Owned<ClsToolpath> toolpath = Empty();
  for (int i = 0; i < count; ++i) {
    if (i % 500 == 0) cls_AddLinkMotionType(i % 1000 == 0 ? FeedClass::Engage : FeedClass::Cut, *toolpath);
    cls_AddGoto(PointNumber(i), *toolpath);
  }
  return toolpath;
}

// Marks the run as failed but doesn't leave the caller, which goes on to its next statement.
void Check(Status status, benchmark::State &state) {
  if (status != Status::Ok) state.SkipWithError("failed");
}

// First, and all is kept until the end, as the heap sees records only while their pool grows.
void Memory(benchmark::State &state) {
  for (auto _ : state) {
    const Owned<ClsToolpath> linked = Empty(), holes = Empty();
    const HeapWatch heap;
    std::int64_t counted = 0;
    // The growth of the heap since the last call, for each of a million items. If the heap stands
    // at 110,000,000 bytes and then at 250,000,000, the calls give 110 and 140. A call must follow
    // directly on the step that it measures.
    const auto each = [&] {
      return static_cast<double>(heap.Bytes() - std::exchange(counted, heap.Bytes())) / kMillion;
    };
    const Owned<ClsToolpath> plain = Moves(kMillion);
    state.counters["bytes/move"] = each();
    for (int i = 0; i < kMillion; ++i) cls_AddLinkGoto(FeedClass::Cut, PointNumber(i), *linked);
    state.counters["bytes/marked move"] = each();
    // A hole is four calls: the cycle, its point, the end of the cycle and a transfer to one unit
    // above the point.
    for (int i = 0; i < kMillion; ++i) {
      cls_AddCycle({}, *holes);
      cls_AddGoto(PointNumber(i), *holes);
      cls_AddKeyword("CYCLE", "OFF", *holes);
      cls_AddLinkGoto(FeedClass::Transfer, PointNumber(i) + kAxisZ, *holes);
    }
    state.counters["bytes/hole"] = each();
  }
}
BENCHMARK(Memory)->Iterations(1)->Unit(benchmark::kMillisecond);

void Build(benchmark::State &state) {
  // The toolpath dies within the iteration, so the time includes freeing it.
  for (auto _ : state) benchmark::DoNotOptimize(Moves(state.range(0)));
  state.SetComplexityN(state.range(0));
}
BENCHMARK(Build)->Apply(Sizes);

// Builds the toolpath once, untimed, and passes the same one to every iteration. Work that changes
// it, as Reverse does, starts from what the iteration before has left.
template <class Work>
void OnMoves(benchmark::State &state, Work &&work) {
  const Owned<ClsToolpath> toolpath = Moves(state.range(0));
  for (auto _ : state) work(*toolpath);
  state.SetComplexityN(state.range(0));
}

void Copy(benchmark::State &state) {
  OnMoves(state, [](const ClsToolpath &toolpath) {
    Owned<ClsToolpath> copy;
    cls_CopyToolpath(toolpath, copy);
  });
}
BENCHMARK(Copy)->Apply(Sizes);

// Formatting and writing are paid for in full, but no disk takes part in the time.
void WriteToNowhere(const ClsToolpath &toolpath, benchmark::State &state) {
  OutputFile file;
  Check(file.Open("/dev/null"), state);
  Check(cls_WriteAptRecords({.feeds = kFeeds}, toolpath, file), state);
  Check(file.Commit(), state);
}

void WriteText(benchmark::State &state) {
  OnMoves(state, [&](const ClsToolpath &toolpath) { WriteToNowhere(toolpath, state); });
}
BENCHMARK(WriteText)->Apply(Sizes);

void WriteTextAgainstMawk(benchmark::State &state) {
  const Owned<ClsToolpath> toolpath = Moves(kMillion);
  // Run once, before the clock starts. Both sides are processor time, so waiting doesn't count for
  // either.
  const double mawk = RunProgram({"mawk", kMawkProgram}).cpuSeconds;
  const std::clock_t start = std::clock();
  for (auto _ : state) WriteToNowhere(*toolpath, state);
  state.counters["mawk seconds"] = mawk;
  // Five iterations in 1.0 second against 0.6 for mawk give 0.2 / 0.6, a share of a third.
  state.counters["share"] = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / state.iterations() / mawk;
}
BENCHMARK(WriteTextAgainstMawk)->Iterations(5)->Unit(benchmark::kMillisecond);

void ReadText(benchmark::State &state) {
  // Never opened on a path: the text is taken from it with Bytes() and read back from memory, so
  // no disk is timed.
  OutputFile text;
  Check(cls_WriteAptRecords({.feeds = kFeeds}, *Moves(state.range(0)), text), state);
  InputFile file(text.Bytes());
  for (auto _ : state) {
    // The iteration before has left the file at its end.
    Check(file.Seek(0), state);
    Owned<ClsToolpath> read;
    int faultyLines = 0;
    Check(cls_ReadClText(file, read, faultyLines), state);
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(ReadText)->Apply(Sizes);

void Reverse(benchmark::State &state) { OnMoves(state, cls_ReverseToolpath); }
BENCHMARK(Reverse)->Apply(Sizes);

void DrawAfterEdit(benchmark::State &state) {
  OnMoves(state, [&](ClsToolpath &toolpath) {
    // This call is the only difference from Repaint, so comparing the two rows at a million moves
    // shows what an edit adds to the drawing.
    cls_MarkEdited(toolpath);
    Check(cls_DrawToolpath({}, toolpath), state);
  });
}
BENCHMARK(DrawAfterEdit)->Apply(Sizes);

void Repaint(benchmark::State &state) {
  OnMoves(state, [&](const ClsToolpath &toolpath) { Check(cls_DrawToolpath({}, toolpath), state); });
}
BENCHMARK(Repaint)->Arg(kMillion)->Unit(benchmark::kMillisecond);

void FitOneCircle(benchmark::State &state) {
  const double step = kTwoPi / static_cast<double>(state.range(0));
  for (auto _ : state) {
    // Fitting changes the toolpath, so each iteration needs a fresh one, built while the clock
    // stands.
    state.PauseTiming();
    const Owned<ClsToolpath> toolpath = Empty();
    // Up to and including the count, so that the last point falls on the first and the circle
    // closes. With 10,000 steps on a radius of 100 the points are about 0.063 apart.
    for (int i = 0; i <= state.range(0); ++i)
      cls_AddGoto(Vec3{std::cos(i * step), std::sin(i * step), 0} * 100, *toolpath);
    state.ResumeTiming();
    Check(ClsArc_FitByPlanes(ClsArc_ParamsFor(0.01), *toolpath), state);
    state.counters["moves left"] = cls_CountMoves(*toolpath);
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(FitOneCircle)->Apply(Sizes);

}  // namespace
