/*
 * Drives the program as a user does, with clicks, keys and command ids, and checks the selection,
 * the curves, the undo history and the toolpath pickers. Most tests share a fixture with a line, a
 * circle and a square; Editing is the same fixture under a second name. A small command and a
 * small property page are defined here to show what picks hand over. The last fixture has a
 * toolpath in place of the curves and compares the piece picked with the piece highlighted.
 */
#include <gmock/gmock.h>

#include <QListWidget>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "command/base/picking/DialogPickers.h"
#include "command/base/picking/ToolpathPicker.h"
#include "command/base/steps/ObjectEdits.h"
#include "dialogs/CPickPropertySheet.h"
#include "support/check.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int kRectangle = 33030, kPolygon = 33029, kAll = 33032, kNone = 33033;
constexpr int kUndo = 33163, kRedo = 33183, kCut = 33022, kCopy = 107, kPaste = 33023;
// The middle of the line, the right end of the circle, the middle of the square's lower side, and
// a point clear of all three.
constexpr Vec3 kOnLine{-15, 0, 0}, kOnCircle{3, 0, 0}, kOnSquare{15, -3, 0}, kNowhere{0, 15, 0};

class Selecting : public testing::Test, protected PickRig {
 protected:
  // The modifiers go with the second click, which completes the rectangle.
  void SpanRectangle(const Vec3 &a, const Vec3 &b, Qt::KeyboardModifiers modifiers = {}) {
    frame.RouteCommand(kRectangle);
    ClickAt(a);
    ClickAt(b, modifiers);
  }

  // From left to right the curves cover x from -20 to -10, -3 to 3 and 12 to 18. Tests rely on the
  // order in which they are added.
  MGraphic *line = AddCurve(Polyline({{-20, 0, 0}, {-10, 0, 0}}));
  MGraphic *circle = AddCurve(Circle({}, 3));
  MGraphic *square = AddCurve(Rectangle({12, -3, 0}, {18, 3, 0}));
};

TEST_F(Selecting, ClicksReplaceAndCtrlTogglesInTheirOrder) {
  const QImage before = Look();
  ClickAt(kOnLine);
  ClickAt(kOnSquare);
  ClickAt(kOnCircle, Qt::ControlModifier);
  // With Ctrl a click on nothing keeps the selection; without it, as below, it empties it.
  ClickAt(kNowhere, Qt::ControlModifier);
  // In the order of the clicks, not of creation.
  EXPECT_THAT(Selected(), ElementsAre(square, circle));
  EXPECT_NE(Look(), before);
  ClickAt(kOnSquare, Qt::ControlModifier);
  EXPECT_THAT(Selected(), ElementsAre(circle));
  ClickAt(kNowhere);
  EXPECT_THAT(Selected(), IsEmpty());
  EXPECT_EQ(Look(), before);
}

TEST_F(Selecting, RectangleAndPolygonServeOnce) {
  // Reaches from x = -22 to 15 and so cuts the square, which ends at 18. Only what lies wholly
  // inside is taken.
  SpanRectangle({15, 5, 0}, {-22, -5, 0});
  EXPECT_THAT(Selected(), ElementsAre(line, circle));
  // Holds the circle and the square. Ctrl toggles both: the circle goes, the square comes, the
  // line stays.
  SpanRectangle({-5, 5, 0}, {20, -5, 0}, Qt::ControlModifier);
  EXPECT_THAT(Selected(), ElementsAre(line, square));
  EXPECT_TRUE(Selects());

  frame.RouteCommand(kPolygon);
  for (const Vec3 &corner : {Vec3{-6, -6, 0}, {6, -6, 0}, {6, 6, 0}}) ClickAt(corner);
  // Gives the fourth corner and ends the polygon. The triangle of the first three would cut
  // through the middle of the circle.
  RightClickAt({-6, 6, 0});
  EXPECT_THAT(Selected(), ElementsAre(circle));
  EXPECT_TRUE(Selects());
}

TEST_F(Selecting, AFigureThatIsGivenUpLeavesNoTrace) {
  const QImage before = Look();
  for (const int figure : {kRectangle, kPolygon}) {
    frame.RouteCommand(figure);
    ClickAt({-22, -5, 0});
    Hover({400, 50});
    // The band must really have been drawn, or the comparison after Escape would prove nothing.
    EXPECT_GT(CountDifferences(Look("band" + QString::number(figure)), before), 300);
    Escape();
    EXPECT_EQ(Look(), before);
    EXPECT_TRUE(Selects());
  }
}

TEST_F(Selecting, FiltersHoldForEveryWayToSelect) {
  CSelectionMan &selection = interaction.selectionMan;
  // These flags let the line and the circle through but not the square. A click on the square then
  // empties the selection like a click on nothing.
  selection.typeFlags = {false, true, false, false, true, false};
  frame.RouteCommand(kAll);
  EXPECT_THAT(Selected(), ElementsAre(line, circle));
  ClickAt(kOnSquare);
  EXPECT_THAT(Selected(), IsEmpty());

  circle->color = square->color = bs_ColorToRgb(bs_PaletteColor(5));
  // Their own colour counts only when that of the layer is not used.
  circle->useLayerColor = square->useLayerColor = false;
  selection.colorFilter.emplace().set(5);
  // All three lie inside. The types leave the line and the circle, the colour leaves the circle
  // and the square, so only the circle passes both.
  SpanRectangle({-22, -5, 0}, {22, 5, 0});
  EXPECT_THAT(Selected(), ElementsAre(circle));
  frame.RouteCommand(kNone);
  selection.typeFlags.fill(false);
  ClickAt(kOnCircle);
  EXPECT_THAT(Selected(), IsEmpty());
}

TEST_F(Selecting, AmongSeveralObjectsTheListDecides) {
  const auto slab = [&](double z) {
    return &doc.database.AddObject(doc.database.CreateSurface(MeshOf(BoxSoup({{-5, -5, z}, {5, 5, z + 1}}))));
  };
  // One slab below the circle and one above it, so a click on the circle meets three objects.
  MGraphic *lower = slab(-4), *upper = slab(30);
  const auto choose = [&](const std::vector<Qt::Key> &keys) {
    // Queued before the click, which doesn't return until the list is closed.
    QTimer::singleShot(0, [&] {
      QWidget *dialog = QApplication::activeModalWidget();
      EXPECT_THAT(Selected(), testing::Contains(circle));
      for (const Qt::Key key : keys)
        QApplication::postEvent(dialog->focusWidget(), new QKeyEvent(QEvent::KeyPress, key, {}));
      if (keys.empty()) dialog->close();
    });
    ClickAt(kOnCircle);
    return Selected();
  };
  EXPECT_THAT(choose({Qt::Key_Down, Qt::Key_Return}), ElementsAre(upper));
  // Escape and closing the list differ: here the upper slab is selected afterwards, in the next
  // case nothing.
  EXPECT_THAT(choose({Qt::Key_Down, Qt::Key_Escape}), ElementsAre(upper));
  EXPECT_THAT(choose({}), IsEmpty());
  EXPECT_THAT(choose({Qt::Key_End, Qt::Key_Return}), ElementsAre(lower));
}

TEST_F(Selecting, TheRegionPickerTakesOnlyCurvesAndStays) {
  // Lies inside the first rectangle too, but is no curve.
  doc.database.AddObject(doc.database.CreateSurface(MeshOf(BoxSoup({{-4, -4, 0}, {4, 4, 1}}))));
  Start<RegionListPicker>(PickFigure::Rectangle);
  for (const Vec3 &corner : {Vec3{-6, -6, 0}, {6, 6, 0}}) ClickAt(corner);
  EXPECT_THAT(Selected(), ElementsAre(circle));
  // No new start is needed, and the second rectangle replaces what the first one took.
  for (const Vec3 &corner : {Vec3{10, -6, 0}, {20, 6, 0}}) ClickAt(corner);
  EXPECT_THAT(Selected(), ElementsAre(square));
  Escape();
  EXPECT_TRUE(Selects());
}

using Editing = Selecting;

TEST_F(Editing, CutPicksWhenNothingIsSelectedAndPasteIsUndoneAlone) {
  frame.RouteCommand(kCut);
  // Clicks add up here without Ctrl, and the second one on the line takes it out again. So only
  // the circle and the square are cut.
  for (const Vec3 &point : {kOnLine, kOnCircle, kOnSquare, kOnLine}) ClickAt(point);
  RightClickAt(kNowhere);
  EXPECT_THAT(doc.database.GetObjects(kAllCurves), ElementsAre(line));
  EXPECT_TRUE(History().endsWith("Cut :: Command terminated\nSelect geometry"));
  // The line and two pasted curves make three: Undo took back the second paste only.
  for (const int id : {kPaste, kPaste, kUndo}) frame.RouteCommand(id);
  EXPECT_EQ(doc.GetCurveCount(), 3);
  // The first paste and the cut.
  for (const int id : {kUndo, kUndo}) frame.RouteCommand(id);
  EXPECT_THAT(doc.database.GetObjects(kAllCurves), ElementsAre(line, circle, square));
  EXPECT_FALSE(frame.RouteCommand(kUndo));

  ClickAt(kOnLine);
  frame.RouteCommand(kCopy);
  // Copying changes no curve and keeps what can be redone; the paste that follows discards it.
  EXPECT_TRUE(interaction.history.CanRedo());
  frame.RouteCommand(kPaste);
  EXPECT_EQ(doc.GetCurveCount(), 4);
  EXPECT_THAT(Selected(), IsEmpty());
  EXPECT_FALSE(frame.RouteCommand(kRedo));
}

TEST_F(Editing, EscapeEndsACommandInTheMiddleOfItsPick) {
  frame.RouteCommand(kCut);
  ClickAt(kOnLine);
  Escape();
  EXPECT_TRUE(Selects());
  EXPECT_THAT(Selected(), IsEmpty());
  EXPECT_EQ(doc.GetCurveCount(), 3);
}

TEST_F(Editing, ARegionIsDeletedOnlyWithConsentAndARefusalMovesNothing) {
  MopRecord &op = doc.AddOperation(CutThrough("Slot", AddTool("flat:6", doc), {{}, {1, 0, 0}}, {circle->GetTrace()}));
  frame.RouteCommand(kAll);
  application.answers = {Answer::No};
  Press(Qt::Key_Delete);
  // The line and the square are gone. The circle is a region of the operation, and the answer was
  // No.
  EXPECT_THAT(doc.database.GetObjects(kAllCurves), ElementsAre(circle));

  frame.RouteCommand(kUndo);
  // Now the square is a region too, so redoing its deletion has to ask.
  mop_SetRegions(op, {circle->GetTrace(), square->GetTrace()});
  application.answers = {Answer::No, Answer::Yes};
  // The No stops the whole step: the line stays as well, and nothing is added to the undo list.
  // The Yes below lets the same step run and takes the square from the operation.
  EXPECT_FALSE(interaction.history.Redo());
  EXPECT_FALSE(interaction.history.CanUndo());
  EXPECT_EQ(doc.GetCurveCount(), 3);
  EXPECT_TRUE(interaction.history.Redo());
  EXPECT_THAT(op.regions->traces, ElementsAre(circle->GetTrace()));
  // One question for the deletion and one for each Redo.
  EXPECT_EQ(application.TakeMessages().size(), 3);
}

TEST_F(Editing, NoCommandChangesWhatIsHidden) {
  frame.RouteCommand(kAll);
  // The curves are selected already, yet in this mode Delete must leave them alone.
  doc.stockMode.Enter();
  Press(Qt::Key_Delete);
  EXPECT_EQ(doc.GetCurveCount(), 3);
  doc.stockMode.Leave();
  frame.RouteCommand(kAll);
  doc.settings.hideRegions = true;
  frame.RouteCommand(kCut);
  // Cut didn't take the hidden selection but still waits for a pick.
  EXPECT_TRUE(interaction.GetRunningCommand());
  EXPECT_EQ(doc.GetCurveCount(), 3);
}

// Replaces a curve by the line from its start to a point.
struct RedrawCmd : InteractiveCommand {
  explicit RedrawCmd(PickMode pickMode) : mode(pickMode) {}
  void Begin() override {
    SetSteps({PickStep(mode, kKindCurve, {0, "Pick curve"}, {0, "Invalid curve"}), PointStep({0, "Pick end"})});
  }
  bool Execute() override {
    // Must be filled before the next statement, which reads the start of the old curve.
    removedObjects = GetPickedObjects();
    newObjects.push_back(
        part.database.CreateCurve(Polyline({trace_FirstPosition(*removedObjects[0]->GetTrace()), points[0]})));
    // Makes an operation that used the old curve use the new one.
    Finish(Relink::Yes);
    return true;
  }
  const PickMode mode;
};

TEST_F(Editing, ACommandPicksInEveryWayStepsBackAndHandsItsCurveToTheOperation) {
  MopRecord &op = doc.AddOperation(CutThrough("Slot", AddTool("flat:6", doc), {{}, {1, 0, 0}}, {}));
  // The single pick first clicks beside everything. That gives the error checked at the end, and
  // the command goes on asking.
  const std::pair<PickMode, std::vector<Vec3>> kPicks[] = {{PickMode::Single, {kNowhere, kOnCircle}},
                                                           {PickMode::Rectangle, {{-6, -6, 0}, {6, 6, 0}}},
                                                           {PickMode::Polygon, {{-6, -6, 0}, {6, -6, 0}, {6, 6, 0}}}};
  for (const auto &[mode, clicks] : kPicks) {
    mop_SetRegions(op, {circle->GetTrace()});
    Start<RedrawCmd>(mode);
    // In the first round Undo goes back from the point to the pick, so the curve is picked again
    // in the second.
    for (const bool stepBack : {true, false}) {
      for (const Vec3 &click : clicks) ClickAt(click);
      if (mode == PickMode::Polygon) RightClickAt({-6, 6, 0});
      EXPECT_THAT(Selected(), ElementsAre(circle));
      if (stepBack) frame.RouteCommand(kUndo);
    }
    Enter("7,8,9");
    // The circle starts at (3, 0, 0), and the new line runs from there to the point typed.
    EXPECT_THAT(Positions(*op.regions->traces.at(0)), ElementsAre(Vec3{3, 0, 0}, Vec3{7, 8, 9}));
    frame.RouteCommand(kUndo);
    EXPECT_THAT(doc.database.GetObjects(kAllCurves), ElementsAre(line, circle, square));
    EXPECT_THAT(op.regions->traces, ElementsAre(circle->GetTrace()));
    // The step back inside the command has left no entry of its own.
    EXPECT_FALSE(interaction.history.CanUndo());
  }
  EXPECT_TRUE(History().contains("ERROR :Invalid curve : Pick curve"));
}

// Notes how its pick has ended.
struct PickingPage : CPropertyPage {
  PickingPage() : CPropertyPage("Page") {}
  Dialog Describe() override { return {}; }
  void OnPickFinished(bool picked, Vec3 point) override {
    picker.reset();
    // A pick that was given up also clears the point of an earlier one.
    outcome = picked ? std::optional(point) : std::nullopt;
  }
  std::unique_ptr<PointPicker> picker;
  std::optional<Vec3> outcome;
};

TEST_F(Selecting, ASheetGetsTheSnappedPointOrAnObjectAndItsCommandGoesOn) {
  frame.RouteCommand(kCut);
  auto *sheet = new CPickPropertySheet("Sheet");
  PickingPage &page = sheet->MakePage<PickingPage>();
  sheet->Create();
  const auto beginPick = [&](std::unique_ptr<PointPicker> picker) {
    // Goes to the page first, because OnPickFinished releases it there.
    page.picker = std::move(picker);
    sheet->HideForPick();
  };
  beginPick(frame.makePointPicker(*sheet));
  // Other commands are refused while the sheet waits for its pick.
  EXPECT_FALSE(frame.RouteCommand(kAll));
  ClickAt({12.4, 3.3, 0});
  // Snapped to the nearby corner of the square.
  EXPECT_TRUE(IsNear(page.outcome.value(), {12, 3, 0}));
  beginPick(frame.makePointPicker(*sheet));
  Escape();
  EXPECT_FALSE(page.outcome || frame.pickLock);

  const MGraphic *taken = nullptr;
  beginPick(MakeDialogObjectPicker(*sheet, [&](MGraphic &object) { taken = &object; }));
  ClickAt(kOnCircle);
  EXPECT_EQ(taken, circle);
  // Cut, which was running before the sheet opened, has the mouse again.
  EXPECT_EQ(frame.GetMouseHandler()->GetKind(), HandlerKind::Command);
}

// Four moves along x from -20 to 20, in a frame that stands at y = 5.
class PickingMotions : public testing::Test, protected PickRig {
 protected:
  PickingMotions() {
    cls_CreateEmptyToolpath(toolpath);
    toolpath->msys.origin = {0, 5, 0};
    for (const double x : {-20, -10, 0, 10, 20}) cls_AddLinkGoto(FeedClass::Cut, {x, 0, 0}, *toolpath);
  }

  // Clicks and highlight are in the coordinates of the view, where the path lies at y = 5. The
  // picked points are in those of the toolpath, where it lies at y = 0.
  void ExpectPiece(PickFigure figure, const std::vector<Vec3> &clicks, double fromX, double toX) {
    Start<ToolpathPicker>(figure, *toolpath, picked, [this](int record) { shown = record; });
    for (const Vec3 &click : clicks) ClickAt(click);
    if (figure == PickFigure::Polygon) RightClickAt(clicks.back());
    ASSERT_EQ(cls_PickPairs(picked).size(), 1);
    EXPECT_TRUE(IsNear(picked.front().point, {fromX, 0, 0}, 0.01));
    EXPECT_TRUE(IsNear(picked.back().point, {toX, 0, 0}, 0.01));
    EXPECT_TRUE(IsNear(view.toolpathHighlight.GetPieces().at(0).front(), {fromX, 5, 0}, 0.01));
    EXPECT_TRUE(Selects());
  }

  Owned<ClsToolpath> toolpath;
  ClsPickRing picked;
  int shown = -1;
};

TEST_F(PickingMotions, EachOfTheFivePickersFindsItsPiece) {
  ExpectPiece(PickFigure::Point, {{-4, 9, 0}}, -10, 0);
  // The number passed to the callback counts the records from 0 and means the first one picked.
  EXPECT_EQ(&*std::next(toolpath->records.begin(), shown), picked.front().record);
  // Two points take whole moves: -15 lies in the move from -20 to -10, and 5 in that from 0 to 10.
  ExpectPiece(PickFigure::TwoPoints, {{-15, 5, 0}, {5, 5, 0}}, -20, 10);
  // Clicked against the direction of the path, but the piece still runs along it.
  ExpectPiece(PickFigure::TwoPoints, {{15, 5, 0}, {-5, 5, 0}}, -10, 20);
  // Areas cut within a move, here at the sides x = -7 and x = 13.
  ExpectPiece(PickFigure::Rectangle, {{13, 8, 0}, {-7, 2, 0}}, -7, 13);
  // The radius is 5 and the path passes 3 below the centre, so it is inside for 4 to either side
  // of x = 2.
  ExpectPiece(PickFigure::Circle, {{2, 8, 0}, {2, 13, 0}}, -2, 6);
  // The triangle is 16 wide at y = 0 and ends at y = 10, so at y = 5 it is 8 wide.
  ExpectPiece(PickFigure::Polygon, {{-8, 0, 0}, {8, 0, 0}, {0, 10, 0}}, -4, 4);
}

TEST_F(PickingMotions, ThePickerLeavesBeforeItsToolpathChanges) {
  Start<ToolpathPicker>(PickFigure::TwoPoints, *toolpath, picked, [](int) {});
  // The first of two points, so the picker is still at work when the change is announced. It holds
  // a reference to the toolpath and has to let go before that.
  ClickAt({});
  doc.UpdateAllViews(HintToolpathEditBegins);
  EXPECT_TRUE(Selects());
}

}  // namespace
