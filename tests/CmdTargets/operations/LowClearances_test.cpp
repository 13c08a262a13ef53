#include "CmdTargets/operations/LowClearances.h"

#include <gmock/gmock.h>

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

constexpr int kOverAll = 10;  // above the stock, wherever the zero is

// `lowest` may lie in the material, where the tool crosses higher than it is asked to.
void Draw(int lowest, Random &random, MachiningDefaults &next) {
  for (MopClearanceParams *block : {&next.clearance, &next.clearance4}) {
    block->clearanceMode = static_cast<ClearanceMode>(random.Int(0, 3));
    for (double *value : {&block->partOffset, &block->stockOffset, &block->clearanceZ}) *value = random.Int(lowest, 30);
  }
}

// The highest place of the toolpath, and round an axis the farthest.
double CrossingWith(const MopClearanceParams &clearance, MopRecord &op, PartModel &part, CMopMan &mopMan) {
  op.clearance = clearance;
  op.clearance->id = NextObjectId();
  EXPECT_OK(mopMan.RegenerateOperation(op));
  if (!mop_IsFourthAxis(op)) return cls_HighestZ(*op.toolpath);
  const RotaryAxis axis{part.machine.primaryCentre, part.machine.primaryAxis};
  double farthest = 0;
  for (const ClsRecord &record : op.toolpath->records) {
    if (!record.IsPosition()) continue;
    farthest = std::max(farthest, axis.RadiusOf(ToWorld(op.toolpath->msys, record.position())));
  }
  return farthest;
}

// Judged by toolpaths that are computed with either.
TEST(LowClearances, ANewOneIsOfferedToJustThoseThatItLifts) {
  Random random;
  for (int round = Trials(15); round > 0; --round) {
    User user;
    PartModel part;
    part.settings.programmedPoint = random.Chance() ? ProgrammedPoint::ToolTip : ProgrammedPoint::ToolCentre;
    CMopMan mopMan(part);
    Shop shop(part, mopMan);
    struct Made {
      MopRecord *op;
      const MopRecord *zero;
      MopClearanceParams clearance;
    };
    std::vector<Made> all;
    const MopRecord *zero = nullptr;  // a turned table keeps the machine's
    for (int i = random.Int(1, 4); i > 0; --i) {
      if (random.Chance(0.4)) {
        const bool turns = random.Chance(0.3);
        MopRecord &setup = part.AddOperation(turns ? RotateTable(0) : SetMcs({{0, 0, double(random.Int(-4, 4))}}));
        part.SetCurrentOperation(&setup);
        zero = turns ? nullptr : &setup;
      }
      const std::span<const OperationKind> kinds = operations_Kinds();
      const MopType type = kinds[random.Int(0, std::ssize(kinds) - 1)].type;
      if (type == MopType::RotateTable || rules_Find(type)->cutsRest) continue;
      const bool isPlanned = random.Chance(0.2);
      Draw(isPlanned ? kOverAll : 0, random, part.GetDefaults());
      user.answers.assign(10, Answer::Yes);
      ASSERT_OK(shop.Define(type, isPlanned ? SheetOutcome::Save : SheetOutcome::Generate)) << user.TakeMessages();
      all.push_back({part.GetCurrentOperation(), zero});
    }
    for (Made &made : all) {
      const bool isStale = made.op->toolpath && mop_GetOutdatedParts(*made.op);
      EXPECT_TRUE(!isStale || mopMan.RegenerateOperation(*made.op) == Status::Ok);
      made.clearance = *made.op->clearance;
    }

    MachiningDefaults before = part.GetDefaults();
    Draw(kOverAll, random, part.GetDefaults());
    MachiningDefaults next = part.GetDefaults();
    user.TakeMessages();
    user.answers = {Answer::Yes};
    clearances_OfferHigher(before, part);
    const std::string question = user.TakeMessages();

    int given = 0;
    for (const auto &[op, itsZero, clearance] : all) {
      const MopClearanceParams &offered = next.ClearanceFor(op->type);
      const bool isGiven = op->clearance->id != clearance.id;
      given += isGiven;
      const bool isHeight = offered.clearanceMode == ClearanceMode::Absolute && &offered == &next.clearance;
      const bool isMeant = !path_IsSameClearance(before.ClearanceFor(op->type), offered) &&
                           !(isHeight && itsZero != zero) && op->type != MopType::ReversePostMilling;
      const double was = CrossingWith(clearance, *op, part, mopMan), is = CrossingWith(offered, *op, part, mopMan);
      EXPECT_EQ(isGiven, isMeant && is > was + 0.01) << op->name << " at " << was << ", offered " << is;
    }
    const std::string count = ": " + std::to_string(given) + ".";
    EXPECT_THAT(question, testing::HasSubstr(given > 0 ? count : ""));
    EXPECT_EQ(question.empty(), given == 0);
  }
}

}  // namespace
