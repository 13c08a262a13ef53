/*
 * Checks that the simulated stock always matches the operations that stand before it. The fixtures
 * fill a part and run it through StockSimulation, then read heights from the map or ask which
 * operations hold a saved stock state. Saved states let a run start in the middle of the ring, so
 * much here is about when they are kept, dropped or shown. The first fixture works with the height
 * map, the second with the kit, which has to be started before its part is made and stopped after
 * it is gone.
 */
#include <chrono>

#include "CmdTargets/part/SamplePart.h"
#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/MWInterface.h"
#include "Simulation/CutSim.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Holds the sample part, whose ring is Slot, Frame, Cross. The two pointers lead to operations
// that the part owns, so a test must not use one after removing its operation.
class Simulating : public testing::Test {
 protected:
  Simulating() {
    CutSim_FillHostTable();
    FillSamplePart(part);
    slot = part.GetOperationRing().front().get();
    cross = part.GetOperationRing().back().get();
  }

  // In the slot, where the two cross, and in the second cut alone.
  std::vector<long> Heights() const {
    const HeightMap &map = *part.GetStock()->SimulatedMap();
    std::vector<long> heights;
    for (const Vec3 &at : {Vec3{30, 30}, Vec3{50, 30}, Vec3{50, 15}}) {
      // Turns a position into a cell by its distance from the map's first column and row. Rounding
      // to whole units keeps small errors of the float heights out of the comparison.
      heights.push_back(std::lround(map.Height({int((at.x - map.X(0)) / map.dx), int((at.y - map.Y(0)) / map.dy)})));
    }
    return heights;
  }

  // The stock is 20 high. Slot cuts to 15 along y = 30 and is 10 wide, so it misses the third
  // point at y = 15. Cross cuts to 12 along x = 50 and passes the second and third points.
  const std::vector<long> kUncut{20, 20, 20}, kAfterSlot{15, 15, 20}, kAfterBoth{15, 12, 12};
  User user;
  PartModel part;
  StockSimulation &simulation = part.simulation;
  MopRecord *slot, *cross;
};

TEST_F(Simulating, EachOperationStartsFromTheStateBeforeIt) {
  ASSERT_OK(simulation.SimulateOperation(*cross));
  simulation.Rewind();
  EXPECT_EQ(Heights(), kUncut);
  // Only Cross is asked for, yet the slot has to be there too, as Cross starts from the stock that
  // Slot has left.
  ASSERT_OK(simulation.SimulateOperation(*cross));
  EXPECT_EQ(Heights(), kAfterBoth);
  part.SetCurrentOperation(slot);
  simulation.RestoreOperationStock();
  EXPECT_EQ(Heights(), kAfterSlot);

  part.RemoveOperation(slot);
  // The state of Cross was cut out of the slotted stock, so it may not outlive Slot.
  EXPECT_FALSE(mop_HasStockState(*cross));
  ASSERT_OK(simulation.SimulateUpTo(*cross));
  // With the slot gone, the first point is back at the full 20.
  EXPECT_EQ(Heights(), (std::vector<long>{20, 12, 12}));
  simulation.RebuildStockModel();
  EXPECT_FALSE(mop_HasStockState(*cross));
  EXPECT_EQ(user.TakeMessages(), "");
}

// However one comes there. What was changed is cut anew, with all behind it.
TEST_F(Simulating, AnOperationIsOnlyCutOutOfWhatAllBeforeItHaveLeft) {
  Random random;
  // A short cut from a random point at a depth between 10 and 18, using the tool of Slot.
  const auto someCut = [&] {
    const Vec3 from{random.Real(0, 100), random.Real(0, 60), random.Real(10, 18)};
    return CutThrough("More", slot->tool, {from, from + InXY(random.Point(30))});
  };
  std::vector<MopRecord *> operations{slot, cross};
  for (int k = 0; k < 3; ++k) operations.push_back(&part.AddOperation(someCut()));
  for (int trial = 0; trial < Trials(60); ++trial) {
    MopRecord &op = *operations[random.Int(0, 4)];
    part.SetCurrentOperation(&op);
    switch (random.Int(0, 4)) {
      // Written straight into the tool, without a call that tells the part. It also touches the
      // other operations that share the tool.
      case 0: op.tool->mill = ParseTool(text_Format("flat:%g", random.Real(4, 12))); break;
      case 1: part_Outdate(op); break;
      // Leaves a run paused after one move, which the next request has to cope with.
      case 2: simulation.Simulate(SimulateUntil::NextMove); break;
      case 3: part.stockMode.Enter(); break;
      // The change is announced before the toolpath is replaced.
      default: part.BeginOperationChange(op); op.toolpath = std::move(someCut()->toolpath);
    }
    MopRecord &last = *operations[random.Int(0, 4)];
    part.SetCurrentOperation(&last);
    if (random.Chance()) {
      simulation.Simulate(SimulateUntil::End);
    } else {
      ASSERT_OK(simulation.SimulateOperation(last));
    }
    // A copy, because the next call may write to the same map. Going up to the same operation once
    // more must give the same heights to the last bit.
    const std::vector<float> heights = part.GetStock()->SimulatedMap()->heights;
    ASSERT_TRUE(simulation.HasStockAfter(last));
    ASSERT_OK(simulation.SimulateUpTo(last));
    ASSERT_TRUE(part.GetStock()->SimulatedMap()->heights == heights) << trial;
  }
}

TEST_F(Simulating, PausesAndGoesOn) {
  // Five moves get past the four of Slot and stop within Cross, so Cross has no state yet.
  for (int step = 0; step < 5; ++step) simulation.Simulate(SimulateUntil::NextMove);
  ASSERT_TRUE(simulation.GetStepper());
  // A paused run must leave the program free for the user.
  EXPECT_FALSE(appsup_IsBusy());
  EXPECT_FALSE(mop_HasStockState(*cross));
  simulation.Simulate(SimulateUntil::End);
  EXPECT_FALSE(simulation.GetStepper());
  EXPECT_EQ(Heights(), kAfterBoth);

  simulation.Simulate(SimulateUntil::NextMove);
  // A paused run cannot go on once an operation has been taken away from it.
  part.RemoveOperation(slot);
  EXPECT_FALSE(simulation.GetStepper());
}

// Until another is chosen or the user rewinds, also when the browser shows something else meanwhile.
TEST_F(Simulating, WhatARunHasLeftStays) {
  part.SetCurrentOperation(nullptr);
  ASSERT_OK(simulation.SimulateUpTo(*cross));
  part.stockMode.Enter();
  EXPECT_EQ(Heights(), kAfterBoth);
  part.SetCurrentOperation(slot);
  simulation.RestoreOperationStock();
  EXPECT_EQ(Heights(), kAfterSlot);
  part.SetCurrentOperation(nullptr);
  // With nothing chosen, the result of the run comes back, although the stock after Slot was shown
  // in between.
  part.stockMode.Enter();
  EXPECT_EQ(Heights(), kAfterBoth);
  simulation.Rewind();
  part.stockMode.Enter();
  EXPECT_EQ(Heights(), kUncut);

  part.SelectOperations(mop_SelectAll(part.GetOperationRing()));
  simulation.Simulate(SimulateUntil::End);
  EXPECT_TRUE(part.GetSelectedOperations().empty());  // or it would not be shown
  simulation.RestoreOperationStock();
  EXPECT_EQ(Heights(), kAfterBoth);
}

// As slow as on a machine without a graphics card.
struct SlowView : PartView {
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds kCost{10};

  using PartView::PartView;
  void OnUpdate(const Update &update) override {
    if (update.hint != HintSimulationRepaint) return;
    // Waits actively for 10 ms, so that each picture costs a known time.
    for (const auto start = Clock::now(); Clock::now() < start + kCost;) continue;
    ++pictures;
  }
  int pictures = 0;
};

TEST_F(Simulating, DrawingTakesAQuarterOfARunToTheEndButAWatchedOneKeepsItsMoves) {
  std::vector<Vec3> points;
  // 3000 moves of 0.01 each, enough for many pictures.
  for (int i = 0; i < 3000; ++i) points.push_back({20 + i * 0.01, 50, 19});
  MopRecord &op = part.AddOperation(CutThrough("Long", slot->tool, points));
  part.settings.simulationSpeed = part.settings.simulationSpeedMax = 1;
  // Made before the clock starts, so that building the model does not count as time of the run.
  ASSERT_TRUE(simulation.EnsureModel());
  SlowView view(part);
  const auto start = SlowView::Clock::now();
  ASSERT_OK(simulation.SimulateOperation(op));
  EXPECT_GT(view.pictures, 0);
  // One picture is free of the quarter. Five pictures, for example, need a run of at least 4 * 4 *
  // 10 = 160 ms.
  EXPECT_LE((view.pictures - 1) * 4 * SlowView::kCost, SlowView::Clock::now() - start);

  part.settings.simulationSpeedMax = 100;
  view.pictures = 0;
  part.SetCurrentOperation(&op);
  simulation.Simulate(SimulateUntil::End);
  // At 100 moves a picture the 3000 moves give 30. Here the cost of drawing must not thin them
  // out.
  EXPECT_NEAR(view.pictures, 30, 1);
}

TEST_F(Simulating, ACancelSavesNoState) {
  std::vector<Vec3> points;
  for (int i = 0; i < 300; ++i) points.push_back({20 + i * 0.1, 50, 19});
  MopRecord &op = part.AddOperation(CutThrough("Long", slot->tool, points));
  ASSERT_TRUE(simulation.EnsureModel());
  // Asks for an abort as soon as the run lets messages through.
  host_Table().pumpMessages = appsup_RequestAbort;
  EXPECT_EQ(simulation.SimulateOperation(op), Status::Aborted);
  EXPECT_FALSE(mop_HasStockState(op) || simulation.GetStepper());
  // Put back before the next run, which would otherwise be aborted as well.
  host_Table().pumpMessages = [] {};
  ASSERT_OK(simulation.SimulateUpTo(op));
  // The long cut runs along y = 50 with a radius of 5 and so misses the three points that are
  // measured.
  EXPECT_EQ(Heights(), kAfterBoth);
}

TEST_F(Simulating, SaysWhatAHeightMapCannotShow) {
  // The tool now lies along Y. A height map has one height for each cell and cannot hold a cut
  // from the side. The run still returns Ok, but it tells the user and saves no state for Cross.
  cross->toolpath->msys.axes = {kAxisX, kAxisZ, -kAxisY};
  ASSERT_OK(simulation.SimulateUpTo(*cross));
  EXPECT_EQ(user.TakeMessages(), "The stock model cannot show this operation: Cross\n");
  EXPECT_TRUE(mop_HasStockState(*slot));
  EXPECT_FALSE(mop_HasStockState(*cross));
}

TEST_F(Simulating, TheStockModeGivesEachLayerItsVisibilityBack) {
  LayerRecord &hidden = *part.layerMan.AddLayer({.name = "Hidden", .visible = false}).record;
  LayerRecord &shown = *part.layerMan.GetLayerRecordAt(1);
  part.stockMode.Enter();
  EXPECT_FALSE(shown.visible || part.csysMan.GetMcs().displayed || !part.settings.hideGrid);
  // Swapped while the mode is on. If visibility were given back by index, the two layers would get
  // each other's.
  part.layerMan.SwapLayerRecords(1, 2);
  part.UpdateAllViews(HintPartClosing, History::Keep);
  EXPECT_TRUE(shown.visible && !hidden.visible && part.csysMan.GetMcs().displayed && !part.settings.hideGrid);
}

struct SimulatingWithTheKit : testing::Test {
  SimulatingWithTheKit() {
    CutSim_FillHostTable();
    EXPECT_OK(MWInterface_StartKit());
    // The part is made only after the kit has started, and the destructor goes the other way
    // round.
    part.emplace(Settings(), std::string(), CutSimKind::Kit);
    SetBoxStock({{}, {100, 10, 2}}, *part);
  }
  ~SimulatingWithTheKit() override {
    part.reset();
    (void)KitConfig_Stop();
  }

  MopRecord &Add(std::string_view name, const Vec3 &point) {
    return part->AddOperation(CutThrough(name, AddTool("flat:2", *part), {point}));
  }

  User user;
  std::optional<PartModel> part;
};

TEST_F(SimulatingWithTheKit, AsksBeforeItChangesTheModelAndCutsAllAgain) {
  MopRecord &upright = Add("Upright", {5, 5, 1}), &tilted = Add("Tilted", {9, 1, -1});
  tilted.toolpath->msys.axes = {kAxisX, kAxisZ, -kAxisY};
  // The tilted tool needs another kind of model, and without a yes the run stops. The upright
  // operation before it has been cut by then and keeps its state.
  EXPECT_EQ(part->simulation.SimulateUpTo(tilted), Status::Aborted);
  ASSERT_TRUE(mop_HasStockState(upright));
  user.answers = {Answer::Yes};
  EXPECT_OK(part->simulation.SimulateOperation(tilted));  // a run of this one alone
  EXPECT_EQ(user.messages.size(), 2);
  EXPECT_EQ(part->settings.simulationModule, SimulationModule::Polygonal);
  // Upright has a state again, although only the tilted operation was asked for: the new model
  // starts uncut and needs both.
  EXPECT_TRUE(mop_HasStockState(upright) && mop_HasStockState(tilted));
}

TEST_F(SimulatingWithTheKit, NamesWhatHasClashedAlsoWhenTheNextCutTakesTheMarksAway) {
  MopRecord &clashing = Add("Through", {5, 5, 1}), &clean = Add("Clean", {5, 5, 1});
  cls_AddLinkGoto(FeedClass::Transfer, {5, 5, 1.5}, *clashing.toolpath);
  // A transfer from x = 5 to 20 at a height of 1.5 passes through stock that is 2 high, which is
  // the clash. Clean then goes down into the hole already cut and touches nothing.
  cls_AddLinkGoto(FeedClass::Transfer, {20, 5, 1.5}, *clashing.toolpath);
  part->simulation.Simulate(SimulateUntil::End);
  EXPECT_TRUE(mop_HasClashed(clashing));
  EXPECT_FALSE(mop_HasClashed(clean));
  EXPECT_EQ(user.TakeMessages(),
            "Operations that have clashed with the stock: 1 (Through).  The Stock tab marks them; a click on one shows "
            "where.\n");
  // The clash belongs to the toolpath with the old id, so a new id makes it lapse.
  clashing.toolpath->id = NextObjectId();  // as after an edit
  EXPECT_FALSE(mop_HasClashed(clashing));
}

}  // namespace
