/*
 * Checks when the program asks about a mill that goes far below the block of stock, over random
 * plates, units, mills and kinds of operation. Plate builds the part and hands out its tools. The
 * first test defines five operations in turn, from one side and then from the other, and works out
 * from each toolpath whether a question was due. What an earlier operation of the same side has
 * reached counts as accepted, so their order matters. The second test follows that acceptance
 * through generating all, regenerating and saving.
 */
#include <cfloat>
#include <regex>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

using enum MopType;

// Lengths are in millimetres, and Take turns them into the unit of the part. For the taper, end is
// its radius at the top of 50 of flutes: 2 + 50 * tan 10 degrees, about 10.8.
struct Mill {
  const char *kind;
  double width, size, end;  // so high it is narrower than above that
};
const Mill kMills[] = {{"flat", 4, 0, 0},
                       {"ball", 6, 0, 3},
                       {"bull", 4, 1, 1},
                       {"face", 4, 0, 0},
                       {"taper", 4, 10, 2 + 50 * std::tan(10 * kRadiansPerDegree)}};

// A plate in its block, drawn or solid, with a zero and a curve on each side. In millimetres.
struct Plate {
  // thickness must stay declared before below, which draws its range from it. A thickness of 5
  // gives -4 to 6, so the bottom of the block lies between z 4 and z -6 and at least 1 of the
  // block remains.
  explicit Plate(Random &random)
      : unit(random.Chance() ? 1 : 1 / kMillimetresPerInch),
        isSolid(random.Chance()),
        thickness(random.Int(3, 12)),
        below(random.Int(1 - static_cast<int>(thickness), 6)) {
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    if (isSolid) part.database.AddObject(part.database.CreateSurface(MeshOf(BoxSoup({{}, At(40, thickness)}))));
    SetBoxStock({At(-15, -below), At(55, thickness)}, part);
    for (const bool isTurned : {false, true}) {
      const double side = isTurned ? -1 : 1, top = isTurned ? 0 : thickness;
      // Y and Z are reversed together, so the turned frame stays right-handed and looks at the
      // plate from below.
      frames[isTurned] = {At(0, random.Real(-20, 20)), {kAxisX, kAxisY * side, kAxisZ * side}};
      curves[isTurned] = &part.database.AddObject(part.database.CreateCurve(Rectangle(At(5, top), At(35, top))));
    }
  }

  Vec3 At(double xy, double z) const { return Vec3{xy, xy, z} * unit; }
  // In the frame of a side.
  double TopOf(bool isTurned) const { return ToLocal(frames[isTurned], At(0, isTurned ? 0 : thickness)).z / unit; }
  // With a thickness of 5 and a zero at z 2, the turned side has its bottom at -(5 - 2) = -3, and
  // the other, with below 1, at -1 - 2 = -3.
  double BottomOf(bool isTurned) const {
    return ToLocal(frames[isTurned], At(0, isTurned ? thickness : -below)).z / unit;
  }

  ToolEntry *Take(const Mill &mill) {
    std::string text = text_Format("%s:%g", mill.kind, mill.width * unit);
    // The size 1 is the corner radius of the bull, a length to be converted; the 10 of the taper
    // is an angle and stays as it is.
    if (mill.size > 0) text += text_Format(":%g", mill.size == 1 ? mill.size * unit : mill.size);
    ToolEntry *tool = AddTool(text, part);
    MillToolSpec spec = MTOOL_SpecOf(*tool->mill);
    spec.fluteLength = 50 * unit;
    spec.totalLength = 100 * unit;
    EXPECT_OK(MTOOL_Rebuild(spec, *tool->mill));
    return tool;
  }

  const double unit;
  const bool isSolid;
  const double thickness, below;
  CoordFrame frames[2];
  MGraphic *curves[2];
  User user;
  PartModel part;
  CMopMan mopMan{part};
};

double LowestOf(const ClsToolpath &toolpath) {
  double lowest = DBL_MAX;
  for (const ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  return lowest;
}

}  // namespace

TEST(MillDepths, FarBelowTheBlockAreAskedAboutOncePerSide) {
  Random random;
  int asked = 0, accepted = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    Plate plate(random);
    double deepest = DBL_MAX, deepestLetters = DBL_MAX;  // of the side, where a mill has its full width
    const int turnAt = random.Int(1, 5);
    for (int i = 0; i < 5; ++i) {
      const bool isTurned = i >= turnAt;
      // A new frame starts a side, and with it the account of what was reached there. A turnAt of
      // 5 leaves all five on the first side.
      if (i == 0 || i == turnAt) {
        plate.part.SetCurrentOperation(&plate.part.AddOperation(::SetMcs(plate.frames[isTurned])));
        deepest = deepestLetters = DBL_MAX;
      }
      const MopType type = std::array{Pocketing, AdvancedPocketing, Profiling, Engraving,
                                      HorizontalRoughing}[random.Int(0, plate.isSolid ? 4 : 3)];
      const Mill &mill = kMills[random.Int(0, std::ssize(kMills) - 1)];
      const double depth = random.Int(1, 30);
      const bool isToCurves = type == Engraving && random.Chance(), carves = isToCurves && mill.end > 0;
      const auto fillIn = [&](MopBlocks &blocks) {
        MopCutParams &cut = blocks.strategy->cut;
        cut.intol = cut.outtol = 0.05 * plate.unit;
        cut.roughDepth = depth * plate.unit;
        cut.roughStepdown = 8 * plate.unit;
        cut.stepdownMode = StepdownMode::Distance;
        cut.useGivenZ = 0;
        cut.useBottomZ = type == HorizontalRoughing && random.Chance();
        cut.bottomZ = (plate.TopOf(isTurned) - depth) * plate.unit;
        if (type != Engraving) return;
        cut.pattern = static_cast<CutPattern>(isToCurves ? EngraveControl::ToCurves : EngraveControl::OnCurves);
        cut.vCutting() = isToCurves;
      };
      plate.part.currentTool = plate.Take(mill);
      plate.part.database.SelectCurves(type == HorizontalRoughing ? ObjectList{} : ObjectList{plate.curves[isTurned]});
      const Status status = plate.mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, fillIn));
      const std::string said = plate.user.TakeMessages();
      if (status != Status::Ok) continue;
      SCOPED_TRACE(text_Format("trial %d, %s, type %d, %g deep in %g", trial, mill.kind, static_cast<int>(type), depth,
                               plate.thickness) +
                   "\n" + said);

      // Letters may not come out even with the point, and holes and outlines tell nothing of them.
      const double end = carves ? 0 : mill.end, most = carves ? 0 : 5;
      // Take a plate 5 thick with below 2 and its zero at z 0. A ball whose tip goes 30 deep gets
      // to -25 and has its full width from -22. That is 20 below the bottom at -2, more than the 5
      // that pass without a question.
      const double lowest = LowestOf(*plate.part.GetCurrentOperation()->toolpath) / plate.unit + end;
      const double below = plate.BottomOf(isTurned) - lowest;
      const bool isAccepted = lowest >= (carves ? deepestLetters : deepest) - 1e-3;
      deepest = std::min(deepest, lowest);
      if (carves) deepestLetters = std::min(deepestLetters, lowest);
      // So close to the limit the tolerances decide. This comes after deepest is updated, since
      // the next operation may still rely on this one.
      if (std::abs(below - most) < 0.1) continue;
      std::smatch found;
      const std::regex question("goes ([\\d.]+) below the stock, into whatever is there.  Check the (stock|height)");
      const bool isAsked = std::regex_search(said, found, question);
      ASSERT_EQ(isAsked, below > most && !isAccepted) << below;
      accepted += below > most && isAccepted;
      if (!isAsked) continue;
      EXPECT_NEAR(std::stod(found[1]) / plate.unit, below, 0.1);
      EXPECT_EQ(found[2] == "height", type == HorizontalRoughing);
      ++asked;
    }
  }
  // Without these two the test could pass with every operation skipped.
  EXPECT_GE(asked, Trials(60) / 5);
  EXPECT_GE(accepted, Trials(60) / 10);
}

// Two that go as low: who generates all hasn't accepted the first, and one that is out of date may be from a thicker
// plate.
TEST(MillDepths, FarBelowTheBlockAreNamedWhereNoneBeforeWasAccepted) {
  Random random;
  Plate plate(random);
  const auto fillIn = [&](MopBlocks &blocks) { blocks.strategy->cut.roughDepth = 30 * plate.unit; };
  const auto countNamed = [&] {
    const std::string said = plate.user.TakeMessages();
    const std::regex remark("below the stock, into");
    return std::distance(std::sregex_iterator(said.begin(), said.end(), remark), std::sregex_iterator());
  };
  plate.part.AddOperation(::SetMcs(plate.frames[false]));
  std::vector<MopRecord *> made;
  for (const MopType type : {Profiling, Pocketing}) {
    plate.part.currentTool = plate.Take(kMills[0]);
    plate.part.database.SelectCurves({plate.curves[false]});
    EXPECT_OK(plate.mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, fillIn)));
    // The block ends at most 12 + 6 below the curve, so 30 is at least 12 too deep. The pocket
    // goes no lower than the profile before it and is therefore not named.
    EXPECT_EQ(countNamed(), type == Profiling ? 1 : 0);
    made.push_back(plate.part.GetCurrentOperation());
  }
  EXPECT_OK(plate.mopMan.GenerateAll().status);
  EXPECT_EQ(countNamed(), 2);
  EXPECT_OK(plate.mopMan.RegenerateOperation(*made[1]));
  EXPECT_EQ(countNamed(), 0);
  // Saving puts the first out of date, and what it once reached no longer excuses the second.
  EXPECT_OK(plate.mopMan.EditOperation(*made[0], Sheet(SheetOutcome::Save, fillIn)));
  EXPECT_OK(plate.mopMan.RegenerateOperation(*made[1]));
  EXPECT_EQ(countNamed(), 1);
}
