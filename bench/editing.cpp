// Editing curves: what a preview asks at every move of the mouse on a long curve, which has 16 ms for it, and trimming
// and extending among many others, which may take 100 ms.
#include <benchmark/benchmark.h>

#include "cfiles/cad/CADLine.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/ClosestPointFinder.h"
#include "tracebench.h"

namespace {

// Of 100,000 points.
Owned<Trace> LongCurve(bool arcs) {
  Random random;
  // The loop with arcs is asked for half as many elements, as both kinds are to have the same
  // number of points.
  return arcs ? RandomLoop(random, 50'000, {}, kSize, 1) : RandomLoop(random, 100'000, {}, kSize, 0);
}

void ClosestPoint(benchmark::State &state) {
  const Owned<Trace> curve = LongCurve(state.range(0));
  // Built once outside the loop, so only the queries are timed. FirstClosestPoint builds a finder
  // in every pass, which shows the cost of the first query on a curve.
  const ClosestPointFinder finder(*curve);
  Random random;
  for (auto _ : state) benchmark::DoNotOptimize(finder.Find(random.Point(kSize)));
}

void FirstClosestPoint(benchmark::State &state) {
  const Owned<Trace> curve = LongCurve(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(ClosestPointFinder(*curve).Find({}));
}

void FrameAtAPick(benchmark::State &state) {
  const Owned<Trace> curve = LongCurve(state.range(0));
  Random random;
  for (auto _ : state) benchmark::DoNotOptimize(CADLine_FrameAt(*curve, kAxisZ, random.Point(kSize)));
}

// The points come from a range three times as wide as for the other picks, which brings in some
// far from the curve.
void TangentFromThePoint(benchmark::State &state) {
  const Owned<Trace> curve = LongCurve(state.range(0));
  Random random;
  for (auto _ : state)
    benchmark::DoNotOptimize(CADLine_TangentFrom(random.Point(3 * kSize), *curve, TangentSide::Right));
}

// Circles and lines in rows, of which the edited one meets a hundred.
struct Drawing {
  Drawing() {
    for (int i = 0; i < 10'000; ++i) {
      // A hundred places to a row, 10 apart both ways. As 100 is even, each row alternates between
      // slanted lines at even columns and circles at odd ones.
      const Vec3 place{i % 100 * 10.0, i / 100 * 10.0, 0};
      trace_AppendToList(i % 2 ? Circle(place, 4) : Polyline({place, place + Vec3{3, 7, 0}}), list);
    }
    others = trace_TracesOf(list);
  }

  TraceList list;
  Traces others;
};

void TrimAmongTenThousand(benchmark::State &state) {
  const Drawing drawing;
  // At y = 500.5 the line crosses everything in the row at y = 500: the circles reach from 496 to
  // 504, the slanted lines from 500 to 507. The row below ends at 497.
  const Owned<Trace> line = Polyline({{-5, 500.5}, {1005, 500.5}});
  for (auto _ : state) {
    TraceList pieces;
    // The pick at x = 7 lies inside the circle around x = 10, which cuts the line at about 6.03
    // and 13.97. Taking out that stretch leaves a piece on either side, hence two.
    Require(CADTrace_Trim(drawing.others, kAxisZ, {*line, {7, 500.5}}, pieces) == Status::Ok &&
            bslist_Count(pieces) == 2);
  }
}

void ExtendAmongTenThousand(benchmark::State &state) {
  const Drawing drawing;
  // A short piece to the left of the same row. Its end at x = -4.5 is the one picked, and the
  // first curve ahead is the slanted line, met at about x = 0.21.
  const Owned<Trace> line = Polyline({{-5, 500.5}, {-4.5, 500.5}});
  for (auto _ : state) {
    Owned<Trace> extended;
    Require(CADTrace_Extend(drawing.others, kAxisZ, *line, line->back().position, extended) == Status::Ok);
  }
}

}  // namespace

BENCHMARK(ClosestPoint)->ArgName("arcs")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(FirstClosestPoint)->ArgName("arcs")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameAtAPick)->ArgName("arcs")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(TangentFromThePoint)->ArgName("arcs")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(TrimAmongTenThousand)->Unit(benchmark::kMillisecond);
BENCHMARK(ExtendAmongTenThousand)->Unit(benchmark::kMillisecond);
