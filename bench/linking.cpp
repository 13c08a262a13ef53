// Writing and linking passes, and the levels of a pocket. All is in processor time.
#include <benchmark/benchmark.h>

#include <ctime>

#include "VRONI/distances.h"
#include "VRONI/vor.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/figures.h"

namespace {

// The least of a few runs.
template <class Work>
double SecondsFor(Work &&work) {
  double least = HUGE_VAL;
  for (int i = 0; i < 3; ++i) {
    const std::clock_t start = std::clock();
    work();
    least = std::min(least, double(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return least;
}

// `ratio` is the time for the second size over that for the first.
template <class Seconds>
void Compare(benchmark::State &state, int few, int many, Seconds &&seconds) {
  bs_SetUnitTolerances(true);
  for (auto _ : state) {
    const double forFew = seconds(few), forMany = seconds(many);
    state.counters["few_ms"] = 1000 * forFew;
    state.counters["many_ms"] = 1000 * forMany;
    state.counters["ratio"] = forMany / forFew;
  }
}

Owned<ClsToolpath> NewToolpath() {
  Owned<ClsToolpath> toolpath;
  cls_CreateToolpath(true, "Bench", "", nullptr, {}, toolpath);
  return toolpath;
}

// 1,000 and 100,000 passes, each a level of its own, skimmed over a plate: 100 is linear.
void WriteAndLink(benchmark::State &state) {
  Compare(state, 1000, 100'000, [](int count) {
    DropRig rig(BoxSoup({{0, 0, -9}, {100, 100, 0}}), *ParseTool("flat:6"));
    std::vector<List<TraceListHolder>> levels(count);
    for (int i = 0; i < count; ++i) {
      const double y = 100.0 * i / count;
      trace_AppendToLastGroup(pass_Make(kPassCut, Polyline({{10, y, 0}, {90, y, 0}})), levels[i]);
    }
    const MopEntryExitParams block = mop_EntryExitDefaults(MopType::ParallelFinishing, true);
    return SecondsFor([&] {
      const Owned<ClsToolpath> toolpath = NewToolpath();
      for (const auto &lists : levels) passlink_WritePassWithCutcom(MotionCode::ZLevel, 9, lists, *toolpath);
      Require(passlink_LinkToolpath(*rig.projection, {.block = block, .transferHeight = 9}, *toolpath));
    });
  });
}
BENCHMARK(WriteAndLink)->Iterations(1)->Unit(benchmark::kMillisecond);

// One level and 20, with offsets 1 mm apart: the ratio is to stay below 8.
void PocketLevels(benchmark::State &state) {
  Compare(state, 1, 20, [](int levels) {
    const TraceList pocket = WavyPocket(2000, true);
    const Owned<MillToolRecord> tool = ParseTool("flat:4");
    MopCutParams cut = mop_CutDefaults(MopType::Pocketing, true);
    cut.intol = cut.outtol = 0.01;
    cut.roughStepdown = 1;
    cut.roughDepth = levels;
    const MopEntryExitParams leads = mop_EntryExitDefaults(MopType::Pocketing, true);
    return SecondsFor([&] {
      vor_FreeDiagrams();
      Require(path25_Pocketing({{}, *tool, cut, leads, {}, pocket}, *NewToolpath()));
    });
  });
}
BENCHMARK(PocketLevels)->Iterations(1)->Unit(benchmark::kMillisecond);

// 500 and 10,000 holes in a block: 20 is linear.
void MillHoles(benchmark::State &state) {
  Compare(state, 500, 10'000, [](int holes) {
    std::string text = "stock box 0 0 -9 1000 1000 0\n";
    for (int i = 0; i < holes; ++i) {
      text += "region circle " + std::to_string(10 * (i % 100) + 5) + ' ' + std::to_string(10 * (i / 100) + 5) + " 3\n";
    }
    MillJob job = ReadJob(text + "tool flat:4\noperation HolePocketing\ncut holeDiameter 6\ncut holeDepth 0.2");
    return SecondsFor([&] {
      if (ComputeJob(job)) std::abort();
    });
  });
}
BENCHMARK(MillHoles)->Iterations(1)->Unit(benchmark::kMillisecond);

// A pocket over 60,000 and 600,000 triangles, all of which it has to look at: 10 is linear.
void PocketInDensePart(benchmark::State &state) {
  Compare(state, 60'000, 600'000, [](int triangles) {
    MillJob job = ReadJob("solid hills 100 " + std::to_string(triangles) +
                          "\nregion rect 2 2 98 98 z 12\ntool flat:10\noperation Pocketing\ncut roughDepth 20");
    return SecondsFor([&] {
      if (ComputeJob(job)) std::abort();
    });
  });
}
BENCHMARK(PocketInDensePart)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
