// Reading drawings, up to finished curves: the lines of a text DXF, beside as many in a region file; many inserts.
#include <benchmark/benchmark.h>

#include "Interfaces/drawing/DwgImporter.h"
#include "Interfaces/drawingfiles.h"
#include "cfiles/trace/RegionFile.h"
#include "support/files.h"
#include "support/heap.h"
#include "support/random.h"

namespace {

// The seed is fixed, so equal counts give equal lines, and the DXF and region file benchmarks work
// on the same drawing. A count of zero gives an empty block.
OdDbBlockTableRecord Lines(int count) {
  Random random(1);
  OdDbBlockTableRecord block;
  while (count-- > 0) block.entities.push_back({OdDbLine{random.Point(1000), random.Point(1000)}});
  return block;
}

std::string DxfOfLines(int count) { return WriteTempFile("lines.dxf", DxfOf({.modelSpace = Lines(count)})); }

void Measure(benchmark::State &state, const std::string &path) {
  for (auto _ : state) {
    // The watch starts before the importer exists, so the peak includes all that the importer
    // allocates.
    const HeapWatch heap;
    DwgImporter drawing;
    if (drawing.ReadFile(path) != Status::Ok) return state.SkipWithError("not read");
    // Divided by the number of curves that came out, not of entities in the file: for inserts,
    // each copy of a line counts.
    state.counters["bytes a line"] = heap.PeakBytes() / drawing.curveAttributes.size();
  }
}

void LinesOfADxf(benchmark::State &state) { Measure(state, DxfOfLines(state.range(0))); }

// The region file is made from the curves that the importer got out of the DXF. Both steps come
// before the loop, so only reading the region file is timed.
void LinesOfARegionFile(benchmark::State &state) {
  const std::string path = TempPath("lines.mrg");
  DwgImporter drawing;
  if (drawing.ReadFile(DxfOfLines(state.range(0))) != Status::Ok ||
      trace_WriteRegionFile(path, drawing.curves->traces) != Status::Ok) {
    return state.SkipWithError("not written");
  }
  for (auto _ : state) {
    TraceList curves;
    if (int duplicates = 0; trace_ReadRegionFile(path, curves, duplicates) != Status::Ok)
      return state.SkipWithError("not read");
  }
}

// One block of 1,000 lines is inserted 1,000 times, each time one unit further along x, so a small
// file unfolds into a million lines.
void Inserts(benchmark::State &state) {
  OdDbDatabase drawing{.blocks = {Lines(1000)}};
  for (double x = 0; x < 1000; ++x) drawing.modelSpace.entities.push_back({OdDbBlockReference{0, {x, 0}}});
  Measure(state, WriteTempFile("inserts.dxf", DxfOf(drawing)));
}

// Each count is four times the one before, so reading in linear time shows as four times the time
// from row to row.
BENCHMARK(LinesOfADxf)->Arg(100'000)->Arg(400'000)->Arg(1'600'000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(LinesOfARegionFile)->Arg(100'000)->Arg(400'000)->Arg(1'600'000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Inserts)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
