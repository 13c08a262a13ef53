#include <QSet>
#include <QTabWidget>

#include "cfiles/base/text.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/roughing/HorizontalRoughingSheet.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// The defaults as the first Save leaves them.
Blocks SavedDefaults() {
  Blocks blocks;
  blocks.cut.givenZ = kSamplePart.max.z;
  blocks.cut.bottomZ = kSamplePart.min.z;
  blocks.entry.extension = blocks.entry.extensionCopy;
  return blocks;
}

// One paragraph of roughing.txt.
class Case {
 public:
  Case(const QString &paragraph, TestApplication &running)
      : lines(paragraph.split('\n', Qt::SkipEmptyParts)), application(running) {}

  void Run() {
    SCOPED_TRACE(Take("case").value());
    const SheetRunner sheet = KnownSheets().at(Take("sheet").value_or("HorizontalRoughing"));
    Blocks blocks = SavedDefaults();
    for (const std::string &assignment : SplitSteps(Take("set").value_or(""))) ASSERT_TRUE(blocks.Set(assignment));
    const Blocks before = blocks;
    const int outcome = RunModal([&] { return sheet(blocks, kSamplePart); }, [&](QWidget &window) { Work(window); });
    EXPECT_EQ(outcome, text_ParseInt(Take("result").value_or("")).value_or(kStillOpen));
    EXPECT_EQ(blocks.ChangesSince(before), Take("changes").value_or(""));
    EXPECT_TRUE(lines.empty());
  }

 private:
  // What follows the word, if the next line begins with it.
  std::optional<std::string> Take(const QString &word) {
    if (lines.empty() || !lines.first().startsWith(word + ' ')) return std::nullopt;
    return lines.takeFirst().section(' ', 1).toStdString();
  }

  void Work(QWidget &window) {
    DoSteps(window, "");
    while (!lines.empty() && !lines.first().startsWith("result")) {
      SCOPED_TRACE(lines.first().toStdString());
      if (const std::optional<std::string> steps = Take("do")) {
        DoSteps(window, *steps);
        const std::optional<std::string> message = Take("message");
        EXPECT_EQ(application.TakeMessages(), message ? Texts{*message} : Texts{});
      } else {
        Look(window, lines.takeFirst().split(' '));
      }
    }
  }

  static void Look(QWidget &window, const QStringList &words) {
    const int id = words[1].toInt();
    if (words[0] == "shows") {
      EXPECT_EQ(TextOf(window, id), words[2].toStdString());
    } else if (words[0] == "picture") {
      EXPECT_EQ(dynamic_cast<PictureView &>(*FindControl(window, id)).number(), words[2].toInt());
    } else {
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

TEST(RoughingPages, Cases) {
  const CommaLocale comma;
  TestApplication application;
  const QStringList paragraphs =
      QString::fromStdString(ReadFile(SourcePath("tests/dialogs/roughing.txt"))).split("\n\n");
  ASSERT_GT(paragraphs.size(), 1);
  for (const QString &paragraph : paragraphs.sliced(1)) Case(paragraph, application).Run();
}

// Any finite numbers and any codes, but sound switches, and copies that agree.
Blocks RandomBlocks(Random &random) {
  Blocks blocks;
  for (const char *name : {"cut", "entry"}) {
    for (int offset = 0; offset < static_cast<int>(sizeof(MopCutParams)); offset += 4) {
      blocks.Set(text_Format("%s %d %d", name, offset, random.Int(-1, 9)));
      blocks.Set(
          text_Format("%s %d %.17e", name, offset, random.Real(-1, 1) * random.Magnitude(1e-9, 1e9)));  // doubles only
    }
  }
  MopCutParams &cut = blocks.cut;
  for (std::int32_t *flag : {&cut.patternOption, &cut.cutAtRegionHeights, &cut.cornerRounding, &cut.orderPasses})
    *flag = random.Int(0, 2);
  MopEntryExitParams &entry = blocks.entry;
  entry.verticalApproachDistance = entry.verticalApproachCopy;
  entry.inAirType = entry.inAirTypeCopy;
  entry.extension = entry.extensionCopy;
  entry.inAirApproachDistance = entry.inAirApproachCopy;
  return blocks;
}

TEST(RoughingPages, WhatNobodyTouchedKeepsItsBytes) {
  TestApplication application;
  Random random;
  for (int trial = 0; trial < 25; ++trial) {
    Blocks blocks = RandomBlocks(random);
    const Blocks before = blocks;
    const auto lookAround = [](QWidget &window) {
      DoSteps(window,
              "tab Cut Levels; tab Engage/Retract; tab Advanced Cut Parameters; tab Cut Parameters; press Generate");
    };
    ASSERT_EQ(RunModal([&] { return KnownSheets().at("HorizontalRoughing")(blocks, kSamplePart); }, lookAround), kIdOk);
    EXPECT_EQ(blocks.ChangesSince(before), "");
  }
}

TEST(RoughingPages, OnlyTheAllowedOffsetPatternIsOffered) {
  const TestApplication application;
  CHroughParamsDlg page;
  page.allowedPatterns = CHroughParamsDlg::kOfferStockOffset;
  page.cutPattern = CutPattern::PartOffset;
  CCutPropertySheet sheet("Sheet");
  sheet.AddPage(page);
  RunModal([&] { return sheet.DoModal(); },
           [](QWidget &window) {
             EXPECT_EQ(FindControl(window, 1029), nullptr);
             EXPECT_TRUE(FindControl(window, 1030)->property("checked").toBool());
           });
  EXPECT_EQ(page.cutPattern, CutPattern::Offset);
}

TEST(RoughingPages, InInches) {
  const TestApplication application;
  Blocks blocks{mop_CutDefaults(MopType::HorizontalRoughing, false),
                mop_EntryExitDefaults(MopType::HorizontalRoughing, false)};
  HorizontalRoughingSheet sheet("Sheet", HorizontalRoughingSheet::kReRoughingHelp, {{0, 0, -1}, {1, 1, 2}}, false);
  RunModal([&] { return sheet.Edit(blocks.cut, blocks.entry); },
           [](QWidget &window) {
             EXPECT_EQ((Texts{TextOf(window, 106), TextOf(window, 1052), TextOf(window, 1063)}),
                       (Texts{"0.01", "0.025", "0.125"}));
             DoSteps(window, "tab Cut Levels; click 1131; down 1135");
             EXPECT_EQ((Texts{TextOf(window, 1074), TextOf(window, 1077), TextOf(window, 1079)}),
                       (Texts{"0.25", "1.9", "-1"}));
           });
}

// Nothing that is in view may be smaller than it needs, or share its Alt key.
void ExpectSoundPage(QWidget &window) {
  QSet<QKeySequence> keys;
  for (const QWidget *widget : window.findChildren<QWidget *>()) {
    const QString text = widget->property("text").toString();
    if (!widget->isVisible() || text.isEmpty() || widget->inherits("QLineEdit")) continue;
    EXPECT_GE(widget->width(), widget->sizeHint().width()) << text.toStdString();
    EXPECT_EQ(widget->visibleRegion().boundingRect(), widget->rect()) << text.toStdString();
    const QKeySequence key = QKeySequence::mnemonic(text);
    EXPECT_FALSE(keys.contains(key)) << text.toStdString();
    if (!key.isEmpty()) keys.insert(key);
  }
  EXPECT_GT(keys.size(), 8);
}

TEST(RoughingPages, EveryPageFitsTheSizeThatTheSheetAsksForAtTheStart) {
  const TestApplication application;
  for (const char *name : {"HorizontalRoughing", "EntryExit"}) {
    Blocks blocks;
    RunModal([&] { return KnownSheets().at(name)(blocks, kSamplePart); },
             [](QWidget &window) {
               QApplication::processEvents();
               QTabWidget &tabs = *window.findChild<QTabWidget *>();
               for (int index = 0; index < tabs.count(); ++index) {
                 tabs.setCurrentIndex(index);
                 QApplication::processEvents();
                 ExpectSoundPage(window);
               }
             });
  }
}

}  // namespace
