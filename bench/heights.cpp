// Height maps, the tool-height grid and the simulated stock. Read the processor time.
#include <benchmark/benchmark.h>

#include "Interfaces/STLInterface.h"
#include "Simulation/GbuffTri_Fly.h"
#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/host/host.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/contact/levels.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/figures.h"

namespace {

constexpr double kPartSize = 500;
constexpr int kNodes = 2000, kMillion = 1'000'000;

// SkipWithError marks the run as failed but does not leave the caller, so the statements after a
// failed call still run.
void Require(Status status, benchmark::State &state) {
  if (status != Status::Ok) state.SkipWithError(std::string(status_Message(status).text).c_str());
}

// The rig over a million triangles is built at the first call and then shared. A benchmark that
// should not time the building calls this before its loop.
DropRig &Hills() {
  static DropRig rig(HillsSoup(kPartSize, kMillion), *ParseTool("ball:2"));
  return rig;
}

// A whole Z level: every node, the edges that cross it, and its contours.
void LevelOf2000x2000(benchmark::State &state) {
  DropRig &rig = Hills();
  for (auto _ : state) {
    TraceList contours;
    // The nodes lie 500 / 2000 = 0.25 apart, and the level is cut at Z 10.
    Require(TraceLevel(*rig.projection, 10, kPartSize / kNodes, contours), state);
    state.counters["contours"] = bslist_Count(contours);
  }
}

void AsManySingleDrops(benchmark::State &state) {
  DropRig &rig = Hills();
  // The fixed seed gives the same places in each run.
  Random random(1);
  for (auto _ : state) {
    // 2000 * 2000 = 4,000,000 drops, as many as the level above has nodes, so that the two times
    // can be set side by side.
    for (int i = 0; i < kNodes * kNodes; ++i)
      benchmark::DoNotOptimize(rig.Drop({random.Real(0, kPartSize), random.Real(0, kPartSize), 0}));
  }
}

// The argument is the tolerance in micrometres.
void GroundInRegion(benchmark::State &state) {
  // A nonzero argument takes the tool flat:2, and zero takes flat:0.5.
  DropRig rig(HillsSoup(100, 100'000), *ParseTool(state.range(0) ? "flat:2" : "flat:0.5"));
  // A triangle over half of the square part. It has to outlive the loop, because the node holds a
  // plain pointer to it.
  const Owned<Trace> region = Polygon({{0, 0}, {100, 0}, {0, 100}});
  NestNode area;
  area.boundary = region.get();
  double ground = 0;
  for (auto _ : state) Require(ground_HighestInside(area, 5, *rig.projection, ground), state);
}

// Curved everywhere, so that every patch has eight triangles: the worst that a simulation leaves.
Owned<HeightMap> SurfaceMap(int nodes, benchmark::State &state) {
  Owned<HeightMap> map;
  // The spacing follows from the node count: 2000 nodes give 0.25 and 500 give 1.
  Require(GBUFF_CreateFromGeom(kMapHeights, *Hills().geom, kPartSize / nodes, map), state);
  return map;
}

void MapOfGeometry(benchmark::State &state) {
  // Builds the shared rig before the clock starts; otherwise the first SurfaceMap would pay for
  // it.
  Hills();
  for (auto _ : state) SurfaceMap(kNodes, state);
}

// With the argument 1 the view keeps its tiles, and none has changed.
void Repaint(benchmark::State &state) {
  const Owned<HeightMap> map = SurfaceMap(kNodes, state);
  // The callback does nothing. That it is set at all is what tells the two rows apart.
  if (state.range(0)) host_Table().display.drawKept = [](auto &&...) {};
  for (auto _ : state) GbuffTri_Draw(*map, GbuffTri_WholeMap(*map));
  // The host table is global, so it is put back to its defaults; the callback would otherwise stay
  // set for the benchmarks that follow.
  host_Table() = {};
}

// Each iteration writes the map as STL and reads that file back, so the time covers both
// directions.
void ThroughStl(benchmark::State &state) {
  const Owned<HeightMap> map = SurfaceMap(state.range(0), state);
  std::string folder;
  Require(tempdir_ProcessFolder(folder), state);
  for (auto _ : state) {
    OutputFile file;
    Require(file.Open(folder + "stock.stl"), state);
    Require(GbuffTri_WriteStl(file, *map, GbuffTri_WholeMap(*map)), state);
    // The position after the last write is the file's size so far, here in millions of bytes.
    state.counters["MB"] = file.Position() / 1e6;
    // The file is committed before it is opened again by its name.
    Require(file.Commit(), state);
    Owned<Geom> geom;
    Require(STLInterface_Read(folder + "stock.stl", geom), state);
  }
}

BENCHMARK(LevelOf2000x2000)->Unit(benchmark::kMillisecond);
BENCHMARK(AsManySingleDrops)->Unit(benchmark::kMillisecond);
BENCHMARK(GroundInRegion)->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK(MapOfGeometry)->Unit(benchmark::kMillisecond);
BENCHMARK(Repaint)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ThroughStl)->Arg(500)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
