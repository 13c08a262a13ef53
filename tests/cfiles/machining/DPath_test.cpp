/*
 * Checks drilling from circles to the finished toolpath. A Job holds curves, tool and settings; a
 * test changes what it needs, adds circles and calls Run, which starts a new toolpath before it
 * drills. The results are read back by stepping through the positions or by looking at the first
 * cycle record. Sorting is checked apart from that, on points alone.
 */
#include "cfiles/machining/DPath.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"
#include "support/random.h"

namespace {

struct Job {
  TraceList curves;
  Owned<DrillToolRecord> tool = MakeDrill(10);
  // The sign of the spindle speed gives only the direction; dwell in revolutions has to be worked
  // out from 600.
  MopFeedsSpeeds feeds{.spindleSpeed = -600, .cutFeed = 80};
  MopHoleParams hole{.cycleType = MopType::Drilling, .drillDepth = 4, .drillCycle = ClsCycleSubType::Drill};
  MopHoleAuxParams aux{.approachDistance = 1};
  MopClearanceParams clearance;
  Owned<ClsToolpath> toolpath;

  void AddCircle(const Vec3 &centre, double radius = 3, const Vec3 &start = kAxisX) {
    Owned<Trace> circle;
    ASSERT_OK(trace_MakeCircle(centre, radius, start, kAxisZ, circle));
    trace_AppendToList(std::move(circle), curves);
  }
  Status Run() {
    cls_CreateToolpath(true, "Holes", "", nullptr, {}, toolpath);
    return DPath_Drilling({.curves = trace_GetListBoundingBox(curves)}, *tool, feeds, mop_RegionsOf(curves), hole, aux,
                          clearance, *toolpath);
  }
};

TEST(DPath, DrillsEveryHoleAndCrossesAboveThem) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    Job job;
    std::vector<Vec3> tops;
    for (int count = random.Int(1, 8); count > 0; --count) {
      // Steps of 100 along X set the holes apart, and tops keeps them in the order in which they
      // are added.
      job.AddCircle(tops.emplace_back(random.Point(40) + kAxisX * (100 * count)));
    }
    job.aux.retractMode = HoleRetract{random.Int(0, 1)};
    job.aux.skimDistance = 2 * random.Int(-1, 1);
    ASSERT_OK(job.Run());

    std::size_t drilled = 0;
    for (CLSStepper stepper = CLSStepper_Create(*job.toolpath); CLSStepper_Step(stepper);) {
      const Vec3 &from = stepper.previous.position, &to = stepper.current.position;
      if (DistanceXY(from, to) > 1e-9) {
        const double margin = job.aux.retractMode == HoleRetract::Skim ? std::max(job.aux.skimDistance, 0.0) : 5;
        // Even the lower end of a sideways move must clear the rims of both the hole just drilled
        // and the next one. A sideways move before the first hole is drilled, or after the last,
        // makes at() throw and so fails the test.
        ASSERT_GE(std::min(from.z, to.z) + 1e-9, std::max(tops.at(drilled - 1).z, tops.at(drilled).z) + margin);
      }
      // A hole counts once the tool is 4, the drill depth, below its rim, and only in its turn.
      if (drilled < tops.size() && Distance(to, tops[drilled] - kAxisZ * 4) < 1e-9) ++drilled;
    }
    EXPECT_EQ(drilled, tops.size());
  }
}

// The tool is wider than the way from one to the next.
TEST(DPath, DrillsTheUpperOfHolesThatStandCloseTogetherFirst) {
  for (const int sorted : {0, 1}) {
    Job job;
    job.hole.sortHoles = sorted;
    for (const Vec3 &rim : {Vec3(0, 0, 0), Vec3(50, 0, 0), Vec3(1, 0, 20), Vec3(50, 1, 5), Vec3(0, 1, 10)}) {
      job.AddCircle(rim);
    }
    ASSERT_OK(job.Run());
    std::vector<double> bottoms;
    for (CLSStepper stepper = CLSStepper_Create(*job.toolpath); CLSStepper_Step(stepper);) {
      const Vec3 &from = stepper.previous.position, &to = stepper.current.position;
      // Keeps the downward moves that end 4 below a multiple of 10, which are the bottoms of the
      // three holes near X = 0: rims at 20, 10 and 0 give 16, 6 and -4. The two holes at X = 50
      // are left out by the first condition.
      if (to.x < 25 && to.z < from.z && std::abs(std::remainder(to.z + 4, 10)) < 1e-9) bottoms.push_back(to.z);
    }
    EXPECT_EQ(bottoms, (std::vector<double>{16, 6, -4})) << sorted;
  }
}

TEST(DPath, FillsTheCycle) {
  using enum MopType;
  const struct {
    MopHoleParams hole;
    int subType;
    // The depth is 4 plus a tip of 10 / 2 = 5 at 90 degrees in the first case, and 8 / 2 = 4 for
    // the countersink; tapping ignores addToolTip. Three revolutions at 600 a minute last 0.3
    // seconds. The shift counts only for NoDrag here, not for Drag, nor for Back with shiftOn
    // unset. The last column is compared with threadsPerInch: the thread pitch when tapping, but
    // 360 for a shift that is on without a distance.
    double depth, dwell, shift, pitch;
  } cases[] = {
      {{.cycleType = Drilling, .drillDepth = 4, .drillCycle = ClsCycleSubType::Deep, .addToolTip = 1}, 2, 9},
      {{.cycleType = Drilling, .drillCycle = ClsCycleSubType::Countersink, .countersinkDiameter = 8}, 3, 4},
      {{.cycleType = Tapping, .drillDepth = 4, .addToolTip = 1, .tapCycle = ClsCycleSubType::LeftHand},
       10,
       4,
       0,
       0,
       1.25},
      {{.cycleType = Boring,
        .drillDepth = 4,
        .dwellMode = DwellMode::Revolutions,
        .dwellRevolutions = 3,
        .boreCycle = ClsCycleSubType::Drag,
        .shiftDistance = 1,
        .shiftOn = 1},
       5,
       4,
       0.3},
      {{.cycleType = Boring, .drillDepth = 4, .boreCycle = ClsCycleSubType::NoDrag, .shiftDistance = 1, .shiftOn = 1},
       6,
       4,
       0,
       1},
      {{.cycleType = Boring, .drillDepth = 4, .boreCycle = ClsCycleSubType::NoDrag, .shiftOn = 1}, 6, 4, 0, 360},
      {{.cycleType = ReverseBoring,
        .drillDepth = 4,
        .dwellMode = DwellMode::Time,
        .dwellTime = 2,
        .boreCycle = ClsCycleSubType::Back,
        .shiftDistance = 1},
       8,
       4,
       2}};
  for (const auto &[hole, subType, depth, dwell, shift, pitch] : cases) {
    Job job{.hole = hole};
    job.tool->tipAngle = 90;
    job.tool->threadPitch = 1.25;
    job.AddCircle({});
    ASSERT_OK(job.Run());
    const auto isCycle = [](const ClsRecord &record) { return record.kind == ClsKind::Cycle; };
    const ClsCycle &cycle = std::ranges::find_if(job.toolpath->records, isCycle)->cycle();
    EXPECT_EQ(cycle.subType, ClsCycleSubType{subType});
    EXPECT_TRUE(IsNear({cycle.depth, cycle.dwell, cycle.orient}, {depth, dwell, shift}));
    // Feed and clearance come straight from the job, as cutFeed 80 and approachDistance 1.
    EXPECT_EQ(Vec3(cycle.threadsPerInch, cycle.feed, cycle.clearance), Vec3(pitch, 80, 1));
  }
}

// Without a chamfer a centre drill has no pilot.
TEST(DPath, AToolsTipIsThePointThatItHas) {
  // At 90 degrees a cone is as long as half its width: 8 / 2 = 4 for the whole drill, 3 / 2 = 1.5
  // for the pilot. Whether the chamfer is 60 or 90 makes no difference, but without one the
  // pilot's width doesn't count.
  const struct { double pilot, chamfer, tip; } cases[] = {{0, 0, 4}, {3, 60, 1.5}, {3, 90, 1.5}, {3, 0, 4}};
  for (const auto &[pilot, chamfer, tip] : cases) {
    Job job{
        .hole = {
            .cycleType = MopType::Drilling, .drillDepth = 1, .drillCycle = ClsCycleSubType::Drill, .addToolTip = 1}};
    ASSERT_OK(DTool_Create({.diameter = 8,
                            .fluteLength = 20,
                            .totalLength = 40,
                            .tipAngle = 90,
                            .tipDiameter = pilot,
                            .taperAngle = chamfer,
                            .tipLength = 4},
                           job.tool));
    job.AddCircle({});
    ASSERT_OK(job.Run());
    const auto isCycle = [](const ClsRecord &record) { return record.kind == ClsKind::Cycle; };
    EXPECT_NEAR(std::ranges::find_if(job.toolpath->records, isCycle)->cycle().depth, 1 + tip, 1e-9);
  }
}

TEST(DPath, ClearsAStockThatItIsNotShown) {
  Job job{.clearance = {.clearanceMode = ClearanceMode::AboveStock, .stockOffset = 3, .partTop = 10, .stockTop = 14}};
  job.AddCircle({0, 0, 10});
  ASSERT_OK(job.Run());
  // The stock's top of 14 plus the offset of 3 gives 17; the part's top, though it is at the rim,
  // doesn't decide.
  EXPECT_NEAR(cls_FirstPositionRecord(*job.toolpath)->position().z, 17, 1e-4);
}

TEST(DPath, AFailureLeavesNoToolpath) {
  Job nothing, shallow, flatCountersink, unclear;
  // Without depth there is nothing to drill, and a countersink with a tip angle of 0 has no depth
  // that would follow from its diameter.
  shallow.hole.drillDepth = 0;
  flatCountersink.hole = {
      .cycleType = MopType::Drilling, .drillCycle = ClsCycleSubType::Countersink, .countersinkDiameter = 8};
  flatCountersink.tool->tipAngle = 0;
  unclear.clearance.clearanceMode = ClearanceMode{4};
  for (const auto &[job, status] : {std::pair{&nothing, Status::BadArgument},
                                    {&shallow, Status::BadDrillDepth},
                                    {&flatCountersink, Status::BadDrillDepth},
                                    {&unclear, Status::BadClearance}}) {
    if (job != &nothing) job->AddCircle({});
    EXPECT_EQ(job->Run(), status);
    // Run has made the toolpath before the drilling fails, so it exists but must hold no records,
    // and the busy state must be over.
    EXPECT_TRUE(job->toolpath->records.empty() && !appsup_IsBusy());
  }
}

TEST(DPath, SortsScatteredRows) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const MopHoleParams params{
        .sortAngle = random.Real(-360, 720), .sortFromPositiveSide = random.Int(0, 1), .sortOneWay = random.Int(0, 1)};
    const Vec3 origin = random.Point(50);
    ElemArray<Vec3> holes;
    for (int row = 0; row < 4; ++row) {
      for (int i = 0; i < 9; ++i) {
        // Rows are 5 apart and vary by at most 0.008, which must not split a row. Unless all rows
        // go one way, the odd ones run backwards, here from 0 to -40.
        const Vec3 local{5.0 * (row % 2 && !params.sortOneWay ? -i : i),
                         5.0 * (params.highToLow() ? -row : row) + random.Real(0, 0.008), 0};
        array_Append(origin + bs_RotateVector(local, kAxisZ, params.sortAngle * kRadiansPerDegree), holes);
      }
    }
    const std::vector<Vec3> expected = holes.elements;
    // The holes are built in the expected order and shuffled, so sorting has to restore exactly
    // that order.
    for (int i = 1; i < holes.size(); ++i) std::swap(holes[i], holes[random.Int(0, i)]);
    DPath_SortHoles(params, holes);
    ASSERT_EQ(holes.elements, expected);
  }
}

}  // namespace
