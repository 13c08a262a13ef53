/*
 * Runs the roughing sheets as a user would and compares the parameter blocks before and after. One
 * test feeds random blocks through all the named tabs and demands that nothing changes, so a page
 * may not round, clamp or normalise a value it merely shows. The others check a page that offers a
 * limited choice of patterns, and the values shown for a part in inches.
 */
#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/CCutPropertySheet.h"
#include "dialogs/roughing/CHroughParamsDlg.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Any finite numbers and any codes, but sound switches, and copies that agree.
Blocks RandomBlocks(Random &random) {
  Blocks blocks;
  for (const char *name : {"cut", "entry"}) {
    // Every four-byte offset first gets a whole number and then a real one, which takes effect
    // only where a double starts. This way members are filled without being named.
    for (int offset = 0; offset < static_cast<int>(sizeof(MopCutParams)); offset += 4) {
      blocks.Set(text_Format("%s %d %d", name, offset, random.Int(-1, 9)));
      blocks.Set(
          text_Format("%s %d %.17e", name, offset, random.Real(-1, 1) * random.Magnitude(1e-9, 1e9)));  // doubles only
    }
  }
  MopCutParams &cut = blocks.cut();
  // The fill above may leave any of its codes in these flags, so they are set again afterwards.
  for (std::int32_t *flag : {&cut.cleanup(), &cut.clearFlats(), &cut.cornerRounding, &cut.smoothConnections()})
    *flag = random.Int(0, 2);
  MopEntryExitParams &entry = blocks.entry();
  // The fill gives a member and its copy unrelated values. They are made equal before the caller
  // takes its snapshot, so that a page which writes both from one control leaves no difference.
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
    // A sheet that does not close with OK ends the test here, as the comparison below would say
    // nothing about saving.
    ASSERT_EQ(
        RunModal([&] { return KnownSheets().at("HorizontalRoughing").run(blocks, {.part = kSamplePart}); }, lookAround),
        kIdOk);
    EXPECT_EQ(blocks.ChangesSince(before), "");
  }
}

TEST(RoughingPages, OnlyTheAllowedOffsetPatternIsOffered) {
  const TestApplication application;
  CHroughParamsDlg page;
  page.allowedPatterns = CHroughParamsDlg::kOfferStockOffset;
  // The page starts with a pattern it does not offer. Nothing is clicked below, yet control 1030
  // must show as checked and the page must end with Offset.
  page.pattern.cutPattern = CutPattern::PartOffset;
  CCutPropertySheet sheet("Sheet");
  sheet.AddPage(page);
  RunModal([&] { return sheet.DoModal(); },
           [](QWidget &window) {
             // The control for the pattern that is not allowed must be absent, not just disabled.
             EXPECT_EQ(FindControl(window, 1029), nullptr);
             EXPECT_TRUE(FindControl(window, 1030)->property("checked").toBool());
           });
  EXPECT_EQ(page.pattern.cutPattern, CutPattern::Offset);
}

TEST(RoughingPages, InInches) {
  const TestApplication application;
  Blocks blocks(MopType::HorizontalReRoughing, false);
  const SheetScene scene{.metric = false, .part = {{0, 0, -1}, {1, 1, 2}}};
  RunModal([&] { return KnownSheets().at("HorizontalReRoughing").run(blocks, scene); },
           [](QWidget &window) {
             EXPECT_EQ((Texts{TextOf(window, 106), TextOf(window, 1052), TextOf(window, 1063)}),
                       (Texts{"0.01", "0.025", "0.125"}));
             DoSteps(window, "tab Cut Levels; click 1131; down 1135");
             // The scene's part runs from z -1 to 2, so 1.9 lies 0.1 below its top and -1 is its
             // bottom.
             EXPECT_EQ((Texts{TextOf(window, 1074), TextOf(window, 1077), TextOf(window, 1079)}),
                       (Texts{"0.25", "1.9", "-1"}));
           });
}

}  // namespace
