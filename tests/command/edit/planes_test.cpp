/*
 * Moves and turns the construction plane with each of its commands, by typed lines, by clicks and
 * from the view. A command changes the plane step by step as input arrives, and its whole effect
 * is one entry in the history. Undo inside a running command takes back a step, while undo after
 * its end takes back the entry.
 */
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "support/check.h"

namespace {

constexpr int kOrigin = 33168, kElevation = 33169, kRotate = 33170, kToView = 33171, kThreePoints = 33172;
constexpr int kByObject = 33174, kXAxis = 33187, kNewCsys = 33173, kUndo = 33163, kRedo = 33183;

class Planes : public testing::Test, protected PickRig {
 protected:
  const CoordFrame &Plane() const { return doc.GetConstructionPlane(); }
  void ExpectPlane(const CoordFrame &expected) const {
    EXPECT_TRUE(IsNear(Plane().origin, expected.origin));
    EXPECT_TRUE(IsNear(Plane().axes.x, expected.axes.x));
    EXPECT_TRUE(IsNear(Plane().axes.y, expected.axes.y));
    EXPECT_TRUE(IsNear(Plane().axes.z, expected.axes.z));
  }
};

TEST_F(Planes, TypedLinesMoveAndTurnAPlaneThatIsTilted) {
  // Its x runs along world X, its y along world Z, and its normal along -Y. So "1,2" from the
  // origin 0,0,7 is 1,0,9, and an elevation of 5 leads to y = -5.
  const CoordFrame upright{{0, 0, 7}, {kAxisX, kAxisZ, -kAxisY}};
  const struct {
    int command;
    QStringList lines;
    CoordFrame plane;
  } kCases[] = {{kOrigin, {"4", "1,2"}, {{1, 0, 9}, upright.axes}},
                {kOrigin, {"1,2,3"}, {{1, 2, 3}, upright.axes}},
                {kElevation, {"", "1,2", "5"}, {{0, -5, 7}, upright.axes}},
                {kRotate, {"x", "90", "", ""}, {upright.origin, {kAxisX, -kAxisY, -kAxisZ}}},
                {kRotate, {"", "90", ""}, {upright.origin, {kAxisY, kAxisZ, kAxisX}}},
                {kRotate, {"90", "90", "90"}, {upright.origin, {-kAxisY, -kAxisZ, kAxisX}}},
                {kThreePoints, {"0,0", "0,3", "0,5", "-1,1"}, {upright.origin, {kAxisZ, -kAxisX, -kAxisY}}}};
  // Each turn goes about an axis of the plane as the turns before have left it. Three times 90
  // leads from X, Z, -Y to X, -Y, -Z, then to Z, -Y, X and last to -Y, -Z, X. Among the three
  // points "0,5" is refused, being in line with the first two.
  for (const auto &[command, lines, plane] : kCases) {
    SCOPED_TRACE(lines.join(" ").toStdString());
    doc.GetConstructionGrid().frame = upright;
    doc.settings.hideGrid = true;
    frame.RouteCommand(command);
    for (const QString &line : lines) Enter(line);
    ExpectPlane(plane);
    EXPECT_TRUE(Selects() && !doc.settings.hideGrid);
    frame.RouteCommand(kUndo);
    // Compared exactly, so undo has to restore the plane itself and not calculate it back.
    EXPECT_EQ(Plane(), upright);
    EXPECT_FALSE(interaction.history.CanUndo());
    frame.RouteCommand(kRedo);
    ExpectPlane(plane);
    // Leaves nothing to undo, which the next case relies on when it checks that its command made a
    // single entry.
    frame.RouteCommand(kUndo);
  }
}

TEST_F(Planes, AStepBackTurnsThePlaneBackAndEscapeKeepsWhatWasEntered) {
  frame.RouteCommand(kRotate);
  Enter("90");
  frame.RouteCommand(kUndo);
  EXPECT_EQ(Plane(), CoordFrame{});
  // The only turn has been taken back, so the command ends without an entry. Further down Escape
  // comes after a turn that still stands, and that one is kept.
  Escape();
  EXPECT_FALSE(interaction.history.CanUndo());
  frame.RouteCommand(kRotate);
  Enter("90");
  Escape();
  ExpectPlane({{}, {kAxisX, kAxisZ, -kAxisY}});
  frame.RouteCommand(kUndo);
  EXPECT_EQ(Plane(), CoordFrame{});
}

TEST_F(Planes, APlaneFollowsWhatIsPickedOrSeen) {
  AddCurve(Polyline({{-20, 5, 9}, {-10, 5, 2}}));
  AddSurface(MeshOf({{Vec3{0, 0, 4}, Vec3{10, 0, 4}, Vec3{0, 10, 14}}}));
  frame.RouteCommand(kByObject);
  // There is nothing at this place, so the command goes on waiting for an object.
  ClickAt({-20, -15, 0});
  ClickAt({3, 3, 0});
  // The facet's sides 10,0,0 and 0,10,10 have the cross product 0,-100,100, which is this
  // direction at length 1.
  EXPECT_TRUE(IsNear(Plane().axes.z, Vec3{0, -std::sqrt(0.5), std::sqrt(0.5)}));
  EXPECT_NEAR(Dot(Vec3{10, 0, 4} - Plane().origin, Plane().axes.z), 0, 1e-9);

  doc.GetConstructionGrid().frame = {{1, 2, 3}, {kAxisY, -kAxisX, kAxisZ}};
  for (const bool flip : {false, true}) {
    frame.RouteCommand(kXAxis);
    ClickAt({-15, 5, 0});
    Enter("no");
    // The "no" is not taken as an answer. A 1 turns y and z over and leaves x alone, so the axes
    // stay right-handed.
    Enter(flip ? "1" : "0");
    const double side = flip ? -1 : 1;
    ExpectPlane({{1, 2, 3}, {-kAxisX, -kAxisY * side, kAxisZ * side}});
    EXPECT_TRUE(Selects() && Selected().empty());
    frame.RouteCommand(kUndo);
  }

  frame.RouteCommand(kElevation);
  // Snaps to the line's end at height 2. Only the height is taken over; x and y of the origin
  // stay.
  ClickAt({-10, 5, 0});
  EXPECT_TRUE(IsNear(Plane().origin, {1, 2, 2}));

  view.MoveCamera([](CViewport &camera) { camera.ResetView(StandardView::Front); });
  frame.RouteCommand(kToView);
  ExpectPlane(view.GetCamera().GetFrame());
  EXPECT_TRUE(IsNear(Plane().axes.z, -kAxisY));

  frame.RouteCommand(kNewCsys);
  // A blank name is refused, so the first system in the list is the one named next. That name is
  // typed as UTF-8 and stored with one byte for the umlaut.
  Enter(" ");
  Enter("Bohrtisch \xC3\xA4");
  EXPECT_EQ(doc.csysMan.GetCsysAt(0)->name, "Bohrtisch \xE4");
  EXPECT_EQ(doc.csysMan.GetCsysAt(0)->frame, Plane());
}

TEST_F(Planes, ThreeClickedPointsShowTheirTriangle) {
  frame.RouteCommand(kThreePoints);
  ClickAt({-5, -5, 0});
  ClickAt({10, 2, 0});
  const QImage before = Look();
  // The third point is only hovered over, in pixels, which must draw the triangle without touching
  // the plane.
  Hover({200, 60});
  EXPECT_GT(CountDifferences(Look("threepoints"), before), 200);
  Escape();
  EXPECT_EQ(Plane(), CoordFrame{});
}

}  // namespace
