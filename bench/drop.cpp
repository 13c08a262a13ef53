// The drop cutter. Rates are by processor time; `tests` and `seen` are the contact tests and tip segments of one drop.
#include <benchmark/benchmark.h>

#include "cfiles/contact/dropping.h"
#include "cfiles/toolpath/tools.h"

namespace {

constexpr double kPartSize = 500;
constexpr int kMillion = 1'000'000;

// The one used last is kept: it takes longer to build than to measure.
DropRig &RigFor(const std::string &tool, int triangles, double size = kPartSize, double roughness = 0) {
  // A call with other arguments destroys the rig, so a reference from an earlier call must not be
  // used after it.
  static std::unique_ptr<DropRig> rig;
  static std::tuple<std::string, int, double, double> madeFor;
  // std::exchange stores the new key and returns the old one. The right side is read through a
  // reference, after the exchange, so this compares old with new. At first the old key has an
  // empty tool name, which differs from that of every caller here.
  if (std::exchange(madeFor, {tool, triangles, size, roughness}) != madeFor) {
    // Frees the old rig before the new one is built, so that two large parts are never in memory
    // together.
    rig.reset();
    Owned<Geom> part = GeomOf(HillsSoup(size, triangles));
    Random random(1);
    // Raises each vertex by a random height of up to `roughness`. Normals and boxes then no longer
    // fit, so they are computed again before the rig is built on the part.
    for (MeshVertex &vertex : part->meshes.front()->vertices) vertex.position.z += random.Real(0, roughness);
    mesh_UpdateNormalsAndBox(*part->meshes.front());
    geom_RecomputeBBox(*part);
    rig = std::make_unique<DropRig>(std::move(part), *ParseTool(tool));
  }
  // The kept rig still has the counts of earlier runs, and the library may run a benchmark several
  // times to settle the number of passes.
  rig->projector->index.effort = {};
  return *rig;
}

void Report(const DropRig &rig, benchmark::State &state) {
  const DropEffort &effort = rig.projector->index.effort;
  state.counters["drops"] = {double(effort.drops), benchmark::Counter::kIsRate};
  state.counters["tests"] = double(effort.contactTests) / effort.drops;
  state.counters["seen"] = double(effort.segmentsSeen) / effort.drops;
}

void DropAtRandom(DropRig &rig, benchmark::State &state) {
  // The size comes from the box, as DenseMesh uses a smaller part than the others. The positions
  // assume that the part starts at the origin.
  const double size = rig.geom->box.max.x;
  Random random(1);
  for (auto _ : state) benchmark::DoNotOptimize(rig.Drop({random.Real(0, size), random.Real(0, size), 0}));
  Report(rig, state);
}

void DropInRows(DropRig &rig, int nodes, benchmark::State &state) {
  // Dividing by nodes - 1 puts the first and last positions on the edges: 2,000 nodes over 500 are
  // about 0.25 apart. There must be at least two nodes.
  const double size = rig.geom->box.max.x, step = size / (nodes - 1);
  for (auto _ : state) {
    for (int row = 0; row < nodes; ++row) {
      // Each row is announced by its two ends before positions on it are asked for. With 2,000
      // nodes a pass makes 4 million drops.
      rig.Prepare({0, row * step, 0}, {size, row * step, 0});
      for (int column = 0; column < nodes; ++column) benchmark::DoNotOptimize(rig.At({column * step, row * step, 0}));
    }
  }
  Report(rig, state);
}

void SingleDrops(benchmark::State &state, const char *tool) { DropAtRandom(RigFor(tool, state.range(0)), state); }
void Grid2000(benchmark::State &state, const char *tool) { DropInRows(RigFor(tool, state.range(0)), 2000, state); }

// Whole lines, with their refinement and the search for cuts between the positions.
void Lines(benchmark::State &state, const char *tool) {
  DropRig &rig = RigFor(tool, state.range(0));
  Random random(1);
  for (auto _ : state) {
    const double y = random.Real(0, kPartSize);
    rig.Project({0, y, 0}, {kPartSize, y, 0});
  }
  Report(rig, state);
}

// A ball of radius 3 on 100 triangles to the square millimetre, smooth or with a scanner's noise in micrometres.
void DenseMesh(benchmark::State &state) {
  // The argument is in micrometres: 10 becomes a roughness of 0.01 mm, and 0 leaves the hills
  // smooth.
  DropInRows(RigFor("ball:6", 250'000, 50, state.range(0) / 1000.0), 200, state);
}

void Update(benchmark::State &state) {
  DropRig &rig = RigFor("ball:2", kMillion);
  // The same tool as the rig's, so that from pass to pass only the stock differs.
  const Owned<MillToolRecord> tool = ParseTool("ball:2");
  // Static, since a later run of this function gets the same kept rig and would otherwise begin
  // with stock values already used.
  static double stock = 0;  // never the same twice, or nothing would be rebuilt
  for (auto _ : state) {
    const MachiningTolerances tolerances{0.01, 0.01, stock += 0.001};
    if (proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, *tool, *rig.geom, rig.projection) != Status::Ok) {
      state.SkipWithError("no projection");
    }
  }
}

void Sizes(benchmark::internal::Benchmark *benchmark) { benchmark->RangeMultiplier(10)->Range(10'000, kMillion); }

// The order of registration matters to the running time. Lines and Update follow the row of
// Grid2000 with a million triangles and the same tool, so they find its rig ready; another tool in
// between would force it to be built again.
BENCHMARK_CAPTURE(SingleDrops, ball, "ball:2")->Apply(Sizes);
BENCHMARK_CAPTURE(Grid2000, ball, "ball:2")->Apply(Sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Lines, ball, "ball:2")->Arg(kMillion)->Unit(benchmark::kMillisecond);
BENCHMARK(Update)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SingleDrops, bull, "bull:2:0.3")->Apply(Sizes);
BENCHMARK_CAPTURE(Grid2000, bull, "bull:2:0.3")->Arg(kMillion)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Lines, bull, "bull:2:0.3")->Arg(kMillion)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SingleDrops, largeBall, "ball:10")->Arg(kMillion);
BENCHMARK_CAPTURE(Grid2000, largeBall, "ball:10")->Arg(kMillion)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SingleDrops, largeBull, "bull:10:2")->Arg(kMillion);
BENCHMARK_CAPTURE(Grid2000, largeBull, "bull:10:2")->Arg(kMillion)->Unit(benchmark::kMillisecond);
BENCHMARK(DenseMesh)->Arg(0)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
