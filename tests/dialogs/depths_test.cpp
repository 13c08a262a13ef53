#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Typed, stepped or shared out by the slider.
std::string ChangeOfSomeDepth(Random &random) {
  constexpr int kTotal[] = {1554, 1588}, kRough[] = {1586, 1587}, kFinish[] = {1585, 1584};
  const auto &[field, spin] = random.Chance() ? kTotal : random.Chance() ? kRough : kFinish;
  switch (random.Int(0, 3)) {
    case 0: return text_Format("select 1593 %d", random.Int(0, 10));
    case 1: return text_Format(random.Chance() ? "up %d" : "down %d", spin);
    default: return text_Format("type %d %d", field, random.Int(-1, 12));
  }
}

// Whatever depths a machinist tries out, no level becomes deeper than the steps that the sheet had.
TEST(DepthControl, NoDepthMakesAStepLarger) {
  const TestApplication application;
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    constexpr const char *kSheets[] = {"Facing", "Pocketing", "Profiling", "Engraving"};
    const KnownSheet &sheet = KnownSheets().at(kSheets[trial % 4]);
    Blocks blocks(sheet.type);
    MopCutParams &cut = blocks.cut();
    cut.totalDepth = cut.roughDepth = random.Int(0, 8);
    cut.roughStepdown = random.Int(1, 4);
    cut.finishStepdown = random.Int(0, 2);  // none in older operations
    const double roughStep = cut.roughStepdown, finishStep = cut.finishStepdown;
    std::string steps = "tab Cut Levels";
    for (int i = 0; i < 12; ++i) steps += "; " + ChangeOfSomeDepth(random);
    SCOPED_TRACE(steps);
    RunModal([&] { return sheet.run(blocks, {.part = kSamplePart}); },
             [&](QWidget &window) { DoSteps(window, steps + "; press Generate"); });
    EXPECT_NEAR(cut.roughDepth + cut.finishDepth, cut.totalDepth, 1e-9);
    EXPECT_GT(cut.roughStepdown, 0);
    EXPECT_LE(cut.roughStepdown, roughStep);
    EXPECT_LE(cut.finishStepdown, finishStep > 0 ? finishStep : roughStep);
    EXPECT_TRUE(cut.finishStepdown > 0 || cut.finishDepth == 0);
  }
}

}  // namespace
