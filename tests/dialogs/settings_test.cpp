/*
 * Drives the settings dialogs with typed steps and checks what reaches the caller's record, the
 * preview callbacks and the return code. Machine setup is opened without blocking, so its test
 * steps the front dialog itself and deletes it. The other dialogs run inside RunModal, which takes
 * one function that opens the dialog and another that plays the user. Callbacks and users write to
 * locals captured by reference, so these must outlive the dialog.
 */
#include "dialogs/settings/settings.h"

#include <QClipboard>
#include <QPlainTextEdit>

#include "cfiles/base/host/host.h"
#include "cfiles/machining/MopProgramPath.h"
#include "classlib/TestApplication.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/steps.h"
#include "dialogs/sheets.h"
#include "support/check.h"

namespace {

TEST(MachineSetup, TheMachineFollowsEveryKeyAndComesBackByteForByte) {
  const TestApplication application;
  MachineRecord machine{.id = 7, .kind = MachineKind::FourAxis, .primaryAxis = kAxisZ, .noRotarySolution = true};
  const MachineRecord before = machine;
  std::vector<std::pair<double, bool>> seen;
  // The callback reads the machine at the moment of the call, so it sees the value in force then,
  // not the one at opening.
  OpenMachineSetup(machine, {[&](bool live) { seen.emplace_back(machine.primaryCentre.x, live); }});
  QDialog &sheet = FrontDialog();
  EXPECT_TRUE(FindControl(sheet, 1394)->property("checked").toBool());
  DoSteps(sheet, "type 1626 -12; click 1048");
  delete &sheet;
  // Only neighbouring repeats are dropped. Typing -12 passes through -1, and the final 0 stays in
  // the list as proof that the old value came back.
  seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
  EXPECT_EQ(seen, (decltype(seen){{0, true}, {-1, true}, {-12, true}, {-12, false}, {0, false}}));
  Blocks was, is;
  was.machine = before;
  is.machine = machine;
  EXPECT_EQ(is.ChangesSince(was), "");
  EXPECT_EQ(machine.id, 7);
}

TEST(ClearanceControl, TellsOfTheValueInForceAndBeepsBelowTheTop) {
  const TestApplication application;
  int beeps = 0;
  host_Table().beep = [&] { ++beeps; };
  MopClearanceParams block{.id = -1, .clearanceMode = ClearanceMode::AbovePart, .clearanceZ = 52};
  const auto edit = [&](const char *steps) {
    ClearanceEdit outcome{};
    // The outcome leaves through the captured variable, and the cast only gives RunModal a number
    // to return.
    const auto open = [&] { return static_cast<int>(outcome = EditClearance(&block, nullptr, 55)); };
    RunModal(open, [&](QWidget &window) { DoSteps(window, steps); });
    return outcome;
  };
  // All three edits work on the same block, so each starts from what the one before left. This one
  // returns Same although the typed 3 is stored.
  EXPECT_EQ(edit("click 1074; type 1096 3; click 1071; press OK"), ClearanceEdit::Same);
  EXPECT_TRUE(block.stockOffset == 3 && block.id != -1);
  EXPECT_EQ(edit("type 1072 1; press OK"), ClearanceEdit::Changed);
  EXPECT_EQ(edit("click 1069; type 1070 60; click 1069; press Cancel"), ClearanceEdit::Cancelled);
  // The count runs over all three edits, so exactly one of them may beep.
  EXPECT_EQ(beeps, 1);
}

TEST(OperationProperties, CommentsAreLimitedAndStoredInTheRecordsForm) {
  const TestApplication application;
  OperationProperties texts{.name = "Fr\xe4sen"};
  RunModal([&] { return EditOperationProperties(texts); },
           [](QWidget &window) {
             EXPECT_EQ(TextOf(window, 1482), "Fräsen");
             QApplication::clipboard()->setText("ö\n" + QString(600, 'x'));
             dynamic_cast<QPlainTextEdit &>(*FindControl(window, 1449)).paste();
             DoSteps(window, "press OK");
           });
  // The limit counts the line break as one character: ö, the break and 510 x make 512. Stored, the
  // break takes two bytes and ö a single one, which makes 513.
  EXPECT_EQ(texts.comments, "\xf6\r\n" + std::string(510, 'x'));
}

TEST(ReversePost, APathThatDoesNotFitIsRefused) {
  TestApplication application;
  Blocks blocks(MopType::ReversePostMilling);
  // The é takes two bytes in UTF-8, so this path has 366 characters but 367 bytes. One more letter
  // in front must be refused with a message, and the dialog must stay open for the second try.
  const std::string longest = (QString(365, 'a') + "é").toStdString();
  const auto user = [&](QWidget &window) {
    DoSteps(window, "type 1371 b" + longest + "; press Save");
    EXPECT_EQ(application.TakeMessages().size(), 1);
    DoSteps(window, "type 1371 " + longest + "; press Save");
  };
  EXPECT_EQ(RunModal([&] { return KnownSheets().at("ReversePostMilling").run(blocks, {}); }, user), kIdApply);
  EXPECT_EQ(mop_GetProgramPath(blocks.cut()), longest);
}

TEST(RotateTable, EveryChangeIsPreviewedAndTheEndIsTold) {
  const TestApplication application;
  for (const bool kept : {false, true}) {
    Blocks blocks(MopType::RotateTable);
    MopRotateParams last;
    std::vector<bool> ends;
    const SheetScene scene{.previewRotation = [&](const MopRotateParams &rotation) { last = rotation; },
                           .endRotationPreview = [&](bool isKept) { ends.push_back(isKept); }};
    RunModal([&] { return KnownSheets().at("RotateTable").run(blocks, scene); },
             [&](QWidget &window) {
               DoSteps(window, "type 1054 30; down 1148; click 1396");
               // One step down from the typed 30 gives 25, and the last preview must already hold
               // both changes.
               EXPECT_TRUE(last.angle == 25 && last.direction == 1);
               DoSteps(window, kept ? "press Save" : "press Escape");
             });
    // Comparing with a list of one element also proves that the end is told exactly once.
    EXPECT_EQ(ends, std::vector{kept});
  }
}

}  // namespace
