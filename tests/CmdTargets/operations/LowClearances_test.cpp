/*
 * Checks that a changed default clearance is offered to exactly those existing operations whose
 * tool would then cross higher. Program builds a random part and notes the clearance of each
 * operation; the test draws new defaults, lets clearances_OfferHigher ask, and then computes the
 * toolpaths with the old and the new clearance to judge the answer. Computing them overwrites the
 * clearance in the operation, so what the offer did has to be read first.
 */
#include "CmdTargets/operations/LowClearances.h"

#include <gmock/gmock.h>

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/util.h"
#include "cfiles/contact/rotary/RotaryAxis.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

struct Planned {
  MopRecord *op;
  const MopRecord *zero;  // null for the machine's, which a turned table keeps
  MopClearanceParams clearance;
};

// Operations of all kinds, behind several zeros, each with a clearance of its own.
struct Program {
  explicit Program(Random &input) : random(input) {
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    part.settings.programmedPoint = random.Chance() ? ProgrammedPoint::ToolTip : ProgrammedPoint::ToolCentre;
    Shop shop(part, mopMan);
    part.database.AddObject(part.database.CreateCurve(Circle({15 * unit, 0, random.Int(3, 20) * unit}, unit)));
    // Add passes over some kinds, so there may be fewer operations than drawn, or none.
    for (int i = random.Int(1, 4); i > 0; --i) {
      if (random.Chance(0.4)) SetZero();
      Add(operations_Kinds()[random.Int(0, std::ssize(operations_Kinds()) - 1)].type, shop);
    }
    for (Planned &planned : all) {
      MopRecord &op = *planned.op;
      const bool isStale = op.toolpath && mop_GetOutdatedParts(op) != 0;
      EXPECT_EQ(isStale ? mopMan.RegenerateOperation(op) : Status::Ok, Status::Ok);
      // Copied with its id only after the regeneration; a different id in the operation later
      // shows that the offer replaced it.
      planned.clearance = *op.clearance;
    }
  }

  void SetZero() {
    const bool turns = random.Chance(0.3);
    MopRecord &op = part.AddOperation(turns ? RotateTable(0) : SetMcs({{0, 0, random.Int(-4, 4) * unit}}));
    part.SetCurrentOperation(&op);
    // Applies to the operations added from here on, until the next zero. The test compares it with
    // the last one set.
    zero = turns ? nullptr : &op;
  }

  void Add(MopType type, Shop &shop) {
    if (type == MopType::RotateTable || rules_Find(type)->cutsRest) return;
    const bool isSaved = random.Chance(0.2);
    DrawClearances(isSaved ? kOverAll : 0);
    user.answers.assign(10, Answer::Yes);
    EXPECT_OK(shop.Define(type, isSaved ? SheetOutcome::Save : SheetOutcome::Generate)) << user.TakeMessages();
    all.push_back({part.GetCurrentOperation(), zero});
  }

  // Below kOverAll it may lie in the material, where the tool crosses higher than it is asked to.
  void DrawClearances(int lowest) {
    // Both blocks are drawn, since ClearanceFor picks one by the type of operation. The three
    // values are drawn whatever the mode, so whichever it uses is from lowest to 40 mm.
    for (MopClearanceParams *block : {&part.GetDefaults().clearance, &part.GetDefaults().clearance4}) {
      block->clearanceMode = static_cast<ClearanceMode>(random.Int(0, 3));
      for (double *value : {&block->partOffset, &block->stockOffset, &block->clearanceZ}) {
        *value = random.Int(lowest, 40) * unit;
      }
    }
  }

  // The highest place of the toolpath, and round an axis the farthest.
  double CrossingWith(const MopClearanceParams &clearance, MopRecord &op) {
    // The operation keeps this clearance and its new id afterwards.
    op.clearance = clearance;
    op.clearance->id = NextObjectId();
    user.answers.assign(10, Answer::Yes);
    EXPECT_OK(mopMan.RegenerateOperation(op));
    if (!mop_IsFourthAxis(op)) return cls_HighestZ(*op.toolpath);
    const RotaryAxis axis{part.machine.primaryCentre, part.machine.primaryAxis};
    double farthest = 0;
    for (const ClsRecord &record : op.toolpath->records) {
      if (!record.IsPosition()) continue;
      // Positions are relative to the zero of the operation, so they are brought to world
      // coordinates before their distance from the machine's axis is measured.
      farthest = std::max(farthest, axis.RadiusOf(ToWorld(op.toolpath->msys, record.position())));
    }
    return farthest;
  }

  // Whether its toolpath depends on that choice; a single cut's doesn't.
  bool Skims(MopRecord &op) {
    if (!op.strategy || op.strategy->entryExit.linkMode != LinkMode::Skim) return false;
    const auto textWith = [&](LinkMode mode) {
      op.strategy->entryExit.linkMode = mode;
      user.answers.assign(10, Answer::Yes);
      EXPECT_OK(mopMan.RegenerateOperation(op));
      return ClTextOf(part);
    };
    // Each call regenerates the operation, and C++ leaves open which one runs first, so it may be
    // left in either mode.
    return textWith(LinkMode::ClearancePlane) != textWith(LinkMode::Skim);
  }

  static constexpr int kOverAll = 25;  // above the stock and all curves, wherever the zero is

  Random &random;
  // Drawn from random, which therefore has to be declared above it. It is one millimetre in the
  // unit of the part: 1, or about 0.039 inch.
  const double unit = random.Chance(0.7) ? 1 : 1 / kMillimetresPerInch;
  User user;
  PartModel part;
  CMopMan mopMan{part};
  std::vector<Planned> all;
  const MopRecord *zero = nullptr;
};

// Judged by toolpaths that are computed with either.
TEST(LowClearances, ANewOneIsOfferedToJustThoseThatItLifts) {
  Random random;
  for (int round = Trials(15); round > 0; --round) {
    Program program(random);
    MachiningDefaults before = program.part.GetDefaults();
    program.DrawClearances(Program::kOverAll);
    MachiningDefaults next = program.part.GetDefaults();
    // Drops the messages from building the program, so that the question holds only what the offer
    // says.
    program.user.TakeMessages();
    program.user.answers = {Answer::Yes};
    clearances_OfferHigher(before, program.part);
    const std::string question = program.user.TakeMessages();

    int given = 0, skimming = 0;
    for (const auto &[op, zero, clearance] : program.all) {
      const bool isGiven = op->clearance->id != clearance.id;
      given += isGiven;
      const MopClearanceParams &offered = next.ClearanceFor(op->type);
      // An absolute height counts from the zero, so it is the same place only behind the zero that
      // was set last: behind zeros at 4 and -4 mm, a height of 30 lies 8 mm apart.
      const bool isHeight = offered.clearanceMode == ClearanceMode::Absolute && &offered == &next.clearance;
      const bool isMeant = !path_IsSameClearance(before.ClearanceFor(op->type), offered) &&
                           !(isHeight && zero != program.zero) && op->type != MopType::ReversePostMilling;
      const double was = program.CrossingWith(clearance, *op), is = program.CrossingWith(offered, *op);
      // A crossing that stays level or gets lower must not be offered; the 0.01 mm keep rounding
      // from passing for a lift.
      EXPECT_EQ(isGiven, isMeant && is > was + 0.01 * program.unit) << op->name << " at " << was << ", offered " << is;
      const bool neverSkims = mop_IsFourthAxis(*op) || op->type == MopType::ThreadMilling;
      const bool isSet = op->strategy && op->strategy->entryExit.linkMode == LinkMode::Skim && !neverSkims;
      // Backs up isSet by computing: an operation that isn't counted as skimming must have the
      // same toolpath with either link mode.
      EXPECT_TRUE(isSet || !program.Skims(*op)) << op->name;
      skimming += isGiven && isSet;
    }
    EXPECT_EQ(question.empty(), given == 0);
    EXPECT_THAT(question, testing::HasSubstr(given > 0 ? ": " + std::to_string(given) + "." : ""));
    // Every text contains an empty one, so this proves nothing for a count of 0; the checks for an
    // empty question and for a missing Skim cover that case.
    EXPECT_THAT(question, testing::HasSubstr(skimming > 0 ? "\"Skim\": " + std::to_string(skimming) + "." : ""));
    EXPECT_EQ(question.find("Skim") == std::string::npos, skimming == 0);
  }
}

}  // namespace
