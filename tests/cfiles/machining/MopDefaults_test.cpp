/*
 * Checks the default parameters of operations by way of their text. One test names the fields in
 * which an operation's defaults differ from those of a related one, another compares the stock
 * that two roughing operations leave, and the last scales the inch defaults to millimetres and
 * holds them against the metric ones. BlocksOf gathers the defaults for the first and the last.
 */
#include "cfiles/machining/MopDefaults.h"

#include "cfiles/machining/fields.h"
#include "support/check.h"

namespace {

// Clearance, feeds and rotation stay absent, so the comparisons, which walk the blocks that are
// there, pass over them.
MopBlocks BlocksOf(MopType type, bool metric) {
  return {.strategy = MopStrategy{mop_EntryExitDefaults(type, metric), mop_CutDefaults(type, metric)},
          .hole = mop_HoleDefaults(type, metric),
          .holeAux = mop_HoleAuxDefaults(metric)};
}

// Against a related operation.
TEST(MopDefaults, DifferBetweenOperationsAsTheSheetsShow) {
  using enum MopType;
  const struct {
    MopType from, to;
    const char *changes;
  } kCases[] = {
      {HorizontalRoughing, Facing,
       "cut finishStepoverMode 2; cut finishStepoverPercent 25; cut finishStepoverDistance 0.125; cut pattern 2; cut "
       "finishStepdown 0.0625; cut cleanup 0"},
      {ParallelFinishing, PencilTracing,
       "cut cutDirection 0; cut stepoverMode 0; cut stepoverDistance 0; cut stepoverPercent 0; cut scallopHeight 0; "
       "cut passCount 0; cut steepLimitAngle 90; cut steepAngle 45; cut maxIncludedAngle 180; "
       "cut flatLimitLength 0.25; cut steepLimitLength 0.25"},
      {Pocketing, AdvancedPocketing,
       "entry engageKind 5; entry engageArcRadius 0.25; entry approachMode 3; entry approachLineLength 0.25; entry "
       "retractKind 5; entry retractRampLength 0.25; entry retractArcRadius 0.25; entry departureMode 3; "
       "entry departureLineLength 0.25"},
      {HorizontalFinishing, Profiling,
       "cut cutDirection 0; cut passCount 1; cut roughStepdown 0.25; cut finishStepdown 0.0625; entry "
       "leadsOnEveryLevel 1; entry linkMode 0"},
      {HorizontalFinishing, HorizontalHillMachining, "cut flatAngle 1; cut steepAngle 45; cut givenZ 0; cut bottomZ 0"},
      {ParallelFinishing, ValleyReMachining, "cut restOverlap 0.125; cut restThickness 0.01"},
      {SpiralMachining, Between2Curves, "cut cutDirection 2; cut totalDepth 0.25; cut cutBothSides 1"},
      {Profiling, AdvancedProfiling, ""},
      {None, HolePocketing,
       "cut intol 0.001; cut outtol 0.001; cut stepoverMode 2; cut stepoverDistance 0.125; cut stepoverPercent 25; cut "
       "scallopHeight 0.01; cut passCount 100; cut stepdownMode 2; "
       "cut roughStepdown 0.25; cut stepdownPercent 50; cut stepdownCount 5; cut holeDepth 1; cut holeDiameter 0.5; "
       "entry engageKind 1; entry retractKind 1; entry verticalApproachDistance 0.025; "
       "entry helixAngle 3; entry helixHeight 0.04; entry helixDiameter 0.25; entry linkClearance 0.0625"},
      {Drilling, Tapping,
       "hole cycleType 110; hole drillCycle 0; hole countersinkDiameter 0; hole stepIncrement 0; hole addToolTip 0; "
       "hole "
       "tapOption 13; "
       "hole tapCycle 9"},
      {Boring, ReverseBoring, "hole cycleType 130; hole boreCycle 8"}};
  // The text has to match in full and in order: blocks as in the field table, then fields by
  // offset. An empty string says that both operations have the same defaults. Values are in
  // inches.
  for (const auto &[from, to, changes] : kCases) {
    EXPECT_EQ(ChangedFields(BlocksOf(from, false), BlocksOf(to, false), to), changes);
  }
}

TEST(MopDefaults, AllRoughingLeavesTheSameStock) {
  const double stock = mop_CutDefaults(MopType::HorizontalRoughing, true).stock;
  // Without this the equality below would also hold for two zeros.
  EXPECT_GT(stock, 0);
  EXPECT_EQ(mop_CutDefaults(MopType::PlungeRoughing, true).stock, stock);
}

TEST(MopDefaults, MeanTheSameInBothUnits) {
  for (int code = 1; code <= 140; ++code) {
    // A failure prints the code the loop began with, not the type that was compared. An inch
    // length of 0.125 becomes 3.175 and passes against metric values between about 1.06 and 9.52;
    // a count or an angle has to be equal.
    const MopType type = mop_CutDefaultsOwner(MopType{code});
    EXPECT_EQ(FieldsOffUnit(BlocksOf(type, false), BlocksOf(type, true), type), "") << code;
  }
}

}  // namespace
