/*
 * Checks the dialog that places the machining origin, and what it leaves behind, on a fixed part
 * and stock. The fixture fills the document first; each test then opens the dialog by a command or
 * a call, drives the front dialog with textual steps and compares the outcome with coordinates
 * worked out by hand. Cancelling must undo what the live edit did.
 */
#include "dialogs/setup/placement/placement.h"

#include "CmdTargets/part/SamplePart.h"
#include "Simulation/CutSim.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/trace/figures.h"
#include "classlib/TestApplication.h"
#include "classlib/commands/Command.h"
#include "classlib/steps.h"
#include "cppfiles/document/LumDoc.h"
#include "dialogs/CPickPropertySheet.h"
#include "support/check.h"

namespace {

struct Placement : testing::Test {
  Placement() {
    CutSim_FillHostTable();
    doc.database.AddObject(doc.database.CreateSurface(mesh_CreateBoxStock({{0, 0, 0}, {10, 20, 5}}, {})));
    // Round the part, and no part of it.
    doc.database.AddObject(doc.database.CreateCurve(Rectangle({-6, -6, 9}, {16, 26, 9})));
    // The stock overhangs the part unevenly, 2 below and 4 above in X, so a corner or middle of
    // one can't pass for that of the other.
    SetBoxStock({{-2, -2, -1}, {14, 22, 6}}, doc);
  }

  TestApplication application;
  CLumDoc doc;
};

TEST_F(Placement, ACornerIsThatOfTheBoxAsTheChosenSystemSeesIt) {
  // X of this system is the world's Y and its Y is the world's -X. South-west is therefore the
  // smallest world Y and the largest world X, which gives 10, 0, 5 and not 0, 0, 5.
  doc.csysMan.AddCsys({.name = "Turned", .frame = {{3, 4, 0}, {kAxisY, -kAxisX, kAxisZ}}});
  Command::Find(33192)->run();
  QDialog &sheet = FrontDialog();
  DoSteps(sheet, "select 1627 0; click 1351; click 1416");  // the part's top south-west
  EXPECT_TRUE(IsNear(doc.csysMan.GetMcs().frame.origin, {10, 0, 5}));
  EXPECT_TRUE(IsNear(doc.csysMan.GetMcs().frame.axes.x, kAxisY));
  DoSteps(sheet, "press Cancel");
  EXPECT_FALSE(part_IsLocalFrame(doc.csysMan.GetMcs().frame));
  EXPECT_FALSE(doc.viewExtras.liveEdit);
}

TEST_F(Placement, ThePartIsSeenWhileItIsLocatedFromTheStockTab) {
  doc.settings.doStockViewChange = true;
  doc.stockMode.Enter();
  Command::Find(33041)->run();
  EXPECT_TRUE(doc.stockMode.IsPartVisible());
  DoSteps(FrontDialog(), "press Cancel");
  EXPECT_FALSE(doc.stockMode.IsPartVisible());
}

TEST_F(Placement, LocatingAllGeometryTellsTheNewOrigin) {
  std::optional<Vec3> origin;
  QDialog &sheet = OpenLocateAllGeometry({[&](const Vec3 &chosen) { origin = chosen; }, {}});
  // In X it is (-2 + 14) / 2 = 6, in Y (-2 + 22) / 2 = 10, and the bottom is at -1.
  DoSteps(sheet, "click 1350; click 1402; click 1414");  // the middle of the stock's bottom
  EXPECT_FALSE(origin);
  DoSteps(sheet, "press OK");
  EXPECT_TRUE(IsNear(origin.value(), {6, 10, -1}));
}

}  // namespace
