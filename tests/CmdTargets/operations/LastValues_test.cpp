// What a new operation takes over from the last one of its kind, and what not; and what changes with another tool.
#include <cstring>
#include <map>

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/trace/TraceMeasure.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using enum MopType;
using Cut = MopCutParams;

class LastValues : public testing::Test {
 protected:
  User user;
  PartModel part;
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
};

// The steps of a sheet, as a mill of this width takes them.
struct Steps {
  std::vector<double> aside, down, others;  // the last have nothing to do with its width
};

Steps StepsOf(MopType owner, double width, const Cut &cut) {
  const auto chosen = [width](auto mode, double length, double percent) {
    return mode == decltype(mode)::Distance ? length : percent / 100 * width;
  };
  const double aside = chosen(cut.stepoverMode, cut.stepoverDistance, cut.stepoverPercent);
  const double atWall = chosen(cut.finishStepoverMode, cut.finishStepoverDistance, cut.finishStepoverPercent);
  switch (owner) {
    case Profiling: return {{cut.cutStep, cut.roughStep, cut.finishStep}, {}, {cut.roughStepdown}};
    case Pocketing: return {{aside, atWall}, {}, {cut.roughStepdown}};
    case Engraving: return {{}, {cut.roughStepdown, cut.finishStepdown}, {}};
    case FourthAxisEngraving: return {{}, {}, {cut.roughPassDepth(), cut.finishPassDepth()}};
    case PencilTracing: return {{}, {}, {cut.flatLimitLength(), cut.steepLimitLength()}};
    case HorizontalRoughing:
    case HorizontalFinishing:
    case ParallelHillMachining:
    case HolePocketing:
    case FourthAxisFinishing:
      return {{aside}, {chosen(cut.stepdownMode, cut.roughStepdown, cut.stepdownPercent())}, {}};
    default: return {{aside}, {}, {cut.roughStepdown}};
  }
}

void TypeSteps(MopType owner, Random &random, Cut &cut) {
  for (double Cut::*step : {&Cut::stepoverDistance, &Cut::finishStepoverDistance, &Cut::roughStepdown, &Cut::cutStep,
                            &Cut::roughStep, &Cut::finishStep}) {
    cut.*step = random.Int(1, 40) / 4.0;
  }
  const auto choose = [&]<class Mode>(Mode &mode) {
    if (mode == Mode::Distance || mode == Mode::Percent) mode = random.Chance() ? Mode::Distance : Mode::Percent;
  };
  choose(cut.stepoverMode);
  choose(cut.stepdownMode);
  if (owner == Pocketing) choose(cut.finishStepoverMode);
  if (owner == Engraving) cut.finishStepdown = random.Int(1, 40) / 4.0;
}

struct Mill {
  ToolEntry *tool = nullptr;
  double tip = 0, top = 0;      // how wide it is there
  bool goesDownAtOnce = false;  // when it engraves; the last can stand for a T-slot mill
};

Mill TakeMill(Random &random, PartModel &part) {
  const double width = random.Int(2, 20) / 2.0;
  constexpr const char *kMills[] = {"flat:%g", "flat:%g", "taper:%g:10", "face:%g"};
  const int mill = random.Int(0, 3);
  part.currentTool = AddTool(text_Format(kMills[mill], width), part);
  return {part.currentTool, width, 2 * part.currentTool->mill->topRadius, mill > 1};
}

// A mill that is narrower than the last would leave ridges with them, or cut deeper at once than it is wide.
void ExpectOnlyLongStepsToChange(MopType owner, const Mill &last, const Mill &mill, const Cut &before,
                                 const Cut &after) {
  const bool isNarrower = mill.tip < last.tip || mill.top < last.top;
  const auto compare = [&](const std::vector<double> &were, const std::vector<double> &are, double share) {
    for (std::size_t k = 0; k < were.size(); ++k) {
      const bool isTooLong = isNarrower && were[k] >= mill.tip && !(owner == Engraving && mill.goesDownAtOnce);
      EXPECT_EQ(are[k], isTooLong ? share * mill.tip : were[k]);
    }
  };
  const Steps were = StepsOf(owner, mill.tip, before), are = StepsOf(owner, mill.tip, after);
  compare(were.aside, are.aside, 0.25);
  const bool finishes = owner == HorizontalFinishing || owner == ParallelHillMachining;
  compare(were.down, are.down, owner == Engraving ? 1 : finishes ? 0.25 : 0.5);
  EXPECT_EQ(are.others, were.others);
}

TEST_F(LastValues, OnlyStepsThatAreTooLongForANarrowerMillChange) {
  std::map<MopType, std::pair<Mill, Cut>> last;  // as they were confirmed
  Random random;
  for (int i = Trials(2000); i > 0; --i) {
    const MopType type = rules_All()[random.Int(0, std::ssize(rules_All()) - 1)].type;
    if (mop_GetCategory(type) != MopCategory::Milling) continue;
    const MopType owner = mop_CutDefaultsOwner(type);
    shop.Prepare(type);
    const Mill mill = TakeMill(random, part);
    SCOPED_TRACE(std::string(operations_Find(type)->name) + text_Format(" %g, trial %d", mill.tip, i));

    Cut typed;
    const auto fillIn = [&](MopBlocks &blocks) {
      Cut &cut = blocks.strategy->cut;
      if (last.contains(owner)) ExpectOnlyLongStepsToChange(owner, last[owner].first, mill, last[owner].second, cut);
      TypeSteps(owner, random, cut);
      typed = cut;
    };
    const SheetOutcome button = random.Chance(0.7) ? SheetOutcome::Save : SheetOutcome::Cancel;
    if (mopMan.DefineOperation(type, Sheet(button, fillIn)) == Status::Ok) last[owner] = {mill, typed};
  }
  EXPECT_GT(last.size(), 15);
}

// Depths, threads and all else were typed for the part.
TEST_F(LastValues, AnotherToolChangesNothingButSteps) {
  Random random;
  for (int i = Trials(1000); i > 0; --i) {
    const MopType type = rules_All()[random.Int(0, std::ssize(rules_All()) - 1)].type;
    if (mop_GetCategory(type) != MopCategory::Milling) continue;
    const MopType owner = mop_CutDefaultsOwner(type);
    const Mill before = TakeMill(random, part), after = TakeMill(random, part);
    after.tool->mill->threadPitch = random.Int(1, 8) / 4.0;
    SCOPED_TRACE(std::string(operations_Find(type)->name) + text_Format(" %g, trial %d", after.tip, i));

    Cut typed = mop_CutDefaults(type, true);
    TypeSteps(owner, random, typed);
    MopBlocks blocks{.strategy = MopStrategy{{}, typed}};
    defaults_SuitOtherTool(*after.tool, defaults_WidthOf(*before.tool), type, blocks);
    Cut &cut = blocks.strategy->cut;
    ExpectOnlyLongStepsToChange(owner, before, after, typed, cut);
    for (double Cut::*step : {&Cut::stepoverPercent, &Cut::finishStepoverPercent, &Cut::roughStepdown,
                              &Cut::finishStepdown, &Cut::cutStep, &Cut::roughStep, &Cut::finishStep}) {
      cut.*step = typed.*step;
    }
    std::tie(cut.stepoverMode, cut.finishStepoverMode, cut.stepdownMode) =
        std::tie(typed.stepoverMode, typed.finishStepoverMode, typed.stepdownMode);
    EXPECT_EQ(std::memcmp(&cut, &typed, sizeof cut), 0);
  }
}

TEST_F(LastValues, AnotherToolForHolesChangesNothingButThePeckAndTheHandOfATap) {
  ToolEntry &drill = *AddTool("drill:1", part), &tap = *AddTool("tap:6:1", part);
  Tool_Record(tap).direction = SpindleDirection::CounterClockwise;
  const MopHoleParams typed{
      .drillDepth = 20, .countersinkDiameter = 7, .stepIncrement = 8, .tapCycle = ClsCycleSubType::RightHand};
  const auto suited = [&](MopType type, const ToolEntry &tool) {
    MopBlocks blocks{.hole = typed};
    defaults_SuitOtherTool(tool, {8, 8}, type, blocks);
    const MopHoleParams &hole = *blocks.hole;
    return std::tuple(hole.drillDepth, hole.countersinkDiameter, hole.stepIncrement, hole.tapCycle);
  };
  EXPECT_EQ(suited(Drilling, drill), std::tuple(20.0, 7.0, 1.0, ClsCycleSubType::RightHand));
  EXPECT_EQ(suited(Tapping, tap), std::tuple(20.0, 7.0, 8.0, ClsCycleSubType::LeftHand));
}

TEST_F(LastValues, ADrillPecksNoDeeperThanThreeTimesItsDiameterAfterALargerOne) {
  shop.Prepare(Drilling);
  const auto peckOf = [&](const char *drill) {
    double shown = 0;
    const auto fillIn = [&](MopBlocks &blocks) { shown = std::exchange(blocks.hole->stepIncrement, 8); };
    part.currentTool = AddTool(drill, part);
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Save, fillIn)));
    return shown;
  };
  peckOf("drill:8");
  EXPECT_EQ(peckOf("drill:3"), 8);
  EXPECT_EQ(peckOf("drill:1"), 1);
  EXPECT_EQ(peckOf("drill:1"), 8);
}

// In any order, also after a cancelled sheet. One that hasn't drilled yet follows the last one.
TEST_F(LastValues, EachDrillGoesOnAsItDrilledLastAndACentreDrillBeginsWithItsPilot) {
  using Values = std::tuple<double, std::int32_t, double>;  // depth, with the tip, peck
  constexpr double kPilot = 2.5;
  Random random;
  for (int trial = 0; trial < Trials(50); ++trial) {
    part.DeleteAllOperations();
    shop.Prepare(Drilling);
    ToolEntry *const centre = AddTool(text_Format("center:8:%g", kPilot), part);
    ToolEntry *const tools[] = {centre, AddTool("drill:3", part), AddTool("drill:10", part), AddTool("reamer:8", part)};
    std::map<const ToolEntry *, Values> typed;
    std::optional<double> lastDepth;
    for (int i = 0; i < 12; ++i) {
      ToolEntry *const tool = part.currentTool = tools[random.Int(0, 3)];
      const bool isLeftAlone = random.Chance();
      Values now;
      const auto fillIn = [&](MopBlocks &blocks) {
        MopHoleParams &hole = *blocks.hole;
        auto values = std::tie(hole.drillDepth, hole.addToolTip, hole.stepIncrement);
        if (typed.contains(tool)) {
          EXPECT_EQ(Values(values), typed[tool]);
        } else if (tool == centre) {
          EXPECT_EQ(hole.drillDepth, kPilot);
        } else if (lastDepth) {
          EXPECT_EQ(hole.drillDepth, *lastDepth);
        }
        if (!isLeftAlone) values = Values(random.Int(1, 30), random.Int(0, 1), random.Int(1, 30));
        now = values;
      };
      const SheetOutcome button = random.Chance(0.7) ? SheetOutcome::Save : SheetOutcome::Cancel;
      if (mopMan.DefineOperation(Drilling, Sheet(button, fillIn)) != Status::Ok) continue;
      typed[tool] = now;
      lastDepth = std::get<0>(now);
    }
  }
}

TEST_F(LastValues, AFacingStartsWithoutADepthAndAPocketWithTheLastOne) {
  for (const MopType type : {Facing, Pocketing}) {
    const auto depthsOf = [](const Cut &cut) {
      return std::tuple(cut.totalDepth, cut.roughDepth, cut.finishDepth, cut.useGivenZ, cut.givenZ);
    };
    const std::tuple typed(4.0, 3.0, 1.0, 1, 7.0), onlyTop(0.0, 0.0, 0.0, 1, 7.0);
    const auto fillIn = [&](MopBlocks &blocks) {
      Cut &cut = blocks.strategy->cut;
      std::tie(cut.totalDepth, cut.roughDepth, cut.finishDepth, cut.useGivenZ, cut.givenZ) = typed;
      cut.roughStepdown = 2;
    };
    shop.Prepare(type);
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, fillIn)));
    EXPECT_EQ(depthsOf(part.GetCurrentOperation()->strategy->cut), typed);
    const auto judge = [&](MopBlocks &blocks) {
      EXPECT_EQ(depthsOf(blocks.strategy->cut), type == Facing ? onlyTop : typed);
      EXPECT_EQ(blocks.strategy->cut.roughStepdown, 2);
    };
    EXPECT_EQ(mopMan.DefineOperation(type, Sheet(SheetOutcome::Cancel, judge)), Status::Aborted);
  }
}

// Elsewhere the cut would begin too high or too low, and a facing would mill its face away.
TEST_F(LastValues, TheTopIsKeptWhereItIsAsHighAndForAFacingOnlyAboveItsCurve) {
  Random random;
  shop.Prepare(Facing);
  const double curve = trace_GetBoundingBox(*part.database.GetCurves().GetSelected().front()->GetTrace()).max.z;
  for (int i = Trials(100); i > 0; --i) {
    constexpr MopType kTypes[] = {Facing, Pocketing, Profiling, Engraving};
    const MopType type = kTypes[random.Int(0, 3)];
    const double top = random.Int(-20, 20) / 2.0, zero = random.Int(-20, 20) / 2.0;
    const double before = random.Chance(0.7) ? zero : zero + random.Int(1, 5);
    SCOPED_TRACE(text_Format("type %d, top %g over zero %g, then %g", static_cast<int>(type), top, before, zero));
    const auto setZero = [&](double height) {  // in another corner
      CoordFrame frame = random.FrameXY(100);
      frame.origin.z = height;
      part.SetCurrentOperation(&part.AddOperation(::SetMcs(frame)));
      shop.Prepare(type);
    };
    const auto typeTop = [&](MopBlocks &blocks) {
      blocks.strategy->cut.useGivenZ = 1;
      blocks.strategy->cut.givenZ = top;
    };
    setZero(before);
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, typeTop)));
    if (before != zero || random.Chance()) setZero(zero);
    const auto judge = [&](MopBlocks &blocks) {
      EXPECT_EQ(blocks.strategy->cut.useGivenZ, before == zero && (type != Facing || top > curve - zero));
    };
    EXPECT_EQ(mopMan.DefineOperation(type, Sheet(SheetOutcome::Cancel, judge)), Status::Aborted);
  }
}

}  // namespace
