// The collision model and the rotary projectors, on a wavy shaft of 100 mm by 40. Rates are by processor time.
#include <benchmark/benchmark.h>

#include "cfiles/contact/turning.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/rotary/Path4.h"
#include "cfiles/toolpath/tools.h"
#include "support/heap.h"

namespace {

// The wavy shaft reaches a radius of at most 22, so positions planned at 30 start outside it.
constexpr double kLength = 100, kPlanRadius = 30;

// Equal numbers of cells along and around, at two triangles each: 10,000 gives 71 by 71, thus
// 10,082 triangles. The radius stays between 18 and 22.
Soup Shaft(int triangles) {
  const int cells = static_cast<int>(std::round(std::sqrt(triangles / 2.0)));
  return TubeSoup(kLength, cells, cells,
                  [](double x, double angle) { return 20 + 2 * std::sin(x / 5 + 2 * angle) * std::cos(3 * angle); });
}

// The one used last is kept: it takes longer to build than to measure.
TurningRig &RigFor(const std::string &tool, int triangles) {
  // The reference that is returned holds until a call with another tool or size, which destroys
  // this rig.
  static std::unique_ptr<TurningRig> rig;
  static std::pair<std::string, int> madeFor;
  // exchange stores the new key and returns the old one. The right side is a reference, read after
  // that, so the old key is compared with the new. At the first call the old key is empty, and a
  // rig is built.
  if (std::exchange(madeFor, {tool, triangles}) != madeFor) {
    // Frees the old rig before the new one is made, so that two large ones never exist together.
    rig.reset();
    rig = std::make_unique<TurningRig>(Shaft(triangles), *ParseTool(tool));
  }
  return *rig;
}

void BuildModel(benchmark::State &state) {
  // Made outside the loop, so that only the collision model is timed and counted.
  const Owned<Geom> geom = GeomOf(Shaft(state.range(0)));
  for (auto _ : state) {
    const HeapWatch heap;
    Owned<CollisionModel> model;
    if (boxtree_BuildGeomModel(*geom, model) != Status::Ok) state.SkipWithError("no model");
    state.counters["peak_bytes"] = double(heap.PeakBytes()) / state.range(0);
  }
}

// `lay(rig, x, angle)` gives the number of positions that it made.
template <class Lay>
void AtRandom(benchmark::State &state, const char *tool, Lay &&lay) {
  // Fetched before the loop, so that building the rig is not part of the time.
  TurningRig &rig = RigFor(tool, state.range(0));
  Random random(1);
  double positions = 0;
  for (auto _ : state) {
    // Drawn in a statement of its own, so that x always comes before the angle in the random
    // sequence, whatever order the compiler gives the arguments below.
    const double x = random.Real(0, kLength);
    positions += lay(rig, x, random.Real(0, kTwoPi));
  }
  // The same total is shown twice: averaged over the iterations, and per second in the line below.
  state.counters["positions"] = {positions, benchmark::Counter::kAvgIterations};
  state.counters["rate"] = {positions, benchmark::Counter::kIsRate};
}

// A valid drop counts as 1 and another as 0, so the average is the share of drops that found a
// position.
void SingleDrops(benchmark::State &state, const char *tool) {
  AtRandom(state, tool,
           [](TurningRig &rig, double x, double angle) { return rig.Drop(AboutX(x, angle, kPlanRadius)).valid; });
}

void Circles(benchmark::State &state, const char *tool) {
  AtRandom(state, tool, [](TurningRig &rig, double x, double) {
    Points points;
    // 121 points at steps of 3 degrees; the last falls on the first and closes the circle.
    for (int step = 0; step <= 120; ++step) points.push_back(AboutX(x, step * kTwoPi / 120, kPlanRadius));
    return rig.Pass(points).size();
  });
}

// The whole operation, against as many Circles.
void Rings(benchmark::State &state, const char *tool) {
  constexpr int kRings = 100;
  TurningRig &rig = RigFor(tool, state.range(0));
  MopCutParams cut = mop_CutDefaults(MopType::FourthAxisFinishing, true);
  // The tolerances are those of the rig, so that the operation works as finely as the Circles it
  // is compared with.
  cut.intol = rig.projection->tolerances.intol;
  cut.outtol = rig.projection->tolerances.outol;
  cut.stepoverMode = StepoverMode::Distance;
  // A hundred rings have 99 gaps, so the distance is 100 / 99, or about 1.01.
  cut.stepoverDistance = kLength / (kRings - 1);
  const MopEntryExitParams leads = mop_EntryExitDefaults(MopType::FourthAxisFinishing, true);
  for (auto _ : state) {
    ClsToolpath toolpath;
    if (Path4_ParallelFinishing({{}, {.part = rig.geom->box}, cut, leads, {}}, rig.projection, toolpath) != Status::Ok)
      state.SkipWithError("no toolpath");
  }
}

// One segment along the whole shaft at a random angle; the random x is not needed.
void Lines(benchmark::State &state, const char *tool) {
  AtRandom(state, tool, [](TurningRig &rig, double, double angle) {
    return rig.Segment(AboutX(0, angle, kPlanRadius), AboutX(kLength, angle, kPlanRadius)).size();
  });
}

// Each fills the grid anew.
void ShortSegments(benchmark::State &state, const char *tool) {
  AtRandom(state, tool, [](TurningRig &rig, double x, double angle) {
    // Always 1 long, so that the cost of starting a segment outweighs that of following it.
    return rig.Segment(AboutX(x, angle, kPlanRadius), AboutX(x + 1, angle, kPlanRadius)).size();
  });
}

void Small(benchmark::internal::Benchmark *benchmark) { benchmark->Arg(10'000)->Unit(benchmark::kMillisecond); }
void Large(benchmark::internal::Benchmark *benchmark) { benchmark->Arg(1'000'000)->Unit(benchmark::kMillisecond); }

// Gives three sizes: 10,000, 100,000 and 1,000,000 triangles.
BENCHMARK(BuildModel)->Apply(Small)->Arg(100'000)->Apply(Large);
BENCHMARK_CAPTURE(SingleDrops, ball, "ball:6")->Apply(Small);
BENCHMARK_CAPTURE(Circles, ball, "ball:6")->Apply(Small);
BENCHMARK_CAPTURE(Rings, ball, "ball:6")->Apply(Small);
BENCHMARK_CAPTURE(Lines, ball, "ball:6")->Apply(Small);
BENCHMARK_CAPTURE(ShortSegments, ball, "ball:6")->Apply(Small)->Iterations(10'000);
// Rows with the same tool and size stand together, because RigFor keeps a single rig. Mixing them
// would build the large one again for each row.
BENCHMARK_CAPTURE(SingleDrops, ball, "ball:6")->Apply(Large);
BENCHMARK_CAPTURE(Circles, ball, "ball:6")->Apply(Large);
BENCHMARK_CAPTURE(Rings, ball, "ball:6")->Apply(Large);
BENCHMARK_CAPTURE(Lines, ball, "ball:6")->Apply(Large);
BENCHMARK_CAPTURE(SingleDrops, bull, "bull:6:1")->Apply(Large);
BENCHMARK_CAPTURE(Circles, bull, "bull:6:1")->Apply(Large);
BENCHMARK_CAPTURE(Lines, bull, "bull:6:1")->Apply(Large);

}  // namespace
