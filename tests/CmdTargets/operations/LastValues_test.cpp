// What a new operation takes over from the last one of its kind, and what not; and what changes with another tool.
#include <cstring>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "CmdTargets/operations/OperationRules.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/trace/figures.h"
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
  // Built from part, and shop from both, so these members must stay in this order.
  CMopMan mopMan{part};
  Shop shop{part, mopMan};

  // Gives the depth with which the sheet has started.
  double Drill(const char *tool, double depth, bool addsTip, ClsCycleSubType cycle = ClsCycleSubType::Drill) {
    double start = 0;
    part.currentTool = AddTool(tool, part);
    const auto type = [&](MopBlocks &blocks) {
      // Reads the proposed depth and types over it in one step; read afterwards, it would just be
      // the typed one.
      start = std::exchange(blocks.hole->drillDepth, depth);
      blocks.hole->addToolTip = addsTip;
      blocks.hole->drillCycle = cycle;
    };
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Save, type)));
    return start;
  }
};

// The steps of a sheet, as a mill of this width takes them.
struct Steps {
  std::vector<double> aside, down, others;  // the last have nothing to do with its width
};

// Turns distances and percentages into lengths, so that two cuts can be compared whatever their
// modes. With a width of 8, 50 percent gives 4, while a distance stays as it is.
Steps StepsOf(MopType owner, double width, const Cut &cut) {
  // Works for each of the mode enums; whatever isn't Distance is read as a percentage.
  const auto chosen = [width](auto mode, double length, double percent) {
    return mode == decltype(mode)::Distance ? length : percent / 100 * width;
  };
  const double aside = chosen(cut.stepoverMode, cut.stepoverDistance, cut.stepoverPercent);
  const double atWall = chosen(cut.finishStepoverMode, cut.finishStepoverDistance, cut.finishStepoverPercent);
  switch (owner) {
    case Profiling: return {{cut.cutStep, cut.roughStep, cut.finishStep}, {}, {cut.roughStepdown}};
    case Pocketing: return {{aside, atWall}, {}, {cut.roughStepdown}};
    // The order matters: ExpectOnlyLongStepsToChange takes the second as the finishing level,
    // which has a mill of its own.
    case Engraving: return {{}, {cut.roughStepdown, cut.finishStepdown}, {}};
    case FourthAxisEngraving: return {{}, {}, {cut.roughPassDepth(), cut.finishPassDepth()}};
    case PencilTracing: return {{}, {}, {cut.flatLimitLength(), cut.steepLimitLength()}};
    // For these both directions depend on the width of the mill; for the default below, the
    // stepdown doesn't.
    case HorizontalRoughing:
    case HorizontalFinishing:
    case ParallelHillMachining:
    case HolePocketing:
    case FourthAxisFinishing:
      return {{aside}, {chosen(cut.stepdownMode, cut.roughStepdown, cut.stepdownPercent())}, {}};
    default: return {{aside}, {}, {cut.roughStepdown}};
  }
}

// Types steps from 0.25 to 10, which is often more than the next mill is wide. Quarters are exact
// in a double, so the values can later be compared with EXPECT_EQ.
void TypeSteps(MopType owner, Random &random, Cut &cut) {
  for (double Cut::*step : {&Cut::stepoverDistance, &Cut::finishStepoverDistance, &Cut::roughStepdown, &Cut::cutStep,
                            &Cut::roughStep, &Cut::finishStep}) {
    cut.*step = random.Int(1, 40) / 4.0;
  }
  const auto choose = [&]<class Mode>(Mode &mode) {
    // A mode that is neither a distance nor a percentage stays, since the steps typed here would
    // have no meaning for it.
    if (mode == Mode::Distance || mode == Mode::Percent) mode = random.Chance() ? Mode::Distance : Mode::Percent;
  };
  choose(cut.stepoverMode);
  choose(cut.stepdownMode);
  // StepsOf reads this mode for pocketing alone, and the finishing stepdown for engraving alone.
  if (owner == Pocketing) choose(cut.finishStepoverMode);
  if (owner == Engraving) cut.finishStepdown = random.Int(1, 40) / 4.0;
}

struct Mill {
  ToolEntry *tool = nullptr;
  double tip = 0, top = 0;      // how wide it is there
  bool goesDownAtOnce = false;  // when it engraves; the last can stand for a T-slot mill
  bool isRound = false;
  bool isShaped = false;
};

// The outline is the same for each width; the diameter alone varies. The entry goes into the
// part's list, and the caller gets a plain pointer to it.
ToolEntry *AddMouldingBit(double width, PartModel &part) {
  const Owned<Trace> profile = Polyline({{0, 0, 0}, {3, 0, 0}, {5, 10, 0}});
  Owned<MillToolRecord> bit;
  EXPECT_OK(MTOOL_Create(
      {.diameter = width, .totalLength = 40, .shape = MillToolShape::UserDefined, .profile = profile.get()}, bit));
  return bslist_Append(Tool_Create(std::move(bit)), part.tools);
}

// Adds a random mill from 1 to 10 wide to the part and makes it current, so with two calls the
// second one counts for the next sheet. One in five is a moulding bit, the others are evenly
// spread over the four kinds below.
Mill TakeMill(Random &random, PartModel &part) {
  const double width = random.Int(2, 20) / 2.0;
  if (random.Chance(0.2)) {
    part.currentTool = AddMouldingBit(width, part);
    return {.tool = part.currentTool, .tip = width, .top = width, .isShaped = true};
  }
  constexpr const char *kMills[] = {"flat:%g", "ball:%g", "taper:%g:10", "face:%g"};
  const int mill = random.Int(0, 3);
  part.currentTool = AddTool(text_Format(kMills[mill], width), part);
  // The flags go by the index in kMills: the taper and the face mill go down at once, the ball is
  // round, and of these four the taper alone counts as shaped.
  return {part.currentTool, width, 2 * part.currentTool->mill->topRadius, mill > 1, mill == 1, mill == 2};
}

// Steps, and the mill for which they were chosen. Engraving knows that of both its levels.
struct Chosen {
  Mill mill;
  Cut cut;
  // Starts as the same mill, since at first both levels come from one sheet; NoteLevels lets them
  // part.
  Mill finishing = mill;
  bool isStockOfForm = false;  // it was typed for a shaped mill

  // A minus for a fit also suits the next mill, but that of a chamfer or a moulding doesn't suit an outline.
  double StockFor(MopType owner, const Mill &next) const {
    // A profile that got -0.25 with a taper starts at 0 for a flat mill, but at -0.25 for another
    // shaped one. A positive stock is kept in both cases.
    return owner == Profiling && isStockOfForm && !next.isShaped ? std::max(cut.stock, 0.0) : cut.stock;
  }

  // What was left alone, and was only shortened, stays as it was.
  void NoteLevels(const Cut &shown, const Mill &made, const Cut &typed) {
    const auto note = [&](double Cut::*level, Mill &itsMill) {
      // Suppose 4 was chosen with a mill of 8, and a flat mill of 2 was shown 2. Left alone, it is
      // still 4 for a mill of 8 that counts next time. If 3 is typed, that counts, for the mill of
      // 2. A level that was shown unshortened and confirmed also passes to the new mill.
      if (typed.*level == shown.*level && shown.*level != cut.*level) return;
      cut.*level = typed.*level;
      itsMill = made;
    };
    note(&Cut::roughStepdown, mill);
    note(&Cut::finishStepdown, finishing);
  }
};

// A mill that is narrower than the last would leave ridges with them, or cut deeper at once than it is wide.
void ExpectOnlyLongStepsToChange(MopType owner, const Chosen &last, const Mill &mill, const Cut &after) {
  const auto compare = [&](const std::vector<double> &were, const std::vector<double> &are, double share) {
    for (std::size_t k = 0; k < were.size(); ++k) {
      const Mill &than = owner == Engraving && k == 1 ? last.finishing : last.mill;
      // Being narrower at either end is enough, so a mill with the same tip but a slimmer top
      // counts too.
      const bool isNarrower = mill.tip < than.tip || mill.top < than.top;
      // An engraving mill that goes down at once keeps even a stepdown that is deeper than it is
      // wide.
      const bool isTooLong = isNarrower && were[k] >= mill.tip && !(owner == Engraving && mill.goesDownAtOnce);
      EXPECT_EQ(are[k], isTooLong ? share * mill.tip : were[k]);
    }
  };
  // Both are worked out with the new width, for a percentage goes along with the mill and needs no
  // change below 100.
  const Steps were = StepsOf(owner, mill.tip, last.cut), are = StepsOf(owner, mill.tip, after);
  compare(were.aside, are.aside, 0.25);
  const bool finishes = owner == HorizontalFinishing || owner == ParallelHillMachining;
  const bool goesAsDeepAsWide = owner == Engraving || (owner == HorizontalFinishing && !mill.isRound);
  // With a tip of 4, a stepdown of 6 becomes 4 for engraving, 1 for ParallelHillMachining and 2
  // for HorizontalRoughing. HorizontalFinishing gets 1 with a round mill and 4 with another.
  compare(were.down, are.down, goesAsDeepAsWide ? 1 : finishes ? 0.25 : 0.5);
  EXPECT_EQ(are.others, were.others);
}

TEST_F(LastValues, OnlyStepsThatAreTooLongForANarrowerMillChange) {
  // Wider than any that TakeMill gives, so the first sheet of each kind already has to shorten
  // defaults that are too long.
  const Mill usual{.tip = 12, .top = 12};
  std::map<MopType, Chosen> last;  // as they were confirmed, or are at first
  std::set<MopType> owners;
  Random random;
  for (int i = Trials(2000); i > 0; --i) {
    const MopType type = rules_All()[random.Int(0, std::ssize(rules_All()) - 1)].type;
    if (mop_GetCategory(type) != MopCategory::Milling) continue;
    // Types with the same owner share their last values, so the model has one entry for them
    // together.
    const MopType owner = mop_CutDefaultsOwner(type);
    owners.insert(owner);
    // The part and the model must forget together, or the next sheet would be judged by values
    // that the part no longer has.
    if (random.Chance(0.01)) {
      part.setup.sheets = {};
      last.clear();
    }
    shop.Prepare(type);
    const Mill mill = TakeMill(random, part);
    SCOPED_TRACE(std::string(operations_Find(type)->name) + text_Format(" %g, trial %d", mill.tip, i));

    Cut shown, typed;
    // An entry that exists stays as it is; the defaults count just for an owner that is new or was
    // forgotten.
    Chosen &chosen = last.try_emplace(owner, Chosen{usual, mop_CutDefaults(type, true)}).first->second;
    const auto fillIn = [&](MopBlocks &blocks) {
      Cut &cut = blocks.strategy->cut;
      ExpectOnlyLongStepsToChange(owner, chosen, mill, cut);
      EXPECT_EQ(cut.stock, chosen.StockFor(owner, mill));
      // Copied after the judging and before the typing, so that NoteLevels can tell what was left
      // alone.
      shown = cut;
      TypeSteps(owner, random, cut);
      if (random.Chance()) cut.stock = random.Int(-4, 4) / 8.0;
      // Puts back what was shown in half of the cases, for a level that was left alone is
      // remembered differently from a typed one.
      if (random.Chance()) cut.roughStepdown = shown.roughStepdown;
      if (random.Chance()) cut.finishStepdown = shown.finishStepdown;
      typed = cut;
    };
    const SheetOutcome button = random.Chance(0.7) ? SheetOutcome::Save : SheetOutcome::Cancel;
    // A cancelled sheet has been judged by now, but what it typed mustn't reach the model.
    if (mopMan.DefineOperation(type, Sheet(button, fillIn)) != Status::Ok) continue;
    // For engraving the levels keep their own mills, so the entry can't be replaced as a whole as
    // it is below.
    if (owner == Engraving) {
      chosen.NoteLevels(shown, mill, typed);
      chosen.cut.stock = typed.stock;
    } else {
      // The mark lasts as long as shaped mills follow each other, and begins when the stock is
      // changed with one of them. Confirming with another mill ends it, since the stock was then
      // accepted for that one.
      const bool isStockOfForm = mill.isShaped && (chosen.isStockOfForm || typed.stock != shown.stock);
      chosen = {.mill = mill, .cut = typed, .isStockOfForm = isStockOfForm};
    }
  }
  // Makes sure that the random choice has reached at least 16 owners; otherwise the test could
  // pass having checked little.
  EXPECT_GT(owners.size(), 15);
}

// Depths, threads and all else were typed for the part.
TEST_F(LastValues, AnotherToolChangesNothingButSteps) {
  // Calls defaults_SuitOtherTool directly, without a sheet between, so each field of the cut can
  // be compared with what went in.
  Random random;
  for (int i = Trials(1000); i > 0; --i) {
    const MopType type = rules_All()[random.Int(0, std::ssize(rules_All()) - 1)].type;
    if (mop_GetCategory(type) != MopCategory::Milling) continue;
    const MopType owner = mop_CutDefaultsOwner(type);
    const Mill before = TakeMill(random, part), after = TakeMill(random, part);
    // A pitch of its own for the new mill, which would show in the comparison of bytes if it got
    // into the cut.
    after.tool->mill->threadPitch = random.Int(1, 8) / 4.0;
    SCOPED_TRACE(std::string(operations_Find(type)->name) + text_Format(" %g, trial %d", after.tip, i));

    Cut typed = mop_CutDefaults(type, true);
    TypeSteps(owner, random, typed);
    typed.stock = random.Int(-4, 4) / 8.0;
    MopBlocks blocks{.strategy = MopStrategy{{}, typed}};
    defaults_SuitOtherTool(*after.tool, defaults_WidthOf(*before.tool), type, blocks);
    Cut &cut = blocks.strategy->cut;
    ExpectOnlyLongStepsToChange(owner, {before, typed}, after, cut);
    // Puts back what may change, so that the rest must be equal. The two stepover distances are
    // left out on purpose: they must stay as typed, so a sideways step that was shortened from a
    // distance has to appear as a percentage, with its mode switched.
    for (double Cut::*step : {&Cut::stepoverPercent, &Cut::finishStepoverPercent, &Cut::roughStepdown,
                              &Cut::finishStepdown, &Cut::cutStep, &Cut::roughStep, &Cut::finishStep}) {
      cut.*step = typed.*step;
    }
    std::tie(cut.stepoverMode, cut.finishStepoverMode, cut.stepdownMode) =
        std::tie(typed.stepoverMode, typed.finishStepoverMode, typed.stepdownMode);
    // Compares bytes rather than a list of fields, so a field that is added to the cut is covered
    // at once.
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
    // The tool before was 8 wide, more than either of the two, so both count as narrower.
    defaults_SuitOtherTool(tool, ToolWidth{8, 8}, type, blocks);
    const MopHoleParams &hole = *blocks.hole;
    return std::tuple(hole.drillDepth, hole.countersinkDiameter, hole.stepIncrement, hole.tapCycle);
  };
  // A peck of 8 is more than 3 * 1, so it falls to the diameter, 1. The hand stays, for this isn't
  // a tap.
  EXPECT_EQ(suited(Drilling, drill), std::tuple(20.0, 7.0, 1.0, ClsCycleSubType::RightHand));
  // Here 8 is less than 3 * 6 = 18 and stays, while the hand follows the direction in which the
  // tap turns.
  EXPECT_EQ(suited(Tapping, tap), std::tuple(20.0, 7.0, 8.0, ClsCycleSubType::LeftHand));
}

TEST_F(LastValues, ADrillPecksNoDeeperThanThreeTimesItsDiameterAtFirstAndAfterALargerOne) {
  shop.Prepare(Drilling);
  // Gives the peck that the sheet proposes, and confirms 8 in its place, so each call sets the
  // stage for the next.
  const auto peckOf = [&](const char *drill) {
    double shown = 0;
    const auto fillIn = [&](MopBlocks &blocks) { shown = std::exchange(blocks.hole->stepIncrement, 8); };
    part.currentTool = AddTool(drill, part);
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Save, fillIn)));
    return shown;
  };
  EXPECT_EQ(peckOf("drill:0.3"), 0.3);
  // Its result doesn't matter; it makes 8 a peck that was confirmed for a drill of 8.
  peckOf("drill:8");
  // For a drill of 3 the limit is 9, so 8 passes; for the drill of 1 after it the limit is 3, and
  // the peck becomes 1. The last drill isn't narrower than the one before, so the 8 that was typed
  // for it holds.
  EXPECT_EQ(peckOf("drill:3"), 8);
  EXPECT_EQ(peckOf("drill:1"), 1);
  EXPECT_EQ(peckOf("drill:1"), 8);
}

struct Drilled {
  double depth = 0;
  std::int32_t addsTip = 1;
  double peck = 2.45;
  // Compares the doubles exactly, which works because values are taken over without arithmetic,
  // except for a peck that becomes the diameter.
  friend bool operator==(const Drilled &, const Drilled &) = default;
};

Drilled ValuesOf(const MopHoleParams &hole) { return {hole.drillDepth, hole.addToolTip, hole.stepIncrement}; }

void Type(const Drilled &values, MopHoleParams &hole) {
  hole.countersinkDiameter = 0.1;  // else each drill has its own
  std::tie(hole.drillDepth, hole.addToolTip, hole.stepIncrement) = std::tie(values.depth, values.addsTip, values.peck);
}

// As for a hinge, or a mark.
bool IsShallow(const DrillToolRecord &drill, const Drilled &made) {
  // A drill of 35 has a radius of 17.5, so 13 deep without the tip is shallow; with the tip it
  // isn't, whatever the depth.
  return !made.addsTip && made.depth <= drill.radius;
}

// What others go on from, with the last peck that was chosen, and for how wide a drill.
struct LastDrilled {
  // The peck in here may have been shortened for a narrow drill; the one below is what the user
  // chose. If 8 was chosen with a drill of 8 and a drill of 1 was left at 1, a drill of 6 starts
  // with 8 again.
  Drilled made;
  double peck = 0, width = 0;
};

// What a user expects of the next drilling.
class ExpectedDrilling {
 public:
  // Takes the length of a millimetre in the unit of the part: 1 in a metric part, 1 / 25.4 in one
  // in inches.
  explicit ExpectedDrilling(double millimetre) : unit(millimetre) {}

  // Adds the limit for the peck to what Recall finds. At first the peck is 2.45 for a width of 12;
  // a drill of 0.5 would allow 1.5, so it starts with its diameter, 0.5.
  Drilled StartWith(const DrillToolRecord &drill) const {
    LastDrilled start = Recall(drill);
    const double width = 2 * drill.radius;
    const bool isTooDeep = width < start.width && start.peck > 3 * width;
    start.made.peck = isTooDeep ? width : start.peck;
    return start.made;
  }

  // Brings the model up to date after a confirmed drilling. What was proposed has to be worked out
  // before any member changes, because several rules depend on whether the user kept it.
  void Note(const DrillToolRecord &drill, const Drilled &made) {
    const Drilled start = StartWith(drill);
    // A reamer leaves no more behind than a depth that differs from the proposal; marks, holes,
    // tip and peck stay as they were.
    if (drill.kind == DrillToolKind::Reamer) {
      if (made.depth != start.depth) reamed = made.depth;
      return;
    }
    const LastDrilled before = Recall(drill);
    // Typing the full peck again also chooses it, even where the sheet had proposed a shortened
    // one.
    const bool choosesPeck = made.peck != start.peck || made.peck == before.peck;
    const auto after = [&](const LastDrilled &last) {
      return choosesPeck ? LastDrilled{made, made.peck, 2 * drill.radius} : LastDrilled{made, last.peck, last.width};
    };
    const bool centres = drill.kind == DrillToolKind::CenterDrill, marks = IsMark(drill, made);
    const bool choosesTip = made.addsTip != start.addsTip;
    // What this drill made earlier is out of date now. It gets a new entry for a mark or a shallow
    // hole; after a deeper one it goes on from the last hole like the others.
    own.erase(&drill);
    if (marks || IsShallow(drill, made)) own[&drill] = after(before);
    // While no hole has been drilled yet, a mark still sets the depth from which other drills
    // start.
    if (marks) first.made.depth = made.depth;
    if (centres) lastCentring = after(before);
    hasMarked = marks;
    // A centring, or a mark without the tip, isn't a hole for the others, so the depth for reamers
    // and the last hole stay.
    if (centres || (marks && !made.addsTip)) return;
    reamed.reset();
    if (marks) {
      inSheet = after(before);
    } else {
      // If the peck was left alone, the one chosen for the last hole goes on, and not one that
      // this drill remembers for itself.
      lastHole = after(lastHole.value_or(before));
    }
    // A missing tip counts only if the user took it away. After 35 wide and 13 deep without it, a
    // drill of 15 starts without it too; leaving it so says nothing about narrow drills, and one
    // of 5 still starts with the tip.
    if (!marks && !IsShallow(drill, made) && (made.addsTip || choosesTip)) lastTip = made.addsTip;
  }

  // Of an older hole only the drill of a shallow one goes on so. A magnet's hole that becomes deeper than it is wide is
  // the last one, unless another was drilled since.
  void NoteCorrection(const DrillToolRecord &drill, const Drilled &before, const Drilled &after) {
    const bool isHole = IsMagnet(drill, before) && after.depth > 2 * drill.radius && hasMarked;
    if (IsOlderHole(drill, before) && !isHole) {
      // Changes the entry only if it still stands for this very hole; the drill may have made
      // another since.
      if (own.contains(&drill) && own[&drill].made == before) own[&drill].made = after;
      return;
    }
    const std::optional<double> stillReamed = reamed;  // for no other hole is drilled
    Note(drill, after);
    if (drill.kind != DrillToolKind::Reamer) reamed = stillReamed;
  }

  // Tells by the depth alone whether a hole is behind the last one, so an old hole of the same
  // depth counts as current. A reamed one is compared with the depth typed for reamers, if there
  // is one.
  bool IsOlderHole(const DrillToolRecord &drill, const Drilled &made) const {
    const bool isHole = !IsMark(drill, made) || IsMagnet(drill, made);
    if (!isHole || !lastHole) return false;
    const double last = lastHole->made.depth;
    return made.depth != (drill.kind == DrillToolKind::Reamer ? reamed.value_or(last) : last);
  }

 private:
  // The length of a point of 118 degrees, half of which is 59; for a drill of 10 it is 5 / 1.664,
  // about 3.
  static double PointOf(const DrillToolRecord &drill) { return drill.radius / std::tan(59 * kRadiansPerDegree); }
  bool IsWide(const DrillToolRecord &drill) const { return drill.radius > 7 * unit; }
  bool IsMark(const DrillToolRecord &drill, const Drilled &made) const {
    // In millimetres, a drill of 5 without the tip marks down to 2.5 + 0.5 = 3, and one of 20 down
    // to 6.01 + 0.5 = 6.51. A flat drill makes no mark at any depth, and a centre drill makes
    // nothing else.
    const double deepest =
        made.addsTip ? PointOf(drill) : (IsWide(drill) ? PointOf(drill) : drill.radius) + (unit == 1 ? 0.5 : 0.02);
    return drill.kind == DrillToolKind::CenterDrill || (drill.tipAngle < 180 && made.depth <= deepest);
  }
  bool IsMagnet(const DrillToolRecord &drill, const Drilled &made) const {
    const bool marks = IsMark(drill, made) && drill.kind != DrillToolKind::CenterDrill;
    // A drill of 12 that goes 5 deep without the tip is such a case: its point is 3.6 long, and it
    // still marks down to 6.5.
    return marks && !made.addsTip && made.depth > PointOf(drill);
  }

  // With the peck as it was chosen.
  LastDrilled Recall(const DrillToolRecord &drill) const {
    const bool centres = drill.kind == DrillToolKind::CenterDrill;
    // The order of these lines is the order of precedence: the drill's own work, then the last
    // centring for a centre drill, then the last hole, a hole in a sheet, and the first values.
    if (own.contains(&drill)) return own.at(&drill);
    if (centres && lastCentring) return *lastCentring;
    LastDrilled start = lastHole.value_or(inSheet.value_or(first));
    // Narrow drills take the tip from the last hole that wasn't shallow, but one wider than 14 mm
    // takes it from the values it starts with.
    if (!IsWide(drill)) start.made.addsTip = lastTip;
    // A centring goes no deeper than the tip of its drill is long; without a hole to go by, it
    // takes that whole length.
    if (centres) start.made.depth = std::min(lastHole ? lastHole->made.depth : DBL_MAX, drill.tipLength);
    if (drill.kind == DrillToolKind::Reamer) start.made.depth = reamed.value_or(start.made.depth);
    return start;
  }

  double unit;
  // The key is the address of the record, so the tools must outlive the model.
  std::map<const DrillToolRecord *, LastDrilled> own;  // what a drill makes again
  std::optional<LastDrilled> lastCentring, lastHole;
  std::optional<LastDrilled> inSheet;  // by a point alone
  // Reads unit, which must therefore be declared above it.
  LastDrilled first = unit == 1 ? LastDrilled{{12.25}, 2.45, 12} : LastDrilled{{0.5, 1, 0.1}, 0.1, 0.5};
  bool hasMarked = false;        // since the last hole
  std::int32_t lastTip = 1;      // of the holes that weren't shallow
  std::optional<double> reamed;  // typed for a reamer since the last hole
};

// Groups of holes, each marked, drilled in several sizes and perhaps reamed, with shallow ones between them. The user
// types some values, and corrects some later. Where he leaves them alone, they must be right.
class DrillingDay {
 public:
  DrillingDay(Random &input, User &answering, PartModel &model)
      : random(input), user(answering), part(model), unit(model.IsMetric() ? 1 : 1 / kMillimetresPerInch) {
    Shop(part, mopMan).Prepare(Drilling);
  }

  // One round of work on the part. What each step types is either random or just what the model
  // expects, so both typed values and those left alone are carried on.
  void MakeGroup() {
    ToolEntry *const marking = marks[random.Int(0, 3)];
    // At most 3 mm deep without the tip, which is a mark even for the drill of 6, whose limit is
    // 3.5.
    const Drilled mark = TypeOrLeave(marking, {random.Int(1, 12) / 4.0 * unit, 0, Peck()});
    Make(marking, mark);
    if (random.Chance(0.3)) MakeAgain(marking, mark);
    // At least 8 mm deep, which is no mark even for the drill of 24, whose limit is about 7.7.
    const Drilled group{HoleDepth(), random.Int(0, 1), Peck()};
    Make(drills[random.Int(0, 2)], group);
    for (int i = random.Int(0, 5); i > 0; --i) {
      if (random.Chance(0.2)) CorrectLast();
      if (random.Chance(0.2)) MakeShallow(shallow[random.Int(0, 3)]);
      if (random.Chance(0.2)) MakeAgain(drills[random.Int(0, 2)], group);
      if (random.Chance(0.1)) OpenAgain();
      ToolEntry *const drill = drills[random.Int(0, 2)];
      Make(drill, TypeOrLeave(drill, group));
    }
    for (int i = random.Int(0, 3); i > 0; --i) {
      ToolEntry *const reamer = reamers[random.Int(0, 1)];
      Make(reamer, TypeOrLeave(reamer, {HoleDepth(), 1, Peck()}));
      if (random.Chance(0.2)) CorrectLast();
      if (random.Chance(0.1)) OpenAgain();
    }
  }

 private:
  double HoleDepth() { return random.Int(16, 60) / 2.0 * unit; }
  // Deeper than a point is long.
  double ShallowDepth(const ToolEntry *tool) { return random.Real(0.7, 1) * tool->drill->radius; }
  double Peck() { return random.Int(1, 8) * unit; }
  Drilled TypeOrLeave(const ToolEntry *tool, const Drilled &typed) {
    return random.Chance() ? typed : expected.StartWith(*tool->drill);
  }

  void Make(ToolEntry *tool, const Drilled &typed) {
    // Comes before the proposal is worked out, since a correction made in there changes what is
    // expected.
    if (random.Chance(0.3)) OpenAny();
    const Drilled start = expected.StartWith(*tool->drill);
    const auto judge = [&](MopBlocks &blocks) {
      const Drilled shown = ValuesOf(*blocks.hole);
      EXPECT_TRUE(shown == start) << Tool_Record(*tool).name << ": " << shown.depth << " deep, tip " << shown.addsTip
                                  << ", peck " << shown.peck << " instead of " << start.depth << ", " << start.addsTip
                                  << ", " << start.peck;
    };
    const auto type = [&](MopBlocks &blocks) {
      judge(blocks);
      Type(typed, *blocks.hole);
    };
    part.currentTool = tool;
    // Neither a sheet that was given up nor a cancelled one may change the proposal, so the sheet
    // that is saved below is judged by the same start.
    if (random.Chance(0.1)) GiveUp();
    if (random.Chance(0.2)) (void)mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Cancel, judge));
    EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Save, type)));
    expected.Note(*tool->drill, typed);
  }

  void MakeShallow(ToolEntry *tool) { Make(tool, TypeOrLeave(tool, {ShallowDepth(tool), 0, Peck()})); }

  // Generate asks about the depth, and the user goes back and thinks better of it.
  void GiveUp() {
    int shown = 0;
    const auto typeTooMuch = [&](MopType, MopBlocks &blocks, const MopSheetRequest &) {
      blocks.hole->drillDepth = 500 * unit;
      // The first showing goes on to Generate, and the question brings the sheet back; the second
      // one cancels, so the excessive depth is never confirmed.
      return ++shown == 1 ? SheetOutcome::Generate : SheetOutcome::Cancel;
    };
    user.answers.assign(1, Answer::Yes);
    EXPECT_EQ(mopMan.DefineOperation(Drilling, typeTooMuch), Status::Aborted);
    EXPECT_EQ(shown, 2);
  }

  void Edit(MopRecord &op, const Drilled &values) {
    const auto type = [&](MopBlocks &blocks) { Type(values, *blocks.hole); };
    EXPECT_OK(mopMan.EditOperation(op, Sheet(SheetOutcome::Save, type)));
    // Leaves no operation current, so that the next one isn't put behind the edited one;
    // CorrectLast takes the newest from the end of the ring.
    part.SetCurrentOperation(nullptr);
  }

  Drilled Corrected(const MopRecord &op) {
    Drilled values = ValuesOf(*op.hole);
    const bool staysShallow = IsShallow(*op.tool->drill, values) && random.Chance(0.7);
    // The factor can take a shallow hole past the radius, up to 1.3 times as deep, so corrections
    // that end its being shallow occur too.
    values.depth = staysShallow ? random.Real(1, 1.3) * ShallowDepth(op.tool) : HoleDepth();
    return values;
  }

  void Correct(MopRecord &op, const Drilled &after) {
    // Copied first, because the edit overwrites the values in the operation.
    const Drilled before = ValuesOf(*op.hole);
    Edit(op, after);
    if (after != before) expected.NoteCorrection(*op.tool->drill, before, after);
  }

  void CorrectLast() {
    MopRecord &op = *part.GetOperationRing().back();
    Correct(op, Corrected(op));
  }

  // Only looks at it, or corrects a hole of an older group.
  void OpenAny() {
    std::vector<MopRecord *> all;
    for (const Owned<MopRecord> &op : part.GetOperationRing()) all.push_back(op.get());
    if (all.empty()) return;
    MopRecord &op = *all[random.Int(0, std::ssize(all) - 1)];
    const Drilled values = ValuesOf(*op.hole);
    // Confirming without a change must have no effect on later proposals, so in the other case the
    // model isn't told.
    if (expected.IsOlderHole(*op.tool->drill, values)) {
      Correct(op, Corrected(op));
    } else {
      Edit(op, values);
    }
  }

  void MakeAgain(ToolEntry *tool, const Drilled &values) {
    const auto found = std::ranges::find(part.GetOperationRing(), tool, &MopRecord::tool);
    // The model isn't told of this either: taking an operation away mustn't change what is
    // proposed next.
    if (found != part.GetOperationRing().end()) part.RemoveOperation(found->get());
    part.SetCurrentOperation(nullptr);
    Make(tool, values);
  }

  // Then all counts as if it was drilled just now.
  void OpenAgain() {
    OperationRing stored;
    // Copies the operations before the originals are deleted.
    for (const Owned<MopRecord> &op : part.GetOperationRing()) ring_Append(stored, mop_CopyOp(*op));
    part.DeleteAllOperations();
    part.setup.sheets = {};
    expected = ExpectedDrilling(unit);
    // Replays them in the order of the ring, as the part has to do by itself. This must come
    // before the list is moved into the part.
    for (const Owned<MopRecord> &op : stored) expected.Note(*op->tool->drill, ValuesOf(*op->hole));
    part.AppendOperations(std::move(stored));
  }

  ToolEntry *Tool(const char *kind, double width) { return AddTool(text_Format(kind, width * unit), part); }
  ToolEntry *Centre(double width, double pilot) {
    return AddTool(text_Format("center:%.17g:%.17g", width * unit, pilot * unit), part);
  }

  // With 17 digits a double survives the way through text unchanged, which matters for sizes in
  // inches, such as 8 / 25.4.
  static constexpr const char *kDrill = "drill:%.17g", *kFlatDrill = "drill:%.17g:180", *kReamer = "reamer:%.17g";

  Random &random;
  User &user;
  PartModel &part;
  // The tools below are made with the part and this unit, so both must stay above them.
  const double unit;
  CMopMan mopMan{part};
  ToolEntry *const marks[4] = {Centre(8, 2.5), Centre(4, 1), Tool(kDrill, 20), Tool(kDrill, 6)};
  ToolEntry *const drills[3] = {Tool(kDrill, 0.5), Tool(kDrill, 10), Tool(kDrill, 24)};
  // The first is also one of the drills for deep holes, so the same tool changes between both
  // kinds of work.
  ToolEntry *const shallow[4] = {drills[1], Tool(kDrill, 35), Tool(kFlatDrill, 26), Tool(kFlatDrill, 12)};
  ToolEntry *const reamers[2] = {Tool(kReamer, 8), Tool(kReamer, 6)};
  ExpectedDrilling expected{unit};
};

TEST_F(LastValues, MarksBelongToTheirToolAndHolesToThePart) {
  Random random;
  for (int i = Trials(100); i > 0; --i) {
    PartModel drilled;
    // Comes before the day begins, because DrillingDay reads the unit once, when it is built.
    drilled.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    DrillingDay day(random, user, drilled);
    for (int groups = random.Int(1, 4); groups > 0; --groups) day.MakeGroup();
  }
}

// Its point alone may be longer than the sheet is thick.
TEST_F(LastValues, AHoleInASheetCountsUntilThereIsADeeperOne) {
  shop.Prepare(Drilling);
  // A mark, which merely sets the depth to start from. The next one adds the tip, whose point of
  // 3.3 is longer than 1.5, so it counts as a hole in a sheet.
  Drill("drill:10", 1, false);
  EXPECT_EQ(Drill("drill:11", 1.5, true), 1);
  EXPECT_EQ(Drill("drill:12", 20, true), 1.5);
  // Again a hole made by the point alone, but now there is a deeper one, so the drill of 14 still
  // starts with 20. The drill of 11 goes back to its own 1.5.
  EXPECT_EQ(Drill("drill:13", 1.5, true), 20);
  EXPECT_EQ(Drill("drill:14", 20, true), 20);
  EXPECT_EQ(Drill("drill:11", 1.5, true), 1.5);
}

// Its depth is greyed out, and says nothing.
TEST_F(LastValues, ACountersinkMakesNoHole) {
  shop.Prepare(Drilling);
  Drill("drill:5", 12, true);
  Drill("drill:10", 8, true, ClsCycleSubType::Countersink);
  EXPECT_EQ(Drill("drill:3", 12, true), 12);
}

TEST_F(LastValues, AFlatDrillMakesHolesHoweverShallow) {
  shop.Prepare(Drilling);
  Drill("drill:3", 20, false);
  Drill("drill:35:180", 12, false);
  // At 12 deep it is shallow for its radius of 17.5, and yet the drill of 3 goes on from it.
  EXPECT_EQ(Drill("drill:3", 20, false), 12);
}

// "35 13 -" is typed 13 deep without the tool tip, which the last drill is proposed to have or not.
TEST_F(LastValues, AShallowHoleLeavesTheToolTipToNarrowDrills) {
  // In the one with 12:180, the flat drill makes a shallow hole that is the last one, and 15 is
  // wide enough to take the missing tip from it. After "12 5 -", a mere mark, the drill of 10
  // still adds the tip.
  const std::pair<const char *, bool> kDays[] = {
      {"35 13 -  5", true},          {"5 19 +  35 13 -  14", true},  {"5 19 -  35 13 -  8", false},
      {"35 13 -  35", false},        {"5 19 +  35 13 -  15", false}, {"35 13 -  5 19 +  35", false},
      {"35 13 -  5 19 +  8", true},  {"35:180 12 -  5", true},       {"12 5 -  10", true},
      {"12 5 -  12", false},         {"12 7 -  6", false},           {"5 19 +  12:180 5 -  15", false},
      {"35 13 -  15 13 -  5", true}, {"8 3 -  8 12 -  5", true},     {"16 20 -  8", false},
  };
  shop.Prepare(Drilling);
  for (const auto &[day, expected] : kDays) {
    SCOPED_TRACE(day);
    part.DeleteAllOperations();
    part.setup.sheets = {};
    std::istringstream words(day);
    double depth = 0;
    std::string width, tip;
    while (words >> width && words >> depth >> tip) Drill(("drill:" + width).c_str(), depth, tip == "+");
    // The last width has no depth behind it, so reading it ends the loop and leaves it in the
    // variable.
    part.currentTool = AddTool("drill:" + width, part);
    // Starts with the opposite, so the check fails if the sheet is never shown.
    bool addsTip = !expected;
    const auto look = [&](MopBlocks &blocks) { addsTip = blocks.hole->addToolTip; };
    (void)mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Cancel, look));
    EXPECT_EQ(addsTip, expected);
  }
}

// With the drill of 5 "5 12" goes 12 deep, "5 -" as deep as the sheet proposes, and "5 v" countersinks. "delete 1"
// takes the first operation away, and "behind 1" goes on there. Generate asks only at the last one, and names the
// lesser depth.
TEST_F(LastValues, ADrillThatGoesDeeperThanBeforeIsAskedAbout) {
  // In the last one the fourth operation drilled 12 deep with the drill of 8. Behind it the sheet
  // proposes 20, from the last hole, and so the question names 12.
  const std::pair<const char *, const char *> kDays[] = {
      {"5 12  8 20  5 -", "12"},
      {"5 12  8 20  5 15", ""},
      {"5 12  8 20  5 v", ""},
      {"5 12  8 20  5 v  5 -", "12"},
      {"5 12  8 -  5 20  8 -", ""},  // a deeper group with the same drills
      {"16 1  5 12  16 20  delete 3  16 -", "1"},
      {"5 20  8 -  5 12  8 -  5 20  8 -  behind 4  8 -", "12"},
  };
  // The tools are made once, so that a width stands for the same tool throughout a day.
  std::map<std::string, ToolEntry *> drills;
  for (const char *width : {"5", "8", "16"}) drills[width] = AddTool(std::string("drill:") + width, part);
  const auto work = [&](const std::string &what, const std::string &value) {
    const auto type = [&](MopBlocks &blocks) {
      MopHoleParams &hole = *blocks.hole;
      hole.addToolTip = false;
      hole.countersinkDiameter = 4;
      hole.drillCycle = value == "v" ? ClsCycleSubType::Countersink : ClsCycleSubType::Drill;
      // Neither "-" nor "v" is a number, so the proposed depth stays.
      hole.drillDepth = text_ParseDouble(value).value_or(hole.drillDepth);
    };
    if (drills.contains(what)) {
      part.currentTool = drills[what];
      EXPECT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Generate, type)));
      return;
    }
    MopRecord *op = std::next(part.GetOperationRing().begin(), std::stoi(value) - 1)->get();
    if (what == "behind") return part.SetCurrentOperation(op);
    part.RemoveOperation(op);
  };
  const auto lesserDepthAskedAbout = [&] {
    // Kept in a variable because the match points into this string.
    const std::string said = user.TakeMessages();
    std::smatch depth;
    const std::regex question("The last holes with this tool were only (.*) deep");
    return std::regex_search(said, depth, question) ? depth.str(1) : "";
  };
  shop.Prepare(Drilling);
  for (const auto &[day, expected] : kDays) {
    SCOPED_TRACE(day);
    part.DeleteAllOperations();
    part.setup.sheets = {};
    std::istringstream words(day);
    std::string asked;
    // The messages are fetched after each step and judged at the start of the next, so a question
    // before the last step fails the test, and that of the last step is left for the check below.
    for (std::string what, value; words >> what >> value; asked = lesserDepthAskedAbout()) {
      EXPECT_EQ(asked, "");
      work(what, value);
    }
    EXPECT_EQ(asked, expected);
    // Generating the same operation again must not bring the question back.
    EXPECT_OK(mopMan.RegenerateOperation(*part.GetCurrentOperation()));
    EXPECT_EQ(lesserDepthAskedAbout(), "");
  }
}

TEST_F(LastValues, AFacingStartsWithoutADepthAndAPocketWithTheLastOne) {
  for (const MopType type : {Facing, Pocketing}) {
    const auto depthsOf = [](const Cut &cut) {
      return std::tuple(cut.totalDepth, cut.roughDepth, cut.finishDepth, cut.useGivenZ, cut.givenZ);
    };
    // The number of the second one stands for no given height; a facing has to start with it.
    const std::tuple typed(4.0, 3.0, 1.0, 1, 7.0), none(0.0, 0.0, 0.0, 0, DBL_MAX);
    const auto fillIn = [&](MopBlocks &blocks) {
      Cut &cut = blocks.strategy->cut;
      std::tie(cut.totalDepth, cut.roughDepth, cut.finishDepth, cut.useGivenZ, cut.givenZ) = typed;
      cut.roughStepdown = 2;
    };
    shop.Prepare(type);
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, fillIn)));
    // Shows that the operation itself got the depths, so a facing that starts without them has
    // really dropped them.
    EXPECT_EQ(depthsOf(part.GetCurrentOperation()->strategy->cut), typed);
    const auto judge = [&](MopBlocks &blocks) {
      EXPECT_EQ(depthsOf(blocks.strategy->cut), type == Facing ? none : typed);
      // The stepdown is kept for both, so it isn't the whole cut that a facing forgets.
      EXPECT_EQ(blocks.strategy->cut.roughStepdown, 2);
    };
    EXPECT_EQ(mopMan.DefineOperation(type, Sheet(SheetOutcome::Cancel, judge)), Status::Aborted);
  }
}

// A Set MCS, or a turned table, which keeps the machine's zero at a height like no other.
struct Zero {
  MopRecord *op = nullptr;
  const MopRecord *setMcs = nullptr;
  // NAN equals nothing, so a turned table never matches a Set MCS by its height, not even after a
  // rise is added. Turned tables match each other by the null pointer above.
  double height = NAN;
};

Zero SetZero(Random &random, PartModel &part) {
  part.SetCurrentOperation(nullptr);
  if (random.Chance(0.2)) return {&part.AddOperation(::RotateTable(random.Int(1, 90)))};
  CoordFrame frame = random.FrameXY(100);
  // Just five heights, so different Set MCS often share one, and a top has to pass between them.
  frame.origin.z = random.Int(-2, 2);
  MopRecord &op = part.AddOperation(::SetMcs(frame));
  return {&op, &op, frame.origin.z};
}

// Elsewhere the cut would begin too high or too low. In any order, and whatever becomes of the operation and the part.
TEST_F(LastValues, TheTopIsKeptWhereItCountsFromTheSameHeight) {
  Random random;
  std::vector<Zero> zeros;
  std::map<MopType, Zero> last;  // of those with a top
  for (int i = Trials(500); i > 0; --i) {
    if (zeros.empty() || random.Chance(0.1)) zeros.push_back(SetZero(random, part));
    const Zero zero = zeros[random.Int(0, std::ssize(zeros) - 1)];
    const MopType type = std::array{Facing, Pocketing, Profiling, Engraving}[random.Int(0, 3)];
    // Puts the new operation behind this zero, so that its heights count from there.
    part.SetCurrentOperation(zero.op);
    shop.Prepare(type);
    // Either the same origin or the same height will do, and it must be from the last operation of
    // this type that had a top.
    const bool isSame = last.contains(type) && (last[type].setMcs == zero.setMcs || last[type].height == zero.height);
    const bool hasTop = random.Chance(0.7);
    const auto judgeAndType = [&](MopBlocks &blocks) {
      EXPECT_EQ(blocks.strategy->cut.useGivenZ, isSame && type != Facing) << operations_Find(type)->name;
      blocks.strategy->cut.useGivenZ = hasTop;
      blocks.strategy->cut.givenZ = 1;
    };
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, judgeAndType)));
    // An operation without a top leaves none to take over, so the older one is forgotten as well.
    last.erase(type);
    if (hasTop) last[type] = zero;
    if (random.Chance()) part.RemoveOperation(part.GetCurrentOperation());
    if (random.Chance(0.9)) continue;
    const double rise = random.Int(-2, 2);
    part.setup.MoveAlong({0, 0, rise});
    // The zeros move with the part, and so must the copies in last, or a top would seem to count
    // from another height.
    for (Zero &moved : zeros) moved.height += rise;
    for (auto &[kind, confirmed] : last) confirmed.height += rise;
  }
}

// A block that lies beside the axis of its table, with a pocket on each side.
struct TurnedBlock {
  TurnedBlock(Random &random, PartModel &model) : part(model), unit(part.IsMetric() ? 1 : 1 / kMillimetresPerInch) {
    // Sides may differ by as little as 0.06 or 0.12 mm, which lie on either side of the 0.1 mm
    // from which the question is expected.
    for (double &height : heights) height = (random.Int(9, 12) + random.Int(0, 3) * 0.06) * unit;
    // Side 0 is on top; the others come up in the order +y, -z and -y, a quarter turn each.
    const BoundingBox box{{0, -heights[3], -heights[2]}, {40 * unit, heights[1], heights[0]}};
    part.database.AddObject(part.database.CreateSurface(MeshOf(BoxSoup(box))));
    for (int side = 0; side < 4; ++side) {
      turns[side] = &part.AddOperation(::RotateTable(90 * side));
      const Vec3 low{8 * unit, -6 * unit, heights[side]}, high{32 * unit, 6 * unit, heights[side]};
      // The rectangle is drawn as it lies when its side is on top, and then moved into the
      // coordinates of the part.
      pockets[side] = &part.database.AddObject(
          part.database.CreateCurve(Moved(*Rectangle(low, high), part.GetOperationMcs(turns[side]))));
    }
    part.currentTool = AddTool(text_Format("flat:%g", 3 * unit), part);
  }

  void TurnTo(int side) {
    part.SetCurrentOperation(turns[side]);
    part.database.SelectCurves({pockets[side]});
  }

  PartModel &part;
  const double unit;
  double heights[4];  // above the axis, each on top after another quarter turn
  MopRecord *turns[4];
  MGraphic *pockets[4];
};

// The next pocket would begin inside the metal. A No holds for its side, and who cancels is asked again.
TEST_F(LastValues, ATopThatWasTypedOnALowerSideIsAskedAbout) {
  Random random;
  int asked = 0;
  for (int trial = Trials(40); trial > 0; --trial) {
    PartModel turning;
    turning.SetUnitMode(random.Chance() ? UnitMode::Millimetre : UnitMode::Inch);
    CMopMan manager(turning);
    TurnedBlock block(random, turning);
    std::optional<double> typedOn;  // the height of the side
    std::set<int> accepted;
    for (int i = 0; i < 8; ++i) {
      const int side = random.Int(0, 3);
      // The first operation must type a top, since there is none to take over yet.
      const bool types = !typedOn || random.Chance(0.2), cancels = random.Chance(0.3);
      const double height = block.heights[side];
      if (types) {
        typedOn = height;
        // A newly typed top makes earlier answers void; it is accepted for its own side alone.
        accepted = {side};
      }
      int shown = 0;
      const auto sheet = [&](MopType, MopBlocks &blocks, const MopSheetRequest &) {
        // A second showing means that the question was answered with Yes, and the user then
        // cancels.
        if (++shown > 1) return SheetOutcome::Cancel;
        Cut &cut = blocks.strategy->cut;
        cut.roughDepth = cut.roughStepdown = block.unit;
        EXPECT_TRUE(types || cut.useGivenZ);
        // A little lower each time, at most 0.007 mm, so a top typed later on the same side is a
        // new value and yet far from the limit of 0.1.
        if (types) std::tie(cut.useGivenZ, cut.givenZ) = std::pair(1, height - i * 1e-3 * block.unit);
        return SheetOutcome::Generate;
      };
      block.TurnTo(side);
      // Queues one Yes or none, and replaces an answer that the last round didn't use.
      user.answers.assign(cancels, Answer::Yes);
      const Status status = manager.DefineOperation(random.Chance() ? Pocketing : AdvancedPocketing, sheet);
      const std::string said = user.TakeMessages();
      ASSERT_EQ(status, shown > 1 ? Status::Aborted : Status::Ok) << said;
      const bool isAsked = said.find("the height of a lower side of the part") != std::string::npos;
      // On a side that isn't accepted yet, a top typed at 9 is asked about at 9.12, but not at
      // 9.06 or on a lower side.
      EXPECT_EQ(isAsked, !accepted.contains(side) && height - *typedOn > 0.1 * block.unit)
          << "trial " << trial << ", " << height << " after " << *typedOn << "\n"
          << said;
      // Accepted once the operation went through; after a cancel the side stays open, and the
      // question must come again.
      if (shown == 1) accepted.insert(side);
      asked += isAsked;
    }
  }
  // Makes sure that the question came up often enough for the checks above to mean something.
  EXPECT_GE(asked, Trials(40) / 2);
}

}  // namespace
