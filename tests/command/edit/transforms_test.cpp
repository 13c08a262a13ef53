/*
 * Runs the commands that transform geometry, through typed steps, clicks and sheets, and follows
 * what they do to the curve, the block, the stock and the operation that cuts the curve. Points
 * gathers all positions in the order of the database, and tests compare such lists before a
 * command, after it, and after undo and redo. Whether a command asks by lines or by a sheet
 * depends on a setting that the fixture turns off and single tests turn on. Most expected
 * positions follow kFirst, the start of the curve.
 */
#include <gmock/gmock.h>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "classlib/steps.h"
#include "command/base/PickRig.h"
#include "command/base/steps/InteractiveCommand.h"
#include "support/check.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int kTranslate = 33081, kRotate = 33078, kRotate3 = 33260, kScale = 33079, kMirror = 33080;
constexpr int kLocate = 33259, kOrient = 33040, kUndo = 33163, kRedo = 33183, kDistance = 32908;
// The second point is away from all geometry, so a click there hits nothing.
constexpr Vec3 kFirst{1, 2, 3}, kNowhere{18, 15, 0};

class Transforming : public testing::Test, protected PickRig {
 protected:
  Transforming() {
    doc.settings.dialogTransformCommands = false;
    view.repaint();
  }

  // An object keeps its place in the database, so two lists can be compared index by index.
  std::vector<Vec3> Points() const {
    std::vector<Vec3> points;
    for (const MGraphic *object : doc.database.GetObjects(kAllObjects)) {
      if (object->GetTrace()) std::ranges::copy(Positions(*object->GetTrace()), std::back_inserter(points));
      if (!object->GetMesh()) continue;
      for (const MeshVertex &vertex : object->GetMesh()->vertices) points.push_back(vertex.position);
    }
    return points;
  }

  void ExpectPoints(const std::vector<Vec3> &expected, double tolerance = 1e-9) const {
    const std::vector<Vec3> points = Points();
    ASSERT_EQ(points.size(), expected.size());
    for (std::size_t i = 0; i < points.size(); ++i) EXPECT_TRUE(IsNear(points[i], expected[i], tolerance)) << i;
  }

  void SelectAll() { frame.RouteCommand(33032); }

  // The members are made in this order before the constructor's body runs. The operation takes the
  // curve's own trace, so the curve must come first.
  MGraphic *curve = AddCurve(Polyline({kFirst, {4, 6, 3}, {-5, 0, 8}}));
  MGraphic &block = AddSurface(MeshOf(BoxSoup({{-9, -8, 0}, {-6, -5, 4}})));
  MopRecord *op = &doc.AddOperation(CutThrough("Slot", AddTool("flat:2", doc), {{}, {5, 0, 0}}, {curve->GetTrace()}));
};

TEST_F(Transforming, TypedStepsMoveTheSelectionAndUndoBringsItBack) {
  const struct {
    int command;
    QStringList lines;
    Vec3 first;              // where kFirst goes
    bool turnsOver = false;  // seen from above, so that the curve runs the other way
  } kCases[] = {{kTranslate, {"0,0,0", "10,20,30", ""}, {11, 22, 33}},
                {kTranslate, {"0,0,0", "10,20,30", "q", "z"}, {1, 2, 33}},
                {kTranslate, {"0,0", "5", "1,2", ""}, {2, 2, 5}},  // on the plane, which stands upright
                {kRotate, {"1,0,0", "0,0,1", "0,0,1", "0,0,6", "x", "", "90"}, {-1, 0, 3}},
                {kRotate3, {"0,0,0", "5,0,0", "7,0,0", "0,7,0"}, {-2, 1, 3}},
                {kScale, {"2", "0", "-1", "x", "3", "4"}, {2, 6, 12}},
                {kMirror, {"0,0,1", "plane", "yx"}, {1, 2, -1}},
                {kMirror, {"0,5,1", "ZX"}, {1, 8, 3}, true},
                {kMirror, {"0,0", "zy"}, {-1, 2, 3}, true}};
  // The plane stands upright so that points of two figures differ from world points: "0,0" to
  // "1,2" moves by 1,0,2 and takes kFirst to 2,2,5.
  doc.GetConstructionGrid().frame = {{0, 0, 7}, {kAxisX, kAxisZ, -kAxisY}};
  SelectAll();
  // Some lines are refused and must have no effect. Scaling by "2", "0", "-1", "x", "3", "4" uses
  // 2, 3 and 4 and gives 2,6,12. The first rotation skips the repeated "0,0,1", which gives no
  // axis, then "x" and the empty line, and turns by 90 about the vertical through 1,0,0, which
  // takes 1,2,3 to -1,0,3.
  for (const auto &[command, lines, first, turnsOver] : kCases) {
    SCOPED_TRACE(lines.join(" ").toStdString());
    const std::vector<Vec3> before = Points();
    const QImage picture = Look();
    // Breaks the command off after no line, after one line and so on up to all but the last.
    // Points and picture must then be exactly as before, so a preview may leave no trace.
    for (int given = 0; given < lines.size(); ++given) {
      frame.RouteCommand(command);
      for (const QString &line : lines.first(given)) Enter(line);
      Hover({100 + 20 * given, 50});
      Escape();
      EXPECT_EQ(Points(), before);
      EXPECT_EQ(Look(), picture);
      EXPECT_TRUE(Selects() && !interaction.history.CanUndo());
    }
    // Done before each command, so that the flag checked below comes from this move and not from
    // an earlier case.
    mop_RenewIds(*op);
    frame.RouteCommand(command);
    for (const QString &line : lines) Enter(line);
    const Trace &moved = *curve->GetTrace();
    // A mirroring that would swap clockwise and counter-clockwise also reverses the curve, so that
    // its sense seen from above is kept. The image of the start is then at the end.
    EXPECT_TRUE(IsNear(turnsOver ? trace_LastPosition(moved) : trace_FirstPosition(moved), first));
    EXPECT_TRUE(mop_GetOutdatedParts(*op) & kMopRegionsChanged);
    const std::vector<Vec3> after = Points();
    frame.RouteCommand(kUndo);
    ExpectPoints(before);
    frame.RouteCommand(kRedo);
    ExpectPoints(after);
    frame.RouteCommand(kUndo);
    // Every case begins with the same points and an empty history, as the check after Escape
    // needs.
    interaction.history.Clear();
  }
  // After all those moves the operation still refers to the same trace object; the geometry was
  // changed in place or put back there.
  EXPECT_THAT(op->regions->traces, ElementsAre(curve->GetTrace()));
  EXPECT_THAT(application.TakeMessages(), IsEmpty());
}

// Nine decimals without an exponent keep the typed point well within the tolerance of the
// comparisons.
QString Typed(const Vec3 &v) { return QString("%1,%2,%3").arg(v.x, 0, 'f', 9).arg(v.y, 0, 'f', 9).arg(v.z, 0, 'f', 9); }

// Makes seven random changes in a row and keeps the points after each, then walks back to the
// start and forward again. Every state on the way must match, which finds an undo that is right
// only for the newest change.
TEST_F(Transforming, AChainOfChangesIsUndoneAndRedoneLinkByLink) {
  Random random;
  const auto point = [&] { return Typed(random.Point(9)); };
  const auto number = [&](double low, double high) { return QString::number(random.Real(low, high)); };
  for (int trial = Trials(20); trial > 0; --trial) {
    doc.New();
    doc.settings.dialogTransformCommands = false;
    AddCurve(RandomLoop(random, 5, random.Point(6), 4));
    AddSurface(MeshOf(BoxSoup({{-9, -8, 0}, {-6, -5, 4}})));
    std::vector<std::vector<Vec3>> states{Points()};
    while (states.size() < 8) {
      doc.GetConstructionGrid().frame = random.Frame(5);
      // A change can leave nothing selected, and the transforming commands should get something to
      // work on.
      if (!doc.database.HasSelection()) SelectAll();
      // Built afresh in each pass, so all the points and numbers are drawn even for the changes
      // that are not chosen. This keeps the random sequence independent of the choice.
      const std::pair<int, QStringList> kChanges[] = {{kTranslate, {point(), point(), random.Chance() ? "" : "y"}},
                                                      {kRotate, {point(), point(), point(), number(-400, 400)}},
                                                      {kRotate3, {point(), point(), point()}},
                                                      {kScale, {number(0.5, 2), number(0.5, 2), number(0.5, 2)}},
                                                      {kMirror, {point(), random.Chance() ? "zx" : "yz"}},
                                                      {33022, {}},
                                                      {33023, {}}};
      const auto &[command, lines] = kChanges[random.Int(0, std::size(kChanges) - 1)];
      // A command that was refused made no entry in the history and so may add no state; the loop
      // draws another.
      if (!frame.RouteCommand(command)) continue;
      application.answers = {Answer::Yes};
      for (const QString &line : lines) Enter(line);
      states.push_back(Points());
    }
    // Starts at the last state but one: with 8 states the index runs from 6 down to 0, one undo
    // for each change.
    for (std::size_t i = states.size() - 1; i-- > 0;) {
      application.answers = {Answer::Yes};
      frame.RouteCommand(kUndo);
      // Looser than the usual 1e-9, since rounding adds up over a chain of changes.
      ExpectPoints(states[i], 1e-6);
    }
    EXPECT_FALSE(interaction.history.CanUndo());
    for (std::size_t i = 1; i < states.size(); ++i) {
      application.answers = {Answer::Yes};
      frame.RouteCommand(kRedo);
      ExpectPoints(states[i], 1e-6);
    }
    // Stops at the first chain that fails, because later trials would only bury its messages.
    ASSERT_FALSE(HasFailure()) << trial;
  }
}

TEST_F(Transforming, ClicksPickSnapAndShowTheirBand) {
  frame.RouteCommand(kTranslate);
  RightClickAt(kNowhere);
  frame.RouteCommand(kTranslate);
  // The middle of the curve's first piece, seen from above. The right click that follows ends the
  // picking.
  ClickAt({2.5, 4, 0});
  RightClickAt(kNowhere);
  // Near enough to kFirst to snap to it. The band then runs from there to the pointer.
  ClickAt({1.2, 2.1, 0});
  const QImage before = Look();
  Hover({400, 300});
  EXPECT_GT(CountDifferences(Look("translate"), before), 200);
  ClickAt({11, 2, 0});
  // This right click does not carry out the move: the curve is still where it was. The typed lines
  // after it do complete one.
  RightClickAt(kNowhere);
  EXPECT_EQ(trace_FirstPosition(*curve->GetTrace()), kFirst);
  for (const char *line : {"1,2,3", "11,2,3", ""}) Enter(line);
  frame.RouteCommand(kRotate3);
  ClickAt({2.5, 4, 0});
  RightClickAt(kNowhere);
  for (const Vec3 &point : {Vec3{}, Vec3{10, 0, 0}}) ClickAt(point);
  Hover({300, 50});
  Look("rotate3");
}

TEST_F(Transforming, ASheetMakesCopiesAndEndsWithItsCommand) {
  doc.settings.dialogTransformCommands = true;
  ClickAt({2.5, 4, 0});
  frame.RouteCommand(kTranslate);
  // Three copies at steps of 10 along x join the original, which stays in place. The four starts
  // are at x = 1, 11, 21 and 31.
  DoSteps(FrontDialog(), "type 1351 10; type 1472 3; press OK");
  EXPECT_EQ(doc.GetCurveCount(), 4);
  for (int copy = 0; copy < 4; ++copy) {
    EXPECT_TRUE(IsNear(trace_FirstPosition(*doc.database.GetCurveAt(copy)->GetTrace()), kFirst + kAxisX * (10 * copy)));
  }
  // All the copies are one entry, so a single undo removes them.
  frame.RouteCommand(kUndo);
  EXPECT_EQ(doc.GetCurveCount(), 1);
  EXPECT_TRUE(Selects());

  for (const int command : {kTranslate, kRotate, kScale, kMirror, kLocate}) {
    frame.RouteCommand(command);
    QDialog &sheet = FrontDialog();
    // Starting another command must close the sheet of the first and leave the frame enabled, or
    // the user would be locked out.
    frame.RouteCommand(kDistance);
    EXPECT_FALSE(sheet.isVisible());
    EXPECT_TRUE(frame.isEnabled());
    frame.RouteCommand(command);
    DoSteps(FrontDialog(), "press Cancel");
    EXPECT_TRUE(Selects() && !interaction.history.CanUndo());
  }
}

TEST_F(Transforming, AStretchedCircleBecomesAnEllipseAndItsOperationFollows) {
  MGraphic *circle = AddCurve(Circle({10, 0, 0}, 3));
  mop_SetRegions(*op, {circle->GetTrace()});
  frame.RouteCommand(33033);
  ClickAt({13, 0, 0});
  frame.RouteCommand(kScale);
  // The empty line accepts the factor offered for z. In x the centre moves from 10 to 20 and the
  // half width grows from 3 to 6, while in y it stays 3.
  for (const char *factor : {"2", "1", ""}) Enter(factor);
  ASSERT_EQ(op->regions->traces.size(), 1);
  // The points are taken from the operation's own region, which shows that it now cuts the ellipse
  // and not the circle it was given.
  for (const Vec3 &point : Samples(*op->regions->traces[0], 3)) {
    EXPECT_NEAR(std::hypot((point.x - 20) / 6, point.y / 3), 1, 0.01);
  }
  EXPECT_EQ(Selected().size(), 1);
  frame.RouteCommand(kUndo);
  // Undo has to give the operation the circle's own trace again, and not a copy of the same shape.
  EXPECT_THAT(op->regions->traces, ElementsAre(circle->GetTrace()));
  EXPECT_THAT(application.TakeMessages(), IsEmpty());
  EXPECT_EQ(doc.GetCurveCount(), 2);
}

// From the part's unit to that of new parts, and only in all axes.
TEST_F(Transforming, AScalingIntoTheUsualUnitConvertsTheWholePart) {
  // The two conversions between inches and millimetres, and one factor that is never a conversion.
  constexpr double kFactors[] = {25.4, 1 / 25.4, 2};
  constexpr Vec3 kToolChange{0, 0, 200};
  Random random;
  for (int trial = Trials(60); trial > 0; --trial) {
    const UnitMode units = kUnitModes[random.Int(0, 1)], usual = kUnitModes[random.Int(0, 1)];
    // In about one trial of five z gets the factor 1, which rules out a conversion of the whole
    // part.
    const double factor = kFactors[random.Int(0, 2)], factorZ = random.Chance(0.8) ? factor : 1;
    const bool hasOperation = random.Chance(), saysYes = random.Chance();
    SCOPED_TRACE(testing::Message() << kMillimetresPer[units] << " to " << kMillimetresPer[usual] << " by " << factor
                                    << ", " << factorZ);
    doc.settings.modelUnits = units;
    doc.New();
    // The new document has taken its unit from the setting. Changing the setting now gives a part
    // in one unit while new parts would get the other.
    doc.settings.modelUnits = usual;
    doc.machine.toolChangePoint = kToolChange;
    MGraphic &other = *AddCurve(Polyline({{5, 6, 7}, {8, 9, 7}})), &chosen = *AddCurve(Polyline({kFirst, {4, 6, 3}}));
    SetBoxStock({{}, kFirst}, doc);
    AddTool("flat:2", doc);
    if (hasOperation) doc.AddOperation(CutThrough("Slot", doc.tools.head, {{}, {5, 0, 0}}, {other.GetTrace()}));
    // Only one curve is selected, so the other shows whether the whole part was scaled or just the
    // selection.
    doc.database.SelectCurves({&chosen});
    application.TakeMessages();
    application.answers = {saysYes ? Answer::Yes : Answer::No};
    // With 17 digits a double survives the way through text. Fewer would make 1/25.4 another
    // number, and the factor could fail to match the ratio of the units.
    const QString typed = QString::number(factor, 'g', 17), typedZ = QString::number(factorZ, 'g', 17);
    doc.settings.dialogTransformCommands = random.Chance();
    frame.RouteCommand(kScale);
    if (doc.settings.dialogTransformCommands) {
      const QString steps = "click 1050; type 1287 %1; type 1288 %1; type 1289 %2; press OK";
      DoSteps(FrontDialog(), steps.arg(typed, typedZ).toStdString());
    } else {
      for (const QString &line : {typed, typed, typedZ}) Enter(line);
    }

    // A part in inches with millimetres as the usual unit fits only at 25.4 in all three axes. If
    // there is an operation the user must also agree; after a No the selection is scaled like any
    // other.
    const bool fits = units != usual && factor == kMillimetresPer[units] / kMillimetresPer[usual] && factorZ == factor,
               converts = fits && (saysYes || !hasOperation);
    const double ofOthers = converts ? factor : 1;
    EXPECT_TRUE(IsNear(trace_FirstPosition(*chosen.GetTrace()), {factor, 2 * factor, 3 * factorZ}));
    EXPECT_TRUE(IsNear(trace_FirstPosition(*other.GetTrace()), Vec3(5, 6, 7) * ofOthers));
    EXPECT_TRUE(IsNear(doc.GetStock()->box.max, kFirst * ofOthers));
    EXPECT_EQ(doc.GetUnitMode(), converts ? usual : units);
    // The change position belongs to the machine and keeps its figures in either case.
    EXPECT_EQ(doc.machine.toolChangePoint, kToolChange);
    EXPECT_FALSE(doc.setup.convertible);
    // Conversion deletes the operations, and it leaves nothing to undo, while a plain scaling can
    // be undone.
    EXPECT_EQ(doc.GetOperationRing().empty(), converts || !hasOperation);
    EXPECT_EQ(interaction.history.CanUndo(), !converts);
    EXPECT_TRUE(Selects());
    const std::string said = testing::PrintToString(application.TakeMessages());
    // The question comes only if there are operations to lose, whatever the answer is.
    EXPECT_EQ(said.find("deletes all machining operations") != said.npos, fits && hasOperation);
    EXPECT_EQ(said.find("The sizes of the tools were not converted") != said.npos, converts);
  }
}

TEST_F(Transforming, TheWholePartIsLocatedWithItsStockAndOriented) {
  const std::vector<Vec3> before = Points();
  SetBoxStock({{-9, -8, 0}, {4, 6, 8}}, doc);
  frame.RouteCommand(kLocate);
  DoSteps(FrontDialog(), "type 1346 1; type 1347 2; type 1348 3; press OK");
  EXPECT_TRUE(IsNear(trace_FirstPosition(*curve->GetTrace()), {}));
  // The point 1,2,3 becomes the origin, so the stock's corner -9,-8,0 moves to -10,-10,-3. The
  // stock has to follow the geometry through undo and redo as well.
  EXPECT_TRUE(IsNear(doc.GetStock()->box.min, {-10, -10, -3}));
  frame.RouteCommand(kUndo);
  ExpectPoints(before);
  EXPECT_TRUE(IsNear(doc.GetStock()->box.min, {-9, -8, 0}));
  frame.RouteCommand(kRedo);
  EXPECT_TRUE(IsNear(doc.GetStock()->box.min, {-10, -10, -3}));
  frame.RouteCommand(kUndo);

  // Queued beforehand because the next line does not return until its dialog is closed; the steps
  // run in the dialog's own event loop.
  QTimer::singleShot(0, [] { DoSteps(FrontDialog(), "click 1281; press OK"); });  // the bottom comes up
  frame.RouteCommand(kOrient);
  // The part spans -9,-8,0 to 4,6,8 with its centre at -2.5,-1,4. From there kFirst is at
  // 3.5,3,-1, and half a turn about y makes that -3.5,3,1.
  EXPECT_TRUE(IsNear(trace_LastPosition(*curve->GetTrace()), {-3.5, 3, 1}));  // and the curve runs the other way
  frame.RouteCommand(kUndo);
  ExpectPoints(before);

  // An empty document has nothing to place, so both commands only give their message and open no
  // dialog that would need an answer.
  doc.New();
  for (const int command : {kLocate, kOrient}) frame.RouteCommand(command);
  EXPECT_THAT(application.TakeMessages(),
              ElementsAre(testing::HasSubstr("No active part"), testing::HasSubstr("No active part")));
}

}  // namespace
