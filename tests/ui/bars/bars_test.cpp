/*
 * Drives the bars' widgets through their Qt children, as a user would, and calls the parser of
 * typed lines directly. Each widget test first makes a TestApplication, because Qt widgets need an
 * application object before them. Key presses and texts go into the child line edits, and results
 * are read from callbacks, labels or ReadSettings. Progress is reported through free functions
 * that are not handed the pane.
 */
#include <QFontDatabase>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/host/progress.h"
#include "classlib/TestApplication.h"
#include "support/check.h"
#include "support/files.h"
#include "ui/bars/CCommandLineDlg.h"
#include "ui/bars/CProgressBar.h"
#include "ui/bars/CTextBar.h"

namespace {

TEST(TypedValues, ALineIsReadByTheMode) {
  using enum InputMode;
  // The mode decides what a bad item does: Numbers stops at the gap in "1,,2" and gives {1}, while
  // MoreNumbers skips the x in "1,x,3" and gives {1, 3}. A line of 130 sevens yields 124, so long
  // input is cut short.
  const struct {
    InputMode mode;
    QString line;
    std::vector<double> values;
  } cases[] = {{Number, "12.5", {12.5}},
               {Number, "+3", {3}},
               {Number, "1-2", {1}},
               {Number, "-", {0}},
               {Number, "1e3", {}},
               {Number, "12 mm", {}},
               {Number, QString(32, '1'), {}},
               {Numbers, " 1, 2, 3 ", {1, 2, 3}},
               {Numbers, "1,,2", {1}},
               {Numbers, "1,2,", {1, 2}},
               {MoreNumbers, "1,x,3", {1, 3}},
               {Numbers, QString("7,").repeated(130), std::vector<double>(124, 7)},
               {Point, "(10, 20, -.5)", {10, 20, -0.5}},
               {Point, "10, 20, 5", {}},
               {Point, ")(1,2)", {}},
               {Points, "(1,2,3)(4,5,6) (7", {1, 2, 3, 4, 5, 6}},
               {Pick, "1", {}}};
  for (const auto &[mode, line, values] : cases) EXPECT_EQ(ParseInput(line, mode).values, values) << line.toStdString();
  EXPECT_EQ(ParseInput(" a, b", Text).text, " a, b");
  EXPECT_EQ(ParseInput(" a, b", Text).ValueCount(), 1);
}

TEST(CommandLine, DeleteInATextLeavesTheSelectionAlone) {
  const TestApplication application;
  PartModel part;
  const HintLog log(part);
  CCommandLineDlg line(part);
  const auto press = [&](Qt::Key key) {
    QKeyEvent event(QEvent::KeyPress, key, {});
    QApplication::sendEvent(line.findChild<QLineEdit *>(), &event);
  };
  std::vector<bool> emptyLines;
  line.onLine = [&](bool empty) { emptyLines.push_back(empty); };
  line.commandWaits = [] { return true; };
  // The same line is entered twice, yet the text pane must show "12" once. Return has to empty the
  // edit, or the second round would enter "1212".
  for (int twice = 0; twice < 2; ++twice) {
    line.findChild<QLineEdit *>()->insert("12");  // as typed
    press(Qt::Key_Delete);
    press(Qt::Key_Return);
  }
  press(Qt::Key_Return);
  EXPECT_EQ(log.Count(HintKeyDown), 0);
  press(Qt::Key_Delete);
  EXPECT_EQ(log.Count(HintKeyDown), 1);
  EXPECT_EQ(emptyLines, (std::vector{false, false, true}));
  EXPECT_EQ(line.findChild<QPlainTextEdit *>()->toPlainText(), "12");
}

TEST(ProgressBar, TakesThePlaceOfTheMessageWhileItRuns) {
  const TestApplication application;
  CProgressBar pane;
  const QProgressBar &bar = *pane.findChild<QProgressBar *>();
  {
    // Two steps are announced and three taken, so the value must stop at 2.
    const Progress progress("Reading File", 2);
    for (int step = 0; step < 3; ++step) ProgressBar_StepIt();
    pane.SetMessage("A prompt");
    EXPECT_EQ(pane.findChild<QLabel *>()->text(), "Reading File");
    EXPECT_EQ(bar.value(), 2);
    EXPECT_FALSE(bar.isHidden());
  }
  ProgressBar_SetText("Too late");
  EXPECT_TRUE(bar.isHidden());
  // Neither the prompt set during the run nor the late text may show up afterwards.
  EXPECT_EQ(pane.findChild<QLabel *>()->text(), " ");
}

TEST(TextBar, KeepsTheLastHeightThatWasANumber) {
  const TestApplication application;
  CTextBar bar;
  bar.FollowUnits(false);
  EXPECT_EQ(bar.ReadSettings().height, 0.5);
  // Only the first text is accepted; a negative, a unit suffix and an empty edit each leave 2.25
  // standing.
  for (const char *typed : {"2.25", "-1", "3mm", ""}) {
    bar.findChild<QLineEdit *>()->setText(typed);
    EXPECT_EQ(bar.ReadSettings().height, 2.25);
  }
}

// Debian has its PostScript fonts as files of two kinds that name different foundries.
TEST(TextBar, AFontOfTwoFoundriesHasItsOwnName) {
  const TestApplication application;
  std::string font = ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  // The replacement has the same length, so the offsets inside the font file still hold.
  font.replace(font.find("PfEd"), 4, "Else");
  ASSERT_GE(QFontDatabase::addApplicationFontFromData(QByteArray::fromStdString(font)), 0);
  // Makes sure Qt really sees two foundries: it then lists the family only with the foundry in
  // brackets, which the combo box must not show.
  ASSERT_FALSE(QFontDatabase::families().contains("DejaVu Sans"));
  CTextBar bar;
  bar.show();
  const QComboBox &faces = *bar.findChild<QComboBox *>();
  EXPECT_GE(faces.findText("DejaVu Sans"), 0);
  EXPECT_EQ(faces.findText("[", Qt::MatchContains), -1);
}

}  // namespace
