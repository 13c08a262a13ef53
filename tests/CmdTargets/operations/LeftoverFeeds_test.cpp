/*
 * Plays random sequences of milling and drilling, and checks when a new operation must ask whether
 * leftover feeds suit its tool, and which feeds it then gets. HurriedDay keeps a model beside the
 * real part: its loaded member mirrors the default feeds and its operations member the part's
 * operations, so a change to the one needs the same change to the other. Cut predicts the outcome
 * from that model, defines the real operation and compares the two. The model counts in
 * millimetres and converts on the way into a part in inches.
 */
#include <gmock/gmock.h>

#include "CmdTargets/operations/LeftoverFeeds.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// As the shipped cutting data have them: metres a minute, and the feed a tooth from 6 mm on.
struct Data {
  double speed, perTooth;
};
constexpr const char *kToolMaterials[] = {"HSS", "CARBIDE"};
struct Stock {
  const char *name;
  // An empty entry means that the list has no such line. Index 0 is HSS and 1 is CARBIDE, as in
  // kToolMaterials.
  std::optional<Data> milling[2], drilling[2];  // for each tool material
};
// Some trials read the shipped file instead of the text from ListOf, so these numbers have to
// agree with it.
constexpr Stock kStocks[] = {{"MildSteel", {{{25, 0.02}}, {{80, 0.025}}}, {{{22, 0.045}}, {{60, 0.05}}}},
                             {"StainlessSteel", {{{14, 0.015}}, {{50, 0.02}}}, {{{10, 0.035}}, {{30, 0.035}}}},
                             {"Aluminium", {{{100, 0.05}}, {{200, 0.05}}}, {{{60, 0.06}}, {{120, 0.06}}}}};

// Users often add a material with only a line for carbide, or only for milling.
Stock WithGaps(Stock stock, Random &random) {
  for (auto *const lines : {stock.milling, stock.drilling}) {
    for (int material : {0, 1}) {
      if (random.Chance(0.4)) lines[material].reset();
    }
  }
  // DataOf and IsFarTooMuch fall back on a milling line and dereference it, so at least one has to
  // survive.
  if (!stock.milling[0] && !stock.milling[1]) stock.milling[1] = {80, 0.025};
  return stock;
}

// As a file of cutting data.
std::string ListOf(const Stock &stock) {
  std::string text;
  for (const bool drills : {false, true}) {
    text += drills ? "Drilling\n{\n" : "Milling\n{\nOther HSS\nOther CARBIDE\n";
    for (int material : {0, 1}) {
      const std::optional<Data> &data = (drills ? stock.drilling : stock.milling)[material];
      if (!data) continue;
      // The first milling line of mild steel becomes: MildSteel HSS 25 m/min 0.02 mm 6 mm.
      text +=
          text_Format("%s %s %g m/min %g mm 6 mm\n", stock.name, kToolMaterials[material], data->speed, data->perTooth);
    }
    text += "}\n";
  }
  return text;
}

struct Bit {
  std::string kind;  // as ParseToolEntry has it
  double width;
  int teeth, material;
  bool IsDrill() const { return kind == "drill"; }
  // The other two kinds never lead to a question, and a feed typed for them doesn't change for
  // which tool the feeds count.
  bool HasOwnData() const { return kind != "taper" && kind != "center"; }
  // The sign tells drills from mills: a 6 mm drill gives -6 and a 6 mm mill 6, so they count as
  // different tools, while std::abs still compares their widths.
  double LoadedDiameter() const { return IsDrill() || kind == "center" ? -width : width; }
};

// For which the feeds of an operation were loaded.
struct Loaded {
  // In millimetres, with the sign of Bit::LoadedDiameter. With 0 the tool is unknown, and no
  // question is expected.
  double diameter = 0;
  bool isFaster = false;  // the speed was typed
  bool isKept = false;    // for other tools too, after a No
  int time = 0;           // when they were last loaded or typed
};

// One for each operation of the part and in the same order, since OpenAgain walks through both
// together.
struct Made {
  Bit bit;
  Loaded loaded;
};

// Mills and drills with tools as they come, and loads or types their feeds only now and then.
class HurriedDay {
 public:
  HurriedDay(Random &source, User &asked, const Stock &material, PartModel &model)
      : random(source), user(asked), part(model), stock(material) {
    part.simulation.SetStock(nullptr);
    part.setup.CutMaterial(stock.name);
    Load(AnyBit());
  }

  void Work() {
    const bool goesOn = !operations.empty() && random.Chance();
    const Bit bit = goesOn ? operations.back().bit : AnyBit();
    if (random.Chance(0.2)) Load(bit);
    if (random.Chance(0.1)) TypeSpeed();
    if (random.Chance(0.1)) TypeFeed();
    if (goesOn && random.Chance(0.4)) TypeFeedOfLast();
    if (random.Chance(0.2)) part.SetCurrentOperation(nullptr);  // a click on "Machining Operations"
    // Going on takes the very tool of the last operation, because Cut compares tools by pointer.
    // The last operation has to be found even if the selection was just cleared.
    Cut(bit, goesOn ? part.GetOperationBeforeNew()->tool : ToolFor(bit));
    // One operation has to remain, because Delete and OpenAgain read operations.back() afterwards.
    if (random.Chance(0.2) && operations.size() > 1) Delete();
    if (loaded.isKept || random.Chance(0.2)) OpenAgain();  // which must not bring the question back
  }
  int questions = 0;

 private:
  MopFeedsSpeeds &Feeds() { return part.GetDefaults().feeds; }
  // Dividing by it turns millimetres into the unit of the part: 5 mm stay 5, or become about 0.197
  // inch.
  double Unit() const { return part.IsMetric() ? 1 : kMillimetresPerInch; }
  double Rounding() const { return part.IsMetric() ? 1 : 0.001; }  // of feeds

  Bit AnyBit() {
    constexpr double kWidths[] = {0.3, 1, 2, 3, 6, 10, 12, 16};
    constexpr const char *kKinds[] = {"flat", "ball", "drill", "drill", "taper", "center"};
    Bit bit{kKinds[random.Int(0, 5)], kWidths[random.Int(0, 7)], random.Int(1, 4), random.Int(0, 2)};
    if (bit.IsDrill()) bit.teeth = 2;
    return bit;
  }

  // A drill without a drilling line borrows the milling line of the same tool material. The result
  // may still be empty, and it refers into stock.
  const std::optional<Data> &DataFor(const Bit &bit, int material) const {
    return bit.IsDrill() && stock.drilling[material] ? stock.drilling[material] : stock.milling[material];
  }
  // The third material is unknown to the list.
  const std::optional<Data> &OwnDataOf(const Bit &bit) const { return DataFor(bit, bit.material % 2); }
  // Without a line of its own, a bit takes the one for HSS, or else the one for carbide. OwnDataOf
  // counts material 2 as HSS, since 2 % 2 is 0.
  const Data &DataOf(const Bit &bit) const {
    if (OwnDataOf(bit)) return *OwnDataOf(bit);
    return *DataFor(bit, DataFor(bit, 0) ? 0 : 1);
  }
  // Below 6 mm the feed shrinks in proportion: 0.02 becomes 0.01 for a 3 mm bit, but stays 0.02
  // for a 12 mm one.
  static double PerTooth(const Bit &bit, const Data &data) { return data.perTooth * std::min(bit.width / 6, 1.0); }

  // Whole metres or feet.
  double SurfaceSpeed(double speed) const { return part.IsMetric() ? speed : std::trunc(speed / 0.3048); }
  // At 25 m/min a 6 mm bit makes 25000 / 18.85, so 1326 turns. In inches the speed is first cut to
  // 82 feet, which gives 1325, so the order of truncation matters for the exact comparisons in
  // Cut.
  double Turns(double speed, double width) const {
    return std::trunc(SurfaceSpeed(speed) * (part.IsMetric() ? 1000 : 304.8) / (kPi * width));
  }

  // Like Turns, but from the surface speed in the feeds, which is already in the unit of the part.
  // A spindle speed that differs from this wasn't derived from that surface speed and width.
  double LoadedTurns(const MopFeedsSpeeds &feeds, const Bit &bit) const {
    return std::trunc(feeds.surfaceSpeed * (part.IsMetric() ? 1000 : 304.8) / (kPi * bit.width));
  }

  void Load(const Bit &bit) {
    const Data &data = DataOf(bit);
    const bool isTyped = random.Chance(0.2);
    const double own = Turns(data.speed, bit.width), turns = isTyped ? std::trunc(own * random.Real(0.3, 5)) : own;
    // Only a speed above the list's counts as faster, which later rules out the question about
    // burning. A new load also ends the effect of an earlier No.
    loaded = {bit.LoadedDiameter(), turns > own, false, ++now};
    Feeds().id = NextObjectId();
    Feeds().loadedDiameter = loaded.diameter / Unit();
    Feeds().surfaceSpeed = SurfaceSpeed(data.speed);
    Feeds().spindleSpeed = turns;
    feeds_SetCutFeed(PerTooth(bit, data) * turns * bit.teeth * random.Real(0.5, 2) / Unit(), Feeds());
  }

  void TypeSpeed() {
    const MopFeedsSpeeds before = Feeds();
    Feeds().spindleSpeed = before.spindleSpeed + random.Int(1, 5000);
    Feeds().id = NextObjectId();
    // No tool is given, so in the model the feeds still count for the same diameter.
    leftoverfeeds_NoteTyped(before, nullptr, Feeds());
    loaded.isFaster = true;
    loaded.time = ++now;
  }

  // For that tool: a thinner one may still break, and a wider one burn.
  void TypeFeed() {
    Bit bit = AnyBit();
    while (!bit.HasOwnData()) bit = AnyBit();
    TypeFeed(bit, *ToolFor(bit), Feeds(), loaded);
  }

  // Below the operation: the next one begins with the feeds that it had before.
  void TypeFeedOfLast() {
    MopRecord &last = *part.GetOperationBeforeNew();
    TypeFeed(operations.back().bit, *last.tool, *last.feeds, operations.back().loaded);
  }

  void TypeFeed(const Bit &bit, const ToolEntry &tool, MopFeedsSpeeds &feeds, Loaded &noted) {
    const MopFeedsSpeeds before = feeds;
    feeds_SetCutFeed(before.cutFeed * random.Real(0.2, 4), feeds);
    feeds.id = NextObjectId();
    leftoverfeeds_NoteTyped(before, &tool, feeds);
    noted.time = ++now;
    // Only a thinner bit takes the feeds over: typed for 3 mm after a load for 6 mm, they now
    // count as loaded for 3 mm. An unknown diameter of 0 stays unknown, since no width is below
    // it.
    if (!bit.HasOwnData() || bit.width >= std::abs(noted.diameter)) return;
    noted = {bit.LoadedDiameter(), feeds.spindleSpeed > LoadedTurns(feeds, bit), false, now};
  }

  bool IsFarTooMuch(const Bit &bit) {
    if (loaded.diameter == 0 || loaded.diameter == bit.LoadedDiameter() || !bit.HasOwnData()) return false;
    const Data &own = DataOf(bit), &fastest = *stock.milling[stock.milling[1] ? 1 : 0];
    const double turns = Feeds().spindleSpeed, perTooth = Feeds().cutFeed * Unit() / turns / bit.teeth;
    // The 1 makes up for the truncated turns. In mild steel with all its lines, a 6 mm mill of any
    // material may reach 2.5 * (4244 + 1) = 10612.5, but an HSS drill of 6 mm only 3 * (1167 + 1)
    // = 3504.
    const double most =
        bit.IsDrill() ? 3 * (Turns(own.speed, bit.width) + 1) : 2.5 * (Turns(fastest.speed, bit.width) + 1);
    // Aluminium with its carbide line, at 200, is beyond the 130, so there the speed alone never
    // leads to a question.
    const bool burns = fastest.speed <= 130 && !loaded.isFaster && turns > most;
    // In mild steel the own feed of a 3 mm HSS mill is 0.01 a tooth, so after a wider tool more
    // than 0.04 is too much.
    const bool breaks = bit.width < std::abs(loaded.diameter) && perTooth > 4 * PerTooth(bit, own);
    return burns || breaks;
  }

  // By the list, but without more feed, and without turns that no spindle has, or that only suit another tool material.
  std::pair<double, double> FeedsFor(const Bit &bit) {
    const Data &data = DataOf(bit);
    const bool mayRise = Feeds().surfaceSpeed != 0 && OwnDataOf(bit);
    // With a surface speed of 0, or with borrowed data, the turns may only fall. Otherwise they
    // may rise to 8000: the list gives a 1 mm carbide mill in mild steel 25464 turns, of which
    // 8000 are left unless the spindle already runs faster.
    const double most = mayRise ? std::max(Feeds().spindleSpeed, 8000.0) : Feeds().spindleSpeed;
    const double turns = std::min(Turns(data.speed, bit.width), most);
    // That mill with two teeth gets 0.025 / 6 * 8000 * 2 = 66.7, cut to 66. A slow, thin tool can
    // come down to 0, and then Cut expects no question.
    const double feed = std::trunc(PerTooth(bit, data) * turns * bit.teeth / Unit() / Rounding()) * Rounding();
    return {turns, std::min(feed, Feeds().cutFeed)};
  }

  ToolEntry *ToolFor(const Bit &bit) {
    // Seventeen digits bring a double back from text unchanged, so a width such as 6 / 25.4 inch
    // stays exact.
    std::string text = text_Format("%s:%.17g", bit.kind.c_str(), bit.width / Unit());
    if (!bit.HasOwnData()) text += bit.kind == "taper" ? ":10" : text_Format(":%.17g", 0.1 / Unit());
    ToolEntry *const tool = AddTool(text, part);
    Tool_Record(*tool).material = std::vector{"HSS", "CARBIDE", "Stone"}[bit.material];
    if (tool->mill) tool->mill->flutes = bit.teeth;
    return tool;
  }

  void Cut(const Bit &bit, ToolEntry *tool) {
    const MopFeedsSpeeds before = Feeds();
    const auto listed = FeedsFor(bit);
    const bool isTooMuch = listed.second > 0 && IsFarTooMuch(bit), agrees = random.Chance(0.7);
    // Whether the last operation already has the feeds that would be offered. If its feed is above
    // that of the defaults, it must have been noted no earlier than theirs; a lower feed typed
    // later into the defaults makes the question due again.
    const auto isForSame = [&](const MopFeedsSpeeds &last) {
      const double surfaceSpeed = before.surfaceSpeed == 0 ? 0 : SurfaceSpeed(DataOf(bit).speed);
      return operations.back().loaded.diameter == bit.LoadedDiameter() && last.surfaceSpeed == surfaceSpeed &&
             last.spindleSpeed == listed.first &&
             (last.cutFeed <= before.cutFeed || operations.back().loaded.time >= loaded.time);
    };
    const MopRecord *const last = part.GetOperationBeforeNew();
    // isForSame reads operations.back(), so the check that there is a last operation has to come
    // before it.
    const bool goesOn = isTooMuch && last && tool == last->tool && isForSame(*last->feeds);
    const bool isAsked = isTooMuch && !goesOn, isTaken = isAsked && agrees;
    const MopFeedsSpeeds expected = goesOn ? *last->feeds : before;
    if (isAsked) user.answers = {agrees ? Answer::Yes : Answer::No};
    const MopType type = bit.LoadedDiameter() < 0 ? MopType::Drilling : MopType::Profiling;
    shop.Prepare(type);
    part.currentTool = tool;
    EXPECT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, [&](MopBlocks &blocks) {
                                       if (blocks.hole) blocks.hole->drillDepth = 5 / Unit();
                                       if (blocks.hole) blocks.hole->addToolTip = 0;
                                       if (blocks.strategy) blocks.strategy->cut.roughDepth = 0.1 / Unit();
                                     })));
    user.answers.clear();
    const std::string said = user.TakeMessages();
    SCOPED_TRACE(testing::Message() << stock.name << " " << bit.kind << " " << bit.width << " at "
                                    << before.spindleSpeed << ", " << before.cutFeed << ": " << said);
    EXPECT_EQ(said.find("those of another tool") != std::string::npos, isAsked);
    EXPECT_FALSE(isTooMuch && said.find("feed of a mill") != std::string::npos);
    const MopRecord &made = *part.GetCurrentOperation();
    EXPECT_EQ(made.feeds->spindleSpeed, isTaken ? listed.first : expected.spindleSpeed);
    // After a Yes the feed may be off by just over one step of rounding, 1.1 mm or 0.0011 inch. In
    // all other cases it is copied and has to match exactly.
    EXPECT_NEAR(made.feeds->cutFeed, isTaken ? listed.second : expected.cutFeed, isTaken ? 1.1 * Rounding() : 0);
    EXPECT_EQ(mop_GetOutdatedParts(made), 0u);
    // Holes have their feed in the cycle of the toolpath too. FeedOfHoles gives 0 if there is no
    // cycle, so a missing one fails here as well.
    EXPECT_EQ(made.hole ? FeedOfHoles(made) : made.feeds->cutFeed, made.feeds->cutFeed);
    EXPECT_EQ(Feeds().spindleSpeed, before.spindleSpeed);  // the next one may have the other tool again
    EXPECT_EQ(Feeds().cutFeed, before.cutFeed);
    // Has to come before push_back, so that the new operation is recorded as kept too.
    if (isAsked && !agrees) Forget();
    // After a Yes only the new operation counts as loaded for its own tool; the defaults, and so
    // the loaded member, stay with the other one.
    const Loaded own = {bit.LoadedDiameter(), loaded.isFaster && before.surfaceSpeed == 0, false, loaded.time};
    operations.push_back({bit, goesOn ? operations.back().loaded : isTaken ? own : loaded});
    questions += isAsked;
  }

  static double FeedOfHoles(const MopRecord &op) {
    for (const ClsRecord &record : op.toolpath->records) {
      if (record.kind == ClsKind::Cycle) return record.cycle().feed;
    }
    return 0;
  }

  void Forget() {
    // The diameter becomes 0, so IsFarTooMuch stays false until the next Load.
    loaded = {.isKept = true};
    for (Made &other : operations) other.loaded = loaded;
  }

  // Which chooses the one before it, and its feeds.
  void Delete() {
    const Owned<MopRecord> gone = part.RemoveOperation(part.GetCurrentOperation());
    part.SetCurrentOperation(part.GetOperationBeforeNew());
    operations.pop_back();
    loaded = operations.back().loaded;
  }

  // Parts of older versions don't say for which tool their feeds were loaded, but the speed may tell.
  void OpenAgain() {
    const bool isOld = random.Chance();
    auto made = operations.begin();
    for (const Owned<MopRecord> &op : part.GetOperationRing()) {
      MopFeedsSpeeds &feeds = *op->feeds;
      // For example, 25 m/min and 1326 turns fit a 6 mm bit, so its diameter can be recalled. With
      // a typed speed that doesn't fit, it stays 0.
      const bool isOwn = feeds.surfaceSpeed > 0 && feeds.spindleSpeed == LoadedTurns(feeds, made->bit);
      if (isOld) feeds.loadedDiameter = 0;
      // After a No the expected diameter stays 0 even if the speed would fit the bit, or else the
      // question would return.
      if (feeds.loadedDiameter == 0 && !made->loaded.isKept) {
        made->loaded = {isOwn ? made->bit.LoadedDiameter() : 0, false, false, made->loaded.time};
      }
      leftoverfeeds_RecallLoadedDiameter(part.GetUnitMode(), *op);
      EXPECT_NEAR(feeds.loadedDiameter * Unit(), made->loaded.diameter, 1e-9);
      ++made;
    }
    part.SetCurrentOperation(nullptr);
    // Selecting the last operation makes its feeds the defaults, so the model takes over the note
    // of the same operation.
    part.SetCurrentOperation(part.GetOperationBeforeNew());
    loaded = operations.back().loaded;
  }

  Random &random;
  User &user;
  PartModel &part;
  const Stock stock;
  // Built from part, and shop from both, so these members have to stay in this order.
  CMopMan mopMan{part};
  Shop shop{part, mopMan};
  Loaded loaded;
  int now = 0;
  std::vector<Made> operations;
};

}  // namespace

TEST(LeftoverFeeds, AreOfferedToToolsThatWouldBreakOrBurn) {
  Random random;
  User user;
  int questions = 0;
  for (int trial = 0; trial < Trials(25); ++trial) {
    const Stock &listed = kStocks[random.Int(0, 2)];
    const bool isShipped = random.Chance();
    const Stock stock = isShipped ? listed : WithGaps(listed, random);
    PartModel part({}, isShipped ? SourcePath("data/FEEDSSPEEDS") : WriteTempFile("data", ListOf(stock)));
    part.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    HurriedDay day(random, user, stock, part);
    for (int step = 0; step < 10; ++step) day.Work();
    questions += day.questions;
  }
  // Keeps the test from passing with hardly a question asked: 25 trials need at least 6.
  EXPECT_GE(questions, Trials(25) / 4);
}
