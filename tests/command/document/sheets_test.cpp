// The sheets and dialogs as the menus open them, on a real document.
#include "CmdTargets/operations/Shop.h"
#include "Simulation/CutSim.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "command/document/operations.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/menus/mainmenu.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// Opens real windows through the frame's own command routing and lets a user function or a string
// of steps work in them. TakeSheetRequests is called before the frame is shown, so that requests
// from sheets find their handler.
struct Menus : testing::Test {
  Menus() {
    CutSim_FillHostTable();
    TakeSheetRequests(frame);
    frame.show();
  }

  // Returns when the command's window has gone and its request, if any, has been handled.
  void Use(int command, const std::function<void(QWidget &)> &user) {
    // Runs inside RunModal while the user acts. A pick sheet may outlive the call of RouteCommand,
    // so events are pumped until it has gone, and once more for what its closing has posted.
    const auto open = [&] {
      EXPECT_TRUE(frame.RouteCommand(command));
      EXPECT_TRUE(PumpUntil([&] { return !frame.HasPickSheet(); }));
      QApplication::processEvents();
      return 0;
    };
    // RunModal's result tells a window that the user left open from one that was closed.
    EXPECT_NE(RunModal(open, user), kStillOpen);
  }

  void Use(int command, const std::string &steps) {
    Use(command, [&](QWidget &window) { DoSteps(window, steps); });
  }

  // The order matters: shop and frame take doc when they are built, so doc must come first and be
  // destroyed after them.
  TestApplication application;
  CLumDoc doc;
  Shop shop{doc, doc.mopMan};
  CMainFrame frame{doc};
};

// What a user has to give before anything can be cut.
std::string NeededSteps(MopType type) {
  using enum MopType;
  switch (type) {
    case Pocketing:
    case AdvancedPocketing:
    case Profiling:
    case AdvancedProfiling: return "tab Cut Levels; type 1554 1;";
    case Engraving: return "tab Cut Levels; type 1554 1; type 1575 2;";  // the stock is 2 higher
    case ReMachining: return "type 107 8; click 1493; tab Cut Levels; type 1554 1;";
    case ThreadMilling: return "type 1612 10;";
    case Drilling:
    case Tapping:
    case Boring: return "type 1293 5;";
    case HolePocketing: return "type 1071 5;";
    case ReversePostMilling: return "type 1371 " + SourcePath("examples/bracket.nc") + ";";
    default: return {};
  }
}

// The parameter is the id of a menu command, from which the operation's type is looked up.
struct MethodPopups : Menus, testing::WithParamInterface<int> {};

TEST_P(MethodPopups, EachEntryOpensItsSheetAndMakesItsOperation) {
  const MopType type = mopman_GetOperationType(GetParam());
  // This type needs an earlier roughing whose cut has been simulated, so both are made before its
  // sheet opens.
  if (type == MopType::HorizontalReRoughing) {
    ASSERT_OK(shop.Define(MopType::HorizontalRoughing));
    // Beforehand: simulating delivers events, and RunModal's user would come before the sheet.
    ASSERT_OK(doc.simulation.SimulateUpTo(*doc.GetCurrentOperation(), Repaint::No));
  }
  shop.Prepare(type);
  Use(GetParam(), NeededSteps(type) + "press Generate");
  Texts said = application.TakeMessages();
  const auto nothingWasRoughed = [](const auto &text) { return text.find("deep into solid metal") != text.npos; };
  // With the bare input of NeededSteps a cut into full material is expected, so that message is
  // dropped; whatever else was said fails the test.
  std::erase_if(said, nothingWasRoughed);
  EXPECT_EQ(said, Texts{});
  const MopRecord *made = doc.GetCurrentOperation();
  ASSERT_NE(made, nullptr);
  EXPECT_EQ(made->type, type);
  // Generate must leave the operation complete, with no part still waiting to be calculated.
  EXPECT_EQ(mop_GetOutdatedParts(*made), 0);
}

std::vector<int> OperationCommands() {
  std::vector<int> ids = CommandIdsOf(MethodsPopup());
  // Entries of the popup that stand for no operation type have no sheet to test.
  std::erase_if(ids, [](int id) { return mopman_GetOperationType(id) == MopType::None; });
  return ids;
}

INSTANTIATE_TEST_SUITE_P(, MethodPopups, testing::ValuesIn(OperationCommands()), testing::PrintToStringParamName());

TEST_F(Menus, AnotherRotaryAxisCountsWithOkAndOutdatesWhatTurnsAboutIt) {
  for (const MopType type : {MopType::Drilling, MopType::RotateTable, MopType::ParallelFinishing}) {
    ASSERT_OK(shop.Define(type));
  }
  // One mark for each operation in the order of the ring, x where something is outdated. Here they
  // are the drilling, the table rotation and the finishing.
  const auto outdated = [&] {
    std::string marks;
    for (const Owned<MopRecord> &op : doc.GetOperationRing()) marks += mop_GetOutdatedParts(*op) ? 'x' : '-';
    return marks;
  };
  doc.SetModified(false);
  // What was typed before Cancel must not even mark the document as modified.
  Use(33224, "click 1049; type 1629 3; press Cancel");
  EXPECT_FALSE(doc.IsModified());
  Use(33224, "type 1621 50; press OK");
  EXPECT_TRUE(doc.IsModified());
  EXPECT_EQ(outdated(), "-x-") << "the tool goes to the change position before the table turns";
  // The current operation is regenerated while the sheet holds the typed value. Cancel takes that
  // value back, so the result made in between no longer fits and the third mark becomes x.
  Use(34006, [&](QWidget &sheet) {
    DoSteps(sheet, "type 1164 3");
    EXPECT_OK(doc.mopMan.RegenerateOperation(*doc.GetCurrentOperation()));
    DoSteps(sheet, "press Cancel");
  });
  EXPECT_EQ(outdated(), "-xx");
  Use(34006, "type 1164 3; press OK");
  EXPECT_EQ(outdated(), "-xx");
}

TEST_F(Menus, TheDialogsEditTheDocumentsOwnRecords) {
  Use(33224, "click 1049; type 1626 3; press OK");
  EXPECT_EQ(doc.machine.kind, MachineKind::FourAxis);
  EXPECT_EQ(doc.machine.primaryCentre, (Vec3{3, 0, 0}));
  // Cancel after an edit must restore the axis and the centre set by the dialog before, and end
  // the live edit.
  Use(34006, "click 1393; type 1162 4; press Cancel");
  EXPECT_TRUE(doc.machine.primaryAxis == kAxisX && doc.machine.primaryCentre.x == 3 && !doc.viewExtras.liveEdit);

  // The direction 3,4,0 has length 5 and is stored as the unit vector 0.6,0.8,0.
  Use(33224, "click 1394; type 1640 3; type 1641 4; press OK");
  EXPECT_TRUE(IsNear(doc.machine.primaryAxis, {0.6, 0.8, 0}, 1e-12));
  // Zeros in all components give no direction, so OK keeps the axis there was.
  Use(33224, "type 1640 0; type 1641 0; press OK");
  EXPECT_TRUE(IsNear(doc.machine.primaryAxis, {0.6, 0.8, 0}, 1e-12));

  // The height set here reaches an operation that is defined afterwards.
  Use(32836, "click 1069; type 1070 40; press OK");
  ASSERT_OK(shop.Define(MopType::Drilling));
  EXPECT_EQ(doc.GetCurrentOperation()->clearance->clearanceZ, 40);

  // The first step types no text, and the name stays "Standard Drill " with its final blank.
  Use(31244, "type 1482; type 1485 %O7; type 1449 Mind the clamps; press OK");
  const MopRecord &op = *doc.GetCurrentOperation();
  EXPECT_EQ((Texts{op.name, op.partNumber, op.comment}), (Texts{"Standard Drill ", "%O7", "Mind the clamps"}));
}

}  // namespace
