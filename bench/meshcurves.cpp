// From meshes to curves and back: edge chains, arc fitting, the quadtree and ear clipping.
#include "cfiles/mesh/meshcurves.h"

#include <numeric>

#include "cfiles/mesh/QTREE.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/mesh/tess.h"
#include "cfiles/trace/TRACEArcFit.h"
#include "cfiles/trace/figures.h"
#include "tracebench.h"

namespace {

// The disc is flat, so its whole rim has to come out as a single closed outline. That makes one
// chain as long as the number of elements.
void ChainEdges(benchmark::State &state) {
  const auto make = [](int elements, bool) { return MeshOf(FanSoup(kSize, 0, elements)); };
  TimeGrowth(state, make, [](const Owned<Mesh> &disc) {
    TraceList outlines;
    mesh_ExtractFlatAreaBoundaries(nullptr, *disc, outlines);
    Require(bslist_Count(outlines) == 1);
  });
}
BENCHMARK(ChainEdges)->Apply(LinesOnly);

void FitOneArc(benchmark::State &state) {
  // The sweep is 5 in all, whatever the number of elements, so more elements only put the points
  // closer together on the same arc of radius 100.
  const auto make = [](int elements, bool) {
    Owned<Trace> arc = ring_Create<TracePoint>();
    for (int i = 0; i <= elements; ++i) trace_AppendPoint(*arc, bs_RotateVector({100, 0}, kAxisZ, 5.0 * i / elements));
    return arc;
  };
  TimeGrowth(state, make, [](const Owned<Trace> &arc) {
    TRACEArcFit_FitTrace({.tolerance = 0.01, .minArcLength = 0.02}, *arc);
    // However many points went in, the fitted trace has to be down to three.
    Require(ring_Count(*arc) == 3);
  });
}
BENCHMARK(FitOneArc)->Apply(LinesOnly);

// A plate with 50 holes, whose radius is that part of its width.
void SubdivideAroundHoles(benchmark::State &state) {
  // The seed is fixed, so each combination of arguments gets the same hole centres and differs
  // only in radius and limit.
  Random dice(1);
  TraceList holes;
  for (int i = 0; i < 50; ++i)
    trace_AppendToList(Circle(InXY(dice.Point(0.45 * kSize)), kSize / state.range(1)), holes);
  for (auto _ : state) {
    // A square about the origin, kSize wide. Each iteration needs a new root, because refining and
    // subdividing change it.
    const Owned<QuadCell> root = QTREE_CreateRoot({{-kSize / 2, -kSize / 2}, {kSize / 2, kSize / 2}});
    QuadCells leaves;
    // The order matters: the cells are refined around the holes, then subdivided to the limit, and
    // the leaves are gathered last. The first failure stops the chain.
    Require(QTREE_RefineForTraces(*root, holes) == Status::Ok &&
            QTREE_Subdivide(*root, static_cast<int>(state.range(0))) == Status::Ok &&
            QTREE_GetLeaves(*root, leaves) == Status::Ok);
    state.counters["leaves"] = leaves.size();
  }
}
// Four rows: the limits 1 and 2, each with holes of a hundredth and of a thousandth of the width.
BENCHMARK(SubdivideAroundHoles)
    ->ArgNames({"limit", "part"})
    ->ArgsProduct({{1, 2}, {100, 1000}})
    ->Unit(benchmark::kMillisecond);

void TriangulateStar(benchmark::State &state) {
  Random dice(1);
  ElemArray<Vec3> points;
  ElemArray<std::int32_t> polygon;
  points.elements = Positions(*RandomLoop(dice, static_cast<int>(state.range(0)), {}, kSize, 0));
  polygon.elements.resize(state.range(0));
  // The polygon takes the points in their own order, 0, 1, 2 and so on.
  std::iota(polygon.begin(), polygon.end(), 0);
  // Kept outside the loop, so that later iterations are handed the work area of the one before. A
  // simple polygon of n corners gives n - 2 triangles, so 200 corners have to give 198.
  Owned<TessWork> work;
  for (auto _ : state)
    Require(tess_Triangulate(points, polygon, work) == Status::Ok && work->realCount == polygon.size() - 2);
}
BENCHMARK(TriangulateStar)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace
