// From a binary STL file to the answers of the grid, on parts of 100 mm with a ball of radius 3. The counters are
// seconds of processor time for each step, and the most bytes a triangle that were held at any moment.
//
// The largest size needs 2 GB: --benchmark_filter=/250000 runs only the smallest.
#include <assimp/postprocess.h>
#include <assimp/scene.h>
#include <benchmark/benchmark.h>

#include <assimp/Importer.hpp>
#include <cstdio>
#include <ctime>

#include "Interfaces/STLInterface.h"
#include "cfiles/mesh/GRID.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools.h"
#include "support/files.h"
#include "support/heap.h"

namespace {

// The noise is a thousandth of the tolerance, so the plane is flat as far as the offsetting is
// concerned, though its triangles are not exactly coplanar.
constexpr double kPartSize = 100, kNoise = 1e-5, kTolerance = 0.01;
constexpr int kQueries = 100'000;

using MakeSoup = Soup (*)(int triangles);

// Half the part size is the radius, which makes the sphere 100 across.
Soup Sphere(int triangles) { return SphereSoup(kPartSize / 2, triangles); }
Soup Fan(int triangles) { return FanSoup(kPartSize / 2, 1, triangles); }

// The count is met only roughly, because the field is square: 250,000 triangles ask for
// sqrt(125,000) = 353.6, so 354 cells a side, and at two triangles a cell that makes 250,632.
Soup NoisyPlane(int triangles) {
  Random random(1);
  return HeightFieldSoup(kPartSize, std::lround(std::sqrt(triangles / 2)),
                         [&](double, double) { return random.Real(-kNoise, kNoise); });
}

// Once a step has failed the later ones do nothing, because they dereference the geometry and the
// grid that the earlier ones were to make.
template <class Work>
void Step(benchmark::State &state, const char *name, Work &&work) {
  if (state.error_occurred()) return;
  const std::clock_t start = std::clock();
  if (work() != Status::Ok) state.SkipWithError(name);
  // Counters are kept sorted by name, so the digit at the front of each name keeps the steps in
  // their order.
  state.counters[name] = double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Gives the mean number of hits, so that a faster grid that finds something else shows up beside
// the time.
double HitsOfAQuery(const BoundingBox &box, Grid &grid) {
  Random random(2);
  ElemArray<GridHit> hits;
  double total = 0;
  for (int query = 0; query < kQueries; ++query) {
    // The start is anywhere over the box, at Z 0. The segment runs from there for a length of 1 in
    // the XY plane.
    const Vec3 from{random.Real(box.min.x, box.max.x), random.Real(box.min.y, box.max.y), 0};
    // Emptied before each query, so that the size added below belongs to that query alone; the
    // array itself is reused.
    array_Clear(hits);
    GRID_CollectNearSegment(GridLists::Offsets, from, from + UnitOrZero(InXY(random.Direction())), grid, hits);
    total += hits.size();
  }
  return total / kQueries;
}

void FileToQueries(benchmark::State &state, MakeSoup make) {
  // The file is made once, before the loop, so neither the figure nor the writing of it is timed.
  const std::string path = WriteTempFile("part.stl", BinaryStlOf(make(state.range(0))));
  const Owned<MillToolRecord> tool = ParseTool("ball:6");
  for (auto _ : state) {
    // Declared ahead of the geometry and the grid, so that the peak takes in all four steps.
    const HeapWatch heap;
    Owned<Geom> geom;
    Owned<Grid> grid;
    Step(state, "1_read", [&] { return STLInterface_ReadBinary(path, geom); });
    Step(state, "2_offsets", [&] {
      // The offsets are stored in the mesh they are made from, which is where the grid step finds
      // them through the geometry.
      Mesh &mesh = *geom->meshes.front();
      return MOFF_OffsetMesh(kTolerance, *tool, mesh, mesh.offsets);
    });
    Step(state, "3_grid", [&] { return GRID_Update(GridLists::Offsets, *geom, geom->box, tool->radius, grid); });
    Step(state, "4_queries", [&] {
      state.counters["hits"] = HitsOfAQuery(geom->box, *grid);
      return Status::Ok;
    });
    // Divided by the number asked for, which for the plane differs a little from the number made.
    state.counters["peak_bytes"] = double(heap.PeakBytes()) / state.range(0);
  }
  std::remove(path.c_str());
}

// The yardstick for the first step: another library loads the file and joins identical vertices.
void AssimpRead(benchmark::State &state, MakeSoup make) {
  const std::string path = WriteTempFile("part.stl", BinaryStlOf(make(state.range(0))));
  Assimp::Importer importer;
  for (auto _ : state) {
    // The importer owns the scene it has read and frees it at the next read, so nothing is
    // released here.
    if (!importer.ReadFile(path, aiProcess_JoinIdenticalVertices)) state.SkipWithError(importer.GetErrorString());
  }
  std::remove(path.c_str());
}

// Starts from triangles in memory, so that the finishing is measured without reading a file.
void FinishLooseTriangles(benchmark::State &state, MakeSoup make) {
  const Soup soup = make(state.range(0));
  for (auto _ : state) {
    const HeapWatch heap;
    FinishedMeshOf(soup);
    state.counters["peak_bytes"] = double(heap.PeakBytes()) / state.range(0);
  }
}

// One iteration is enough for steps that take this long, and the counters, which each iteration
// overwrites, then belong to the run that was timed.
void Once(benchmark::internal::Benchmark *benchmark) { benchmark->Iterations(1)->Unit(benchmark::kMillisecond); }
void AllSizes(benchmark::internal::Benchmark *b) { b->Apply(Once)->Arg(250'000)->Arg(1'000'000)->Arg(4'000'000); }

BENCHMARK_CAPTURE(FileToQueries, sphere, Sphere)->Apply(AllSizes);
BENCHMARK_CAPTURE(FileToQueries, plane, NoisyPlane)->Apply(AllSizes);
BENCHMARK_CAPTURE(AssimpRead, sphere, Sphere)->Apply(AllSizes);
BENCHMARK_CAPTURE(AssimpRead, plane, NoisyPlane)->Apply(AllSizes);
BENCHMARK_CAPTURE(FinishLooseTriangles, plane, NoisyPlane)->Apply(Once)->Arg(1'000'000);
BENCHMARK_CAPTURE(FinishLooseTriangles, fan, Fan)->Apply(Once)->Arg(50'000);

}  // namespace
