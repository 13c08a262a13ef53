/*
 * Plays random days of milling and drilling on one part and checks that a drill's feed is
 * questioned just when a mill has left it too fast. HurriedDay changes the part's default feeds
 * and keeps its own account of them in two flags, from which Drill works out whether the question
 * is due.
 */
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
    feeds.cutFeed = random.Real(200, 800) * unit;
    feeds.id = NextObjectId();
    isOfMill = isMeant = false;
  }

  // Leaves the flags alone: generating an old operation again must not change whether the next
  // drill is asked about.
  void GenerateAgain() {
    MopRecord *const op = part.GetCurrentOperation();
    if (!op) return;
    EXPECT_OK(mopMan.RegenerateOperation(*op));
  }

  void Mill() {
    EXPECT_OK(shop.Define(random.Chance() ? Pocketing : HolePocketing, SheetOutcome::Save));
    isOfMill = true;
  }

  void Drill() {
    // Drops what earlier steps said, so that only this drilling is judged.
    user.TakeMessages();
    const double width = random.Int(0, 11) + 0.5, perTurn = feeds.cutFeed / feeds.spindleSpeed;
    shop.Prepare(Drilling);
    part.currentTool = AddTool(text_Format("drill:%.17g", width * unit), part);
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Generate)));
    // Both bounds must be passed. In millimetres, 600 at 3000 turns is 0.2 per turn, which is too
    // fast only for drills less than 4 wide.
    const bool isTooFast = perTurn > (unit == 1 ? 0.12 : 0.005) && perTurn > 0.05 * width * unit;
    const bool isWrong = isTooFast && isOfMill && !isMeant;
    const std::string said = user.TakeMessages(), text = text_Format("goes in by %.2g per turn", perTurn);
    EXPECT_EQ(said.find(text) != std::string::npos, isWrong) << width << " wide, " << perTurn << ": " << said;
    questions += isWrong;
    // Once asked about, or used by a drill before any mill, the feed counts as meant until new
    // feeds are set.
    isMeant |= isTooFast || !isOfMill;
  }

  Random &random;
  User &user;
  PartModel &part;
  const double unit;
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
  MopFeedsSpeeds &feeds = part.GetDefaults().feeds;
  bool isOfMill = false, isMeant = false;  // the feed, for a drill, too
};

}  // namespace

TEST(DrillFeeds, AreAskedAboutWhereAMillHasLeftThem) {
  Random random;
  User user;
  int questions = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    PartModel part;
    // Has to come before the day is made, which reads the unit once.
    part.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    HurriedDay day(random, user, part);
    for (int step = 0; step < 8; ++step) day.Work();
    questions += day.questions;
  }
  EXPECT_GE(questions, Trials(60) / 25);
}
