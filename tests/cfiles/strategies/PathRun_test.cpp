#include "cfiles/strategies/PathRun.h"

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
    const PathJob job{projection, cut, entryExit, clearance, regions, nullptr, stock};
    const Status status = path_Run("Line", job, need, *toolpath, [&](PathRun &run) {
      if (cuts) passlink_AppendTrace(run.transferHeight, *Polyline({{0, 0, 11}, {9, 0, 11}}), run.toolpath);
      return path_LinkRun(true, run);
    });
    return status == Status::Ok ? Outline(*toolpath) : std::to_string(int(status)) + Outline(*toolpath);
  }
};

TEST(PathRun, TransfersAboveAllAndSpellsOutTheVerticalApproach) {
  EXPECT_EQ(LineJob{}.Run(), "MOTION/START TRANSFER 0,0,15 PLUNGE 0,0,11 CUT 0,0,11 9,0,11 TRANSFER 9,0,15");
  const LineJob low{.entryExit = {.engageKind = LeadKind::VerticalApproach, .relinkEngageLength = 1},
                    .clearance = {.clearanceMode = ClearanceMode::Absolute, .clearanceZ = 2},
                    .stock = {{}, {20, 20, 15}}};
  EXPECT_EQ(low.Run(), "MOTION/START TRANSFER 0,0,18 PLUNGE 0,0,12 APPROACH 0,0,11 CUT 0,0,11 9,0,11 TRANSFER 9,0,18");
}

// An eighth of the mill's radius is 0.375.
TEST(PathRun, OnlySkimLeadsFromTheSideOutOfTheRegions) {
  const auto wayIn = [](LinkMode mode, double left, double back) {
    const LineJob job{
        .entryExit = {.engageKind = LeadKind::Line, .engageSideLineLength = std::sqrt(32), .linkMode = mode},
        .regions = ListOf(Rectangle({left, -9, 0}, {30, back, 0}))};
    const std::string all = job.Run(), before = "MOTION/START TRANSFER ";
    return all.substr(before.size(), all.find(" 0,0,11") - before.size());
  };
  const std::string whole = "-4,4,15 PLUNGE -4,4,11 ENGAGE RADIAL_ENGAGE";
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.65, 9), whole);
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.6, 9), "0,4,15 PLUNGE 0,4,11 ENGAGE RADIAL_ENGAGE");
  EXPECT_EQ(wayIn(LinkMode::ClearancePlane, -3.6, 3.6), "0,0,15 PLUNGE");
  EXPECT_EQ(wayIn(LinkMode::Skim, -3.6, 3.6), whole);
}

TEST(PathRun, AFailureLeavesNoRecord) {
  EXPECT_EQ(LineJob{.cuts = false}.Run(), "-34");
  EXPECT_EQ(LineJob{.cut = {}}.Run(), "-33");
  EXPECT_EQ(LineJob{.clearance = {.clearanceMode = ClearanceMode{4}}}.Run(), "-60");
  EXPECT_EQ(LineJob{.need = RegionNeed::Curve}.Run(), "-2");
  EXPECT_EQ(LineJob{.regions = ListOf(Polyline({{}, {9, 0, 0}, {9, 9, 0}}))}.Run(), "-26");
}

}  // namespace
