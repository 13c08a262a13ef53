#include "cfiles/machining/DPath.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/random.h"

namespace {

struct Job {
  TraceList curves;
  Owned<DrillToolRecord> tool = MakeDrill(10);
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
        ASSERT_GE(std::min(from.z, to.z) + 1e-9, std::max(tops.at(drilled - 1).z, tops.at(drilled).z) + margin);
      }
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
    EXPECT_EQ(Vec3(cycle.threadsPerInch, cycle.feed, cycle.clearance), Vec3(pitch, 80, 1));
  }
}

// Without a chamfer a centre drill has no pilot.
TEST(DPath, AToolsTipIsThePointThatItHas) {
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
  EXPECT_NEAR(cls_FirstPositionRecord(*job.toolpath)->position().z, 17, 1e-4);
}

TEST(DPath, AFailureLeavesNoToolpath) {
  Job nothing, shallow, flatCountersink, unclear;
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
    EXPECT_TRUE(job->toolpath->records.empty() && !appsup_IsBusy());
  }
}

TEST(DPath, FindsTheHoleOfEachCurve) {
  Job job;
  job.AddCircle({100.1, 200.3, 1});
  job.AddCircle({100.1, 200.3, 1}, 7, {0.6, 0.8, 0});
  trace_AppendToList(trace_MakeArc3Points({5, 0, 2}, {3, 4, 2}, {0, 5, 2}), job.curves);
  bslist_Append(trace_MakeQuadNode({0, 0, 3}, {4, 0, 3}, {4, 2, 3}, {0, 2, 3}), job.curves);
  bslist_Append(trace_MakeLineNode({7, 7, 4}, {9, 9, 4}), job.curves);
  bslist_Append(trace_MakePointNode({8, 8, 5}), job.curves);
  const Vec3 expected[] = {{100.1, 200.3, 1}, {0, 0, 2}, {2, 1, 3}, {7, 7, 4}, {8, 8, 5}};
  const ElemArray<Vec3> holes = DPath_CollectHoles(mop_RegionsOf(job.curves), {});
  ASSERT_EQ(holes.size(), 5);
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(IsNear(holes[i], expected[i]));
  EXPECT_EQ(DPath_CollectHoles(mop_RegionsOf(job.curves), {.skipsDoubles = false}).size(), 6);
}

std::vector<Vec3> OnArc(const Vec3 &centre, double radius, double sweep, int count) {
  std::vector<Vec3> points;
  for (int i = 0; i < count; ++i) {
    const double angle = sweep * i / count;
    points.push_back(centre + Vec3{std::cos(angle), std::sin(angle), 0} * radius);
  }
  return points;
}

// As files have it: as a circle, or in short lines with few digits, of which a small one has only some.
Owned<Trace> RandomRound(const Vec3 &centre, double radius, Random &random) {
  if (random.Chance()) return Circle(centre, radius);
  std::vector<Vec3> corners = OnArc(centre, radius, kTwoPi, random.Int(radius < 3 ? 5 : 8, 200));
  for (Vec3 &corner : corners) corner = {std::round(corner.x * 100) / 100, std::round(corner.y * 100) / 100, corner.z};
  return Polygon(corners);
}

// What isn't drilled with the holes: a panel, a nut, a letter, an O, a curved groove, and a line. All are 10 wide at
// most.
Owned<Trace> RandomOther(const Vec3 &place, Random &random) {
  const int kind = random.Int(0, 5);
  if (kind == 0) return Rectangle(place, place + Vec3{random.Real(5, 10), random.Real(5, 10), 0});
  if (kind == 1) return Polygon(OnArc(place, 5, kTwoPi, 6));
  if (kind == 2)
    return Polygon({place, place + kAxisX * 5, place + Vec3{5, 1, 0}, place + Vec3{1, 1, 0}, place + kAxisY * 8});
  if (kind == 3) {
    const double sweep = random.Real(1, 5);
    std::vector<Vec3> groove = OnArc(place, 5, sweep, 20);
    const std::vector<Vec3> inside = OnArc(place, 4.8, sweep, 20);
    groove.insert(groove.end(), inside.rbegin(), inside.rend());
    return Polygon(groove);
  }
  if (kind == 4) {
    std::vector<Vec3> letter = OnArc({}, 5, kTwoPi, 40);
    for (Vec3 &corner : letter) corner = place + Vec3{corner.x * 0.95, corner.y};
    return Polygon(letter);
  }
  return Polyline({place, place + Vec3{7, 2, 0}});
}

// Each cell of a panel has a hole, perhaps with something drawn in it. The panel lies in a larger one or alone.
TEST(DPath, OutlinesThatAreSelectedWithTheirHolesGetNone) {
  Random random;
  for (int trial = Trials(200); trial > 0; --trial) {
    Job job;
    std::vector<Vec3> expected;
    const CoordFrame frame = random.FrameXY(200);
    const auto add = [&](Owned<Trace> curve) { trace_AppendToList(Moved(*curve, frame), job.curves); };
    const int columns = random.Int(2, 5), rows = random.Int(1, 3);
    const bool isDisc = random.Chance(0.3), hasRim = !isDisc && random.Chance();
    const Vec3 size{20.0 * columns, 20.0 * rows, 0}, middle = size / 2;
    const auto outline = [&](double larger) {
      return isDisc ? Circle(middle, Length(middle) + larger)
                    : Rectangle({-larger, -larger, 0}, size + Vec3{larger, larger, 0});
    };
    add(outline(1));
    if (random.Chance(0.3)) add(outline(1));  // drawn twice
    if (hasRim) add(outline(10));
    for (int i = 0; i < columns * rows; ++i) {
      const Vec3 hole{20.0 * (i % columns) + 10, 20.0 * (i / columns) + 10, random.Int(-1, 1) * 5.0};
      const int drawnIn = random.Int(0, 4);
      const double radius = random.Real(4, 9);
      add(drawnIn == 1 ? Circle(hole, radius) : RandomRound(hole, radius, random));
      expected.push_back(hole);
      if (drawnIn == 1) expected.push_back(hole + Vec3{2, 1, 0});
      if (drawnIn == 1) add(Circle(expected.back(), 1));
      if (drawnIn == 2) add(Circle(hole, 2));
      if (drawnIn == 3) add(Polyline({hole + Vec3{-3, 1, 0}, hole + Vec3{3, 2, 0}}));
    }
    const ElemArray<Vec3> holes = DPath_CollectHoles(mop_RegionsOf(job.curves), {});
    EXPECT_EQ(holes.size(), std::ssize(expected));
    for (const Vec3 &hole : expected) {
      EXPECT_TRUE(std::ranges::any_of(holes, [&](const Vec3 &h) { return IsNear(h, ToWorld(frame, hole), 0.01); }));
    }
  }
}

// Pockets are drilled before they are milled. But beside an outline whose holes are circles or points only these count.
TEST(DPath, CurvesThatAreNotRoundGetAHoleWithoutAnOutline) {
  Random random;
  for (int trial = Trials(300); trial > 0; --trial) {
    Job job;
    const CoordFrame frame = random.FrameXY(200);
    const auto add = [&](Owned<Trace> curve) { trace_AppendToList(Moved(*curve, frame), job.curves); };
    const int count = random.Int(1, 12);
    int round = random.Int(0, 1);
    const int all = count + round;
    if (round > 0) bslist_Append(trace_MakePointNode(ToWorld(frame, {-40, 0, 0})), job.curves);  // the drawing's zero
    for (int i = 0; i < count; ++i) {
      const Vec3 place{30.0 * i, random.Real(0, 50), 0};
      const bool isRound = random.Chance();
      round += isRound;
      add(isRound ? RandomRound(place, random.Real(0.4, 10), random) : RandomOther(place, random));
    }
    add(Rectangle({-40, 0, 0}, {-20, 50, 0}));
    add(Rectangle({-35, 5, 0}, {-25, 20, 0}));
    EXPECT_EQ(DPath_CollectHoles(mop_RegionsOf(job.curves), {}).size(), all + 1);
    if (random.Chance()) {
      bslist_Append(trace_MakePointNode(ToWorld(frame, {-30, 30, 0})), job.curves);
    } else {
      add(RandomRound({-30, 30, 0}, 3, random));
    }
    EXPECT_EQ(DPath_CollectHoles(mop_RegionsOf(job.curves), {}).size(), round + 1);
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
        const Vec3 local{5.0 * (row % 2 && !params.sortOneWay ? -i : i),
                         5.0 * (params.highToLow() ? -row : row) + random.Real(0, 0.008), 0};
        array_Append(origin + bs_RotateVector(local, kAxisZ, params.sortAngle * kRadiansPerDegree), holes);
      }
    }
    const std::vector<Vec3> expected = holes.elements;
    for (int i = 1; i < holes.size(); ++i) std::swap(holes[i], holes[random.Int(0, i)]);
    DPath_SortHoles(params, holes);
    ASSERT_EQ(holes.elements, expected);
  }
}

}  // namespace
