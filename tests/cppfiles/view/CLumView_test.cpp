/*
 * Drives a document and its view with command numbers, update hints and mouse events, and judges
 * the result mainly by the pixels that come out. Many tests keep a picture, change something and
 * count the pixels that differ, or ask for the very same picture once the change is undone. Others
 * read the colour at a point of the part, or the point that a mouse handler received. Each test
 * has a ViewRig of its own, so nothing passes from one to the next. A display setting written
 * straight into the document between two pictures needs Invalidate or an update to follow.
 */
#include <set>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "cppfiles/document/ImageSnapshot.h"
#include "cppfiles/view/ViewRig.h"
#include "cppfiles/view/input/ViewInput.h"
#include "support/check.h"

namespace {

constexpr int kEscape = 32880, kZoomIn = 32774, kZoomOut = 32775, kTop = 32786, kFront = 32787, kIso = 32789;
constexpr int kSimulate = 62021, kStep = 61463, kPause = 61464, kRewind = 61466;
constexpr BoundingBox kBlock{{0, 0, 0}, {100, 60, 20}};

// The ball's centre lies on the top face, at height 20, so it is half sunk in the block. The tests
// read the flat top near its rim, clear of the ball.
Soup BallOnBlock() { return BoxSoup(kBlock) + Placed(SphereSoup(18, 2000), {{50, 30, 20}}); }

// No colour passes two of these three tests: orange needs green more than 30 above blue, red needs
// them less than 5 apart, and grey needs all three equal. So (200, 150, 100) is orange and (200,
// 60, 60) is red.
bool IsOrange(QRgb c) { return qRed(c) > qGreen(c) + 30 && qGreen(c) > qBlue(c) + 30; }
bool IsRed(QRgb c) { return qRed(c) > qGreen(c) + 70 && std::abs(qGreen(c) - qBlue(c)) < 5; }
bool IsGrey(QRgb c) { return qRed(c) == qGreen(c) && qGreen(c) == qBlue(c); }

TEST(View, PartLooksTheSameFarAwayAndTiny) {
  ViewRig rig;
  // Only the part is moved and scaled below, so only the part may be in the picture.
  rig.doc.settings.hideGrid = rig.doc.settings.hideAxes = rig.doc.settings.displayShadeWire = true;
  std::optional<QImage> first;
  for (const auto &[scale, away] : {std::pair{1.0, 0.0}, {1.0, 5000.0}, {0.001, 0.0}}) {
    Soup soup = BallOnBlock();
    for (Triangle &triangle : soup) {
      for (Vec3 &corner : triangle) corner = corner * scale + Vec3{away, -away, away};
    }
    rig.doc.database.RemoveObjects(kAllObjects, Force::Yes);
    rig.AddSurface(MeshOf(soup));
    if (!first) first = rig.Look("edges");
    // The first round compares the body with itself. In the others the camera must have adjusted
    // to a body 5000 away or a thousandth of the size. Up to 39 pixels may differ by more than 8.
    EXPECT_LT(CountDifferences(*first, rig.Look(), 8), 40) << scale << ' ' << away;
  }
  // Empty pictures would agree as well. A coloured centre shows that the part was drawn.
  EXPECT_FALSE(IsGrey(first->pixel(first->rect().center())));
}

TEST(View, FlatFacesAreEvenAndEachHasItsOwnShade) {
  ViewRig rig;
  rig.AddSurface(MeshOf(BallOnBlock()));
  const QImage smooth = rig.Look("smooth");
  EXPECT_EQ(rig.ColorAt({3, 3, 20}), rig.ColorAt({95, 30, 20}));
  // One point each on the top, the front at y 0 and the side at x 100. The set drops equal
  // colours, so it only has three entries if the faces can be told apart.
  const std::set<QRgb> shades{rig.ColorAt({95, 30, 20}), rig.ColorAt({50, 0, 10}), rig.ColorAt({100, 30, 10})};
  EXPECT_EQ(shades.size(), 3u);
  rig.doc.settings.displayMode = DisplayMode::Flat;
  rig.view.Invalidate();
  EXPECT_GT(CountDifferences(smooth, rig.Look("flat"), 1), 500);
  ASSERT_TRUE(rig.frame.RouteCommand(32878));
  rig.Look("wireframe");
  EXPECT_TRUE(IsGrey(rig.ColorAt({50, 0, 10})));
}

TEST(View, SelectingAndRubberBandsLeaveNoTrace) {
  ViewRig rig;
  MGraphic &block = rig.AddSurface(MeshOf(BallOnBlock()));
  const ObjectList curves = rig.doc.database.AddTraces(ListOf(Circle({70, 30, 20}, 25)));
  rig.doc.UpdateAllViews(HintCurvesImported);
  const QImage before = rig.Look();
  rig.doc.database.SelectSurfaces({&block});
  rig.doc.UpdateAllViews(HintCurveSelection, rig.doc.database.SelectCurves(curves));
  EXPECT_GT(CountDifferences(before, rig.Look("selected")), 10000);
  rig.doc.database.DeselectAllSurfaces();
  rig.doc.UpdateAllViews(HintCurveSelection, rig.doc.database.DeselectAllCurves());
  EXPECT_EQ(before, rig.Look());

  RubberLine band;
  // Without snapping the band ends exactly where the mouse is, which the pixel count below relies
  // on.
  rig.doc.settings.objectSnaps = 0;
  rig.frame.SetMouseHandler(band);
  rig.Click({240, 0});
  rig.Hover({240, 359});
  const int scale = rig.view.devicePixelRatio();
  // An upright line from row 0 to row 359 is 360 pixels long and one wide. With two device pixels
  // to one it is 720 long and two wide, thus 360 * 2 * 2 = 1440.
  EXPECT_EQ(CountDifferences(before, rig.Look("band"), 127), 360 * scale * scale);
  for (const int command : {kZoomIn, 32779, kZoomOut}) {
    ASSERT_TRUE(rig.frame.RouteCommand(command));
    // The band must still be on the screen after each change of zoom, which makes the screen
    // differ from the picture of the scene alone.
    EXPECT_NE(rig.view.GetScenePicture(), rig.Look());
  }
  rig.frame.RouteCommand(kEscape);
  EXPECT_FALSE(band.IsInstalled());
  // Exactly equal, so the band must be gone and the three zoom commands together must have brought
  // the camera back to where it was.
  EXPECT_EQ(before, rig.Look());
}

TEST(View, HiddenRegionsAreNotSeen) {
  ViewRig rig;
  rig.AddSurface(MeshOf(BallOnBlock()));
  const QImage without = rig.Look();
  rig.doc.settings.dispCurveArrow = true;
  rig.doc.database.SelectCurves(rig.doc.database.AddTraces(ListOf(Circle({70, 30, 20}, 25))));
  rig.doc.UpdateAllViews(HintCurvesImported);
  EXPECT_GT(CountDifferences(without, rig.Look("regions")), 100);
  ASSERT_TRUE(rig.frame.RouteCommand(32872));
  EXPECT_EQ(rig.Look(), without);
  // The hidden regions come back as soon as curves are reported as imported.
  rig.doc.UpdateAllViews(HintCurvesImported);
  EXPECT_NE(rig.Look(), without);
}

TEST(View, TemporaryDrawingLastsUntilTheNextRepaint) {
  ViewRig rig;
  const QImage before = rig.Look();
  // The ends are so far out that the line crosses the whole view, hence at least 360 changed
  // pixels below.
  display_DrawTempLine(DisplayColor::Magenta, {-1e12, 2e11, 3}, {1e12, -2e11, 3});
  display_DrawTempPoint(DisplayColor{0}, {4, 4, 0});
  rig.application.processEvents();
  EXPECT_EQ(rig.ColorAt({4, 4, 0}), qRgb(255, 0, 0));
  EXPECT_GE(CountDifferences(before, rig.Look()), 360);
  rig.doc.UpdateAllViews(HintRepaint);
  EXPECT_EQ(before, rig.Look());
}

TEST(View, SnapsToGridOrthoOriginAndToolpath) {
  ViewRig rig;
  rig.doc.SetCurrentOperation(
      &rig.doc.AddOperation(CutThrough("Slot", AddTool("flat:6", rig.doc), {{14, 13, -2}, {64, 33, -2}})));
  rig.doc.csysMan.AddCsys({.name = "Side", .frame = {{44, 5, 7}}});
  rig.frame.RouteCommand(kTop);
  RubberLine band;
  band.start = Vec3{30, 20, 0};
  rig.frame.SetMouseHandler(band);
  // A snapped point must be exact, while 0.3 is allowed where the mouse itself decides. On the
  // grid (33, 24) becomes (30, 20), but close to the start of the slot the toolpath wins over the
  // grid. The origin of "Side" catches the mouse from 0.3 away in x and y, but not from 2 away.
  // For ortho, 20 across outweighs 4 up from the band's start, so y stays 20.
  const struct {
    int modes, objects;
    Vec3 mouse, snapped;
    double tolerance = 1e-9;
  } cases[] = {{0, 0, {33, 24, 0}, {33, 24, 0}, 0.3},
               {kSnapToGrid, kSnapEnd, {33, 24, 0}, {30, 20, 0}},
               {kSnapToGrid, kSnapEnd, {15, 14, 0}, {14, 13, 30}},
               {kSnapToGrid | kSnapToOrigins, 0, {44.3, 5.3, 0}, {44, 5, 7}},
               {kSnapToOrigins, 0, {46, 5, 0}, {46, 5, 0}, 0.3},
               {kSnapOrtho, 0, {50, 24, 0}, {50, 20, 0}, 0.3}};
  for (const auto &c : cases) {
    rig.doc.settings.snapModes = c.modes;
    rig.doc.settings.objectSnaps = c.objects;
    // The first two cases have the same mouse position. Going to the corner first makes each of
    // them a real move under its own settings.
    rig.Hover({0, 0});
    rig.Hover(rig.view.WindowToViewPoint(c.mouse));
    EXPECT_TRUE(IsNear(band.end, c.snapped, c.tolerance)) << c.mouse;
  }
}

// Where the mouse is nearer to the toolpath than to a corner, the corner only wins within 7.5 pixels, and not after
// drilling: else nobody could measure between small holes.
TEST(View, SnapsToTheCornerBesideTheToolpath) {
  ViewRig rig;
  rig.AddSurface(MeshOf(BoxSoup({{}, {40, 30, 10}})));
  rig.doc.SetCurrentOperation(
      &rig.doc.AddOperation(CutThrough("Edge", AddTool("flat:6", rig.doc), {{-3, -3, -2}, {-3, 33, -2}})));
  rig.frame.RouteCommand(kTop);
  RubberLine band;
  rig.frame.SetMouseHandler(band);
  rig.doc.settings.objectSnaps = kSnapEnd;
  const double pixel = rig.view.GetCamera().WorldLengthOfPixels(1);
  for (const double away : {2, 6, 9, 12}) {
    const Vec3 corner{0, 0, 10}, mouse{-away * pixel, 0, 0};
    // Shifts the toolpath so that its start at (-3, -3) falls exactly on the mouse, since -3 + 3
    // cancels out. The toolpath is thus always nearer than the corner.
    rig.doc.GetCurrentOperation()->toolpath->msys.origin = Vec3{3, 3, 0} + mouse;
    // Without the hole first, because it stays once it is set. It is taken away again before the
    // next distance.
    for (const bool drills : {false, true}) {
      if (drills) rig.doc.GetCurrentOperation()->hole.emplace();
      rig.Hover({0, 0});
      rig.Hover(rig.view.WindowToViewPoint(mouse));
      EXPECT_EQ(IsNear(band.end, corner, 1e-9), away < 7.5 && !drills) << away;
    }
    rig.doc.GetCurrentOperation()->hole.reset();
  }
}

struct HeightPicker : RubberLine {
  bool TakesHeights() const override { return true; }
};

// On a step from 0 down to -10, with a line inside it and a toolpath beside it.
TEST(View, AHeightIsThatOfTheEdgeOrFaceUnderTheMouse) {
  ViewRig rig;
  rig.AddSurface(MeshOf(BoxSoup({{0, 0, -10}, {30, 40, 0}}) + BoxSoup({{30, 0, -20}, {60, 40, -10}})));
  rig.doc.database.AddObject(rig.doc.database.CreateCurve(Polyline({{45, 20, -15}, {45, 30, -15}})));
  rig.doc.SetCurrentOperation(
      &rig.doc.AddOperation(CutThrough("Edge", AddTool("flat:6", rig.doc), {{70, 0, -2}, {70, 20, -2}})));
  rig.frame.RouteCommand(kTop);
  rig.doc.settings.objectSnaps = kSnapEnd;
  // No body, line or toolpath here has this height, so -33 can only have come from the grid.
  rig.doc.planeMan.grid.frame.origin.z = -33;
  HeightPicker band;
  rig.frame.SetMouseHandler(band);
  const double pixel = rig.view.GetCamera().WorldLengthOfPixels(1);
  // Three pixels past the step its upper edge still counts and gives 0, eight pixels past it no
  // longer does. At (45, 20) the shaded face at -10 covers the line, which gives its -15 only when
  // shading is off. At the toolpath's end, beside the boxes, the height is the grid's: a toolpath
  // gives none.
  const struct {
    bool shaded;
    Vec3 mouse;
    double height;
  } cases[] = {{true, {10, 20, 0}, 0},
               {true, {50, 10, 0}, -10},
               {true, {30 + 3 * pixel, 0, 0}, 0},
               {true, {30 + 8 * pixel, 3 * pixel, 0}, -10},
               {true, {45, 20, 0}, -10},
               {false, {45, 20, 0}, -15},
               {true, {70, 20, 0}, -33}};
  for (const auto &c : cases) {
    rig.doc.settings.shadingMode = c.shaded;
    rig.Hover({0, 0});
    rig.Hover(rig.view.WindowToViewPoint(c.mouse));
    EXPECT_NEAR(band.end.z, c.height, 1e-9) << c.mouse;
  }
}

class Simulating : public testing::TestWithParam<CutSimKind> {
 protected:
  Simulating() {
    doc.settings.simulationSpeedMax = 1;
    SetBoxStock(kBlock, doc);
    ToolEntry *tool = AddTool("flat:12", doc);
    tool->holder = {30, 25};
    Tool_RebuildHolder(*tool);
    first = &doc.AddOperation(CutThrough("First", tool, {{15, 15, 15}, {50, 15, 15}, {85, 15, 15}}));
    second = &doc.AddOperation(CutThrough("Second", tool, {{15, 45, 12}, {85, 45, 12}}));
    // With no current operation the stock starts out whole, which the first check of Cuts relies
    // on.
    doc.SetCurrentOperation(nullptr);
    doc.stockMode.Enter();
    rig.frame.RouteCommand(kTop);
  }
  // Whether the stock shows cut at the start and the end of the first slot, and in the second.
  std::string Cuts() {
    std::string cuts;
    // These points lie on the uncut top at 20. The slots go down to 15 and 12, and their floors
    // are not orange. It only works seen from above, so a test that turns the view must go back to
    // the top first.
    for (const Vec3 &at : {Vec3{15, 15, 20}, {85, 15, 20}, {50, 45, 20}}) cuts += IsOrange(rig.ColorAt(at)) ? '.' : 'x';
    return cuts;
  }

  // Must stay before `doc`, which refers into it and is initialised in this order.
  ViewRig rig{{480, 360}, GetParam()};
  CLumDoc &doc = rig.doc;
  MopRecord *first, *second;
};

// Turns the view and presses Pause at the third move.
struct Onlooker : PartView {
  explicit Onlooker(ViewRig &of) : PartView(of.doc), rig(of) {}
  // Runs inside the simulation's own repaint, so both commands arrive while
  // RouteCommand(kSimulate) is still at work. `done` is only true if both were accepted.
  void OnUpdate(const Update &update) override {
    if (update.hint != HintSimulationRepaint) return;
    if (update.Object(HintSimulationRepaint) == 3)
      done = rig.frame.RouteCommand(kIso) && rig.frame.RouteCommand(kPause);
  }
  ViewRig &rig;
  bool done = false;
};

TEST_P(Simulating, ShowsTheStockBeingCutAndAfterEachOperation) {
  EXPECT_EQ(Cuts(), "...");
  for (int move = 0; move < 2; ++move) ASSERT_TRUE(rig.frame.RouteCommand(kStep));
  EXPECT_EQ(Cuts(), "x..");
  const Vec3 tip = doc.simulation.GetStepper()->current.position;
  rig.frame.RouteCommand(kFront);
  // The tip is at 15, so 8 above it is 23, over the block's top at 20, where the tool is seen from
  // the front with nothing before it.
  EXPECT_TRUE(IsRed(rig.ColorAt(tip + Vec3{0, 0, 8})));
  rig.frame.RouteCommand(kTop);
  rig.frame.RouteCommand(kSimulate);
  EXPECT_EQ(Cuts(), "xxx");
  doc.SetCurrentOperation(first);
  EXPECT_EQ(Cuts(), "xx.");
  doc.SetCurrentOperation(second);
  EXPECT_EQ(Cuts(), "xxx");
  rig.frame.RouteCommand(kRewind);
  EXPECT_EQ(Cuts(), "...");
  EXPECT_EQ(rig.application.TakeMessages(), Texts{});
}

TEST_P(Simulating, TurnsAndPausesMeanwhile) {
  std::vector<Vec3> points;
  // 250 short moves, from x 15 to 139.5, so that plenty are left when Onlooker pauses at the
  // third.
  for (int i = 0; i < 250; ++i) points.push_back({15 + 0.5 * i, 30, 10});
  doc.SetCurrentOperation(&doc.AddOperation(CutThrough("Long", first->tool, points)));
  doc.settings.simulationSpeedMax = 6;
  Onlooker onlooker(rig);
  rig.frame.RouteCommand(kSimulate);
  EXPECT_TRUE(onlooker.done);
  ASSERT_TRUE(doc.simulation.GetStepper());
  // From the top this would be 1. A smaller value shows that the turn made during the run took
  // effect.
  EXPECT_LT(rig.view.GetCamera().GetNormal().z, 0.6);
  rig.frame.RouteCommand(kZoomOut);
  doc.settings.hideToolpath = false;
  std::vector<QImage> pictures;
  for (const int mode : {0, 1, 2, 3}) {
    doc.settings.toolDisplayMode = ToolDisplayMode(mode);
    doc.settings.stockTransparency = mode == 2 ? 8 : 16;
    doc.UpdateAllViews(HintRepaint);
    const QImage picture = rig.Look(QString("tool%1-%2").arg(int(GetParam())).arg(mode));
    // Each mode is compared with all modes before it, so no two may look alike.
    for (const QImage &other : pictures) EXPECT_GT(CountDifferences(picture, other, 20), 500) << mode;
    pictures.push_back(picture);
  }
}

INSTANTIATE_TEST_SUITE_P(View, Simulating, testing::Values(CutSimKind::HeightMap, CutSimKind::Kit));

TEST(View, WhatTheHolderHasHitIsRed) {
  ViewRig rig;
  SetBoxStock(kBlock, rig.doc);
  ToolEntry *tool = AddTool("flat:12", rig.doc);
  tool->holder = {30, 25};
  Tool_RebuildHolder(*tool);
  // Puts the tip so low that the upper end of the tool's length passes at 15, below the block's
  // top at 20, and the holder has to go through the block.
  const double z = 15 - Tool_Record(*tool).totalLength;
  rig.doc.AddOperation(CutThrough("Deep", tool, {{-20, 30, z}, {50, 30, z}}));
  rig.doc.stockMode.Enter();
  rig.frame.RouteCommand(kSimulate);
  rig.view.Fit();
  rig.Look("clash");
  // This point is 10 beside the path, farther than the cutter reaches but not the holder. The next
  // one is 30 beyond the path's end and must keep its colour.
  EXPECT_TRUE(IsRed(rig.ColorAt({25, 40, 15})));
  EXPECT_TRUE(IsOrange(rig.ColorAt({80, 40, 20})));
}

TEST(View, WhatDialogsShowComesAndGoes) {
  ViewRig rig;
  CLumDoc &doc = rig.doc;
  MopRecord &op =
      doc.AddOperation(CutThrough("Slot", AddTool("flat:6", doc), {{10, 10, 25}, {90, 10, 25}, {90, 50, 25}}));
  doc.SetCurrentOperation(&op);
  SetBoxStock({{-5, -5, 0}, {105, 65, 24}}, doc);
  rig.AddSurface(MeshOf(BoxSoup(kBlock)));
  doc.machine.kind = MachineKind::FiveAxis;
  doc.UpdateAllViews(HintGridAccepted);
  const QImage before = rig.Look();
  ClsPickRing picked;
  for (ClsRecord &record : op.toolpath->records) {
    if (record.IsPosition() && record.position().y == 10 && record.position().z == 25) {
      // The first pick is moved 20 along x, to (30, 10, 25), and the second 20 along y, to (90,
      // 30, 25). The highlight must run between them round the corner at (90, 10, 25).
      cls_AppendPickEntry(record, record.position() + (picked.empty() ? kAxisX : kAxisY) * 20, picked);
    }
  }
  rig.view.toolpathHighlight.Show(op.toolpath.get(), picked);
  EXPECT_EQ(rig.view.toolpathHighlight.GetPieces().at(0),
            (std::vector<Vec3>{{30, 10, 25}, {90, 10, 25}, {90, 30, 25}}));
  QImage last = before;
  // Compares with the picture of the previous call and then keeps the new one, so each call must
  // find a change of its own. The flags below stay on meanwhile.
  const auto changes = [&] {
    rig.view.Invalidate();
    const QImage former = std::exchange(last, rig.Look("dialogs"));
    return CountDifferences(former, last, 10) > 20;
  };
  EXPECT_TRUE(changes());
  for (bool *flag : {&rig.view.lightMarker, &doc.viewExtras.liveEdit, &doc.viewExtras.locatePartOpen}) {
    *flag = true;
    EXPECT_TRUE(changes());
  }
  doc.UpdateAllViews(HintGridElevation, {GridElevation::Source::Stock, GridElevation::Level::Middle});
  // Half of the stock's 0 to 24. The block's middle would be 10.
  EXPECT_EQ(doc.GetConstructionPlane().origin.z, 12);
  EXPECT_TRUE(changes());

  rig.view.lightMarker = false;
  doc.viewExtras = {};
  doc.UpdateAllViews(HintErasePreview);
  doc.UpdateAllViews(HintGridCancelled);
  // The toolpath highlight is not cleared by name above, so the updates have to remove it as well.
  EXPECT_EQ(rig.Look(), before);
}

TEST(View, ATurnOfTheTableIsPreviewedWithTheAxesThatItLeaves) {
  ViewRig rig;
  CLumDoc &doc = rig.doc;
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    doc.machine.primaryCentre = random.Point(50);
    doc.machine.primaryAxis = random.Direction();
    Owned<MopRecord> turn = RotateTable(random.Real(-360, 360));
    turn->rotation->direction = random.Chance();
    doc.UpdateAllViews(HintPreviewRotation, &*turn->rotation);
    // A copy, taken before the operation is added. The real turn must then lead to the same frame
    // as its preview. Earlier turns stay in the part, so later trials start from a table already
    // turned.
    const CoordFrame preview = doc.csysMan.GetMcs().frame;
    doc.SetCurrentOperation(&doc.AddOperation(std::move(turn)));
    const Vec3 point = random.Point(50);
    EXPECT_TRUE(IsNear(ToWorld(preview, point), ToWorld(doc.csysMan.GetMcs().frame, point)));
  }
}

TEST(View, NothingIsClippedInDepth) {
  ViewRig rig;
  rig.doc.settings.hideGrid = true;
  rig.AddSurface(MeshOf(BoxSoup({{}, {10, 10, 1}})));
  rig.frame.RouteCommand(kTop);
  rig.doc.SetCurrentOperation(&rig.doc.AddOperation(CutThrough("Far", AddTool("flat:2", rig.doc), {{5, 5, 0}})));
  rig.doc.settings.toolColor = {255, 0, 0};
  rig.doc.UpdateAllViews(HintToolMarker, ToolMarkerPose{{8, 8, 9000}, {}});
  // Half a unit beside the tool's axis, so the tool covers it from above although it is 9000 up.
  EXPECT_TRUE(IsRed(rig.ColorAt({8.5, 8, 0})));
  rig.doc.UpdateAllViews(HintToolMarkerOff);
  EXPECT_FALSE(IsRed(rig.ColorAt({8.5, 8, 0})));
}

TEST(View, ThePreviewIsTheSceneTheRightWayUp) {
  ViewRig rig;
  ViewSnapshot snapshot;
  rig.doc.UpdateAllViews(HintCaptureView, &snapshot);
  EXPECT_EQ(snapshot.camera.bytes.size(), std::size_t{StoredCamera::kBytes});
  CImageSnapshot image;
  InputFile whole(snapshot.jpeg), cut(snapshot.jpeg.substr(0, snapshot.jpeg.size() / 2));
  ASSERT_TRUE(image.LoadFromFile(whole, PixelFormat::Rgba, ImageType::Jpeg));
  EXPECT_EQ(QSize(image.GetWidth(), image.GetHeight()), rig.Look().size());
  // The background is lighter at the top than at the bottom. Upside down, the 200 and the 100
  // would change places; the 6 leaves room for JPEG losses.
  EXPECT_NEAR(image.Row(0)[0], 200, 6);
  EXPECT_NEAR(image.Row(image.GetHeight() - 1)[0], 100, 6);
  EXPECT_FALSE(image.LoadFromFile(cut, PixelFormat::Rgb, ImageType::Jpeg));
  EXPECT_NE(image.GetMessage(), "");
  // At three bytes a pixel this would be 12,675,000,000 bytes, more than 32 bits can count.
  EXPECT_FALSE(image.Resize(65000, 65000, PixelFormat::Rgb));
}

TEST(View, SurvivesAnySizeZoomAndGrid) {
  ViewRig rig;
  Random random;
  rig.AddSurface(MeshOf(BoxSoup(kBlock)));
  const QImage before = rig.Look();
  for (int i = 0; i < 100; ++i) {
    // Every tenth width is 0, and heights may be 0 too. The events are processed each time so that
    // the view really goes through each size.
    rig.view.setFixedSize(i % 10 ? random.Int(0, 200) : 0, random.Int(0, 200));
    rig.application.processEvents();
  }
  rig.view.setFixedSize(480, 360);
  EXPECT_LT(CountDifferences(before, rig.Look(), 8), 20);
  rig.view.setFixedSize(64, 48);
  for (int i = 0; i < Trials(300); ++i) {
    rig.doc.UpdateAllViews(HintGridSpacing, {random.Magnitude(1e-13, 1e6), random.Magnitude(1e-3, 1e12), 100});
    // The upper bound of 7 must follow the number of commands in the list.
    rig.frame.RouteCommand(std::array{32776, 32777, 32784, 32790, 32842, 32844, 32849, kFront}[random.Int(0, 7)]);
    rig.Mouse(QEvent::MouseButtonPress, {random.Int(0, 63), random.Int(0, 47)}, Qt::LeftButton, Qt::LeftButton);
    // With the button held, the mouse also goes up to 99 pixels outside the view.
    rig.Mouse(QEvent::MouseMove, {random.Int(-99, 99), random.Int(-99, 99)}, Qt::NoButton, Qt::LeftButton);
    rig.Click({random.Int(0, 63), random.Int(0, 47)});
    rig.doc.UpdateAllViews(HintWheel, random.Int(-30000, 30000));
    rig.Look();
    ASSERT_TRUE(IsFinite(rig.view.GetCamera().PointAt({0, 0})));
  }
  rig.frame.RouteCommand(kEscape);
  EXPECT_EQ(rig.view.GetInput().GetMode(), ViewMode::None);
}

}  // namespace
