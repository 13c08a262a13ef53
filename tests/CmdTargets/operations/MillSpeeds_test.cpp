/*
 * Plays a user who faces stock with mills of changing width and seldom loads or types new feeds,
 * and checks when the program offers a speed that suits the mill. HurriedDay keeps its own account
 * of the width the feeds were loaded for and of whether a high speed is meant. From it Face
 * predicts the question, its text and the speed left behind. The constructor already loads feeds,
 * so the unit of the part has to be set before it.
 */
#include <gmock/gmock.h>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// Metres a minute, as the shipped cutting data have them.
struct Stock {
  const char *name;
  int hss, carbide;
};
constexpr Stock kStocks[] = {{"MildSteel", 25, 80}, {"StainlessSteel", 14, 50}, {"Aluminium", 100, 200}};

// Faces with mills as they come, and loads or types their feeds only now and then.
class HurriedDay {
 public:
  HurriedDay(Random &source, User &asked, PartModel &model)
      : random(source), user(asked), part(model), stock(kStocks[random.Int(0, 2)]) {
    part.setup.CutMaterial(stock.name);
    Load(3);
    Face(3);
  }

  void Work() {
    constexpr int kWidths[] = {2, 3, 6, 10, 16, 25, 40, 63};
    const int width = kWidths[random.Int(0, 7)];
    if (random.Chance(0.2)) {
      Load(width);
    } else if (random.Chance(0.1)) {
      Type();
    }
    Face(width);
  }
  int questions = 0;

 private:
  MopFeedsSpeeds &Feeds() { return part.GetDefaults().feeds; }
  double Unit() const { return part.IsMetric() ? 1 : kMillimetresPerInch; }

  // Whole metres or feet.
  int Turns(int speed, int width) const {
    // 80 metres a minute at a width of 10 give 80000 / (pi * 10) = 2546 turns. In inches the
    // 262.47 feet are first cut to 262, which gives 2541.
    const double feet = std::trunc(speed / 0.3048) * 0.3048;
    return static_cast<int>((part.IsMetric() ? speed : feet) * 1000 / (kPi * width));
  }

  void Load(int width) {
    loaded = random.Chance() ? stock.hss : stock.carbide;
    Feeds().surfaceSpeed = part.IsMetric() ? loaded : std::trunc(loaded / 0.3048);
    Feeds().spindleSpeed = Turns(loaded, width);
    feeds_SetCutFeed(random.Int(50, 500), Feeds());
    suited = 0;
    suits = width;
  }

  void Type() {
    // The half keeps a typed speed apart from those of Turns, which are whole.
    Feeds().spindleSpeed = random.Int(3000, 9000) + 0.5;
    suits = suited = 0;
  }

  void Face(int width) {
    // Carbide in mild steel turns at 8488 for a width of 3, but at 1018 for a width of 25. The
    // 8488 left behind by the thin mill are more than twice that, so the wide one is too fast.
    const bool isTooFast = stock.carbide < 130 && Feeds().spindleSpeed > 2 * Turns(stock.carbide, width);
    const bool isAsked = isTooFast && suited > 0 && !isMeant;
    const double speed = Feeds().spindleSpeed, own = Turns(loaded, width);
    const bool agrees = random.Chance();
    if (isAsked) user.answers = {agrees ? Answer::Yes : Answer::No};
    shop.Prepare(MopType::Facing);
    // Prepare chooses a tool as well, so the mill has to come after it.
    part.currentTool = AddTool(text_Format("flat:%.17g", width / Unit()), part);
    EXPECT_OK(mopMan.DefineOperation(MopType::Facing, Sheet(SheetOutcome::Generate)));
    const std::string said = user.TakeMessages(), text = text_Format("another tool: %.6g turns", speed);
    EXPECT_EQ(said.find(text) != std::string::npos, isAsked) << stock.name << " " << width << " " << speed << said;
    EXPECT_EQ(Feeds().spindleSpeed, isAsked && agrees ? own : speed);
    if (width == suits || (isAsked && agrees)) suited = suits = width;
    // Once a high speed has been kept, later ones pass without a question until an operation is
    // deleted.
    isMeant |= isTooFast && !(isAsked && agrees);
    questions += isAsked;
    if (isAsked && !agrees && random.Chance()) Delete();
  }

  // Which chooses the one before it, and its feeds. These were accepted, too.
  void Delete() {
    const Owned<MopRecord> gone = part.RemoveOperation(part.GetCurrentOperation());
    part.SetCurrentOperation(part.GetOperationBeforeNew());
    suits = suited = 0;
    isMeant = false;
  }

  Random &random;
  User &user;
  PartModel &part;
  const Stock stock;
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
  int loaded = 0;
  int suits = 0, suited = 0;  // the width for which the feeds were loaded, and that of an operation with them
  bool isMeant = false;
};

}  // namespace

TEST(MillSpeeds, AreOfferedWhereAThinnerMillHasLeftItsOwn) {
  Random random;
  User user;
  int questions = 0;
  for (int trial = 0; trial < Trials(20); ++trial) {
    PartModel part({}, SourcePath("data/FEEDSSPEEDS"));
    part.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    HurriedDay day(random, user, part);
    for (int step = 0; step < 6; ++step) day.Work();
    questions += day.questions;
  }
  EXPECT_GE(questions, Trials(20) / 20);
}
