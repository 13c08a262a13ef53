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

  Choice Select(const ObjectList &drawn) {
    Choice choice{random.Chance(), random.Chance(), random.Chance()};
    choice[random.Int(0, 2)] = true;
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

  // None when nothing has cut any of them.
  std::optional<Start> Expected(const Choice &choice) const {
    std::optional<Start> start;
    int most = 1;
    for (const auto &[squares, type, isInside] : cuts) {
      int common = 0;
      for (int i = 0; i < 3; ++i) common += squares[i] && choice[i];
      if (type == Engraving || common < most) continue;
      most = common;
      const bool isPocket = type == Pocketing || type == AdvancedPocketing;
      start = {isPocket ? ReferenceKind::StockOffset : ReferenceKind::Profiling, SideOf(isInside)};
      if (type == Facing) start->kind = ReferenceKind::PartOffset;
    }
    return start;
  }

  Random &random;
  User user;
  PartModel part;
  CMopMan mopMan{part};
  bool isClockwise = false, isFromBelow = false;
  std::vector<Cut> cuts;
};

// Also where copies of the curves, which may run the other way, are selected in their place.
TEST(ReferenceCut, IsTheLastThatHasCutMostOfTheCurves) {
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
    const std::optional<Start> expected = plate.Expected(plate.Select(drawn));
    const Start start = StartOfReMachining(plate.part, plate.mopMan);
    EXPECT_EQ(start.kind, expected ? expected->kind : ReferenceKind::Profiling) << "trial " << trial;
    if (expected && start.kind == ReferenceKind::Profiling) {
      EXPECT_EQ(start.side, expected->side) << "trial " << trial;
    }

    const CutSide chosen = plate.SideOf(random.Chance());
    const auto choose = [&](MopBlocks &blocks) {
      blocks.strategy->cut.pattern = static_cast<CutPattern>(ReferenceKind::Profiling);
      blocks.strategy->cut.cutSide = chosen;
    };
    ASSERT_OK(plate.mopMan.DefineOperation(ReMachining, Sheet(SheetOutcome::Save, choose)));
    const Start next = StartOfReMachining(plate.part, plate.mopMan);
    EXPECT_EQ(std::pair(next.kind, next.side), std::pair(ReferenceKind::Profiling, chosen));
  }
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
    const std::vector<Vec3> told = profile({});
    shop.Prepare(ReMachining);
    const ObjectList curves = part.database.GetObjects(kSelectedCurves);
    const Start start = StartOfReMachining(part, mopMan);
    EXPECT_EQ(start.side, wanted);
    EXPECT_EQ(profile(start.side), told);
    ring_Reverse(*curves.front()->GetTrace());
  }
}

}  // namespace
