// What the simulated cut does not see: order, records and log. The cuts themselves are judged in cases/.
#include <gmock/gmock.h>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/job/Watch.h"
#include "cfiles/strategies/planar/curves/InnerFirst.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using testing::HasSubstr;

// The toolpath is moved out of the first operation, so it outlives the job, which ends with this
// function.
Owned<ClsToolpath> Milled(const std::string &text) {
  MillJob job = ReadJob(text);
  EXPECT_FALSE(ComputeJob(job)) << text;
  return std::move(job.operations[0].record->toolpath);
}

using NameOf = char (*)(const Vec3 &tip);

// Which curve is cut at which depth, as "A1 B1 ...".
std::string OrderOf(const std::string &regions, NameOf nameOf, const std::string &operation) {
  // A depth of 2 with a stepdown of 1 gives two levels, hence the digits 1 and 2 in the expected
  // orders.
  const Owned<ClsToolpath> toolpath =
      Milled(regions + "tool flat:6\noperation " + operation + "\ncut roughDepth 2\ncut roughStepdown 1\n");
  std::string order;
  for (ClsRecord &record : toolpath->records) {
    // Approaches, leads and retracts would name curves that are not being cut there, so only
    // positions of the cutting class count.
    if (!record.IsPosition() || cls_FeedClassAt(*toolpath, &record) != FeedClass::Cut) continue;
    const Vec3 &tip = record.position();
    // A tip on curve A at z -1 gives "A1 ". Further positions on the same curve and level add
    // nothing, but coming back to it later writes the word again.
    const std::string word = nameOf(tip) + std::to_string(std::lround(-tip.z)) + " ";
    if (!order.ends_with(word)) order += word;
  }
  return order;
}

// Of the circles A, B and C at x 0, 200 and 100.
std::string Order(const std::string &operation) {
  // The tool stays near its circle, so rounding x / 100 tells which one it is: 88 to 112 all give
  // 1, which is C. The letters follow the order of selection, not that along x.
  const auto name = [](const Vec3 &tip) { return "ACB"[std::lround(tip.x / 100)]; };
  return OrderOf("region circle 0 0 9\nregion circle 200 0 9\nregion circle 100 0 9\n", name, operation);
}

// Of a plate P with the windows V and W, the second with an insert I, and a disc D beside it.
std::string OrderInPlate(const std::string &operation, double windowZ = 0) {
  const auto name = [](const Vec3 &tip) {
    if (tip.x > 170) return 'D';
    if (std::abs(tip.y) > 40 || tip.x < -30 || tip.x > 140) return 'P';
    return tip.x < 50 ? 'V' : DistanceXY(tip, {100, 0, 0}) < 15 ? 'I' : 'W';
  };
  return OrderOf("region rect -50 -50 150 50\nregion circle 0 0 9 z " + std::to_string(windowZ) +
                     "\nregion circle 200 0 9\nregion circle 100 0 30\nregion circle 100 0 5\n",
                 name, operation);
}

TEST(PlanarFrame, CutsLevelsInTheOrderAskedFor) {
  EXPECT_EQ(Order("Profiling"), "A1 B1 C1 A2 B2 C2 ");
  // The second level runs through the curves backwards, so it starts with C, where the first has
  // ended.
  EXPECT_EQ(Order("Profiling\ncut cutDirection 2"), "A1 B1 C1 C2 B2 A2 ");
  EXPECT_EQ(Order("Profiling\ncut regionFirst 1"), "A1 A2 B1 B2 C1 C2 ");
  EXPECT_EQ(Order("Pocketing"), "C1 B1 A1 A2 B2 C2 ");
  // With the variable set the curves come along x, A at 0, C at 100 and B at 200, and no longer as
  // selected. It is removed right after, as it would change the order in later tests of the same
  // process.
  setenv("QRX_SORT_PROFILES", "", 1);
  EXPECT_EQ(Order("Profiling\ncut regionFirst 1"), "A1 A2 C1 C2 B1 B2 ");
  unsetenv("QRX_SORT_PROFILES");
}

TEST(PlanarFrame, HearsEscapeWhileItOrdersVeryManyCurves) {
  TraceList dots;
  // Circles of radius 1 stand 4 apart, 200 to a row, so none holds or touches another. Nothing has
  // to be moved ahead, and the order must come out as it went in.
  for (int i = 0; i < 40'000; ++i) trace_AppendToList(Circle({4.0 * (i % 200), 4.0 * (i / 200)}, 1), dots);
  // Both objects have to live through the ordering: the watch measures the longest time in which
  // the work did not ask whether to stop.
  const Abortable busy;
  const Watch watch;
  const std::vector<int> order = InnerFirst(trace_TracesOf(dots), true).Order();
  EXPECT_TRUE(std::ranges::is_sorted(order));
  EXPECT_LT(watch.LongestSilence(), 1);
}

TEST(PlanarFrame, CutsWindowsBeforeTheirOutline) {
  for (const std::string kind : {"Profiling", "AdvancedProfiling"}) {
    EXPECT_EQ(OrderInPlate(kind), "V1 I1 W1 P1 D1 V2 I2 W2 P2 D2 ");
    EXPECT_EQ(OrderInPlate(kind + "\ncut cutDirection 2"), "V1 I1 W1 P1 D1 D2 I2 W2 V2 P2 ");
    EXPECT_EQ(OrderInPlate(kind + "\ncut regionFirst 1"), "V1 V2 I1 I2 W1 W2 P1 P2 D1 D2 ");
    // It may still be covered.
    EXPECT_EQ(OrderInPlate(kind + "\ncut regionFirst 1", -1), "I1 I2 W1 W2 P1 P2 V2 V3 D1 D2 ");
  }
  // With all finishing after all roughing, too, what is in a curve is finished before that is begun.
  const std::string apart =
      "AdvancedProfiling\ncut roughWidth 1\ncut roughStep 1\ncut finishWidth 0.5\ncut finishStep 0.5\n"
      "cut finishAfterRoughing 1";
  EXPECT_EQ(OrderInPlate(apart), "V1 I1 V2 I2 V1 I1 V2 I2 W1 W2 W1 W2 P1 D1 P2 D2 P1 D1 P2 D2 ");
  EXPECT_EQ(OrderInPlate(apart, -1), "I1 I2 I1 I2 W1 W2 W1 W2 P1 D1 V2 P2 D2 V3 P1 D1 V2 P2 D2 V3 ");
  EXPECT_EQ(OrderInPlate("Engraving"), "V1 V2 I1 I2 W1 W2 P1 P2 D1 D2 ");
}

// An outline P of 100 by 60, and what only touches it or runs over it: the notch N at its upper edge, and the line L
// that parts it.
TEST(PlanarFrame, CutsNotchesBeforeTheirOutline) {
  // L is known by its x of 20. The 14 around (50, 55) take in even the farthest corner of the
  // notch that runs over the edge, which is about 10.3 away.
  const auto name = [](const Vec3 &tip) {
    if (std::abs(tip.x - 20) < 1) return 'L';
    return DistanceXY(tip, {50, 55, 0}) < 14 ? 'N' : 'P';
  };
  const std::string outline = "region rect 0 0 100 60\nregion line 20 0 20 60\n";
  // The same notch in three forms: flush with the upper edge at y 60, running 4 over it, and as a
  // polygon that begins on that edge.
  for (const std::string notch : {"rect 45 50 55 60", "rect 45 50 55 64", "polygon 45 60 45 50 55 50 55 60"}) {
    const std::string regions = outline + "region " + notch + "\n";
    EXPECT_EQ(OrderOf(regions, name, "Profiling\ncut regionFirst 1\ncut totalCutWidth -1"), "L1 L2 N1 N2 P1 P2 ")
        << notch;
    EXPECT_EQ(OrderOf(regions, name, "Engraving"), "L1 L2 N1 N2 P1 P2 ") << notch;
  }
}

// An outline and the notch in the corner at which it begins, both P, and a part D that was selected after them.
TEST(PlanarFrame, KeepsTheOrderOfPartsWhoseCurvesShareACorner) {
  // Both curves that share the corner are P, so "P1 P2 P1 P2" means that each of them went to full
  // depth before D was begun.
  const auto name = [](const Vec3 &tip) { return tip.x > 130 ? 'D' : 'P'; };
  const std::string regions = "region rect 0 0 10 10\nregion rect 0 0 100 60\nregion rect 150 0 200 60\n";
  EXPECT_EQ(OrderOf(regions, name, "Profiling\ncut regionFirst 1"), "P1 P2 P1 P2 D1 D2 ");
}

// The distances at which passes run along the side of a square, each with its depth.
std::string SidePassesOf(const std::string &operation) {
  const Owned<ClsToolpath> toolpath = Milled("region rect 0 0 40 40\ntool flat:10\noperation " + operation);
  std::ostringstream text;
  Vec3 last;
  for (const ClsRecord &record : toolpath->records) {
    if (!record.IsPosition()) continue;
    const Vec3 &tip = record.position();
    // Takes only long moves along the upper side at y 40. The tool's radius is 5, so a tip at y 45
    // touches the wall and one at y 47 is written as 2. Rounding to thousandths keeps 1.333
    // comparable as text.
    if (tip.y > 44 && std::abs(tip.x - last.x) > 39)
      text << std::round(tip.y * 1000 - 45000) / 1000 << "/" << -tip.z << " ";
    last = tip;
  }
  return text.str();
}

TEST(Profiling, StepsInTowardsTheWall) {
  // A width of 2 is more than two steps of 0.75, so it is divided into three equal ones of 0.667,
  // and the last pass lies on the wall.
  EXPECT_EQ(SidePassesOf("Profiling\ncut roughDepth 1\ncut totalCutWidth 2\ncut cutStep 0.75"),
            "2/1 1.333/1 0.667/1 0/1 ");
  const std::string advanced =
      "AdvancedProfiling\ncut roughDepth 2\ncut roughStepdown 1\ncut roughWidth 1\ncut roughStep 1\ncut finishWidth "
      "0.25\ncut finishStep 0.25\n";
  // On each level the roughing passes stand at 1.5 and 0.5, one roughStep apart, and the finishing
  // passes at 0.25 and 0. With finishAfterRoughing the latter wait until both levels are roughed.
  EXPECT_EQ(SidePassesOf(advanced), "1.5/1 0.5/1 0.25/1 0/1 1.5/2 0.5/2 0.25/2 0/2 ");
  EXPECT_EQ(SidePassesOf(advanced + "cut finishAfterRoughing 1"), "1.5/1 0.5/1 1.5/2 0.5/2 0.25/1 0/1 0.25/2 0/2 ");
  // The upper level is not finished separately. It takes the whole width of 1.25 in two equal
  // steps of 0.625, as one would exceed the roughStep of 1.
  EXPECT_EQ(SidePassesOf(advanced + "cut finishOnlyAtBottom 1"), "1.25/1 0.625/1 0/1 1.5/2 0.5/2 0.25/2 0/2 ");
}

TEST(Profiling, TellsOfContoursWithoutRoomForALead) {
  // Inside a circle of 3.05 a tool of radius 3 has only 0.05 to move, while the circle of 9 leaves
  // it 6. Two contours are reported although there are three levels, so each is counted once.
  const MillJob job = ReadJob(
      "region circle 0 0 3.05\nregion circle 12 0 3.05\nregion circle 0 12 9\ntool flat:6\noperation Profiling\n"
      "cut cutSide 1\ncut roughDepth 3\ncut roughStepdown 1");
  Workpiece workpiece = WorkpieceOf(job);
  Owned<ClsToolpath> toolpath;
  const RemarkCollector heard;
  ASSERT_OK(operations_Compute(workpiece, *job.operations[0].record, toolpath));
  EXPECT_EQ(remarks_Text(heard.remarks), "Contours without room for a lead: 2.");
}

struct Disc {
  Vec3 middle;
  double radius;
  bool isCutOutside;
};

// How far two discs are from only touching each other; below 0 where neither is cut off.
double CutOff(const Disc &a, const Disc &b) {
  // Discs that start at different heights, or of which one is cut on its inside, never count as
  // cutting each other off.
  if (!a.isCutOutside || !b.isCutOutside || a.middle.z != b.middle.z) return -DBL_MAX;
  const double distance = DistanceXY(a.middle, b.middle);
  // Circles of radius 10 and 5 cross while their middles are between 5 and 15 apart. At 12 this
  // gives min(7, 3) = 3, at 20 it gives -5 for discs apart, and at 3 it gives -2 for one within
  // the other.
  return std::min(distance - std::abs(a.radius - b.radius), a.radius + b.radius - distance);
}

TEST(Profiling, AsksAboutOutlinesThatCutEachOtherOff) {
  constexpr double kClose = 0.2;
  Random random;
  for (int trial = Trials(40); trial > 0; --trial) {
    const bool isLeft = random.Chance();
    std::string text = "tool flat:4\n";
    std::vector<Disc> discs;
    double most = -DBL_MAX;
    for (int i = 0; i < 3; ++i) {
      const Disc disc{{random.Real(0, 60), random.Real(0, 60), random.Chance() ? 0.0 : -1.0},
                      random.Real(5, 25),
                      random.Chance(0.8)};
      const auto &[x, y, z] = disc.middle;
      // With cutSide 1 a circle as written is cut on its inside, with 0 on its outside. Reversing
      // it swaps the two, so each disc gets the side it has drawn whatever the side of the job.
      text += text_Format("region circle %.17g %.17g %.17g z %g", x, y, disc.radius, z) +
              (disc.isCutOutside == isLeft ? " reversed\n" : "\n");
      for (const Disc &other : discs) most = std::max(most, CutOff(disc, other));
      discs.push_back(disc);
    }
    // Nearly touching outlines are left out, as tolerances may decide them either way. The
    // -DBL_MAX of a job without any such pair passes, and no question is expected there.
    if (std::abs(most) < kClose) continue;
    text += random.Chance() ? "operation Profiling\n" : "operation AdvancedProfiling\n";
    MillJob job = ReadJob(text + "cut roughDepth 2\ncut roughStepdown 2\ncut cutSide " + (isLeft ? "1" : "0"));
    ASSERT_FALSE(ComputeJob(job)) << text;
    const std::string said = remarks_Text(job.operations[0].remarks);
    EXPECT_EQ(said.find("one outline") != said.npos, most > 0) << text << said;
  }
}

TEST(PlanarFrame, CompensatesOnTheSideOfTheCutAndEndsWithout) {
  const auto switches = [](const std::string &operation) {
    const Owned<ClsToolpath> toolpath = Milled("region rect 0 0 60 40\ntool flat:6\noperation " + operation +
                                               "\ncut compensation 1\ncut roughDepth 2\ncut roughStepdown 1\n");
    std::string text;
    for (const ClsRecord &record : toolpath->records) {
      // Gathers the words in program order, so a compensation that is never switched off, or
      // switched on twice, shows in the text.
      if (record.IsKeyword("CUTCOM") || record.IsKeyword("CUTDIR")) text += record.keyword().text + " ";
    }
    return text;
  };
  EXPECT_EQ(switches("Profiling"), "RIGHT LEFT OFF LEFT OFF ");
  // Without leads on every level a single LEFT and OFF span both levels. Otherwise each level
  // switches on and off by itself.
  EXPECT_EQ(switches("Profiling\nentry leadsOnEveryLevel 0"), "RIGHT LEFT OFF ");
  EXPECT_EQ(switches("Profiling\nentry leadsOnEveryLevel 0\ncut cutDirection 1\nentry departureMode 0"),
            "RIGHT RIGHT OFF ");
  EXPECT_EQ(switches("Pocketing"), "LEFT OFF LEFT OFF ");
  // The side of a pocket does not depend on cutSide. Only cutDirection turns LEFT into RIGHT.
  EXPECT_EQ(switches("Pocketing\ncut cutSide 1"), "LEFT OFF LEFT OFF ");
  EXPECT_EQ(switches("Pocketing\ncut cutSide 1\ncut cutDirection 1"), "RIGHT OFF RIGHT OFF ");
}

TEST(PlanarFrame, SaysOnceThatTheShankKeepsOff) {
  for (const char *operation :
       {"Pocketing", "AdvancedPocketing", "Profiling", "Facing", "HolePocketing", "Engraving"}) {
    for (const int depth : {5, 9}) {
      MillJob job =
          ReadJob("region rect 0 0 60 40\nregion rect 30 10 50 30\ntool flat:3 flutes 5 shank 6.5\noperation " +
                  std::string(operation) + "\ncut roughStepdown 1\ncut holeDiameter 12\ncut holeDepth " +
                  std::to_string(depth) + "\ncut roughDepth " + std::to_string(depth));
      // The flutes are 5 long, so at depth 5 the shank of 6.5 stays above the stock and at depth 9
      // it would enter. The remark is recognised by the shank's diameter in it.
      ASSERT_FALSE(ComputeJob(job));
      const std::string said = remarks_Text(job.operations[0].remarks);
      EXPECT_EQ(said.find("6.5") != said.npos, depth > 5) << operation << ": " << said;
    }
  }
}

TEST(PlanarFrame, LogsItsEndAlsoAfterAFailure) {
  appsup_SetLogPath(TempPath("log"));
  // A tool of diameter 6 does not fit into a circle of radius 1, which makes the computation fail.
  MillJob job = ReadJob("region circle 0 0 1\ntool flat:6\noperation Pocketing\n");
  EXPECT_TRUE(ComputeJob(job));
  const std::string log = ReadFile(TempPath("log"));
  // The log path is reset before the expectations, so that later tests do not write to this file.
  appsup_SetLogPath("");
  EXPECT_THAT(log, HasSubstr("Starting Pocket Machine        ***********************************"));
  EXPECT_THAT(log, HasSubstr("Ending Pocket Machine      ***********************************"));
}

// A profile goes out of date with what it has counted on.
TEST(PlanarFrame, AProfileAsksForEarlierCutsOnlyWhereALugBreaksIt) {
  for (const bool hasLug : {false, true}) {
    // The tool of radius 4 runs round the outline and sweeps y from -8 to 0 on this side. The lug
    // fills y from -9 to -4 below z -9, so it stands in the way of the deeper levels only.
    MillJob job =
        ReadJob(std::string("solid box 0 0 -20 60 40 0\n") + (hasLug ? "solid box 20 -9 -20 40 -4 -9\n" : "") +
                "stock box -30 -30 -20 90 70 0\nregion rect 0 0 60 40\ntool flat:8\noperation Profiling\n"
                "cut roughDepth 20\ncut roughStepdown 4\nentry leadsOnEveryLevel 1\nentry engageKind 5\n");
    // The workpiece is handed in rather than made inside, because the test reads from it
    // afterwards whether the computation counted on earlier cuts.
    Workpiece workpiece = WorkpieceOf(job);
    EXPECT_FALSE(ComputeJob(job, workpiece));
    EXPECT_EQ(workpiece.countsCuts, hasLug);
  }
}

}  // namespace
