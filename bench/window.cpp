// The browser's trees and the command line, with much in them. Painting is included.
#include <benchmark/benchmark.h>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/trace/TraceMake.h"
#include "cppfiles/view/ViewRig.h"
#include "ui/browser/CGeomView.h"
#include "ui/browser/CMopsView.h"

namespace {

constexpr int kCurves = 10'000;

// Each operation has an equal share of the curves.
void Fill(int curves, int operations, PartModel &part) {
  ToolEntry *tool = AddTool("flat:6", part);
  // There is at least one list even without operations, as in Select10000Curves, because the
  // remainder below can't be taken by zero.
  std::vector<MopRegions> regions(std::max(operations, 1));
  for (int i = 0; i < curves; ++i) {
    const std::vector<Vec3> ends{{1.0 * i, 0, 0}, {1.0 * i, 1, 0}};
    const MGraphic &curve = part.database.AddObject(part.database.CreateCurve(trace_MakePolyline(ends)));
    // Deals the curves out in turn: with 200 operations, operation 3 gets the curves 3, 203, 403
    // and so on, 50 of 10,000.
    regions[i % regions.size()].push_back(curve.GetTrace());
  }
  for (int i = 0; i < operations; ++i)
    part.AddOperation(CutThrough("Slot", tool, {{0, 0, -1}, {9, 0, -1}}, regions[i]));
}

void Show(CTreeViewDragDrop &tree) {
  tree.Refresh();
  // grab() paints the widget into a pixmap, so that painting is measured without a window on the
  // screen.
  benchmark::DoNotOptimize(tree.grab());
}

void Refresh500Operations(benchmark::State &state) {
  ViewRig rig;
  // There are no curves, so the operations have empty regions. The tree is made once, and the loop
  // measures its refreshing.
  Fill(0, 500, rig.doc);
  CMopsView tree(rig.doc);
  for (auto _ : state) Show(tree);
}

void Rebuild10000CurvesWith200Operations(benchmark::State &state) {
  ViewRig rig;
  Fill(kCurves, 200, rig.doc);
  for (auto _ : state) {
    // The tree is made and destroyed in the loop, so both count.
    CGeomView tree(rig.doc);
    Show(tree);
  }
}

// All of them, or every second, which leaves no runs.
void Select10000Curves(benchmark::State &state) {
  ViewRig rig;
  Fill(kCurves * state.range(), 0, rig.doc);
  ObjectList chosen;
  // With an argument of 2 there are 20,000 curves, and those at 0, 2, 4 and so on are chosen.
  for (int i = 0; i < kCurves; ++i) chosen.push_back(rig.doc.database.GetCurveAt(i * state.range()));
  CGeomView tree(rig.doc);
  for (auto _ : state) {
    // Clearing after choosing makes the selection change both times, in the next run as well. One
    // run is thus two changes and two paintings.
    for (const ObjectList &selection : {chosen, ObjectList{}}) {
      rig.doc.database.SelectCurves(selection);
      Show(tree);
    }
  }
}

void AddLineTo10000OfHistory(benchmark::State &state) {
  ViewRig rig;
  int count = 0;
  const auto add = [&] { rig.frame.commandLine.AddHistoryLine(QString("Line :: Enter point %1").arg(++count)); };
  while (count < 10'000) add();
  // The count goes on from 10,001, so no line repeats an earlier one.
  for (auto _ : state) add();
}

BENCHMARK(Refresh500Operations)->Unit(benchmark::kMillisecond);
BENCHMARK(Rebuild10000CurvesWith200Operations)->Unit(benchmark::kMillisecond);
BENCHMARK(Select10000Curves)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);
BENCHMARK(AddLineTo10000OfHistory)->Unit(benchmark::kMillisecond);

}  // namespace
