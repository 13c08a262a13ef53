// The document, in processor time.
//
// - A batch that only opens the example takes under 0.3 s.
// - A million triangles and a million moves are saved in a quarter of the time that reading their STL takes, and opened
//   in 1.5 times that time and 300 MB.
// - Importing, selecting, saving and opening 100,000 circles takes at most 20 times as long as 10,000.
#include <benchmark/benchmark.h>

#include <ctime>

#include "CmdTargets/part/JobAsPart.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/figures.h"
#include "cppfiles/document/Desk.h"
#include "support/files.h"
#include "support/heap.h"

namespace {

template <class Work>
double SecondsOf(Work &&work) {
  const std::clock_t start = std::clock();
  if (work() != Status::Ok) throw std::runtime_error("failed");
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

Outcome OpenInBatch(const std::string &part) {
  const Outcome outcome =
      RunProgram({ProgramPath("quarrix"), "-i", WriteTempFile("job.txt", "[Job]\nPartFileName := " + part)},
                 {"XDG_CONFIG_HOME=" + TempPath("config")});
  if (outcome.exitCode != 0) throw std::runtime_error(outcome.out + outcome.err);
  return outcome;
}

void OpenTheExample(benchmark::State &state) {
  MillJob job = ReadJobFile(SourcePath("examples/mould/job.txt"));
  ComputeJob(job);
  CLumDoc doc(SetupForTests());
  CopyJobIntoPart(job, doc);
  SecondsOf([&] { return doc.SaveTo(TempPath("mould.qxp")); });
  for (auto _ : state) state.SetIterationTime(OpenInBatch("mould.qxp").cpuSeconds);
}
BENCHMARK(OpenTheExample)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void AMillionTrianglesAndMoves(benchmark::State &state) {
  const std::string stl = WriteTempFile(
      "big.stl", BinaryStlOf(HeightFieldSoup(100, 707, [](double x, double y) { return std::sin(x) * std::cos(y); })));
  std::vector<Vec3> points;
  for (int i = 0; i < 1'000'000; ++i) points.push_back({i % 1000 * 0.1, i / 1000 * 0.1, i % 77 * 0.013});
  for (auto _ : state) {
    CLumDoc doc(SetupForTests());
    const double reading = SecondsOf([&] { return doc.OpenPath(stl); });
    OperationRing operations;
    ring_Append(operations, CutThrough("Big", AddTool("ball:6", doc), points));
    doc.AppendOperations(std::move(operations));
    state.counters["STL s"] = reading;
    state.counters["save/STL"] = SecondsOf([&] { return doc.SaveTo(TempPath("big.qxp")); }) / reading;
    // The first is kept, or the second would use its pools of records.
    CLumDoc opened(SetupForTests());
    const HeapWatch heap;
    state.counters["open/STL"] = SecondsOf([&] { return opened.OpenPath(TempPath("big.qxp")); }) / reading;
    state.counters["open MB"] = heap.PeakBytes() / 1e6;
  }
}
BENCHMARK(AMillionTrianglesAndMoves)->Iterations(1)->Unit(benchmark::kMillisecond);

std::map<std::string, double> SecondsWithCircles(int count) {
  TraceList circles;
  for (int i = 0; i < count; ++i) trace_AppendToList(Circle({i % 300 * 5.0, i / 300 * 5.0, 0}, 2), circles);
  SecondsOf([&] { return trace_WriteRegionFile(TempPath("circles.mrg"), circles); });
  CLumDoc doc(SetupForTests());
  ObjectList added;
  return {{"import", SecondsOf([&] { return doc.regionMan.ImportCurves(TempPath("circles.mrg"), added); })},
          {"select", SecondsOf([&] {
             doc.database.DeselectAllCurves();
             doc.database.SelectCurves(doc.database.GetObjects(kAllCurves));
             return Status::Ok;
           })},
          {"save", SecondsOf([&] { return doc.SaveTo(TempPath("circles.qxp")); })},
          {"open", SecondsOf([&] { return doc.OpenPath(TempPath("circles.qxp")); })}};
}

// The best of several runs, which the machine's other work has disturbed least.
std::map<std::string, double> LeastSecondsWithCircles(int count) {
  std::map<std::string, double> least = SecondsWithCircles(count);
  for (int run = 0; run < 3; ++run) {
    for (const auto &[step, seconds] : SecondsWithCircles(count)) least[step] = std::min(least[step], seconds);
  }
  return least;
}

// The counters are the time for 100,000 over that for 10,000.
void Circles(benchmark::State &state) {
  for (auto _ : state) {
    const auto few = LeastSecondsWithCircles(10'000);
    for (const auto &[step, seconds] : LeastSecondsWithCircles(100'000)) state.counters[step] = seconds / few.at(step);
  }
}
BENCHMARK(Circles)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
