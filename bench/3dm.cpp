// Reading 3DM files, up to finished meshes: one mesh beside the same as binary STL; many breps; a table that is
// skipped.
#include <benchmark/benchmark.h>

#include "Interfaces/3dmfiles.h"
#include "Interfaces/STLInterface.h"
#include "Interfaces/readers.h"
#include "cfiles/mesh/meshstl.h"
#include "support/files.h"

namespace {

// The grid has 708 x 708 vertices one unit apart, so 707 x 707 = 499,849 quads, or 999,698
// triangles.
std::string WriteHills() {
  constexpr int kSide = 708;  // a million triangles
  Writer3dm::Points vertices;
  std::vector<std::array<int, 4>> faces;
  for (int i = 0; i < kSide * kSide; ++i) {
    const double x = i % kSide, y = i / kSide;
    vertices.push_back({x, y, 9 * std::sin(x / 20) * std::cos(y / 30)});
    // A vertex with a neighbour to its left and one in the row before closes the quad between
    // them, so a face names only vertices already in the list. The first is i = 709, with corners
    // 0, 1, 709 and 708, in order around the quad.
    if (x > 0 && y > 0) faces.push_back({i - kSide - 1, i - kSide, i, i - 1});
  }
  Writer3dm file{70};
  file.Add(file.Mesh(vertices, faces));
  return WriteTempFile("hills.3dm", file.File());
}

void Measure(benchmark::State &state, const std::string &path) {
  for (auto _ : state) {
    // A new part for each pass, so that nothing read before is still there. The file was written
    // before the loop and is not timed.
    CadPart part;
    if (ReadCadPart(path, kDefaultCadTolerance, part) != Status::Ok) return state.SkipWithError("not read");
  }
}

void OneMesh(benchmark::State &state) { Measure(state, WriteHills()); }

void TheSameAsStl(benchmark::State &state) {
  CadPart part;
  const std::string path = TempPath("hills.stl");
  // The STL is written from what the 3DM file gave, so both benchmarks read the same surface.
  if (ReadCadPart(WriteHills(), 1, part) != Status::Ok || geom_WriteStlBinary(path, *part.surfaces) != Status::Ok)
    return;
  for (auto _ : state) {
    Owned<Geom> geom;
    if (STLInterface_Read(path, geom) != Status::Ok) return state.SkipWithError("not read");
  }
}

void Breps(benchmark::State &state) {
  Writer3dm file{70};
  for (double x = 0; x < state.range(0); ++x) {
    // A unit square with a full circle of radius 0.4 about its middle: for x = 2 it spans 2 to 3,
    // with the centre at 2.5.
    file.Add(file.Brep(file.Plane({x, 0}, {x + 1, 1}), {{file.Arc({x + 0.5, 0.5}, 0.4, 0, 2 * M_PI), 3, 7}}));
  }
  Measure(state, WriteTempFile("discs.3dm", file.File()));
}

void BesidePictures(benchmark::State &state) {
  Writer3dm file{70};
  // The table takes 200 << 20 = 209,715,200 bytes beside a single point, so the time is almost
  // wholly that of getting past it.
  file.otherTable = file.Chunk(0x20008090, std::string(200 << 20, 'x'));
  file.Add(file.Point({}));
  Measure(state, WriteTempFile("pictures.3dm", file.File()));
}

BENCHMARK(OneMesh)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(TheSameAsStl)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(Breps)->Arg(100)->Arg(1000)->Arg(10'000)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(BesidePictures)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
