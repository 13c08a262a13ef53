/*
 * Runs a whole path job around a driver that cuts a single line, and compares the outline of the
 * resulting toolpath as text. LineJob holds the parameters that a test may change; its Run makes
 * the part, projection and toolpath, lets path_Run call the driver, and returns the outline, with
 * the status in front if the run failed. The tests cover transfer heights and vertical approaches,
 * leads near region borders, failures, and the remark about crossing boundaries, which is compared
 * with plain box arithmetic on random rectangles.
 */
#include "cfiles/strategies/PathRun.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// A driver that cuts one line on top of a block 10 high, with half a millimetre left on it.
struct LineJob {
  MopCutParams cut{.intol = 0.01, .outtol = 0.01, .stock = 0.5};
  MopEntryExitParams entryExit;
  MopClearanceParams clearance;
  TraceList regions;
  BoundingBox stock;
  RegionNeed need = RegionNeed::Optional;
  bool cuts = true;

  std::string Run() const {
    const Owned<Geom> part = GeomOf(BoxSoup({{}, {20, 20, 10}}));
    Owned<Projection> projection;
    Require(proj_CreateOrUpdate(ProjectionMode::Grid, {0.01, 0.01, 0.5}, *ParseTool("flat:6"), *part, projection));
    const Owned<ClsToolpath> toolpath = ToolpathOf("MOTION/START");
    PathJob job{projection, cut, entryExit, clearance, regions, nullptr, stock};
    job.block = stock;
    const Status status = path_Run("Line", job, need, *toolpath, [&](PathRun &run) {
      // The driver writes only the cut. The transfers, plunges and leads that the tests expect
      // come from the linking in the next line and from path_Run.
      if (cuts) passlink_AppendTrace(run.transferHeight, *Polyline({{0, 0, 11}, {9, 0, 11}}), run.toolpath);
      return path_LinkRun(true, run);
    });
    // On failure the outline still follows the number, so an expected text of just "-34" also
    // states that the toolpath is empty, without even its MOTION/START.
    return status == Status::Ok ? Outline(*toolpath) : std::to_string(int(status)) + Outline(*toolpath);
  }
};

TEST(PathRun, TransfersAboveAllAndSpellsOutTheVerticalApproach) {
  EXPECT_EQ(LineJob{}.Run(), "MOTION/START TRANSFER 0,0,15 PLUNGE 0,0,11 CUT 0,0,11 9,0,11 TRANSFER 9,0,15");
  const LineJob low{.entryExit = {.engageKind = LeadKind::VerticalApproach, .relinkEngageLength = 1},
                    .clearance = {.clearanceMode = ClearanceMode::Absolute, .clearanceZ = 2},
                    .stock = {{}, {20, 20, 15}}};
  // The absolute clearance of 2 lies below the block's top at 15, so the transfer goes to 18
  // instead. The engage length of 1 ends the plunge at 12 and leaves the last millimetre to the
  // approach.
  EXPECT_EQ(low.Run(), "MOTION/START TRANSFER 0,0,18 PLUNGE 0,0,12 APPROACH 0,0,11 CUT 0,0,11 9,0,11 TRANSFER 9,0,18");
}

// An eighth of the mill's radius is 0.375.
TEST(PathRun, OnlySkimLeadsFromTheSideOutOfTheRegions) {
  // Gives the part of the outline between the first TRANSFER and the first arrival at 0,0,11. The
  // side line of sqrt(32) starts 4 to the left of the cut's start and 4 behind it.
  const auto wayIn = [](LinkMode mode, double left, double back) {
    const LineJob job{
        .entryExit = {.engageKind = LeadKind::Line, .engageSideLineLength = std::sqrt(32), .linkMode = mode},
        .regions = ListOf(Rectangle({left, -9, 0}, {30, back, 0}))};
    const std::string all = job.Run(), before = "MOTION/START TRANSFER ";
    return all.substr(before.size(), all.find(" 0,0,11") - before.size());
  };
  const std::string whole = "-4,4,15 PLUNGE -4,4,11 ENGAGE RADIAL_ENGAGE";
  // With the border at -3.65 the start at -4 is 0.35 outside, within the 0.375 allowed. At -3.6 it
  // is 0.4 outside, and the lead is cut down to the part from 0,4. If the border behind is also at
  // 3.6, no lead remains. Skimming keeps the whole lead in that same region.
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.65, 9), whole);
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.6, 9), "0,4,15 PLUNGE 0,4,11 ENGAGE RADIAL_ENGAGE");
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.6, 3.6), "0,0,15 PLUNGE");
  EXPECT_EQ(wayIn(LinkMode::Skim, -3.6, 3.6), whole);
}

TEST(PathRun, AFailureLeavesNoRecord) {
  // In turn: a driver that cuts nothing, cut parameters without the tolerances, an unknown
  // clearance mode, a needed region that isn't there, and a region that isn't closed.
  EXPECT_EQ(LineJob{.cuts = false}.Run(), "-34");
  EXPECT_EQ(LineJob{.cut = {}}.Run(), "-33");
  EXPECT_EQ(LineJob{.clearance = {.clearanceMode = ClearanceMode{4}}}.Run(), "-60");
  EXPECT_EQ(LineJob{.need = RegionNeed::Curve}.Run(), "-2");
  EXPECT_EQ(LineJob{.regions = ListOf(Polyline({{}, {9, 0, 0}, {9, 9, 0}}))}.Run(), "-26");
}

// A rectangle on a grid, so that many touch. It begins at any of two corners.
Owned<Trace> RandomRectangle(Random &random, BoundingBox &box) {
  // Corners fall on multiples of 4 from -24 to 20 and sides measure 4 to 48, so shared edges and
  // equal boxes come up often.
  box.min = {random.Int(-6, 5) * 4.0, random.Int(-6, 5) * 4.0, 0};
  box.max = box.min + Vec3{random.Int(1, 12) * 4.0, random.Int(1, 12) * 4.0, 0};
  return random.Chance() ? Rectangle(box.min, box.max) : Rectangle(box.max, box.min);
}

TEST(PathRun, AsksWhereBoundariesCrossBeyondBlockAndPart) {
  Random random;
  int crossing = 0;
  for (int trial = 0; trial < Trials(300) && !HasFailure(); ++trial) {
    BoundingBox a, b, material{{}, {20, 20, 10}};
    LineJob job{.regions = ListOf(RandomRectangle(random, a), RandomRectangle(random, b)), .cuts = random.Chance(0.9)};
    // Reaches round every rectangle that can come up, as those stay between -24 and 68. It changes
    // the nesting but not what is expected.
    if (random.Chance()) trace_AppendToList(Rectangle({-30, -30, 0}, {80, 80, 0}), job.regions);  // both are islands
    // This block contains the part, so its box alone can stand for both.
    if (random.Chance()) material = job.stock = {{-8, -4, 0}, {24, 20, 10}};
    const BoundingBox shared{{std::max(a.min.x, b.min.x), std::max(a.min.y, b.min.y), 0},
                             {std::min(a.max.x, b.max.x), std::min(a.max.y, b.max.y), 0}};
    // The strict signs make boxes that only touch count as apart. Together with the next line,
    // crossing means a shared area with neither box inside the other.
    const bool overlap = shared.min.x < shared.max.x && shared.min.y < shared.max.y;
    const bool cross = overlap && !bbox_Contains2D(a, b) && !bbox_Contains2D(b, a);
    const bool reachesOut = !bbox_Contains2D(a, material) || !bbox_Contains2D(b, material);
    // Has to exist before the run, as it gathers the remarks made during it.
    RemarkCollector heard;
    job.Run();
    // A run that cuts nothing fails and must not ask, hence job.cuts in the expectation.
    EXPECT_EQ(remarks_Text(heard.remarks).find("Boundaries cross") == 0, cross && reachesOut && job.cuts)
        << a.min << a.max << b.min << b.max;
    crossing += cross && reachesOut;
  }
  // Guards against a test that proves nothing: at least a tenth of the trials must have had
  // boundaries that cross.
  EXPECT_GT(crossing, Trials(300) / 10);
}

}  // namespace
