#include <gmock/gmock.h>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using enum MopType;

// Mills and drills as they come, and sets the feeds only now and then.
class HurriedDay {
 public:
  HurriedDay(Random &source, User &asked, PartModel &model)
      : random(source), user(asked), part(model), unit(part.IsMetric() ? 1 : 1 / kMillimetresPerInch) {}

  void Work() {
    if (random.Chance(0.4)) SetFeeds();
    if (random.Chance(0.2)) GenerateAgain();
    if (random.Chance()) {
      Mill();
    } else {
      Drill();
    }
  }
  int questions = 0;

 private:
  void SetFeeds() {
    feeds.cutFeed = random.Int(1, 4) * 200 * unit;
    feeds.id = NextObjectId();
    isOfMill = false;
  }

  void GenerateAgain() {
    MopRecord *const op = part.GetCurrentOperation();
    if (!op) return;
    EXPECT_OK(mopMan.RegenerateOperation(*op));
  }

  void Mill() {
    EXPECT_OK(shop.Define(random.Chance() ? Pocketing : HolePocketing, SheetOutcome::Save));
    isOfMill = true;
    drilledBeforeMill = drilled;
  }

  void Drill() {
    user.TakeMessages();
    const double width = random.Int(0, 11) + 0.5, perTurn = feeds.cutFeed / feeds.spindleSpeed;
    shop.Prepare(Drilling);
    part.currentTool = AddTool(text_Format("drill:%.17g", width * unit), part);
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Generate)));
    const bool isTooFast = perTurn > 0.12 * unit && perTurn > 0.05 * width * unit;
    const bool isWrong = isTooFast && isOfMill && std::ranges::count(drilledBeforeMill, perTurn) == 0;
    const std::string said = user.TakeMessages(), text = text_Format("goes in by %.2g a turn", perTurn);
    EXPECT_EQ(said.find(text) != std::string::npos, isWrong) << width << " wide, " << perTurn << ": " << said;
    questions += isWrong;
    isOfMill = false;
    drilled.push_back(perTurn);
  }

  Random &random;
  User &user;
  PartModel &part;
  const double unit;
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
  MopFeedsSpeeds &feeds = part.GetDefaults().feeds;
  bool isOfMill = false;
  std::vector<double> drilled, drilledBeforeMill;
};

}  // namespace

TEST(DrillFeeds, AreAskedAboutWhereAMillHasLeftThem) {
  Random random;
  User user;
  int questions = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    PartModel part;
    part.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    HurriedDay day(random, user, part);
    for (int step = 0; step < 8; ++step) day.Work();
    questions += day.questions;
  }
  EXPECT_GE(questions, Trials(60) / 25);
}
