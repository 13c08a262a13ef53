// Drawing at full size: the outlines of a million triangles, 5,000 new curves beside as many, a text that follows the
// mouse.
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "tracebench.h"

namespace {

constexpr int kAllFlatAreas = 33145, kPointGrid = 33126, kText = 33218, kUndo = 33163;

void FlatRegionsOfAMillionTriangles(benchmark::State &state) {
  const auto terraces = [](double x, double y) { return std::floor(4 * std::sin(x / 11) * std::cos(y / 14)); };
  PickRig rig;
  rig.AddSurface(MeshOf(HeightFieldSoup(100, 708, terraces)));
  for (auto _ : state) {
    rig.frame.RouteCommand(kAllFlatAreas);
    Require(rig.doc.GetCurveCount() > 0);
    state.counters["regions"] = rig.doc.GetCurveCount();
    state.PauseTiming();
    rig.frame.RouteCommand(kUndo);
    state.ResumeTiming();
  }
}
BENCHMARK(FlatRegionsOfAMillionTriangles)->Unit(benchmark::kMillisecond);

// Small circles in a grid, among others that they cross.
void NewCurvesBesideAsMany(benchmark::State &state) {
  PickRig rig;
  for (int i = 0; i < 5000; ++i) rig.AddCurve(Circle({i % 100 * 0.5, i / 100 * 0.5, 0}, 0.4));
  for (auto _ : state) {
    rig.frame.RouteCommand(kPointGrid);
    for (const char *line : {"100,50,0.4", "0", "0,0", "0.5,0.5"}) rig.Enter(line);
    rig.Look();
    Require(rig.doc.GetCurveCount() == 10'000);
    state.PauseTiming();
    rig.frame.RouteCommand(kUndo);
    state.ResumeTiming();
  }
}
BENCHMARK(NewCurvesBesideAsMany)->Unit(benchmark::kMillisecond);

// Of 2,100 contours, at each move of the mouse.
void TextFollowsTheMouse(benchmark::State &state) {
  PickRig rig({1600, 1000});
  rig.frame.RouteCommand(kText);
  rig.Enter(QString("8").repeated(700));
  double x = 0;
  for (auto _ : state) {
    rig.Hover(rig.view.WindowToViewPoint({x += 0.1, 0, 0}));
    rig.Look();
  }
}
BENCHMARK(TextFollowsTheMouse)->Unit(benchmark::kMillisecond);

}  // namespace
