/*
 * Times how work on traces grows with the number of their elements: finding self-crossings,
 * joining, classifying points, reading regions and simplifying. Each benchmark gives TimeGrowth a
 * maker, which takes a count and whether to use arcs, and the work for what it made. Where the
 * right answer is known, the work also checks it with Require, so a fast but wrong result stops
 * the run. The makers share one random source, so an input depends on what was made before it.
 */
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "tracebench.h"

namespace {

// Goes on from run to run: a processor learns a small input by heart when it gets the same one again and again.
Random dice(1);

// The figures keep their size and shape; only their elements get more.

// Closed, with seven lobes.
Owned<Trace> Flower(int elements, bool arcs) {
  // Turns the lobes by a random angle, so that no two flowers have quite the same coordinates.
  const double phase = dice.Real(0, kTwoPi);
  // The remainder makes the last point equal to the first to the last bit, which closes the flower
  // without a rounding gap. The radius runs from 700 to 1300.
  const auto at = [&](int i) {
    const double angle = kTwoPi * (i % elements) / elements;
    return cvArc_PointAtAngle(cvArc_Circle({}, kSize * (1 + 0.3 * std::sin(7 * angle + phase))), angle);
  };
  Owned<Trace> flower = Polyline({at(0)});
  for (int i = 1; i <= elements; ++i) AppendElement(*flower, at(i), arcs ? 0.1 : 0);
  return flower;
}

// Passes at 45 degrees over a square, linked by lines or half circles.
Owned<Trace> Zigzag(int elements, bool arcs) {
  // Each pass brings two elements, itself and the link to the next, so the count should be even.
  const int passes = elements / 2;
  const auto at = [&](int pass, int side) {
    return bs_RotateVector({kSize * side, kSize * pass / passes}, kAxisZ, kPi / 4);
  };
  Owned<Trace> zigzag = Polyline({at(0, 0)});
  for (int pass = 0; pass < passes; ++pass) {
    // Pass 0 ends at side 1, pass 1 at side 0, and so on; each begins where the last link ended.
    const int side = 1 - pass % 2;
    trace_AppendPoint(*zigzag, at(pass, side));
    // The bulge is 0.5 at side 1 and -0.5 at side 0, which turns the half circles outwards at both
    // edges. With one sign for both, those at one edge would cut into the passes.
    AppendElement(*zigzag, at(pass + 1, side), arcs ? side - 0.5 : 0);
  }
  return zigzag;
}

// The elements of the flower, shuffled, every other one reversed.
TraceList LoosePieces(int elements, bool arcs) {
  const Owned<Trace> flower = Flower(elements, arcs);
  std::vector<TraceElement> order;
  for (const TraceElement &element : trace_Elements(*flower)) order.push_back(element);
  // Swaps each place, from the last down, with a random one at or before it.
  for (int i = elements - 1; i > 0; --i) std::swap(order[i], order[dice.Int(0, i)]);
  TraceList list;
  for (const TraceElement &e : order) {
    Owned<Trace> piece =
        arcs ? trace_MakeArc3Points(e.Start(), e.Position(1), e.End()) : Polyline({e.Start(), e.End()});
    // Goes by the place in the flower, not in the shuffled order, so neighbours run against each
    // other and joining has to turn pieces round.
    if (e.index % 2) ring_Reverse(*piece);
    trace_AppendToList(std::move(piece), list);
  }
  return list;
}

// The maker is a template argument so that its name appears in the benchmark's name.
template <auto Figure>
void SelfCrossings(benchmark::State &state) {
  TimeGrowth(state, Figure, [](const Owned<Trace> &trace) {
    ElemArray<TraceIntersection> records;
    trace_FindSelfIntersections(*trace, records);
    // Neither figure crosses itself, and the ends that neighbours share must not be reported
    // either.
    Require(records.empty());
  });
}
BENCHMARK(SelfCrossings<Flower>)->Apply(LinesAndArcs);
BENCHMARK(SelfCrossings<Zigzag>)->Apply(LinesAndArcs);

void Join(benchmark::State &state) {
  TimeGrowth(state, LoosePieces, [](TraceList &list) {
    // All pieces must end up in a single trace; one left over would mean a join was missed.
    Require(trace_JoinTracesInList(0.01, list) == Status::Ok && bslist_Count(list) == 1);
  });
}
BENCHMARK(Join)->Apply(LinesAndArcs);

void Classify(benchmark::State &state) {
  TimeGrowth(state, Flower, [&](const Owned<Trace> &trace) {
    const TraceClassifier classifier(*trace);
    // The number of points grows with the argument too, so a classifier that went through all
    // elements for each point would show up as quadratic. Building the classifier is part of the
    // time.
    for (int i = 0; i < state.range(0); ++i) benchmark::DoNotOptimize(classifier.Classify(dice.Point(kSize)));
  });
}
BENCHMARK(Classify)->Apply(LinesAndArcs);

void ReadRegionFile(benchmark::State &state) {
  const auto text = [](int blocks, bool arcs) {
    OutputFile file;
    file.WriteLine("VERSION 2.0");
    for (const TraceListNode &node : LoosePieces(blocks, arcs))
      Require(trace_WriteRegionBlock(file, *node.trace) == Status::Ok);
    // The empty list goes along in the job, so what is read ends up there and isn't freed within
    // the work.
    return std::pair(file.Bytes(), TraceList());
  };
  TimeGrowth(state, text, [](std::pair<std::string, TraceList> &job) {
    // Moves the text out, so a job serves for one run only.
    InputFile file(std::move(job.first));
    int duplicates = 0;
    // The pieces all differ, so a duplicate found here would be a false one.
    Require(trace_ReadRegionFile(file, job.second, duplicates) == Status::Ok && duplicates == 0);
  });
}
BENCHMARK(ReadRegionFile)->Apply(LinesAndArcs);

// Straight but for a tenth of the tolerance.
void SimplifyStraightRun(benchmark::State &state) {
  // The flag for arcs has no use here, but TimeGrowth passes it to every maker.
  const auto run = [](int elements, bool) {
    Owned<Trace> line = Polyline({{}});
    for (int i = 1; i <= elements; ++i) trace_AppendPoint(*line, kAxisX * (kSize * i / elements) + dice.Point(0.001));
    return line;
  };
  TimeGrowth(state, run, [](Owned<Trace> &trace) {
    trace_Simplify(0.01, *trace);
    // Every point is nearer to the straight line than the tolerance, so only the two ends may
    // remain.
    Require(ring_Count(*trace) == 2);
  });
}
BENCHMARK(SimplifyStraightRun)->Apply(LinesOnly);

}  // namespace
