/*
 * Checks how passes over a part are cut into pieces, put in order and lifted clear. Where the
 * result is a list of pieces, Ends turns it into text with the start and end of each, so one
 * comparison covers their number, order, direction and height. Laid sends one fixed line through a
 * layer for the first test. The tests of LiftOverPart change a pass in place instead and then
 * measure points sampled along it. Each test sets up its own data, so they can run in any order.
 */
#include "cfiles/base/text/text.h"
#include "cfiles/contact/bruteforce.h"
#include "cfiles/strategies/RunRig.h"
#include "cfiles/strategies/field/SlopeMarks.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/strategies/laying/ParallelLines.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// "x,y,z>x,y,z " for each, from its start to its end.
std::string Ends(const TraceList &pieces) {
  std::string text;
  for (const TraceListNode &piece : pieces) {
    for (const Vec3 &end : {trace_FirstPosition(*piece.trace), trace_LastPosition(*piece.trace)}) {
      // Adding 0.0 turns a negative zero into a plain one, which would otherwise be printed as
      // "-0".
      const auto tidy = [](double value) { return std::round(value * 100) / 100 + 0.0; };
      text += text_Format("%g,%g,%g%c", tidy(end.x), tidy(end.y), tidy(end.z), text.ends_with('>') ? ' ' : '>');
    }
  }
  return text;
}

std::string Laid(const PassLayer &layer) {
  TraceList pieces;
  Require(path_LayPass(layer, *Polyline({{-10, 5, 0}, {50, 5, 0}}), pieces));
  return Ends(pieces);
}

TEST(PassLayer, EndsHalfAStepBeyondTheOutlineOrAtTheLowestZ) {
  RunRig plates(BoxSoup({{}, {10, 10, 4}}) + BoxSoup({{25, 0, 0}, {40, 10, 4}}), "flat:6");
  plates.run.stepover = 2;
  // Half the stepover of 2 is 1, so the plate from 0 to 10 is cut from -1 to 11, and that from 25
  // to 40 from 24 to 41.
  EXPECT_EQ(Laid({plates.run}), "-1,5,4>11,5,4 24,5,4>41,5,4 ");
  // Misses are kept at height 1, but end where the mill of radius 3 meets a plate: at -3, 13, 22
  // and 43. The stretch from there to the cut belongs to neither.
  EXPECT_EQ(Laid({.run = plates.run, .missHeight = 1}),
            "-10,5,1>-3,5,1 -1,5,4>11,5,4 13,5,1>22,5,1 24,5,4>41,5,4 43,5,1>50,5,1 ");
  RunRig slope(HeightFieldSoup(60, 1, [](double x, double) { return x / 4; }), "flat:6");
  // The flat mill touches the slope with its uphill rim, 3 ahead of its axis. It stands at 5 where
  // (x + 3) / 4 = 5, at x = 17, and at x = 50 it has climbed to 53 / 4 = 13.25.
  EXPECT_EQ(Laid({slope.run, 5}), "17,5,5>50,5,13.25 ");
}

TEST(ParallelLines, AreEvenlySpreadAndClimbFromEitherSide) {
  RunRig rig(BoxSoup({{3, 3, 0}, {7, 7, 1}}), "flat:6");
  rig.run.stepover = 4;
  rig.run.tolerance = 0.02;
  path_DefaultRegionTo(rig.part->box, rig.run);
  const auto lines = [&](CutSide side, CutDirection direction) {
    rig.cut = {.cutDirection = direction, .cutSide = side};
    std::vector<TraceList> made;
    Require(path_MakeParallelLines(rig.run, 0, *rig.run.regions.head, made));
    return Ends(path_OrderPieces(kAxisX, std::move(made)));
  };
  EXPECT_EQ(lines(CutSide::Bottom, CutDirection::Climb),
            "10,0.01,0>0,0.01,0 10,3.33,0>0,3.33,0 10,6.67,0>0,6.67,0 10,9.99,0>0,9.99,0 ");
  EXPECT_EQ(lines(CutSide::Top, CutDirection::Mixed),
            "0,9.99,0>10,9.99,0 10,6.67,0>0,6.67,0 0,3.33,0>10,3.33,0 10,0.01,0>0,0.01,0 ");
}

TEST(Pieces, OneSideOfAHoleIsFinishedBeforeTheOther) {
  const auto line = [](double y, double from, double to) { return Polyline({{from, y, 0}, {to, y, 0}}); };
  std::vector<TraceList> lines;
  lines.push_back(ListOf(line(0, 0, 9)));
  lines.push_back(ListOf(line(1, 9, 6), line(1, 3, 0)));
  lines.push_back(ListOf(line(2, 0, 3), line(2, 6, 9)));
  EXPECT_EQ(Ends(path_OrderPieces(kAxisX, std::move(lines))),
            "0,0,0>9,0,0 9,1,0>6,1,0 6,2,0>9,2,0 3,1,0>0,1,0 0,2,0>3,2,0 ");
}

TEST(SlopeMarks, KeepStretchesBridgeGapsAndGoRoundTheSeam) {
  SlopeMarks marks{{0.5, 0.5, 0}, 1, 30, 30, FieldMask(900)};
  // Cells are stored column by column, 30 to each. The gap at column 3 is bridged, so the first
  // stretch runs from 0 to 6, while column 10 is too short alone to give a piece. The polygon
  // starts within a marked stretch, which must come out whole, from (6, 8) through the start to
  // (6, 2).
  for (const int column : {0, 1, 2, 4, 5, 10, 20, 21, 22, 23}) std::fill_n(&marks.cells[column * 30], 30, true);
  TraceList pieces =
      ListOf(Polyline({{0, 1, 0}, {30, 1, 0}}), Polygon({{1, 5, 0}, {1, 2, 0}, {9, 2, 0}, {9, 8, 0}, {1, 8, 0}}));
  path_SplitByMarks(marks, 3, pieces);
  EXPECT_EQ(Ends(pieces), "0,1,0>6,1,0 20,1,0>24,1,0 6,8,0>6,2,0 ");
}

TEST(LiftOverPart, StepsAsideFromABossThatItOnlyGrazes) {
  RunRig rig(BoxSoup({{-0.01, -0.01, 0}, {0.01, 0.01, 8}}), "flat:10");
  std::vector<Vec3> corners;
  for (int i = 0; i < 50; ++i)
    corners.push_back(Vec3{std::cos(i * kTwoPi / 50), std::sin(i * kTwoPi / 50)} * 5.015 + kAxisZ * 5);
  // The mill's radius is 5 and the boss reaches 0.01 to each side, so both passes touch it: the
  // circle everywhere, the polygon in the middle of its chords, at 5.015 * cos(pi / 50) = 5.005.
  // Lifting to 8 would clear it too, so the height is checked as well.
  for (const Owned<Trace> &pass : {Polygon(corners), Circle({0, 0, 5}, 5.005)}) {
    ASSERT_OK(path_LiftOverPart(rig.run.projector, 2 * RunRig::kTolerance, *pass));
    EXPECT_EQ(trace_GetBoundingBox(*pass).max.z, 5);
    EXPECT_TRUE(trace_IsClosed(*pass));
    for (const Vec3 &point : Samples(*pass, 4)) EXPECT_GT(LengthXY(point), 5.005);
  }
}

TEST(LiftOverPart, LeavesNoPassDeeperThanTheToleranceInAHardPart) {
  Random random;
  for (int kind = 0; kind < kHardPartCount; ++kind) {
    const char *tool = kToolsOfEveryShape[random.Int(0, 2)];
    SCOPED_TRACE(std::to_string(kind) + tool);
    const Soup part = HardPart(kind, random);
    RunRig rig(part, tool);
    const Owned<Trace> pass = RandomLoop(random, 5, bbox_Centre(rig.part->box), 15);
    ASSERT_OK(path_LiftOverPart(rig.run.projector, 0.5, *pass));
    MillToolRecord thinner = std::move(*ParseTool(tool));
    // The check uses a slightly thinner tool, so that a wall grazed within the tolerance does not
    // count as a cut of its whole height.
    thinner.radius -= RunRig::kTolerance;
    thinner.cornerRadius = std::max(thinner.cornerRadius - RunRig::kTolerance, 0.0);
    const BruteForceDrop drop(thinner, part);
    for (const Vec3 &point : Samples(*pass, 3)) {
      // Where the tool meets no part there is no height, and any pass will do.
      ASSERT_LE(drop.TipAt(point).value_or(-DBL_MAX), point.z + RunRig::kTolerance + 1e-6) << point;
    }
  }
}

}  // namespace
