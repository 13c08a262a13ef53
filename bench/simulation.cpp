// The cutting simulation on a block of 100 x 100 x 30, with 100,000 moves, in real time: by one thread, and by one for
// each core, which is the row with 0 threads.
//
// `MB` is the most that the model took from the heap, `fileMB` the size of its state. `drawMs` is for all its
// triangles, `redrawMs` for those that the last 50 moves have changed.
#include <benchmark/benchmark.h>

#include <ctime>
#include <filesystem>

#include "MWorksInterface/KitWindow.h"
#include "Simulation/simulating.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools.h"
#include "support/heap.h"

namespace {

constexpr int kMoves = 100'000, kLastMoves = 50;
constexpr int kDeepLevels = 80, kDeepMoves = 20'000;
constexpr BoundingBox kBlock{{0, 0, 0}, {100, 100, 30}}, kDeepBlock{{0, 0, 0}, {100, 100, 40}};

using Path = ToolPose (*)(int move);

// To and fro over the block: where the tool is, for so many moves in a row.
Vec3 Zigzag(int move, int movesInRow, double stepover) {
  const int row = move / movesInRow;
  const double along = 100.0 * (move % movesInRow) / (movesInRow - 1);
  return {row % 2 ? 100 - along : along, row * stepover, 0};
}

double Hills(double x, double y) { return 22 + 5 * std::sin(x / 11) * std::cos(y / 14); }

// Straight from the raw block.
ToolPose Finishing(int move) {
  const Vec3 at = Zigzag(move, 300, 0.3);
  return {{at.x, at.y, Hills(at.x, at.y)}};
}

// Twenty levels, 4 apart sideways.
ToolPose Roughing(int move) {
  const int level = move / 5000;
  const Vec3 at = Zigzag(level % 2 ? 4999 - move % 5000 : move % 5000, 200, 4);
  return {{at.x, at.y + 2, 29.0 - level}};
}

// A helix about the block's middle line along x, which leaves a wavy bar.
ToolPose Rotary(int move) {
  const double angle = move * kRadiansPerDegree, x = 100.0 * move / kMoves;
  const Vec3 axis{0, std::sin(angle), std::cos(angle)};
  return {Vec3{x, 50, 15} + axis * (12 + std::sin(3 * angle) + std::sin(x / 7)), axis};
}

// Round after round down a wall, 32 deep in steps of 0.4.
ToolPose Deep(int move) {
  const double angle = move * kTwoPi * kDeepLevels / kDeepMoves;
  return {{50 + 15 * std::cos(angle), 50 + 15 * std::sin(angle), 40 - 32.0 * move / kDeepMoves}};
}

Owned<MopRecord> OperationAlong(Path path, ToolEntry &tool, int moves = kMoves) {
  Owned<MopRecord> op = MakeOwned<MopRecord>();
  op->tool = &tool;
  cls_CreateEmptyToolpath(op->toolpath);
  for (int move = 0; move < moves; ++move) {
    const ToolPose pose = path(move);
    ClsRecord &record = cls_AddRecord(pose.axis == Vec3{} ? ClsKind::Goto : ClsKind::GotoAxis, *op->toolpath);
    record.position() = pose.position;
    if (record.kind == ClsKind::GotoAxis) record.gotoAxis().axis = pose.axis;
  }
  return op;
}

void Check(Status status) {
  if (status != Status::Ok) throw std::runtime_error(std::string(status_Message(status).text));
}

void LetCut(std::int64_t threads) {
  if (threads > 0) LiControlSet(LiControl::Threads, int(threads));
}

Owned<StockRecord> Block(ModelChoice choice, int quality, const BoundingBox &box = kBlock) {
  bs_SetUnitTolerances(true);
  Owned<StockRecord> stock;
  Check(stock_Create(true, StockKind::Box, box, {}, {}, {}, {}, {}, kStockWithoutFile, stock));
  Check(StartModel(choice, quality, nullptr, *stock));
  return stock;
}

double MillisecondsToDraw(benchmark::State &state) {
  host_Table().display.drawStock = [&](const StockScene &scene) {
    state.counters["triangles"] = 0;
    for (const StockTile &tile : scene.tiles) state.counters["triangles"] += tile.facets.size();
  };
  LiControlSet(LiControl::DrawingState, int(KitDrawingState::Application));
  const std::clock_t start = std::clock();
  if (KitWindow_Render() != LiResult::Ok) state.SkipWithError("nothing was drawn");
  return 1000.0 * (std::clock() - start) / CLOCKS_PER_SEC;
}

void Cut(benchmark::State &state, Path path, const char *toolText, ModelChoice choice, int quality) {
  const Owned<ToolEntry> tool = ParseToolEntry(toolText, 25);
  OperationRing ring;
  ring_Append(ring, OperationAlong(path, *tool));
  const OperationSelection all = mop_SelectAll(ring);
  const HeapWatch heap;
  const Owned<StockRecord> stock = Block(choice, quality);
  LetCut(state.range(0));
  Owned<ClStepper> stepper;
  SimOutcome outcome;
  sim_Start(all, 1, stepper);
  Check(simrun_Enter({*stock, ring, quality}, *stepper, outcome));
  const auto beforeLastMoves = [](const ClStepper &at) { return at.stepCount < kMoves - kLastMoves; };
  for (auto _ : state) Check(simrun_Continue(beforeLastMoves, *stepper, outcome));

  if (choice != ModelChoice::Map) state.counters["drawMs"] = MillisecondsToDraw(state);
  Check(simrun_Continue({}, *stepper, outcome));
  if (choice != ModelChoice::Map) state.counters["redrawMs"] = MillisecondsToDraw(state);
  Check(CutSim_SaveState(*stock, "", *stock->stateFile));
  state.counters["fileMB"] = std::filesystem::file_size(stock->stateFile->path) / 1e6;
  if (state.range(0) == 1) state.counters["MB"] = heap.PeakBytes() / 1e6;  // of this thread
}

// With a holder of 25 that begins 15 above the tip, or with flutes alone.
void CutDeep(benchmark::State &state, const char *toolText, bool isHeld) {
  const Owned<ToolEntry> tool = ParseToolEntry(toolText, 15);
  if (isHeld) Check(MountInHolder({25, 40}, 15, *tool));
  const Owned<MopRecord> op = OperationAlong(Deep, *tool, kDeepMoves);
  const Owned<StockRecord> stock = Block(ModelChoice::Voxel, 1, kDeepBlock);
  LetCut(state.range(0));
  SimOutcome outcome;
  for (auto _ : state) Check(simrun_Operation({*stock, {}, 1}, *op, outcome));
}

// The finished hills against the same as a part of a million triangles.
void Compare(benchmark::State &state) {
  const int quality = int(state.range(0));
  const Owned<Geom> part = GeomOf(HeightFieldSoup(100, 707, Hills));
  const Owned<ToolEntry> tool = ParseToolEntry("ball:6", 25);
  const Owned<MopRecord> op = OperationAlong(Finishing, *tool);
  const HeapWatch heap;
  const Owned<StockRecord> stock = Block(ModelChoice::Voxel, quality);
  LetCut(1);
  SimOutcome outcome;
  Check(simrun_Operation({*stock, {}, quality}, *op, outcome));
  for (auto _ : state) {
    Check(MWInterface_Compare(0.1, *part, *stock));
    MillisecondsToDraw(state);
  }
  state.counters["MB"] = heap.PeakBytes() / 1e6;
}

void Once(benchmark::internal::Benchmark *benchmark) {
  benchmark->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
}
void OnceByOneAndByAll(benchmark::internal::Benchmark *benchmark) {
  Once(benchmark->ArgName("threads")->Arg(1)->Arg(0));
}

using enum ModelChoice;
BENCHMARK_CAPTURE(Cut, FinishBall, Finishing, "ball:6", Voxel, 1)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, FinishBullNose, Finishing, "bull:6:1", Voxel, 1)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, FinishTaperedBall, Finishing, "taper:5.977168:5:3", Voxel, 1)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, RoughFlat, Roughing, "flat:10", Voxel, 1)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, RotaryBall, Rotary, "ball:6", Polygonal, 1)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, MapBall, Finishing, "ball:6", Map, 1)->Arg(1)->Apply(Once);
BENCHMARK_CAPTURE(Cut, MapBullNose, Finishing, "bull:6:1", Map, 1)->Arg(1)->Apply(Once);
BENCHMARK_CAPTURE(CutDeep, Bare, "ball:6", false)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(CutDeep, InHolder, "ball:6", true)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(CutDeep, AsWideAsTheHolder, "flat:25", false)->Apply(OnceByOneAndByAll);
// Cells of 0.095 and of 0.05; at quality 1 they are 0.2.
BENCHMARK_CAPTURE(Cut, Quality4, Finishing, "ball:6", Voxel, 4)->Apply(OnceByOneAndByAll);
BENCHMARK_CAPTURE(Cut, Quality10, Finishing, "ball:6", Voxel, 10)->Apply(OnceByOneAndByAll);
BENCHMARK(Compare)->ArgName("quality")->Arg(1)->Arg(10)->Apply(Once);

}  // namespace
