// V-carving a page of letters, links included, in processor time. `growth` is the time over that of 40 letters, and
// is to stay below 15 for 400.
//
// Above the block a bit of 90 degrees that is 60 high is 120 wide. That costs what comes after it nothing: a word is
// carved, and something cut behind it, in less than half a second.
#include <benchmark/benchmark.h>

#include <ctime>

#include "cfiles/base/text/text.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/regions/tracenest.h"
#include "support/files.h"

namespace {

constexpr int kFewLetters = 40, kLettersInWord = 7, kWordsInLine = 6;

// The word of the nameplate again and again; the last one is cut short.
void SetPage(int letters, MillJob &job) {
  NestTree word;
  TraceList curves = std::move(job.curves);
  tracenest_MakeNodes(curves, word);
  tracenest_BuildTree(word);
  const NestNode *letter = word.head;
  for (int i = 0; i < letters; ++i, letter = letter->next) {
    const int number = i / kLettersInWord;
    const CoordFrame place{{number % kWordsInLine * 90.0, number / kWordsInLine * 18.0, 0}};
    for (const Trace *curve : tracenest_RegionBoundaries(*letter, letter->children)) {
      trace_AppendToList(Moved(*curve, place), job.curves);
    }
  }
  mop_SetRegions(*job.operations[0].record, mop_RegionsOf(job.curves));
}

void Carve(benchmark::State &state) {
  static double secondsOfFew = 0;
  const int letters = static_cast<int>(state.range(0));
  MillJob job =
      ReadJob(text_Format("regions letters.mrg\ntool taper:0:30\noperation Engraving\ncut pattern 1\ncut cutSide %d\n"
                          "cut vCutting 1\ncut roughDepth 1.5\ncut roughStepdown 0.5",
                          static_cast<int>(state.range(1))),
              SourcePath("examples/nameplate"));
  SetPage(letters, job);
  const std::clock_t start = std::clock();
  for (auto _ : state) {
    if (ComputeJob(job)) return state.SkipWithError("the operation failed");
  }
  const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / state.iterations();
  if (letters == kFewLetters) secondsOfFew = seconds;
  if (secondsOfFew > 0) state.counters["growth"] = seconds / secondsOfFew;
}

BENCHMARK(Carve)
    ->ArgNames({"letters", "inside"})
    ->ArgsProduct({{kFewLetters, 400, 5000}, {1, 0}})
    ->Unit(benchmark::kMillisecond);

void CarveAndGoOn(benchmark::State &state, const char *next) {
  const std::string text = text_Format(
      "stock box -5 -5 -8 125 75 0\nregions letters.mrg\ntool taper:0:45 flutes 60\noperation Engraving\ncut pattern "
      "1\n"
      "cut cutSide 1\ncut vCutting 1\ncut roughDepth 1.5\ncut roughStepdown 1.5\n%s",
      next);
  MillJob job = ReadJob(text, SourcePath("examples/nameplate"));
  for (auto _ : state) {
    if (ComputeJob(job)) return state.SkipWithError("an operation failed");
  }
}

BENCHMARK_CAPTURE(CarveAndGoOn, Drill, "tool drill:4\nregion circle 110 60 2\noperation Drilling\nhole drillDepth 5")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CarveAndGoOn, Rough,
                  "solid box 0 0 -8 120 70 -2\nregions none\ntool flat:6\noperation HorizontalRoughing")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CarveAndGoOn, Profile,
                  "solid plate -8 0 rect 0 0 120 70 circle 90 50 6 circle 108 50 6 circle 90 20 6 circle 108 20 6\n"
                  "region circle 90 50 6\nregion circle 108 50 6\nregion circle 90 20 6\nregion circle 108 20 6\n"
                  "operation Profiling\ncut sideFromModel 1\ncut roughDepth 1\ncut roughStepdown 1")
    ->Unit(benchmark::kMillisecond);

}  // namespace
