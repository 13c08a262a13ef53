/*
 * Plays written cases against the sheets. A file is split into paragraphs, and each becomes a case
 * that opens its sheet, does the steps, checks controls and messages, and compares the outcome and
 * the changed fields with what the paragraph says. Lines are consumed from the front, so their
 * order is part of the format.
 */
#include <QDialog>

#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// One paragraph of a file of cases; roughing.txt tells their lines.
class Case {
 public:
  Case(const QString &paragraph, TestApplication &running)
      : lines(paragraph.split('\n', Qt::SkipEmptyParts)), application(running) {}

  void Run() {
    SCOPED_TRACE(Take("case").value());
    // Optional lines are only recognised at the front of what is left, so they must come in the
    // order in which they are taken here: sheet, units, scene, set.
    const KnownSheet &sheet = KnownSheets().at(Take("sheet").value_or("HorizontalRoughing"));
    const SheetScene scene{
        .metric = Take("units") != "inch", .part = kSamplePart, .isDrawing = Take("scene") == "drawing"};
    Blocks blocks(sheet.type, scene.metric);
    const auto open = [&] { return sheet.run(blocks, scene); };
    // The sheet is accepted once untouched, so that whatever it writes by itself is already in the
    // blocks and does not turn up among the changes of the case.
    RunModal(open, [](QWidget &window) { dynamic_cast<QDialog &>(window).accept(); });
    for (const std::string &assignment : SplitSteps(Take("set").value_or(""))) ASSERT_TRUE(blocks.Set(assignment));
    const Blocks before = blocks;
    const int outcome = RunModal(open, [&](QWidget &window) { Work(window); });
    // A case without a result line expects the sheet to be still open after the last step.
    EXPECT_EQ(outcome, text_ParseInt(Take("result").value_or("")).value_or(kStillOpen));
    EXPECT_EQ(blocks.ChangesSince(before), Take("changes").value_or(""));
    // A line left over was misspelt or out of order, and would otherwise go unchecked.
    EXPECT_TRUE(lines.empty());
  }

 private:
  // What follows the word, if the next line begins with it.
  std::optional<std::string> Take(const QString &word) {
    if (lines.empty() || !lines.first().startsWith(word + ' ')) return std::nullopt;
    // "units inch" gives "inch"; everything after the first blank is kept, further blanks
    // included.
    return lines.takeFirst().section(' ', 1).toStdString();
  }

  void Work(QWidget &window) {
    DoSteps(window, "");
    while (!lines.empty() && !lines.first().startsWith("result")) {
      SCOPED_TRACE(lines.first().toStdString());
      if (const std::optional<std::string> steps = Take("do")) {
        DoSteps(window, *steps);
        const std::optional<std::string> message = Take("message");
        // Without a message line the steps must have raised no message at all.
        EXPECT_EQ(application.TakeMessages(), message ? Texts{*message} : Texts{});
      } else if (lines.first().startsWith("pick ")) {
        const QStringList point = lines.takeFirst().split(' ').sliced(1);
        const Vec3 picked{point.value(0).toDouble(), point.value(1).toDouble(), point.value(2).toDouble()};
        // Three numbers are a picked point; any other count ends the pick without one, and missing
        // coordinates read as 0.
        dynamic_cast<CPickPropertySheet &>(window).FinishPick(point.size() == 3, picked);
      } else {
        Look(window, lines.takeFirst().split(' '));
      }
    }
  }

  static void Look(QWidget &window, const QStringList &words) {
    const int id = words[1].toInt();
    if (words[0] == "shows") {
      EXPECT_EQ(TextOf(window, id), words[2].toStdString());
    } else if (words[0] == "position") {
      EXPECT_EQ(FindControl(window, id)->property("value").toInt(), words[2].toInt());
    } else if (words[0] == "picture") {
      EXPECT_EQ(dynamic_cast<PictureView &>(*FindControl(window, id)).number(), words[2].toInt());
    } else {
      // One state may be followed by several ids, as in "hidden 1018 1019". A control that isn't
      // found is hidden.
      for (const QString &each : words.sliced(1)) {
        EXPECT_TRUE(StatesOf(FindControl(window, each.toInt())).contains(words[0])) << each.toInt();
      }
    }
  }

  static QStringList StatesOf(const QWidget *control) {
    if (!control) return {"hidden"};
    return {control->isEnabled() ? "enabled" : "disabled",
            control->property("checked").toBool() ? "chosen" : "unchosen",
            control->window()->focusWidget() == control ? "focus" : ""};
  }

  QStringList lines;
  TestApplication &application;
};

struct Pages : testing::TestWithParam<const char *> {};

TEST_P(Pages, Cases) {
  const CommaLocale comma;
  TestApplication application;
  const std::string path = SourcePath(std::string("tests/dialogs/") + GetParam() + ".txt");
  const QStringList paragraphs = QString::fromStdString(ReadFile(path)).split("\n\n");
  // The first paragraph is no case, so a file needs at least two to test anything.
  ASSERT_GT(paragraphs.size(), 1);
  for (const QString &paragraph : paragraphs.sliced(1)) Case(paragraph, application).Run();
}

INSTANTIATE_TEST_SUITE_P(, Pages, testing::Values("roughing", "finishing", "planar", "holes", "settings"),
                         [](const auto &family) { return family.param; });

}  // namespace
