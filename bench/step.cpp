// Reading and faceting the STEP and IGES samples, against OpenCASCADE's reader and mesher; and how the faceting grows
// with the holes of a plate. Times are processor time, that of the translator's program included.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "Interfaces/cadfiles.h"
#include "Interfaces/readers.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/host.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/nurbs/faces.h"
#include "kits/nlib/splines.h"
#include "step/reference.h"

namespace {

// Goes to both readers, as the triangle counts can be compared only at the same tolerance.
constexpr double kTolerance = 0.01;

// User and system time together. For RUSAGE_CHILDREN the system counts only children that have
// ended and been waited for.
double ProcessorSeconds(int who) {
  rusage used{};
  getrusage(who, &used);
  return used.ru_utime.tv_sec + used.ru_stime.tv_sec + (used.ru_utime.tv_usec + used.ru_stime.tv_usec) * 1e-6;
}

// The work must therefore wait for any program that it starts, or that program's time is missing.
// If this process goes from 2.0 to 2.3 seconds and its children from 0.5 to 1.5, the result is
// 1.3.
template <class Work>
double SecondsOf(Work &&work) {
  const double before = ProcessorSeconds(RUSAGE_SELF) + ProcessorSeconds(RUSAGE_CHILDREN);
  work();
  return ProcessorSeconds(RUSAGE_SELF) + ProcessorSeconds(RUSAGE_CHILDREN) - before;
}

int TrianglesOf(const HWImport &import) {
  int count = 0;
  for (const Owned<Mesh> &mesh : import.surfaces->meshes) count += mesh->triangles.size();
  return count;
}

// Both ratios must stay below 1.5.
void AllSamples(benchmark::State &state) {
  const std::vector<CadSample> samples = CadSamples();
  if (samples.empty()) return state.SkipWithError("the sample files are not here");
  // Summed over all samples before dividing, so a large sample weighs more in the ratios than a
  // small one.
  double ours = 0, reference = 0, triangles = 0, referenceTriangles = 0;
  for (auto _ : state) {
    for (const CadSample &sample : samples) {
      // Declared outside the timed work, so that freeing the part isn't counted as reading.
      CadPart part;
      Status status = Status::Ok;
      ours += SecondsOf([&] { status = ReadCadPart(sample.path, kTolerance, part); });
      if (status != Status::Ok) return state.SkipWithError("a sample can't be read");
      reference +=
          SecondsOf([&] { ReadAndMeshByReference(sample.path, bs_HasExtension(sample.path, ".igs"), kTolerance); });
      triangles += TrianglesOf(part);
      referenceTriangles += sample.referenceTriangles;
    }
    state.SetIterationTime(ours);
  }
  state.counters["time ratio"] = ours / reference;
  state.counters["triangle ratio"] = triangles / referenceTriangles;
}
// One iteration only, because the sums run on from one to the next and the manual time is the sum
// so far. Manual time also keeps the reference reader out of the row's time.
BENCHMARK(AllSamples)->Iterations(1)->UseManualTime()->Unit(benchmark::kSecond);

// "deaf" is the longest time, in seconds, for which a cancel would have had to wait.
void RebuildAndFacet(benchmark::State &state, Owned<NurbsFace> (*make)(Random &, int)) {
  bs_SetUnitTolerances(true);
  double lastPoll = 0, deaf = 0;
  // Measures the gaps between polls: the exchange stores this poll's time and returns the last
  // one's. Polls at 1.0, 1.2 and 1.9 seconds leave deaf at 0.7. The function holds references to
  // locals, so it must be replaced before they go.
  host_Table().pumpMessages = [&] {
    const double now = ProcessorSeconds(RUSAGE_SELF);
    deaf = std::max(deaf, now - std::exchange(lastPoll, now));
  };
  for (auto _ : state) {
    state.PauseTiming();
    Random random(1);
    HWImport import{geom_Create(true, GeomSource::Built), nullptr, {{}}};
    geom_AddFace(make(random, int(state.range(0))), *import.surfaces);
    const Abortable busy;
    // Set last before the work, so that making the face doesn't count as a gap.
    lastPoll = ProcessorSeconds(RUSAGE_SELF);
    state.ResumeTiming();
    // Faceting comes second and is skipped when the rebuilding fails.
    if (HWInterface_RebuildTrimmedFaces(kTolerance, *import.surfaces, import.surfaceAttributes) != Status::Ok ||
        HWInterface_FacetAll(kTolerance, import) != Status::Ok) {
      // No return here: the loop ends by itself after an error, and the host's function still gets
      // reset below.
      state.SkipWithError("it failed");
    }
    // One more poll closes the last gap, from the work's final poll to its end.
    appsup_PumpMessages();
    state.counters["triangles"] = TrianglesOf(import);
  }
  host_Table().pumpMessages = [] {};
  state.counters["deaf"] = deaf;
  state.SetComplexityN(state.range(0));
}

// A half circle from pole to pole, revolved, and trimmed by an outline round the whole unit square
// of its parameters. The random source is there only to match the signature that RebuildAndFacet
// takes.
Owned<NurbsFace> Ball(Random &, int radius) {
  return FaceOf(Revolved(ArcCurve({}, radius, -90, 90)), {PolygonCurve({{0, 0}, {1, 0}, {1, 1}, {0, 1}})});
}

BENCHMARK_CAPTURE(RebuildAndFacet, ball, Ball)->Arg(700)->Unit(benchmark::kMillisecond);  // near the limit of cells
BENCHMARK_CAPTURE(RebuildAndFacet, holes, PlateWithHoles)
    ->Arg(100)
    ->Arg(400)
    ->Arg(2500)
    ->Complexity()
    ->Unit(benchmark::kMillisecond);

}  // namespace
