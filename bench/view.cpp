// The 3D view at 1600 x 1000, with a million triangles and 100,000 moves.
//
// OpenGL in software works on several threads, so `Time` is what the user waits, and `CPU` that of all threads.
#include <benchmark/benchmark.h>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "command/base/Interaction.h"
#include "cppfiles/view/ViewRig.h"

namespace {

constexpr QSize kWindow{1600, 1000};

// Gives heights from 17 to 27. Both the finishing points and the surface take their z from here,
// so the path follows the mesh.
double Hills(double x, double y) { return 22 + 5 * std::sin(x / 11) * std::cos(y / 14); }

// The rows run to and fro: an odd row counts x down from 100, so that it starts near the end of
// the row before. With 400 moves in a row, move 399 is at x = 99.75, y = 0, and move 400 at x =
// 100.
void AddFinishing(int rows, int movesInRow, CLumDoc &doc) {
  std::vector<Vec3> points;
  for (int move = 0; move < rows * movesInRow; ++move) {
    const int row = move / movesInRow;
    const double along = 100.0 * (move % movesInRow) / movesInRow, x = row % 2 ? 100 - along : along,
                 y = 100.0 * row / rows;
    points.push_back({x, y, Hills(x, y)});
  }
  doc.SetCurrentOperation(&doc.AddOperation(CutThrough("Finish", AddTool("ball:6", doc), points)));
}

struct LargeScene : ViewRig {
  LargeScene() : ViewRig(kWindow) {
    AddFinishing(250, 400, doc);
    AddSurface(MeshOf(HeightFieldSoup(100, 708, Hills)));
    Look("large");
    // Turns once here, so that the first turned picture is made before a measured loop starts.
    Turn();
  }
  // The circles lie at height 30, above the highest hill at 27, so none of them touches the
  // surface.
  void AddCircles(int count, Random &random) {
    for (int i = 0; i < count; ++i) {
      doc.database.AddObject(doc.database.CreateCurve(Circle({random.Real(0, 100), random.Real(0, 100), 30}, 0.1)));
    }
  }
  void Turn() {
    view.MoveCamera([](CViewport &camera) { camera.RotateAboutZ(camera.GetModelSphere().centre, 1); });
    // repaint() paints before it returns. With update() the painting would wait for the event loop
    // and not be measured.
    view.repaint();
  }
};

void Turning(benchmark::State &state) {
  LargeScene scene;
  for (auto _ : state) scene.Turn();
}

void FinePicture(benchmark::State &state) {
  LargeScene scene;
  for (auto _ : state) {
    scene.view.Invalidate();
    scene.view.GetScenePicture();
  }
}

// With every snap on and a rubber band, among so many curves.
void MouseMove(benchmark::State &state) {
  LargeScene scene;
  // A fixed seed gives the same circles and cursor places in every run of the program, so that
  // times can be compared.
  Random random(1);
  scene.AddCircles(state.range(), random);
  scene.doc.settings.snapModes = 7;
  scene.doc.settings.objectSnaps = 63;
  RubberLine band;
  scene.frame.SetMouseHandler(band);
  // The click and the first picture come before the loop, which then measures hovering and
  // painting alone.
  scene.Click({100, 100});
  scene.view.Invalidate();
  scene.Look();
  for (auto _ : state) {
    scene.Hover({random.Int(400, 1200), random.Int(200, 800)});
    scene.view.repaint();
  }
}

// Until the selection has changed. Its picture is a FinePicture.
void ClickOnSurface(benchmark::State &state) {
  LargeScene scene;
  Interaction interaction(scene.doc, scene.frame);
  Random random(1);
  for (auto _ : state) scene.Click({random.Int(700, 900), random.Int(400, 600)});
}

void PickAmongCurves(benchmark::State &state) {
  LargeScene scene;
  Random random(1);
  scene.AddCircles(100000, random);
  for (auto _ : state) {
    // Calls the search directly, without a mouse event. Collecting the curves is inside the loop
    // and counts, too.
    PickByRay(scene.view.GetCamera(), {random.Int(700, 900), 500}, scene.doc.database.GetObjects(kAllCurves));
  }
}

void PickAmongMoves(benchmark::State &state) {
  LargeScene scene;
  const ClsToolpath &toolpath = *scene.doc.GetCurrentOperation()->toolpath;
  // The result isn't used, so DoNotOptimize() keeps the compiler from dropping the work.
  for (auto _ : state) benchmark::DoNotOptimize(PickMotion(scene.view.GetCamera(), {800, 500}, toolpath));
}

void WatchedSimulation(benchmark::State &state) {
  ViewRig rig(kWindow);
  // The box reaches up to 30, above the hills, so that the path runs inside the stock.
  SetBoxStock({{}, {100, 100, 30}}, rig.doc);
  AddFinishing(100, 100, rig.doc);
  rig.doc.stockMode.Enter();
  rig.view.Fit();
  for (auto _ : state) rig.doc.simulation.Simulate(SimulateUntil::End);
  rig.Look("simulated");
}

void TemporaryLines(benchmark::State &state) {
  ViewRig rig(kWindow);
  Random random(1);
  for (auto _ : state) {
    for (int i = 0; i < 100000; ++i) display_DrawTempLineWhite(random.Point(3), random.Point(3));
    rig.view.repaint();
  }
}

// The time is about a second by construction. What counts is the CPU time that the view takes
// while nobody asks anything of it.
void Idle(benchmark::State &state) {
  ViewRig rig(kWindow);
  for (auto _ : state) {
    // An event loop, unlike a sleep, lets the view's own timers and repaints run meanwhile.
    QEventLoop loop;
    QTimer::singleShot(1000, &loop, &QEventLoop::quit);
    loop.exec();
  }
}

// The number of runs is fixed, for the library would otherwise choose it by the time taken. The
// macro ends without a semicolon, so that arguments can be appended.
#define VIEW_BENCHMARK(name, runs) \
  BENCHMARK(name)->Iterations(runs)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond)
VIEW_BENCHMARK(Turning, 20);
VIEW_BENCHMARK(FinePicture, 3);
// The run without circles is the base: what the other one takes beyond it is the cost of 100,000
// curves.
VIEW_BENCHMARK(MouseMove, 50)->Arg(0)->Arg(100000);
VIEW_BENCHMARK(ClickOnSurface, 20);
VIEW_BENCHMARK(PickAmongCurves, 20);
VIEW_BENCHMARK(PickAmongMoves, 20);
VIEW_BENCHMARK(WatchedSimulation, 1);
VIEW_BENCHMARK(TemporaryLines, 1);
VIEW_BENCHMARK(Idle, 1);

}  // namespace
