/*
 * Faces random plates and checks that the user is asked about the depth just when it takes more
 * than is meant. FacedPlate holds one plate in millimetres, draws it into a part with Draw and
 * decides in TakesTooMuch, from the same numbers, whether the question is due. The test types the
 * depth into the sheet, generates, and looks for the question with its exact amount.
 */
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

constexpr double kLength = 60, kWidth = 40, kMillRadius = 5;

// A plate, drawn or solid, whose finished top lies at 0. In millimetres.
struct FacedPlate {
  // Members are set in the order of their declaration, and curveHeight needs skin, as depth needs
  // curveHeight. The margins leave out 4.8 to 5.2, too near the mill's radius of 5 to tell.
  explicit FacedPlate(Random &random)
      : unit(random.Chance() ? 1 : 1 / kMillimetresPerInch),
        isSolid(random.Chance()),
        skin(random.Chance() ? 0 : random.Real(0.5, 3)),
        margin(random.Chance()   ? 0
               : random.Chance() ? random.Real(0.5, 4.8)
                                 : random.Real(5.2, 10)),
        curveHeight(random.Chance() ? 0 : skin),
        depth(random.Chance(0.2) ? 0
              : random.Chance()  ? curveHeight
                                 : random.Real(0.5, 3)),
        isStep(random.Chance(0.3)),
        hasIsland(random.Chance(0.2)),
        hasTop(random.Chance(0.4)) {
    if (random.Chance(0.7)) pocketHeight = random.Chance() ? 0 : -5;
    isPocketHidden = random.Chance(0.2);
  }

  Vec3 At(double x, double y, double z) const { return Vec3{x, y, z} * unit; }

  // The depth counts from the given top, if there is one, else from the curve. With a skin of 2,
  // the curve at 0 and a depth of 1, the floor is at 1 or at -1.
  double Floor() const { return (hasTop ? skin : curveHeight) - depth; }

  bool TakesTooMuch() const {
    const double floor = Floor(), hair = 0.1;
    if (depth == 0 || hasIsland) return false;
    // A solid shows where the finished top is, so only a floor below 0 matters, and none of the
    // signs a drawing gives.
    if (isSolid) return floor < -hair;
    if (hasTop) return false;
    // A pocket drawn at 0 is above a floor at -1. One at -5 never is, as no floor of a drawing
    // lies below -3.
    const bool isPocketAbove = pocketHeight && !isPocketHidden && *pocketHeight > floor + 0.01;
    return isStep || margin > kMillRadius || curveHeight < skin || isPocketAbove;
  }

  std::string Text() const {
    return text_Format("%s in %g: skin %g, margin %g, curve at %g, depth %g, step %d, island %d, top %d, pocket at %g",
                       isSolid ? "solid" : "drawing", unit, skin, margin, curveHeight, depth, isStep, hasIsland, hasTop,
                       pocketHeight.value_or(NAN)) +
           (isPocketHidden ? " (hidden)" : "");
  }

  void Draw(PartModel &part) const {
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    MDataBase &database = part.database;
    if (isSolid) database.AddObject(database.CreateSurface(MeshOf(BoxSoup({At(0, 0, -10), At(kLength, kWidth, 0)}))));
    // The block is higher by the skin and wider by the margin, but ends at the bottom of the
    // solid.
    SetBoxStock({At(-margin, -margin, -10), At(kLength + margin, kWidth + margin, skin)}, part);
    const auto draw = [&](const Vec3 &low, const Vec3 &high) {
      return &database.AddObject(database.CreateCurve(Rectangle(low, high)));
    };
    const double z = curveHeight;
    // Outline and island are selected to be faced. The pocket is only drawn, so it has to be found
    // among the other curves.
    ObjectList selected{draw(At(0, 0, z), At(isStep ? kLength / 2 : kLength, kWidth, z))};
    if (hasIsland) selected.push_back(draw(At(12, 15, z), At(18, 25, z)));
    if (pocketHeight) {
      MGraphic *pocket = draw(At(40, 10, *pocketHeight), At(50, 30, *pocketHeight));
      if (isPocketHidden) pocket->layer = &part.layerMan.AddLayer({.name = "Hidden", .visible = false});
    }
    database.SelectCurves(selected);
  }

  const double unit;
  const bool isSolid;
  const double skin, margin;  // of the block
  const double curveHeight, depth;
  const bool isStep, hasIsland, hasTop;
  std::optional<double> pocketHeight;
  bool isPocketHidden = false;
};

TEST(FacingDepths, AreAskedAboutWhereTheyTakeMoreThanIsMeant) {
  Random random;
  int asked = 0;
  for (int trial = 0; trial < Trials(100); ++trial) {
    const FacedPlate plate(random);
    SCOPED_TRACE(plate.Text());
    User user;
    PartModel part;
    CMopMan mopMan(part);
    plate.Draw(part);
    part.currentTool = AddTool(text_Format("flat:%g", 2 * kMillRadius * plate.unit), part);
    const auto fillIn = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.roughDepth = plate.depth * plate.unit;
      cut.roughStepdown = 5 * plate.unit;
      cut.useGivenZ = plate.hasTop;
      cut.givenZ = plate.skin * plate.unit;
    };
    const Status status = mopMan.DefineOperation(MopType::Facing, Sheet(SheetOutcome::Generate, fillIn));
    const std::string said = user.TakeMessages();
    ASSERT_OK(status) << said;
    // Counted from the curve, not from the given top: with a skin of 2, the curve at 0 and a depth
    // of 3 from the top, the floor is at -1 and the amount 1.
    const std::string question =
        "removes " + text_Format("%.4g", (plate.curveHeight - plate.Floor()) * plate.unit) + " more";
    EXPECT_EQ(said.find(question) != said.npos, plate.TakesTooMuch()) << said;
    asked += plate.TakesTooMuch();
  }
  EXPECT_GE(asked, Trials(100) / 10);
}

}  // namespace
