/*
 * Checks which reference kind and cut side a ReMachining sheet opens with after earlier operations
 * on the same curves. StartOfReMachining reads both from the open sheet and then cancels it. Plate
 * cuts plain squares and works out the expected answer from its own list of cuts. Nests has no
 * expected answer and judges by geometry whether the proposal would cut metal. The last test
 * compares toolpaths: the proposed side must give the same profile as the side taken from the
 * model.
 */
#include "CmdTargets/operations/ReferenceCut.h"

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

using enum MopType;

struct Start {
  ReferenceKind kind{};
  CutSide side{};
};

// With the selected curves, behind all operations.
Start StartOfReMachining(PartModel &part, CMopMan &mopMan) {
  Start start;
  // The selection is read before the current operation changes and set again afterwards, so the
  // question is asked about the same curves whatever that change does to the selection.
  const ObjectList curves = part.database.GetObjects(kSelectedCurves);
  part.SetCurrentOperation(nullptr);
  part.database.SelectCurves(curves);
  const auto look = [&](MopBlocks &blocks) {
    start = {blocks.strategy->cut.referenceKind(), blocks.strategy->cut.cutSide};
  };
  EXPECT_EQ(mopMan.DefineOperation(ReMachining, Sheet(SheetOutcome::Cancel, look)), Status::Aborted);
  return start;
}

// Three squares side by side, on a plate that may be turned over. All that were drawn at one time run the same way.
struct Plate {
  using Choice = std::array<bool, 3>;
  struct Cut {
    Choice squares;
    MopType type{};
    bool isInside = false;
  };

  explicit Plate(Random &numbers) : random(numbers) { part.currentTool = AddTool("flat:4", part); }

  ObjectList Draw() {
    ObjectList drawn;
    isClockwise = random.Chance();
    for (const double x : {0, 40, 80}) {
      Owned<Trace> square = Rectangle({x, 0, 0}, {x + 30, 20, 0});
      if (isClockwise) ring_Reverse(*square);
      drawn.push_back(&part.database.AddObject(part.database.CreateCurve(std::move(square))));
    }
    return drawn;
  }

  // One or more of the squares.
  Choice Select(const ObjectList &drawn, const Choice &squares = {true, true, true}) {
    Choice choice{};
    // An empty choice is drawn again, so at least one of `squares` must be true or the loop does
    // not end. Callers pass three that are true or a choice made here.
    while (choice == Choice{}) {
      for (int i = 0; i < 3; ++i) choice[i] = squares[i] && random.Chance();
    }
    ObjectList selected;
    for (int i = 0; i < 3; ++i) {
      if (choice[i]) selected.push_back(drawn[i]);
    }
    part.SetCurrentOperation(nullptr);
    part.database.SelectCurves(selected);
    return choice;
  }

  void TurnOver() {
    isFromBelow = !isFromBelow;
    part.SetCurrentOperation(nullptr);
    part.AddOperation(::SetMcs(isFromBelow ? CoordFrame{{}, {kAxisX, -kAxisY, -kAxisZ}} : CoordFrame{}));
  }

  CutSide SideOf(bool isInside) const {
    // The inside of a counterclockwise square seen from above is on the left: isClockwise and
    // isFromBelow are equal, and isInside is true. Running the square the other way or looking
    // from below swaps the sides, and both together cancel out.
    return isInside == (isClockwise == isFromBelow) ? CutSide::Left : CutSide::Right;
  }

  void Mill(const ObjectList &drawn) {
    constexpr MopType kKinds[] = {Facing, Pocketing, AdvancedPocketing, Profiling, AdvancedProfiling, Engraving};
    const Cut cut{Select(drawn), kKinds[random.Int(0, 5)], random.Chance()};
    const auto setValues = [&](MopBlocks &blocks) {
      blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 1;
      blocks.strategy->cut.cutSide = SideOf(cut.isInside);
    };
    ASSERT_OK(mopMan.DefineOperation(cut.type, Sheet(SheetOutcome::Generate, setValues)));
    cuts.push_back(cut);
  }

  // Some of those that were cut last; without any the old start.
  Start ExpectedForSome(const ObjectList &drawn) {
    while (!cuts.empty() && cuts.back().type == Engraving) cuts.pop_back();
    // Engravings at the end have been dropped from the list by now, since they give no reference.
    // Choosing only among the squares of the last remaining cut makes sure that this cut included
    // each selected one.
    Select(drawn, cuts.empty() ? Choice{true, true, true} : cuts.back().squares);
    if (cuts.empty()) return {ReferenceKind::Profiling, CutSide::Right};
    const Cut &last = cuts.back();
    if (last.type == Facing) return {ReferenceKind::PartOffset};
    const bool isPocket = last.type == Pocketing || last.type == AdvancedPocketing;
    // The side is worked out anew, as the squares may have been redrawn or the plate turned since.
    // A cut inside a counterclockwise square from above was Left; after one TurnOver the same
    // inside is Right.
    return {isPocket ? ReferenceKind::StockOffset : ReferenceKind::Profiling, SideOf(last.isInside)};
  }

  Random &random;
  User user;
  PartModel part;
  CMopMan mopMan{part};
  bool isClockwise = false, isFromBelow = false;
  std::vector<Cut> cuts;
};

// Also where copies of the curves, which may run the other way, are selected in their place.
TEST(ReferenceCut, IsTheLastOfTheCurves) {
  Random random;
  for (int trial = 0; trial < Trials(60); ++trial) {
    Plate plate(random);
    ObjectList drawn = plate.Draw();
    for (int i = random.Int(1, 4); i > 0; --i) {
      if (random.Chance(0.3)) plate.TurnOver();
      plate.Mill(drawn);
    }
    if (random.Chance(0.3)) plate.TurnOver();
    if (random.Chance()) drawn = plate.Draw();
    // This also makes the selection that StartOfReMachining then asks about, so the two calls must
    // stay in this order.
    const Start expected = plate.ExpectedForSome(drawn);
    const Start start = StartOfReMachining(plate.part, plate.mopMan);
    EXPECT_EQ(start.kind, expected.kind) << "trial " << trial;
    if (start.kind == ReferenceKind::Profiling) {
      EXPECT_EQ(start.side, expected.side) << "trial " << trial;
    }

    const CutSide chosen = plate.SideOf(random.Chance());
    const auto choose = [&](MopBlocks &blocks) {
      // A ReMachining keeps its reference kind in the field for the pattern, hence the cast. Once
      // saved, it is itself the last cut on these curves, and the next sheet must open with its
      // choice.
      blocks.strategy->cut.pattern = static_cast<CutPattern>(ReferenceKind::Profiling);
      blocks.strategy->cut.cutSide = chosen;
    };
    ASSERT_OK(plate.mopMan.DefineOperation(ReMachining, Sheet(SheetOutcome::Save, choose)));
    const Start next = StartOfReMachining(plate.part, plate.mopMan);
    EXPECT_EQ(std::pair(next.kind, next.side), std::pair(ReferenceKind::Profiling, chosen));
  }
}

// Crosses in each other, which bound metal and air by turns. On both their sides a large tool leaves corners.
class Nests {
 public:
  // Two nests stand around x = 0 and x = 150, with lengths of at most 60, so at least 30 remains
  // between them. Length and width shrink by the same gap, so an arm keeps reaching 14 beyond the
  // width. With isPart the outermost cross holds metal, otherwise air, and this changes at each
  // depth.
  explicit Nests(Random &numbers) : random(numbers), isPart(random.Chance()) {
    part.currentTool = AddTool("flat:10", part);
    for (const double x : {0, 150}) {
      double length = random.Real(50, 60), width = length - 14;
      for (int depth = 0; width > 3 && depth < 4; ++depth) {
        crosses.push_back({{x, 0, 0}, length, width, (depth % 2 == 0) != isPart});
        const double gap = random.Real(5, 18);
        length -= gap;
        width -= gap;
      }
    }
    Draw();
  }

  // All run the same way, or in turns.
  void Draw() {
    const bool isClockwise = random.Chance(), isInTurns = random.Chance(0.7);
    for (Cross &cross : crosses) {
      // In turns, a cross with air inside runs against those with metal inside, and then Side is
      // the same for all of them. With isClockwise false, an air cross runs clockwise and a metal
      // cross counterclockwise, and both give Right. Without turns, the sides alternate with
      // depth.
      cross.isClockwise = isClockwise != (isInTurns && cross.isAirInside);
      cross.curve = &part.database.AddObject(part.database.CreateCurve(cross.Outline()));
    }
  }

  // As it keeps the metal.
  void Mill() {
    const bool isPocket = random.Chance();
    const CutSide side = random.Chance() ? CutSide::Left : CutSide::Right;
    const int nest = random.Int(0, 2);  // or both
    Select([&](const Cross &cross) {
      const bool isIn = nest == 2 || (cross.middle.x > 0) == (nest == 1);
      // The outermost cross of a part holds metal, so a pocket leaves it out and begins at the
      // cross within it. A profile takes only crosses that have their air on the side to be cut.
      return isIn && (isPocket ? !isPart || !cross.IsOutermost(crosses) : cross.Side() == side && random.Chance(0.8));
    });
    Define(isPocket ? MopType::Pocketing : MopType::Profiling, SheetOutcome::Generate, 10,
           [&](MopCutParams &cut) { cut.cutSide = side; });
  }

  // One or more of the curves.
  Start ProposeForSome() {
    const double share = random.Real(0.1, 1);
    do {
      Select([&](const Cross &) { return random.Chance(share); });
    } while (selected.empty());
    return StartOfReMachining(part, mopMan);
  }

  // Whether metal lies on the side of a selected curve that would be cut.
  bool Spoils(const Start &start) const {
    if (start.kind == ReferenceKind::Profiling) {
      return std::ranges::any_of(selected, [&](const Cross *cross) { return cross->Side() != start.side; });
    }
    const auto isSpoilt = [&](const Vec3 &p) {
      // A pocket clears what lies in an odd number of the selected curves, so metal there would be
      // lost.
      return std::ranges::count_if(selected, [&](const Cross *cross) { return cross->Holds(p); }) % 2 == 1 &&
             IsMetal(p);
    };
    // Each selected line is probed at the end of its arm along X, 1 to either side: for a length
    // of 50 at 49 and 51. Neighbouring lengths differ by at least 5, so no other line of the nest
    // lies between the two points.
    return std::ranges::any_of(selected, [&](const Cross *cross) {
      return isSpoilt(cross->middle + Vec3{cross->length - 1}) || isSpoilt(cross->middle + Vec3{cross->length + 1});
    });
  }

  // As it is proposed. Mostly it gets no toolpath yet, which takes long.
  void ReMachine(double toolWidth, double widthBefore) {
    Define(MopType::ReMachining, random.Chance(0.1) ? SheetOutcome::Generate : SheetOutcome::Save, toolWidth,
           [&](MopCutParams &cut) { cut.refToolDiameter = widthBefore; });
  }

 private:
  struct Cross {
    Vec3 middle;
    double length = 0, width = 0;  // from its middle
    bool isAirInside = false, isClockwise = false;
    MGraphic *curve = nullptr;

    bool Holds(const Vec3 &p) const {
      const double x = std::abs(p.x - middle.x), y = std::abs(p.y - middle.y);
      // The larger offset must be within the length and the smaller within the width. With 50 and
      // 36, (49, 35) lies in an arm, while (40, 40) lies in the notch between two arms.
      return std::max(x, y) < length && std::min(x, y) < width;
    }
    bool IsOutermost(const std::vector<Cross> &all) const {
      return std::ranges::none_of(all, [&](const Cross &o) { return o.middle == middle && o.length > length; });
    }
    // The side with the air, seen along the curve: a counterclockwise cross with air inside gives
    // Left.
    CutSide Side() const { return isAirInside != isClockwise ? CutSide::Left : CutSide::Right; }
    Owned<Trace> Outline() const {
      std::vector<Vec3> corners;
      for (const auto &[x, y] : {std::pair(1, 0), {0, 1}, {-1, 0}, {0, -1}}) {
        const Vec3 out{double(x), double(y)}, left{double(-y), double(x)};
        corners.push_back(middle + out * length - left * width);
        corners.push_back(middle + out * length + left * width);
        corners.push_back(middle + out * width + left * width);
      }
      Owned<Trace> outline = Polygon(corners);
      if (isClockwise) ring_Reverse(*outline);
      return outline;
    }
  };

  template <class Choose>
  void Select(Choose &&choose) {
    selected.clear();
    ObjectList curves;
    for (const Cross &cross : crosses) {
      if (!choose(cross)) continue;
      selected.push_back(&cross);
      curves.push_back(cross.curve);
    }
    part.SetCurrentOperation(nullptr);
    part.database.SelectCurves(curves);
  }

  // It may find nothing to cut, or no room.
  void Define(MopType type, SheetOutcome button, double toolWidth, const std::function<void(MopCutParams &)> &set) {
    if (selected.empty()) return;
    part.currentTool = AddTool("flat:" + std::to_string(toolWidth), part);
    const Status status = mopMan.DefineOperation(type, Sheet(button, [&](MopBlocks &blocks) {
                                                   MopCutParams &cut = blocks.strategy->cut;
                                                   set(cut);
                                                   // These come after `set` and so win over what it
                                                   // sets.
                                                   cut.stock = 0;
                                                   cut.intol = cut.outtol = 0.05;
                                                   cut.totalDepth = cut.roughDepth = cut.roughStepdown = 1;
                                                 }));
    EXPECT_TRUE(status == Status::Ok || status == Status::NoToolpath) << user.TakeMessages();
  }

  bool IsMetal(const Vec3 &p) const {
    const auto around = std::ranges::count_if(crosses, [&](const Cross &cross) { return cross.Holds(p); });
    return (around % 2 == 0) != isPart;
  }

  Random &random;
  User user;
  PartModel part;
  CMopMan mopMan{part};
  // Drawn from `random` in the constructor, so it must be declared after it.
  const bool isPart;  // air round all
  std::vector<Cross> crosses;
  // Points into `crosses`, which must not grow once the constructor has filled it.
  std::vector<const Cross *> selected;
};

// Where that is wrong, something better is often found.
TEST(ReferenceCut, SpoilsNothingThatProfilingOnTheRightWouldNot) {
  constexpr Start kFirst{ReferenceKind::Profiling, CutSide::Right};
  Random random;
  int saved = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    Nests nests(random);
    for (int i = random.Int(1, 4); i > 0; --i) nests.Mill();
    for (const auto &[width, before] : {std::pair(6, 10), {4, 6}, {3, 4}}) {
      if (random.Chance(0.3)) nests.Draw();
      const bool isSpoilt = nests.Spoils(nests.ProposeForSome());
      // The proposal may spoil metal only where profiling on the right would spoil it too. An
      // answer that was always this one would pass here, so `saved` counts the cases where the
      // proposal does better.
      EXPECT_TRUE(!isSpoilt || nests.Spoils(kFirst)) << "trial " << trial << " with " << width;
      saved += !isSpoilt && nests.Spoils(kFirst);
      // Once metal is to be cut, IsMetal no longer describes the part, so the trial ends before
      // ReMachine.
      if (isSpoilt) break;
      nests.ReMachine(width, before);
    }
  }
  EXPECT_GE(saved, Trials(60) / 50);
}

// Run on the side that is proposed, the profile is the same.
TEST(ReferenceCut, KnowsTheSideThatThePartHasTold) {
  User user;
  PartModel part;
  CMopMan mopMan(part);
  Shop shop(part, mopMan);
  const auto profile = [&](std::optional<CutSide> side) {
    part.SetCurrentOperation(nullptr);
    shop.Prepare(Profiling);
    EXPECT_OK(mopMan.DefineOperation(Profiling, Sheet(SheetOutcome::Generate, [&](MopBlocks &blocks) {
                                       MopCutParams &cut = blocks.strategy->cut;
                                       cut.roughDepth = cut.roughStepdown = 1;
                                       cut.sideFromModel = !side;
                                       if (side) cut.cutSide = *side;
                                     })));
    std::vector<Vec3> positions;
    for (const ClsRecord &record : part.GetCurrentOperation()->toolpath->records) {
      if (record.IsPosition()) positions.push_back(record.position());
    }
    return positions;
  };
  for (const CutSide wanted : {CutSide::Right, CutSide::Left}) {
    // This profile takes its side from the part and is the last operation when the ReMachining
    // sheet opens.
    const std::vector<Vec3> told = profile({});
    shop.Prepare(ReMachining);
    const ObjectList curves = part.database.GetObjects(kSelectedCurves);
    const Start start = StartOfReMachining(part, mopMan);
    EXPECT_EQ(start.side, wanted);
    EXPECT_EQ(profile(start.side), told);
    // Reversing the square in place puts its outside on the other hand, so the second round
    // expects Left where the first had Right.
    ring_Reverse(*curves.front()->GetTrace());
  }
}

}  // namespace
