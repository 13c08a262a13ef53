/*
 * Tries random series of depth changes on four sheets and checks that the stepdowns remain what
 * was typed. A model draws each step as text and at the same time moves its own expectation. The
 * whole series is fixed before the sheet opens, then played in one go and closed with Generate.
 * Afterwards the stored block must lie within the model's limits.
 */
#include "cfiles/base/text/text.h"
#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "dialogs/sheets.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Whatever depths a machinist tries out, the steps are those that he typed.
class StepsOfDepths {
 public:
  StepsOfDepths(const MopCutParams &cut, Random &numbers)
      : rough(cut.roughStepdown),
        leastFinish(cut.finishStepdown),
        mostFinish(cut.finishStepdown > 0 ? cut.finishStepdown : kMostStep),
        random(numbers) {}

  std::string ChangeSomething() {
    // About one step in five types a stepdown; the others touch depths only.
    if (!random.Chance(0.2)) return ChangeSomeDepth();
    const int step = random.Int(1, kMostStep);
    if (random.Chance()) return text_Format("type 1575 %g", rough = step);
    // A typed finish step closes the range again to that single value.
    return text_Format("type 1577 %g", leastFinish = mostFinish = step);
  }

  void ExpectIn(const MopCutParams &cut) const {
    EXPECT_EQ(cut.roughStepdown, rough);
    EXPECT_GE(cut.finishStepdown, leastFinish);
    EXPECT_LE(cut.finishStepdown, mostFinish);
    // A finish depth can't be cut without a positive step.
    EXPECT_TRUE(cut.finishStepdown > 0 || cut.finishDepth == 0);
  }

 private:
  static constexpr int kMostStep = 4;

  // Typed, stepped or shared out by the slider. What comes from the rough depth is finished in no deeper steps.
  std::string ChangeSomeDepth() {
    constexpr int kTotal[] = {1554, 1588}, kRough[] = {1586, 1587}, kFinish[] = {1585, 1584};
    // Each pair holds the id of the edit first and that of its arrows second.
    const auto &[field, spin] = random.Chance() ? kTotal : random.Chance() ? kRough : kFinish;
    const int way = random.Int(0, 3);
    // The slider and a rough depth can turn rough steps into finish steps: with a finish step of 2
    // and a rough one of 1, the lower limit falls to 1. The upper limit stays.
    if (way == 0 || field == kRough[0]) leastFinish = std::min(leastFinish, rough);
    switch (way) {
      case 0: return text_Format("select 1593 %d", random.Int(0, 10));
      case 1: return text_Format(random.Chance() ? "up %d" : "down %d", spin);
      // Tenths from -1 to 12, so that negative depths are tried as well.
      default: return text_Format("type %d %g", field, random.Int(-10, 120) / 10.0);
    }
  }

  double rough, leastFinish, mostFinish;
  Random &random;
};

TEST(DepthControl, NoDepthChangesAStep) {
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
    StepsOfDepths expected(cut, random);
    std::string steps = "tab Cut Levels";
    for (int i = 0; i < 12; ++i) steps += "; " + expected.ChangeSomething();
    // A failure prints the full series, which can be played again by hand.
    SCOPED_TRACE(steps);
    RunModal([&] { return sheet.run(blocks, {.part = kSamplePart}); },
             [&](QWidget &window) { DoSteps(window, steps + "; press Generate"); });
    // Whatever was typed last, the two parts must add up to the total.
    EXPECT_NEAR(cut.roughDepth + cut.finishDepth, cut.totalDepth, 1e-9);
    expected.ExpectIn(cut);
  }
}

}  // namespace
