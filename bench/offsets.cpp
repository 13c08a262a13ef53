// Offsets of a wavy pocket, in processor time.
//
//   AllOffsets        1 mm apart until it is empty; `share` is of the time that Clipper takes to make each from the
//   wall Growth            the same for a wall alone; `growth` is over the row for 1,000 points, `bytes` the peak for
//   each point Patterns          lines, offsets and facing passes
#include <benchmark/benchmark.h>

#include <ctime>
#include <polyclipping/clipper.hpp>

#include "VRONI/distances.h"
#include "VRONI/vor.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/trace/TraceEdit.h"
#include "support/heap.h"

namespace {

constexpr double kTolerance = 0.005;

// Counts the processor time of the whole process, not the time on the wall.
template <class Work>
double ProcessorSeconds(Work &&work) {
  const std::clock_t start = std::clock();
  work();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Gives their number.
int MakeAllOffsets(const TraceList &pocket) {
  // Drops the diagrams that are kept, so that each call pays for building its own and not just for
  // the offsets.
  vor_FreeDiagrams();
  // The diagram is only borrowed, and the next vor_FreeDiagrams ends its use.
  const VorDiagram *diagram = nullptr;
  if (vor_GetDiagram(kTolerance, 60, trace_TracesOf(pocket), {}, diagram) != Status::Ok) return 0;
  // No upper limit is needed, because a pocket runs out of room as the distance grows. If 40 still
  // gives curves and 41 gives none, the result is 40. A failure gives 0.
  for (int distance = 1;; ++distance) {
    VorLoops loops;
    if (vor_FindLoops(*diagram, distance, loops) != Status::Ok) return 0;
    TraceList offsets;
    for (const VorLoop &loop : loops) {
      if (vor_ClassifyLoop(*diagram, loop).inFirst)
        vor_LoopToTraces(*diagram, loop, distance, VorSide::Both, 0, offsets);
    }
    if (offsets.empty()) return distance - 1;
  }
}

// Makes the same series with Clipper. The polygons are added once, and each Execute offsets those
// originals, not the result of the previous distance.
int ClipAllOffsets(const TraceList &pocket) {
  // Clipper works on integers, so a millimetre becomes 1,000,000 units and the tolerance of 0.005
  // becomes 5,000.
  constexpr double kScale = 1e6;
  ClipperLib::Paths paths;
  for (const TraceListNode &node : pocket) {
    ClipperLib::Path &path = paths.emplace_back();
    for (const Vec3 &p : Positions(*node.trace))
      path.emplace_back(std::llround(p.x * kScale), std::llround(p.y * kScale));
  }
  // The first argument is the miter limit, which round joins do not use; the second is how far the
  // chords may stray from a round corner.
  ClipperLib::ClipperOffset offsetter(2, kTolerance * kScale);
  offsetter.AddPaths(paths, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
  for (int distance = 1;; ++distance) {
    ClipperLib::Paths offsets;
    // A negative distance shrinks closed polygons.
    offsetter.Execute(offsets, -distance * kScale);
    if (offsets.empty()) return distance - 1;
  }
}

void AllOffsets(benchmark::State &state) {
  const TraceList pocket = WavyPocket(2000);
  // Both start at the largest double, so that the first measurement replaces them and the least of
  // the runs remains.
  double ours = DBL_MAX, theirs = DBL_MAX;
  int count = 0;
  for (auto _ : state) ours = std::min(ours, ProcessorSeconds([&] { count = MakeAllOffsets(pocket); }));
  // Clipper runs after the timed loop, so its time enters the share but not the row's own time.
  for (int i = 0; i < 3; ++i) {
    theirs = std::min(theirs, ProcessorSeconds([&] {
                        // The share means something only if both make equally many offsets, so a
                        // different number fails the row.
                        if (ClipAllOffsets(pocket) != count) state.SkipWithError("Clipper makes another number");
                      }));
  }
  state.counters["offsets"] = count;
  // Below 1 when the diagram is the faster: 0.25 is a quarter of Clipper's time.
  state.counters["share"] = ours / theirs;
}
BENCHMARK(AllOffsets)->Unit(benchmark::kMillisecond);

void Growth(benchmark::State &state) {
  // Static, because it carries the result of the row for 1,000 points over to the later rows. That
  // row has to run first.
  static double fastestOfFew = 0;
  const int points = static_cast<int>(state.range(0));
  const TraceList pocket = WavyPocket(points, false);
  double fastest = DBL_MAX;
  // Freed before the watch starts, so that diagrams left by an earlier benchmark do not enter the
  // count.
  vor_FreeDiagrams();
  const HeapWatch heap;
  for (auto _ : state) fastest = std::min(fastest, ProcessorSeconds([&] { MakeAllOffsets(pocket); }));
  if (points == 1000) fastestOfFew = fastest;
  state.counters["growth"] = fastest / fastestOfFew;
  state.counters["bytes"] = double(heap.PeakBytes()) / points;
}
BENCHMARK(Growth)->Arg(1000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// The figure and the pattern come in as plain functions, so one body serves all the rows below.
// The nest is built once, before the loop.
void Pattern(benchmark::State &state, Status (*make)(const PatternValues &, NestTree &), TraceList (*border)(),
             PatternValues values) {
  TraceList curves = border();
  NestTree tree = tah_NestOf(curves);
  values.tolerance = kTolerance;
  values.cleanup = true;
  for (auto _ : state) {
    // Without this, later iterations could find the diagram of the first one and would measure
    // less work.
    vor_FreeDiagrams();
    if (make(values, tree) != Status::Ok) state.SkipWithError("failed");
  }
}

// Fits the pocket pattern, which takes the radius as an argument of its own, to the signature that
// Pattern calls.
Status Offsets(const PatternValues &values, NestTree &tree) {
  return tahcutpat_LinkedPocketPattern(values, values.radius, tree);
}

TraceList FineWall() { return WavyPocket(50'000, false); }
TraceList Wall() { return WavyPocket(2000, false); }

TraceList FaceWithBosses() {
  TraceList face = ListOf(Rectangle({}, {500, 300, 0}));
  // Marks the points of the outer rectangle alone, which is why it comes before the bosses are
  // appended.
  trace_SetPointFlags(kPointClass2, *face.head->trace);
  // Ten columns by five rows: boss 13 is in column 3 and row 1, so its centre is at 25 + 150 = 175
  // and 30 + 60 = 90. With a radius of 8 they stay clear of each other and of the edge.
  for (int i = 0; i < 50; ++i) trace_AppendToList(Circle({25.0 + 50 * (i % 10), 30.0 + 60 * (i / 10), 0}, 8), face);
  return face;
}

BENCHMARK_CAPTURE(Pattern, 500 lines, tahcutpat_ZigzagPattern, FineWall, {.stepover = 0.23})
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Pattern, 40 offsets, Offsets, Wall, {.stepover = 1, .radius = 1})->Unit(benchmark::kMillisecond);
// The stepover is still 1, but discs of radius 0.6 on neighbouring passes overlap by only 0.2,
// against 1 in the row above.
BENCHMARK_CAPTURE(Pattern, 40 offsets with spurs, Offsets, Wall, {.stepover = 1, .radius = 0.6})
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Pattern, 50 bosses, tahcutpat_FacingPattern, FaceWithBosses, {.stepover = 5, .radius = 5})
    ->Unit(benchmark::kMillisecond);

}  // namespace
