/*
 * Measures how the work on closed curves grows with the number of elements, for lines and for
 * arcs. A few makers build figures whose size stays the same: a boundary with curls, a grid of
 * overlapping diamonds, a plate with islands, and diamonds inside each other. Each benchmark hands
 * a maker and the work to TimeGrowth. Most of the work ends in a Require on a count that is known
 * from how the figure was made, so a fast but wrong result does not pass.
 */
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/regionjobs.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "cfiles/trace/regions/TraceSurroundings.h"
#include "cfiles/trace/regions/tracenest.h"
#include "tracebench.h"

namespace {

// Used for each element when arcs are wanted; a bulge of 0 makes a straight line.
constexpr double kBulge = 0.1;

// The figures keep their size and shape; only their details get more.

// Round, with a small loop for every ten elements.
Owned<Trace> CurlyBoundary(int elements, bool arcs) {
  // One curl in units of the element angle: x runs along the circle and y goes inwards. The path
  // from (2, 0) to (6, 2) is crossed by the one from (4, 2) to (8, 0) at (5, 1.5), and this closes
  // the loop.
  constexpr Vec3 kCurl[] = {{0, 0}, {1, 0.2}, {2, 0}, {6, 2}, {6, 4}, {5, 5}, {4, 4}, {4, 2}, {8, 0}, {9, 0.2}};
  const double unit = kTwoPi / elements;
  const auto at = [&](int i) {
    // For i = 23 this is the fourth point, {6, 2}, of the third curl: angle 20 + 6 = 26 units,
    // radius reduced by 2 units. At i = elements the index wraps round, and for a multiple of ten
    // the last point falls on the first.
    const Vec3 local = kCurl[i % 10];
    return cvArc_PointAtAngle(cvArc_Circle({}, kSize * (1 - local.y * unit)),
                              (i % elements / 10 * 10 + local.x) * unit);
  };
  Owned<Trace> boundary = Polyline({at(0)});
  for (int i = 1; i <= elements; ++i) AppendElement(*boundary, at(i), arcs ? kBulge : 0);
  return boundary;
}

// Four elements.
Owned<Trace> Diamond(const Vec3 &centre, double radius, bool arcs) {
  Owned<Trace> diamond = Polyline({centre + kAxisX * radius});
  // Counterclockwise from the corner on +X and back to it, so the trace is closed.
  for (const Vec3 &corner : {kAxisY, -kAxisX, -kAxisY, kAxisX}) {
    AppendElement(*diamond, centre + corner * radius, arcs ? kBulge : 0);
  }
  return diamond;
}

// Calls add(centre, spacing) for that many places of a square grid.
template <class Add>
void FillGrid(int count, Add &&add) {
  // Rounded up, so the last rows may stay short or empty: 10 places get 4 columns and fill 4, 4
  // and 2.
  const int columns = static_cast<int>(std::ceil(std::sqrt(count)));
  const double spacing = kSize / columns;
  // The centres lie in the middle of their cells, between 0 and kSize: with 4 columns, i = 5 is at
  // 1.5 by 1.5 spacings.
  for (int i = 0; i < count; ++i) add(Vec3{i % columns + 0.5, i / columns + 0.5} * spacing, spacing);
}

TraceList OverlappingLoops(int elements, bool arcs) {
  TraceList list;
  // A radius of 0.6 spacings makes each diamond 1.2 wide, so it overlaps the neighbours beside,
  // above and below it, but straight-sided ones do not reach those on the diagonal.
  FillGrid(elements / 4,
           [&](const Vec3 &at, double spacing) { trace_AppendToList(Diamond(at, 0.6 * spacing, arcs), list); });
  return Moved(list, OddFrame());
}

// Half the elements are those of the outer boundary; the others are islands with a loop in each.
TraceList PlateWithIslands(int elements, bool arcs) {
  TraceList list = ListOf(CurlyBoundary(elements / 2, arcs));
  // Two diamonds of four elements at each place: elements / 16 * 8 is the other half.
  FillGrid(elements / 16, [&](const Vec3 &at, double spacing) {
    for (const double radius : {0.4, 0.2}) {
      // Moves the grid to be centred on the origin like the boundary. Its corners are then 0.71
      // kSize away, well inside. A radius of 0.4 spacings keeps the islands apart.
      trace_AppendToList(Diamond(at - Vec3{kSize, kSize} / 2, radius * spacing, arcs), list);
    }
  });
  return Moved(list, OddFrame());
}

TraceList LoopsWithinLoops(int elements, bool arcs) {
  TraceList list;
  // The radii grow in equal steps up to kSize, so each diamond lies within the next and the nest
  // is as deep as it has curves.
  for (int i = 4; i <= elements; i += 4) trace_AppendToList(Diamond({}, kSize * i / elements, arcs), list);
  return Moved(list, OddFrame());
}

void ResolveLoops(benchmark::State &state) {
  const auto make = [](int elements, bool arcs) { return std::pair(CurlyBoundary(elements, arcs), TraceList()); };
  TimeGrowth(state, make, [](std::pair<Owned<Trace>, TraceList> &job) {
    // Counted first, because resolving changes the boundary. Each curl comes off as a loop of its
    // own, and the rest of the boundary is one more.
    const int curls = trace_CountElements(*job.first) / 10;
    trace_ResolveSelfIntersections(0.001, job.first, job.second);
    Require(bslist_Count(job.second) == curls + 1);
  });
}
BENCHMARK(ResolveLoops)->Apply(LinesAndArcs);

void CutAtCrossings(benchmark::State &state) {
  TimeGrowth(state, OverlappingLoops, [](TraceList &list) {
    const int loops = bslist_Count(list);
    // An inner diamond meets four neighbours at two points each, which cuts it into 8 pieces.
    // Those at the border have fewer, so the average stays a little under 8.
    Require(trace_SplitListAtMutualCrossings(list) == Status::Ok && bslist_Count(list) > 7 * loops);
  });
}
BENCHMARK(CutAtCrossings)->Apply(LinesAndArcs);

// The figure is a template argument, so that each one gets a benchmark with its own name.
template <auto Figure>
void Nest(benchmark::State &state) {
  TimeGrowth(state, Figure, [](TraceList &list) {
    NestTree tree;
    tracenest_MakeNodes(list, tree);
    tracenest_BuildTree(tree);
    // In both figures one curve encloses all the others, so there has to be a single root.
    Require(bslist_Count(tree) == 1);
  });
}
BENCHMARK(Nest<PlateWithIslands>)->Apply(LinesAndArcs);
BENCHMARK(Nest<LoopsWithinLoops>)->Apply(LinesAndArcs);

void Surround(benchmark::State &state) {
  TimeGrowth(state, PlateWithIslands, [](const TraceList &list) {
    const std::vector<SurroundedCurve> nest = trace_FindSurroundings(trace_TracesOf(list));
    // Only the outer boundary has nothing around it, which is marked by -1; other values are
    // indices into the same vector.
    Require(std::ranges::count(nest, -1, &SurroundedCurve::around) == 1);
    for (const SurroundedCurve &curve : nest) {
      if (curve.around >= 0) benchmark::DoNotOptimize(trace_AreConcentric(curve.circle, nest[curve.around].circle));
    }
  });
}
BENCHMARK(Surround)->Apply(LinesAndArcs);

// Each piece is a chain of its own.
void Chains(benchmark::State &state) {
  TimeGrowth(state, OverlappingLoops, [](TraceList &list) { tracegraph_ResolveCrossings(0.01, list); });
}
BENCHMARK(Chains)->Apply(LinesOnly);

// Preparing, nesting, clipping and linking in one, with about three passes over each island.
void ZigzagPlate(benchmark::State &state) {
  // The number of elements travels with the figure because the distance between the passes depends
  // on it.
  const auto make = [](int elements, bool arcs) { return std::pair(PlateWithIslands(elements, arcs), elements); };
  TimeGrowth(state, make, [](std::pair<TraceList, int> &job) {
    // With 1600 elements there are 100 islands, 0.1 kSize apart and 0.08 kSize wide. The passes
    // are kSize / 40 = 0.025 kSize apart, so about three cross each island.
    Require(ZigzagAll(kSize / std::sqrt(job.second), AxesAtDegrees(10), job.first) == Status::Ok);
  });
}
BENCHMARK(ZigzagPlate)->Apply(LinesAndArcs);

}  // namespace
