/*
 * Tests how numbers are read and shown as text, then drives a property sheet with a sample page
 * the way a user would. Each form test runs the sheet modally while a function clicks, types and
 * presses keys in its window; afterwards the members of the page and the value returned by DoModal
 * show what was taken over. The page counts its own applying and drawing, so that repeated or
 * missing calls are noticed.
 */
#include <QBuffer>
#include <QDir>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <cmath>

#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/controls/numbertext.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/steps.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

TEST(NumberText, OnlyPlainDecimalNumbersAreRead) {
  // A comma with three digits behind it could part thousands, so 12,000 is refused. 0,125 is read,
  // since no group of thousands follows a lone 0, and so is 1,2345 with its four digits.
  const std::pair<const char *, double> good[] = {{" \t2.5 ", 2.5}, {"-3", -3},          {"+4.", 4},
                                                  {".5", 0.5},      {"1e-05", 1e-5},     {"0.0", 0},
                                                  {"0,125", 0.125}, {" -0,125", -0.125}, {"1,2345", 1.2345}};
  for (const auto &[text, value] : good) EXPECT_EQ(ReadNumberText(text), value) << text;
  for (const char *text : {"", " ", "12,000", "00,125", ",125", "1,5.2", "1.234,5", "1,2,3", "abc", "1 2", ".0", "-0",
                           "inf", "nan", "0x10", "1e999", "1e-999", "1e"}) {
    EXPECT_EQ(ReadNumberText(text), std::nullopt) << text;
  }
  EXPECT_EQ(ReadIntegerText(" -12 "), -12);
  // 3000000000 is a whole number but exceeds the 2147483647 of a 32-bit integer.
  for (const char *text : {"2.5", "1e3", "3000000000", "-0"}) EXPECT_EQ(ReadIntegerText(text), std::nullopt) << text;
}

// A comma is the point unless it may part thousands.
TEST(NumberText, RandomNumbersWithAComma) {
  Random random;
  for (int trial = 0; trial < 2000; ++trial) {
    const int decimals = random.Int(1, 6), whole = random.Int(0, 3) ? random.Int(1, 20000) : 0;
    // The digit is padded to the full width: 12, 3 decimals and 5 give "12.005". As "12,005" that
    // is refused, while "0,005" is read.
    const std::string text = text_Format("%d.%0*d", whole, decimals, random.Int(1, 9));
    std::string withComma = text;
    withComma[text.find('.')] = ',';
    const bool refused = decimals == 3 && whole > 0;
    EXPECT_EQ(ReadNumberText(withComma), refused ? std::nullopt : std::optional(std::stod(text))) << withComma;
  }
}

TEST(NumberText, IsShownInPlainDigits) {
  const std::pair<double, const char *> cases[] = {
      {1e-5, "0.00001"},        {1 / 3.0, "0.3333"},  {0.015625, "0.015625"},  {0.1 + 0.2, "0.3"},
      {-1 / 3e4, "-0.0000333"}, {1250000, "1250000"}, {12.3456789, "12.3457"}, {-1e-17, "0"},
      {12345.678, "12345.7"}};
  // Few digits are shown in full, as in 0.015625; 1/3, which never ends, is cut to 0.3333, and a
  // trace of rounding such as -1e-17 becomes 0 without a sign.
  for (const auto &[value, text] : cases) EXPECT_EQ(ShownNumber(value), text);
  Random random;
  for (int trial = 0; trial < 2000; ++trial) {
    const double value = random.Magnitude(1e-9, 1e9);
    const std::string text = ShownNumber(value);
    EXPECT_EQ(text.find_first_not_of("0123456789.-"), text.npos) << text;
    EXPECT_NEAR(std::stod(text), value, std::max(5.001e-3 * std::abs(value), 0.0)) << text;
    EXPECT_NEAR(std::stod(ShownNumber(value, kAllDigits)), value, 1e-14 * std::abs(value));
    const double typed = std::stod(text_Format("%.6g", value));  // whoever types six digits finds them again
    EXPECT_EQ(std::stod(ShownNumber(typed)), typed);
  }
}

TEST(NumberText, ATextThatIsStillBeingTypedIsNotValid) {
  // Looser than ReadNumberText in one way: "abc" passes although it cannot be read. A lone sign,
  // point or comma, from which a number may still grow, does not.
  for (const char *text : {" 12 ", "-3", "0.0", "12abc", "abc", ".5x"}) EXPECT_TRUE(IsValidNumberText(text)) << text;
  for (const char *text : {"", "  ", ".", "-", "-0.0", " .0", ",", ",0"}) EXPECT_FALSE(IsValidNumberText(text)) << text;
}

TEST(Bounds, KeepOrReplaceTheResult) {
  // A bound takes the old value and the new one and returns the one to keep. From 0.1 a step to 0
  // is refused; 90.5 is held at 90; -1 becomes 1.
  EXPECT_EQ(DownWhilePositive()(0.1, 0), 0.1);
  EXPECT_EQ(DownWhilePositive()(-2, -1), -1);
  EXPECT_EQ(UpTo(90, BelowZeroTo(1))(89.5, 90.5), 90);
  EXPECT_EQ(UpTo(90, BelowZeroTo(1))(0, -1), 1);
}

class SamplePage : public CPropertyPage {
 public:
  SamplePage() : CPropertyPage("Sample") {}

  // The 7 is neither on nor off, and opening the sheet turns it into 0. The largest count lets a
  // test try to step beyond the range.
  std::int32_t on = 7, count = INT32_MAX, side = 0;
  double live = 0, depth = 12.3456789;
  std::vector<double> pushed;
  int applied = 0;
  mutable int drawn = 0;

 private:
  Dialog Describe() override {
    // Number 2 reports while it is being typed in, number 3 only once its editing is over. The
    // picture follows the check box: 1 when it is off, 2 when it is on.
    const Group first{"First",
                      {{Check(1, "On", on)},
                       {Label("Live"), Number(2, live).OnEdit([this] { pushed.push_back(live); })},
                       {Label("Depth"), Number(3, depth).Precise().OnChange([this] { pushed.push_back(depth); })}},
                      {Picture(4, [this] { return 1 + on; })}};
    const Group second{"Second", {{Label("Count"), Number(5, count).Spin(6, 1, NoBound())}}};
    const Group third{"Third", {{Option(7, "Left", side, 0)}, {Option(8, "Right", side, 1)}}};
    return {{{first}, {second, third}}};
  }
  void UpdateControls() override { Enable(count, on); }
  // Counts its calls in drawn, which is mutable because this method is const, so a test can tell a
  // kept picture from one drawn again.
  Drawing FindPicture(int) const override {
    return [this](QPainter &painter) { ++drawn, painter.fillRect(QRectF({}, kPictureCanvas), Qt::blue); };
  }
  void OnOK() override { ++applied; }
};

struct HelpedApplication : TestApplication {
  QString GetHelpFilePath() const override { return TempPath("manual.chm").c_str(); }
};

struct Forms : testing::Test {
  // Adds the page and blocks until the sheet is closed, while user works on the open window. Its
  // result is the id that ended the sheet.
  int Run(const std::function<void(QWidget &)> &user) {
    sheet.AddPage(page);
    return RunModal([&] { return sheet.DoModal(); }, [&](QWidget &window) { DoSteps(window, ""), user(window); });
  }

  const QLabel &LabelOf(const QString &text) const {
    for (const QLabel *label : sheet.findChildren<QLabel *>()) {
      // text() returns a copy, so taking out the mark of the shortcut key leaves the label as it
      // is.
      if (label->text().remove('&') == text) return *label;
    }
    throw std::runtime_error("no such label");
  }

  HelpedApplication application;
  SamplePage page;
  CPropertySheet sheet{"Sheet"};
};

void Press(QWidget &widget, Qt::Key key) {
  QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
  QApplication::sendEvent(&widget, &event);
}

TEST_F(Forms, LabelsAndTitlesAreGreyWithTheirFields) {
  Run([&](QWidget &window) {
    EXPECT_EQ(page.on, 0);
    EXPECT_FALSE(LabelOf("Count").isEnabled() || LabelOf("Second").isEnabled());
    DoSteps(window, "click 1");
    EXPECT_TRUE(LabelOf("Count").isEnabled() && LabelOf("Second").isEnabled());
    EXPECT_EQ(LabelOf("Count").buddy(), FindControl(window, 5));
  });
}

TEST_F(Forms, ApplyWaitsForAChangeAndLeavesTheSheetOpen) {
  const int outcome = Run([&](QWidget &window) {
    EXPECT_FALSE(FindControl(window, kIdApply)->isEnabled());
    DoSteps(window, "click 1; press Apply");
    EXPECT_FALSE(FindControl(window, kIdApply)->isEnabled());
    EXPECT_EQ(page.applied, 1);
    window.close();
  });
  // Closing counts as cancelling even though Apply has already taken the change over.
  EXPECT_EQ(outcome, kIdCancel);
}

TEST_F(Forms, LiveFieldsActOnWholeNumbersAndBeforeTheSheetEnds) {
  Run([&](QWidget &window) {
    EXPECT_EQ(TextOf(window, 3), "12.3456789");
    DoSteps(window, "type 2 -0.52; type 3 8");
    // Of the beginnings of -0.52, a lone sign and -0 push nothing. The 8 is missing as well,
    // because its field is still being edited; accept ends that and pushes it before the sheet
    // goes.
    EXPECT_EQ(page.pushed, (std::vector{-0.5, -0.52}));
    sheet.accept();
  });
  EXPECT_EQ(page.pushed, (std::vector{-0.5, -0.52, 8.0}));
  EXPECT_EQ(application.TakeMessages(), Texts{});
}

TEST_F(Forms, TheKeyboardIsEnough) {
  const int outcome = Run([&](QWidget &window) {
    // Turns the check box on; otherwise Count would be grey and Tab would pass over it.
    DoSteps(window, "click 1");
    for (const int id : {2, 3, 5}) {
      Press(*window.focusWidget(), Qt::Key_Tab);
      EXPECT_EQ(window.focusWidget(), FindControl(window, id));
    }
    // Up finds the count at its limit and leaves it, Down takes off one, Tab goes to the options,
    // Down picks the second, and Return ends the sheet with OK.
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Down, Qt::Key_Tab, Qt::Key_Down, Qt::Key_Return})
      Press(*window.focusWidget(), key);
  });
  EXPECT_EQ(outcome, kIdOk);
  EXPECT_EQ(page.count, INT32_MAX - 1);
  EXPECT_EQ(page.side, 1);
}

TEST_F(Forms, WithoutTabsTheKeyboardReachesAllToo) {
  sheet.RemoveTabs();
  Run([&](QWidget &window) {
    EXPECT_EQ(window.focusWidget(), FindControl(window, 2));
    EXPECT_EQ(dynamic_cast<QLineEdit &>(*window.focusWidget()).selectedText(), "0");
    std::set<int> reached;
    // Goes round until an id comes up for the second time. Count is missing because the box is
    // off, and 8 because Tab stops only at the chosen option of a group.
    while (reached.insert(window.focusWidget()->property(kControlIdProperty).toInt()).second)
      Press(*window.focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(reached, (std::set{1, 2, 3, 7, kIdOk, kIdCancel}));
  });
}

TEST_F(Forms, WhatIsTypedAfterAnUndoIsTaken) {
  Run([&](QWidget &window) {
    DoSteps(window, "click 1; type 5 12; click 8");
    auto &field = dynamic_cast<QLineEdit &>(*FindControl(window, 5));
    // Called on the field directly, after the focus has moved to the option, so the text changes
    // without a key press. The 34 typed next must still reach count.
    field.undo();
    DoSteps(window, "type 5 34; press OK");
  });
  EXPECT_EQ(page.count, 34);
}

TEST_F(Forms, AMemberThatIsNoNumberStaysUntilItIsTypedOver) {
  // Infinity has a text that cannot be read back as a number. As nobody edits the field, OK must
  // neither complain nor change the member.
  page.depth = HUGE_VAL;
  EXPECT_EQ(Run([](QWidget &window) { DoSteps(window, "press OK"); }), kIdOk);
  EXPECT_EQ(page.depth, HUGE_VAL);
}

TEST_F(Forms, APictureIsDrawnOnceOrComesFromTheLanguageFile) {
  QImage red(2, 1, QImage::Format_RGB32);
  red.fill(Qt::red);
  QBuffer png;
  ASSERT_TRUE(red.save(&png, "PNG"));
  InputFile file("picture 2=" + png.data().toBase64().toStdString());
  ASSERT_OK(application.language().Read(file));
  Run([&](QWidget &window) {
    // Each click switches between picture 2, red from the language file, and picture 1, drawn in
    // blue. Blue is shown several times, yet drawn stays at 1, so the first drawing is kept.
    for (const QColor expected : {Qt::red, Qt::blue, Qt::red, Qt::blue}) {
      DoSteps(window, "click 1");
      const QImage shown = FindControl(window, 4)->grab().toImage();
      EXPECT_EQ(shown.pixelColor(shown.rect().center()), expected);
    }
  });
  EXPECT_EQ(page.drawn, 1);
}

TEST_F(Forms, HelpIsOfferedWhenItsPageExists) {
  sheet.SetHelpID(1178);
  // Must run before the folder is made, while there is no page to find. The page is looked for in
  // a folder named like the manual without its ending.
  Run([](QWidget &window) { EXPECT_EQ(FindControl(window, kIdHelp), nullptr); });
  ASSERT_TRUE(QDir().mkpath(TempPath("manual").c_str()));
  WriteTempFile("manual/1178.html", "<p>");
  CPropertySheet helped("Sheet");
  helped.SetHelpID(1178);
  RunModal([&] { return helped.DoModal(); }, [](QWidget &window) { EXPECT_NE(FindControl(window, kIdHelp), nullptr); });
}

}  // namespace
