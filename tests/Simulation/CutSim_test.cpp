/*
 * Cuts a small block in the simulation and checks the model's content, volume, box, marks and
 * saved states. A Rig holds the stock and a ring of operations; a cut adds an operation and leaves
 * a state behind it. The stock's own state file is the initial one, to which CutSim_Rewind
 * returns, while CutSim_RestoreModel loads any given state. Tests under BothModels run once with
 * voxels and once with a height map; the others concern one kind or choose for themselves.
 */
#include <filesystem>
#include <set>

#include "Simulation/Rig.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

// 60 by 8 by 5, a volume of 2400, with its top at z = 5.
constexpr BoundingBox kBlock{{0, 0, 0}, {60, 8, 5}};
// Ends at the point where the second half begins, so two runs make the same motion as a single
// one.
const std::vector<Vec3> kFirstHalf{{5, 2, 9}, {5, 2, 3}, {20, 6, 2}, {30, 3, 3}};
const std::vector<Vec3> kSecondHalf{{30, 3, 3}, {15, 4, 1}, {55, 5, 4}};

Owned<ToolEntry> Bull() { return ParseToolEntry("bull:3:1"); }

class BothModels : public testing::TestWithParam<ModelChoice> {};
INSTANTIATE_TEST_SUITE_P(CutSim, BothModels, testing::Values(ModelChoice::Voxel, ModelChoice::Map));

TEST_P(BothModels, SavedRestoredAndCutOnEqualsOneCut) {
  Rig whole(kBlock, GetParam());
  whole.Cut(Bull(), Gotos(kFirstHalf) + Gotos({kSecondHalf[1], kSecondHalf[2]}));

  Rig broken(kBlock, GetParam());
  const std::string uncut = broken.Content();
  broken.Cut(Bull(), Gotos(kFirstHalf));
  ASSERT_OK(CutSim_Rewind(*broken.stock));
  EXPECT_TRUE(broken.Content() == uncut);
  // The model was just rewound to the uncut block, yet the result must equal the whole cut. The
  // run therefore has to start from the state of the operation before it, not from what is loaded.
  broken.Cut(Bull(), Gotos(kSecondHalf));
  EXPECT_TRUE(broken.Content() == whole.Content());

  // The same through the part file's form, which becomes the initial state of another stock.
  ASSERT_OK(CutSim_RestoreModel(*broken.ring.front()->stockState, *broken.stock));
  OutputFile form;
  ASSERT_OK(CutSim_WriteModel(broken.Model(), form));
  Rig reopened(kBlock, GetParam());
  // The four extra bytes show that the reader stops at the end of the form and leaves what follows
  // in the file.
  InputFile file(form.Bytes() + "rest");
  ASSERT_OK(CutSim_ReadModel(file, reopened.stock->simulationModel));
  EXPECT_EQ(file.Remaining(), 4);
  EXPECT_EQ(reopened.Model().stamp, broken.Model().stamp);
  // Makes the model just read the initial state. The next cut starts from that state, so without
  // this it would begin with the full block.
  ASSERT_OK(CutSim_SaveState(*reopened.stock, "", *reopened.stock->stateFile));
  reopened.Cut(Bull(), Gotos(kSecondHalf));
  EXPECT_TRUE(reopened.Content() == whole.Content());
}

TEST_P(BothModels, AFailedRestoreChangesNothing) {
  Rig rig(kBlock, GetParam());
  rig.Cut(Bull(), Gotos(kFirstHalf));
  StockStateFile &initial = *rig.stock->stateFile, &loaded = *rig.ring.front()->stockState;
  const std::string before = rig.Content(), good = ReadFile(initial.path);
  // One byte short is enough to fail. The model in use must survive, so a state has to be read
  // completely before it replaces anything.
  std::filesystem::resize_file(initial.path, good.size() - 1);
  const Status failure = GetParam() == ModelChoice::Map ? Status::ReadFailed : Status::SimulationFailed;
  EXPECT_EQ(CutSim_Rewind(*rig.stock), failure);
  EXPECT_TRUE(rig.Content() == before);
  EXPECT_EQ(rig.stock->loadedState, &loaded);

  // Neither the state that failed nor the one that is loaded is read again, until it is saved anew.
  ASSERT_OK(file_Write(initial.path, good));
  // The bytes are good again, but the failure is remembered with the state.
  EXPECT_EQ(CutSim_Rewind(*rig.stock), failure);
  ASSERT_OK(file_Write(loaded.path, "spoilt"));
  // This state is the loaded one, so its spoilt file is not opened and the call succeeds.
  EXPECT_OK(CutSim_RestoreModel(loaded, *rig.stock));
  // A state that has a path keeps it, and the path given here is not created. Saving also makes
  // this the loaded state, so the restore two lines down must read the spoilt file and fails.
  ASSERT_OK(CutSim_SaveState(*rig.stock, TempPath("unused"), initial));
  EXPECT_FALSE(std::filesystem::exists(TempPath("unused")));
  EXPECT_EQ(CutSim_RestoreModel(loaded, *rig.stock), failure);

  StockStateFile fresh;
  EXPECT_EQ(CutSim_SaveState(*rig.stock, "", fresh), Status::BadArgument);
  EXPECT_EQ(CutSim_SaveState(*rig.stock, TempPath("no/folder"), fresh), Status::WriteFailed);
  EXPECT_FALSE(fresh.valid);
  EXPECT_EQ(CutSim_ExportStockStl(0.1, *rig.stock, TempPath("no/folder")), Status::CannotOpenFile);
}

TEST_P(BothModels, AStoppedRunGoesOnAndIsOutOfStepMeanwhile) {
  Rig rig(kBlock, GetParam());
  const std::string uncut = rig.Content();
  std::vector<Vec3> points;
  // 150 short moves, half a unit deep, give the run places to stop between its first cut and its
  // last.
  for (int k = 0; k < 150; ++k) points.push_back({k * 0.1, 4, 4.5});
  // Has nothing to simulate, so the stepper must pass over it; right after entering, the current
  // operation is already the second.
  rig.Add(Bull(), "PPRINT/no moves\n");
  rig.Add(Bull(), Gotos(points));
  const OperationSelection all = mop_SelectAll(rig.ring);
  Owned<ClStepper> stepper;
  SimOutcome outcome;
  sim_Start(all, 1, stepper);
  ASSERT_OK(simrun_Enter(rig.Job(), *stepper, outcome));
  EXPECT_EQ(&simrun_CurrentOperation(*stepper), rig.ring.back().get());
  {
    const Abortable busy;
    // Requested before the run goes on, so the stop does not depend on timing. The second Continue
    // runs outside this scope and reaches the end.
    appsup_RequestAbort();
    ASSERT_OK(simrun_Continue({}, *stepper, outcome));
    EXPECT_EQ(outcome, SimOutcome::Stopped);
  }
  ASSERT_OK(simrun_Continue({}, *stepper, outcome));
  EXPECT_EQ(outcome, SimOutcome::Finished);
  EXPECT_FALSE(rig.Content() == uncut);
  ASSERT_OK(CutSim_Rewind(*rig.stock));
  EXPECT_TRUE(rig.Content() == uncut);
}

TEST(CutSim, ThePartFilesFormSurvivesDamage) {
  // Thin stocks, whose forms are short.
  for (const auto &[choice, box] :
       {std::pair{ModelChoice::Voxel, BoundingBox{{}, {60, 0.1, 0.1}}}, {ModelChoice::Map, {{}, {60, 0.01, 1}}}}) {
    Rig rig(box, choice);
    rig.Cut(Bull(), Gotos({{-5, 0, 0.05}, {0.5, 0, 0.05}}));
    OutputFile form;
    ASSERT_OK(CutSim_WriteModel(rig.Model(), form));
    ExpectSurvivesDamage(form.Bytes(), [&](InputFile &file) {
      QX_TRY(CutSim_ReadModel(file, rig.stock->simulationModel));
      // A damaged form may still be accepted, but the voxel model it gives must be fit to be
      // measured. This is done for sizes divisible by 8 only.
      if (!rig.Model().heightMap && file.Size() % 8 == 0) {
        EXPECT_TRUE(std::isfinite(rig.Volume()));
      }
      return Status::Ok;
    });
  }
}

TEST(CutSim, ClearedMarksLetOnlyTheNextCutsStandOut) {
  Rig rig(kBlock);
  // Counts the different colours in the drawn facets: one for a block without visible marks, two
  // when cuts stand out from the rest.
  const auto colors = [&] {
    std::set<std::uint32_t> seen;
    for (const StockFacet &facet : DrawnFacets(*rig.stock)) seen.insert(bs_RgbToColor(facet.color));
    return seen.size();
  };
  const auto cut = [&](double x) { rig.Cut(Bull(), Gotos({{x, 4, 9}, {x, 4, 3}})); };
  cut(10);
  EXPECT_EQ(colors(), 2);
  CutSim_ClearMarks(rig.Model());
  EXPECT_EQ(colors(), 1);
  cut(50);
  EXPECT_EQ(colors(), 2);
}

TEST(CutSim, AStockFromTheSimulationHasItsVolume) {
  Rig rig(kBlock);
  rig.Cut(ParseToolEntry("lollipop:3:1"), Gotos(kFirstHalf));
  const double volume = rig.Volume();
  rig.Cut(Bull(), Gotos(kSecondHalf));
  const std::string last = rig.Content();
  Owned<StockRecord> made;
  // Made from the state after the first cut although the second is loaded, so the volume must
  // match the one measured before it. The rig's own model must be unchanged afterwards.
  ASSERT_OK(stock_CreateFromSimulation(0.1, TempPath("left.stl"), *rig.stock, *rig.ring.front()->stockState, made));
  EXPECT_TRUE(rig.Content() == last);
  ASSERT_OK(StartModel(ModelChoice::Voxel, 1, nullptr, *made));
  // The margin is half a percent of what was removed, not of what is left: with 300 cut away it
  // would be 1.5.
  EXPECT_NEAR(VolumeLeft(*made), volume, 0.005 * (2400 - volume));
  // With the new stock gone, the rig's volume must come from its own model again, which has lost
  // the second cut as well.
  made.reset();
  EXPECT_LT(rig.Volume(), volume - 10) << "the older model is drawn again";
}

TEST(CutSim, AMovedStockStaysMovedInItsStates) {
  Rig rig(kBlock);
  // A tool wider than the block takes the whole top down from 5 to 4. Moved up by 3 the box ends
  // at 7; rewound, it ends at 5 + 3 = 8, although the initial state was saved before the move.
  rig.Cut(ParseToolEntry("flat:30"), Gotos({{-20, 4, 4}, {80, 4, 4}}));
  stock_Move(nullptr, *rig.stock, {1, 2, 3});
  BoundingBox box;
  ASSERT_OK(CutSim_GetModelBox(rig.Model(), box));
  EXPECT_TRUE(IsNear(box.min, {1, 2, 3}, 1e-4));
  EXPECT_TRUE(IsNear(box.max, {61, 10, 7}, 1e-4));
  ASSERT_OK(CutSim_Rewind(*rig.stock));
  ASSERT_OK(CutSim_GetModelBox(rig.Model(), box));
  EXPECT_TRUE(IsNear(box.max, {61, 10, 8}, 1e-4));
}

TEST(CutSim, AHeightMapSaysWhatItCannotShow) {
  Rig rig(kBlock, ModelChoice::Map);
  const std::string uncut = rig.Content(), moves = Gotos(kFirstHalf);
  // Of length 1, since 0.36 + 0.64 = 1.
  const Vec3 tilted{0, 0.6, 0.8};
  // A map has one height for each cell, so it cannot hold an undercut. The cases below come from
  // underneath, from a tilted setup and with a tilted tool axis; all are refused before anything
  // is cut.
  EXPECT_EQ(rig.Cut(ParseToolEntry("lollipop:3:1"), moves), SimOutcome::NotShown);
  EXPECT_EQ(rig.Cut(Bull(), moves, {{}, {kAxisX, -kAxisY, -kAxisZ}}), SimOutcome::NotShown);
  EXPECT_EQ(rig.Cut(Bull(), moves, {{}, {kAxisX, Cross(tilted, kAxisX), tilted}}), SimOutcome::NotShown);
  EXPECT_EQ(rig.Cut(Bull(), GotoWithAxis({5, 2, 3}, tilted) + GotoWithAxis({9, 2, 3}, tilted)), SimOutcome::NotShown);
  EXPECT_TRUE(rig.Content() == uncut);
  EXPECT_FALSE(mop_HasStockState(*rig.ring.back()));
}

TEST(CutSim, AHeightMapMarksRapidsUntilTheyAreCutOver) {
  Rig rig(kBlock, ModelChoice::Map);
  // The rapid holds until FEDRAT, so the move from 6 to 48 runs rapid at cutting depth. The feed
  // move returns as far as 24, which leaves the stretch below 24 marked and turns the rest into a
  // plain cut.
  rig.Cut(ParseToolEntry("drill:4"), "RAPID\nGOTO/6,3.6,3\nGOTO/48,3.6,3\nFEDRAT/100\nGOTO/24,3.6,3\n");
  const HeightMap &map = *rig.stock->SimulatedMap();
  const auto markAt = [&](int i) { return GBUFF_MarkOf(map.cellFlags[map.IndexOf({i, 41})]); };
  // The cell is 1.2 off the path, and the drill's cone rises at 31 degrees: 3 + 1.2 * 0.6009 =
  // 3.721.
  EXPECT_NEAR(map.Height({101, 41}), 3 + 1.2 * std::tan(31 * kRadiansPerDegree), 1e-5);
  EXPECT_EQ(markAt(101), CellMark::CutByMarkedMove);
  EXPECT_EQ(markAt(301), CellMark::Cut);
  CutSim_ClearMarks(rig.Model());
  EXPECT_EQ(markAt(301), CellMark::Untouched);
}

// At a feed too, but not where it follows its own flutes along a wall, within the tolerance. It takes nothing.
TEST(CutSim, AHeightMapMarksWhatTheShankTouches) {
  // With the tip at 1 the shank begins at 4, below the top at 5. A first pass at 3 clears room for
  // a shank as wide as the flutes; going straight to 1 does not. A sideways step of 0.09 stays
  // within the tolerance of 0.1 and one of 0.3 does not, while a shank of 5 is too wide for the
  // slot of 3.
  const struct {
    double shank;
    const char *text;
    bool isMarked;
  } kCases[] = {{3, "GOTO/-9,4,3\nGOTO/70,4,3\nGOTO/70,4,1\nGOTO/-9,4,1", false},
                {3, "GOTO/-9,4,1\nGOTO/70,4,1", true},
                {3, "GOTO/-9,4,3\nGOTO/70,4,3\nGOTO/70,4.09,1\nGOTO/-9,4.09,1", false},
                {3, "GOTO/-9,4,3\nGOTO/70,4,3\nGOTO/70,4.3,1\nGOTO/-9,4.3,1", true},
                {5, "GOTO/-9,4,3\nGOTO/70,4,3\nGOTO/70,4,1\nGOTO/-9,4,1", true}};
  for (const auto &[shank, text, isMarked] : kCases) {
    Rig rig(kBlock, ModelChoice::Map);
    Owned<ToolEntry> tool = ParseToolEntry("flat:3", 3);
    ASSERT_OK(GiveShank(shank, 40, *tool->mill));
    MopRecord &op = rig.Add(std::move(tool), text);
    // Set between adding and running the operation, since the run takes its tolerance from here.
    op.strategy = MopStrategy{.cut = {.intol = 0.1, .outtol = 0.1}};
    SimOutcome outcome;
    ASSERT_OK(simrun_Operation(rig.Job(), op, outcome));
    const HeightMap &map = *rig.stock->SimulatedMap();
    const auto isRed = [](std::uint32_t flags) { return GBUFF_MarkOf(flags) == CellMark::CutByMarkedMove; };
    EXPECT_EQ(std::ranges::any_of(map.cellFlags, isRed), isMarked) << text;
    // Height 4 is where the shank's lower end passes. A cell at that height would mean that the
    // shank had removed material instead of only marking it.
    const auto isAtShank = [](double height) { return std::abs(height - 4) < 1e-5; };
    EXPECT_TRUE(std::ranges::none_of(map.heights, isAtShank));
  }
}

}  // namespace
