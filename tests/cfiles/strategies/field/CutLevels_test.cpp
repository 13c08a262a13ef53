/*
 * Checks the heights at which a block is cut between 30 and 0. Levels samples the rig's part, asks
 * for the levels and writes them as text, so a case is a set of cut parameters beside the text it
 * must give. A failed request gives the number of its status instead. The rig keeps its settings
 * from one call to the next.
 */
#include "cfiles/strategies/field/CutLevels.h"

#include "cfiles/base/text/text.h"
#include "cfiles/strategies/RunRig.h"
#include "support/check.h"

namespace {

// From 30 down to 0, as text; or the status.
std::string Levels(RunRig &rig) {
  HeightMap field;
  Require(path_SampleField(kMapHeights, *rig.projection, path_BoxWithinReach(*rig.projection, 0), 0.5, field));
  std::vector<double> heights;
  const Status status = path_ComputeCutLevels(rig.run, 30, 0, &field, heights);
  std::string text = status == Status::Ok ? "" : std::to_string(int(status));
  for (const double height : heights) text += text_Format("%.7g ", height);
  return text;
}

TEST(CutLevels, FollowTheBlock) {
  using enum StepdownMode;
  // A distance is an upper limit: 30 / 7 needs five steps, so each is 6. With cutAtRegionHeights
  // the steps stay whole, 30 - 7 = 23, and start again from the block's top at 20.50001.
  const std::pair<MopCutParams, std::string> kCases[] = {
      {{.stepdownMode = Distance, .roughStepdown = 7}, "24 18 12 6 0 "},
      {{.stepdownMode = Count, .stepdownCount = 3}, "20 10 0 "},
      {{.stepdownMode = Percent, .finishStepdown = 150}, "15 0 "},
      {{.stepdownMode = Distance, .roughStepdown = 7, .cutAtRegionHeights = 1}, "23 20.50001 13.50001 6.50001 0 "},
      {{.stepdownCount = 2, .useGivenZ = 1, .givenZ = 12, .useBottomZ = 1, .bottomZ = 4}, "8 4 "},
      {{.stepdownCount = 2, .givenZ = 12, .bottomZ = 4}, "15 0 "},
      {{.stepdownCount = 2, .useBottomZ = 1, .bottomZ = 30}, "-23"},
      {{.stepdownCount = 0}, "-62"},
      {{.stepdownMode = Distance, .roughStepdown = 1e-4}, "-62"},
      {{.stepdownMode = StepdownMode{3}, .roughStepdown = 1}, "-62"}};
  RunRig rig(BoxSoup({{}, {20, 20, 20}}), "flat:10", 0.5);
  for (const auto &[cut, expected] : kCases) {
    rig.cut = cut;
    EXPECT_EQ(Levels(rig), expected);
  }
  // Given levels are sorted downwards and near duplicates merged. They win over the stepdown mode,
  // since rig.cut still holds the last case, which failed.
  const double given[] = {20, 10, 15, 10 + 1e-7};
  rig.job.cutLevels = given;
  EXPECT_EQ(Levels(rig), "20 15 10 ");
}

TEST(CutLevels, ClearAFloorWithLittlePlayButNoneThatTheToolCannotReach) {
  // The tool is 12 wide: a pocket of 14 leaves it 2 of play, one of 11 does not let it in, so the
  // floor at 5 adds no level.
  for (const auto &[width, expected] : {std::pair(14.0, "5.00001 0 "), {11.0, "0 "}}) {
    const Soup walls = BoxSoup({{-5, -5, 0}, {0, 19, 30}}) + BoxSoup({{width, -5, 0}, {19, 19, 30}}) +
                       BoxSoup({{-5, -5, 0}, {19, 0, 30}}) + BoxSoup({{-5, 14, 0}, {19, 19, 30}});
    RunRig rig(walls + BoxSoup({{0, 0, 1}, {width, 14, 5}}), "flat:12");
    rig.cut = {.stepdownCount = 1, .cutAtRegionHeights = 1};
    EXPECT_EQ(Levels(rig), expected);
  }
}

}  // namespace
