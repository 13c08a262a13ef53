/*
 * Checks how separate passes become one toolpath: the moves between them, the leads at their ends,
 * the bridging of a piece that was picked out, and the writing of passes with compensation and
 * arcs. The text tests build a small toolpath, run a passlink call on it and compare what Outline
 * returns, so the order of markers counts as much as the coordinates. Random trials instead judge
 * the moves by geometry, against a wall at a known distance or a brute force drop.
 */
#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/base/host/remarks.h"

#include "cfiles/contact/bruteforce.h"
#include "cfiles/contact/dropping.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

// Far above the rib's top at 4, so a link at 20 can't be mistaken for one whose height came from
// the part.
constexpr double kTransfer = 20;

Owned<ClsToolpath> WithPasses(std::initializer_list<std::vector<Vec3>> passes) {
  Owned<ClsToolpath> toolpath = ToolpathOf("MOTION/START");
  for (const std::vector<Vec3> &pass : passes) passlink_AppendTrace(kTransfer, *Polyline(pass), *toolpath);
  return toolpath;
}

// Between a pass that ends at the origin and one that starts at `next`, both along x, over a plate at z 0 with a rib 4
// high from y 14 to 16. The tool's radius is 3.
std::string LinkTo(const Vec3 &next, const MopEntryExitParams &block, double lowestSkim = -DBL_MAX) {
  // With a radius of 3 the tool's centre can come no nearer to the rib than y 11 while it is at
  // the plate's height.
  DropRig rig(BoxSoup({{-50, -50, -5}, {50, 50, 0}}) + BoxSoup({{-50, 14, 0}, {50, 16, 4}}), *ParseTool("flat:6"));
  const Owned<ClsToolpath> toolpath = WithPasses({{{-9, 0, 0}, {}}, {next, next + Vec3{9, 0, 0}}});
  const LinkRules rules{block, 0.01, kTransfer, rig.projector.get(), true, false, lowestSkim};
  EXPECT_OK(passlink_AddLinks(rules, *toolpath));
  // Both passes are cut away from the text: the first by its known length, the second from its CUT
  // marker on, which is the last one. What remains is the link alone.
  const std::string all = Outline(*toolpath), before = "MOTION/START CUT -9,0,0 0,0,0 ";
  return all.substr(before.size(), all.rfind(" CUT") - before.size());
}

TEST(Linker, CrossesAtTheHeightThatTheModeAndThePartAskFor) {
  const MopEntryExitParams skim{.linkMode = LinkMode::Skim, .linkClearance = 1};
  EXPECT_EQ(LinkTo({0, 5, 0}, {}), "TRANSFER 0,0,20 TRANSFER 0,5,20 PLUNGE 0,5,0");
  // The gap of 5 is narrower than the tool and is crossed without lifting.
  EXPECT_EQ(LinkTo({0, 5, 0}, skim), "0,5,0");
  // The next pass starts 2 higher, so the link climbs on the spot; the level move comes with that
  // pass's first point.
  EXPECT_EQ(LinkTo({0, 5, 2}, skim), "0,0,2");
  // A gap of 9 is wider than the tool. The link now rises by the clearance of 1 over the plate.
  EXPECT_EQ(LinkTo({0, 9, 0}, skim), "TRANSFER 0,0,1 TRANSFER 0,9,1 PLUNGE 0,9,0");
  // The lowest skim height wins over the lower height of 1 that the part would allow.
  EXPECT_EQ(LinkTo({0, 9, 0}, skim, 7), "TRANSFER 0,0,7 TRANSFER 0,9,7 PLUNGE 0,9,0");
  // The way to y 30 passes over the rib: its height of 4 and the clearance of 1 give 5.
  EXPECT_EQ(LinkTo({0, 30, 0}, skim), "TRANSFER 0,0,5 TRANSFER 0,30,5 PLUNGE 0,30,0");
}

TEST(Linker, WritesLeadsUnlessTheyWouldCutThePart) {
  MopEntryExitParams block{.approachMode = Approach::Vertical, .approachOffset = 5};
  block.departureMode = Approach::Vertical;
  block.departureOffset = 22;
  // The departure of 22 ends above the transfer height of 20, and the crossing stays up there
  // instead of coming down. The plunge stops at 5, the approach offset, and APPROACH covers the
  // rest.
  EXPECT_EQ(LinkTo({0, 9, 0}, block), "DEPART 0,0,22 TRANSFER TRANSFER 0,9,22 PLUNGE 0,9,5 APPROACH 0,9,0");

  // So short a departure is dropped altogether: the next outline begins with TRANSFER and has no
  // DEPART.
  block.departureOffset = 0.0005;
  block.engageKind = LeadKind::Ramp;
  block.engageRampLength = 5;
  // The slope of 3 in 4 makes a ramp of length 5 start 4 back and 3 up, at -4,9,3. The approach
  // offset of 5 is added on top of that, so the plunge ends at z 8.
  block.engageRampAngle = std::atan2(3, 4) * kDegreesPerRadian;
  EXPECT_EQ(LinkTo({0, 9, 0}, block),
            "TRANSFER 0,0,20 TRANSFER -4,9,20 PLUNGE -4,9,8 APPROACH -4,9,3 ENGAGE RAMP_ENGAGE 0,9,0");

  block.engageKind = LeadKind::Line;
  // The length is the diagonal of a square with side 5, so the lead starts 5 back along x and 5
  // away from the rib, at -5,6,0, and the expected text has whole numbers.
  block.engageSideLineLength = 5 * std::sqrt(2);
  EXPECT_EQ(LinkTo({0, 11, 0}, block), "TRANSFER 0,0,20 TRANSFER -5,6,20 PLUNGE -5,6,0 ENGAGE RADIAL_ENGAGE 0,11,0");
  EXPECT_EQ(LinkTo({0, 9, 0}, block), "TRANSFER 0,0,20 TRANSFER 0,9,20 PLUNGE 0,9,0");
}

TEST(Linker, LeavesTheLeadsOfPassesAndReplacesThePlaceholderBehindThem) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(
      "MOTION/START CUT 0,0,0 1,0,0 HRADIAL_RETRACT 2,0,0 HRADIAL_ENGAGE 3,0,0 CUT 4,0,0 HRADIAL_RETRACT 5,0,0 "
      "RETRACT 5,0,9 TRANSFER 7,0,9 ENGAGE 7,0,0 CUT 7,0,0 8,0,0");
  ASSERT_OK(passlink_AddAllLinks({{.departureMode = Approach::Line, .departureOffset = 1}, 0.01, 9}, *toolpath));
  // Repeated markers are dropped before comparing, so moves of one kind that follow each other
  // stand behind a single marker, as in "TRANSFER 5,0,9 7,0,9".
  cls_RemoveRepeatedMarkers(*toolpath);
  EXPECT_EQ(Outline(*toolpath),
            "MOTION/START TRANSFER 0,0,9 PLUNGE 0,0,0 CUT 0,0,0 1,0,0 HRADIAL_RETRACT 2,0,0 HRADIAL_ENGAGE 3,0,0 CUT "
            "4,0,0 HRADIAL_RETRACT 5,0,0 TRANSFER 5,0,9 7,0,9 PLUNGE 7,0,0 CUT 7,0,0 8,0,0 TRANSFER 8,0,9");
  // A single position is not enough for an entry, as it gives no direction.
  EXPECT_EQ(passlink_AddInitialEntry({{}, 0.01, 9}, *ToolpathOf("MOTION/START CUT 1,1,1")), Status::NoValidData);
  // A tolerance of zero is refused before anything is linked.
  EXPECT_EQ(passlink_AddLinks({{}, 0, 9}, *toolpath), Status::BadArgument);
}

TEST(LeadShapes, ArcsAreTangentAndWithinTheirTolerance) {
  const PassEnd end{LeadRole::Engage, {1, 2, 3}, kAxisX};
  const LeadShape upright = passlink_BuildVerticalArc(end, 10, 0.01);
  // The points run from the pass outwards. A quarter circle of radius 10 about 1,2,13 starts at
  // the pass's end, 1,2,3, and finishes 10 back and 10 up.
  EXPECT_TRUE(IsNear(upright.back(), {-9, 2, 13}));
  for (std::size_t i = 1; i < upright.size(); ++i) {
    // A chord's midpoint is where it strays furthest from the arc. Between 9.99 and 10 from the
    // centre means within the tolerance of 0.01 and never outside the circle.
    EXPECT_NEAR(Distance(Midpoint(upright[i - 1], upright[i]), {1, 2, 13}), 9.995, 0.005);
  }
  EXPECT_TRUE(IsNear(passlink_BuildSideArc(end, LeadSide::Right, 4, 0.01).back(), {-3, -2, 3}));
  // A pass that ends straight up has no level direction to bend away from, so there is no arc.
  EXPECT_TRUE(passlink_BuildVerticalArc({LeadRole::Retract, {}, kAxisZ}, 10, 0.01).empty());
}

// A lead that rises along an upright wall leans by much less than the stretch of a lead that isn't looked at closely.
TEST(LeadChecks, ALeadMayLeanIntoAWallByTheTolerance) {
  constexpr double kTolerance = 0.02, kRadius = 3;
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    // Up to three tolerances away from the wall or into it, that is 0.06 either way.
    const double angle = random.Real(0, kTwoPi), lean = random.Real(-3, 3) * kTolerance;
    const Vec3 inwards{std::cos(angle), std::sin(angle), 0}, along = Cross(kAxisZ, inwards);
    // The box's near face lies one tool radius from the origin, so a tool standing there just
    // touches the wall and `lean` is exactly how deep the lead's end goes in.
    const CoordFrame frame{inwards * kRadius, {inwards, along, kAxisZ}};
    DropRig rig(Placed(BoxSoup({{0, -20, -5}, {20, 20, 30}}), frame), *ParseTool("flat:6"), {kTolerance, kTolerance});
    const Vec3 end = inwards * lean + along * random.Real(-1, 1) * kTolerance + kAxisZ * 9;
    bool collides = false;
    ASSERT_OK(passlink_LeadCollides(std::vector{Vec3{}, end / 2, end}, *rig.projector, collides));
    // Within a tenth of the limit, between 0.018 and 0.022, either answer is accepted, since the
    // check itself works to a tolerance.
    if (lean < 0.9 * kTolerance || lean > 1.1 * kTolerance) {
      EXPECT_EQ(collides, lean > kTolerance) << lean << " at " << angle;
    }
  }
}

MopEntryExitParams RandomLeads(Random &random) {
  MopEntryExitParams block{.engageKind = LeadKind{random.Int(0, 5)}, .retractKind = LeadKind{random.Int(0, 5)}};
  for (double *size :
       {&block.engageRampLength, &block.engageArcRadius, &block.engageSideLineLength, &block.engageSideArcRadius,
        &block.retractRampLength, &block.retractArcRadius, &block.retractSideLineLength, &block.retractSideArcRadius}) {
    *size = random.Real(0, 6);
  }
  block.engageRampAngle = block.retractRampAngle = random.Real(0, 40);
  block.linkMode = LinkMode::Skim;
  block.linkClearance = random.Chance() ? 0 : 0.3;
  return block;
}

TEST(Linker, NoLeadOrLinkCutsIntoAHardPart) {
  constexpr double kTolerance = 0.02;
  Random random;
  for (int trial = 0; trial < Trials(40); ++trial) {
    const Soup part = Placed(HardPart(trial, random), random.FrameXY(0));
    const Owned<MillToolRecord> tool = ParseTool(kToolsOfEveryShape[trial % 5]);
    DropRig rig(part, *tool, {kTolerance, kTolerance});
    const Owned<ClsToolpath> toolpath = ToolpathOf("MOTION/START");
    const BoundingBox box = rig.geom->box;
    for (int i = 0; i < 8; ++i) {
      const Vec3 start = bbox_Centre(box) + random.Point(10);
      PositionStream stream{box.max.z + 5};
      passlink_WritePositions(rig.Project(start, start + random.Point(2)), stream, *toolpath);
    }
    ClsMoveEnd first;
    // When none of the eight passes left a move there is nothing to link, and the trial is passed
    // over.
    if (cls_GetFirstMove(*toolpath, first) != Status::Ok) continue;
    ASSERT_OK(passlink_LinkToolpath(*rig.projection, {RandomLeads(random), 0, box.max.z + 5}, *toolpath));

    const BruteForceDrop judge(*tool, part);
    const Deeds deeds = TraceRecords(*toolpath);
    for (std::size_t i = 1; i < deeds.size(); ++i) {
      // One random point on each move is tested, so the stretches between recorded positions are
      // covered as well as the positions.
      const Vec3 tip = Lerp(deeds[i - 1].to, deeds[i].to, random.Real(0, 1));
      // Beside a wall it is the distance sideways that counts.
      ASSERT_LE(judge.TipAt(tip, -kTolerance).value_or(-DBL_MAX), tip.z + 1.01 * kTolerance) << trial << " " << tip;
    }
    EXPECT_GE(deeds.back().to.z, box.max.z + 5);
  }
}

TEST(Relink, BridgesThePickedPieceAndGoesOnAtItsFeed) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("CUT 0,0,0 1,0,0 2,0,0 F77 3,0,0 4,0,0");
  ClsPickRing picks;
  for (ClsRecord &record : toolpath->records) {
    // Picks the positions with odd x, 1 and 3, as the two ends of the piece to take out.
    if (record.IsPosition() && int(record.position().x) % 2) cls_AppendPickEntry(record, record.position(), picks);
  }
  bool changed = false;
  ASSERT_OK(
      passlink_RelinkToolpath({.relinkEngageLength = 1, .relinkRetractLength = 2}, 9, {}, picks, *toolpath, changed));
  EXPECT_TRUE(changed);
  const std::string outline = Outline(*toolpath);
  // The retract length of 2 and the engage length of 1 are measured straight up from the picked
  // ends, with the transfer at 9 between them.
  EXPECT_TRUE(
      outline.starts_with("CUT 0,0,0 1,0,0 RETRACT 1,0,2 TRANSFER 1,0,9 TRANSFER 3,0,9 PLUNGE 3,0,1 ENGAGE 3,0,0"));
  // F77 stood inside the removed piece. It has to be written again behind the bridge, or the rest
  // would run at another feed.
  EXPECT_TRUE(outline.ends_with("F77 4,0,0")) << outline;
}

// Onto and off the wall by straight level moves at its clear side; where there is none the user is told.
TEST(Relink, ACompensatedWallKeepsItsCompensationOrSaysThatItHasNone) {
  const auto cut = [](const char *outline, int firstRow, int lastRow, std::string &told, const TraceList &curves = {}) {
    const Owned<ClsToolpath> toolpath = ToolpathOf(outline);
    toolpath->toolRadius = 4;
    ClsPickRing picks;
    int index = 0;
    for (ClsRecord &record : toolpath->records) {
      if (!record.IsPosition()) continue;
      // Rows count positions only, from 0; markers such as CUTCOM/LEFT don't count. The piece
      // between the two rows is taken out.
      if (index == firstRow || index == lastRow) cls_AppendPickEntry(record, record.position(), picks);
      ++index;
    }
    bool changed = false;
    RemarkCollector heard;
    EXPECT_OK(passlink_RelinkToolpath({}, 9, curves, picks, *toolpath, changed));
    told = remarks_Text(heard.remarks);
    return Outline(*toolpath);
  };
  std::string told;
  const char *const wall =
      "TRANSFER 0,9,9 PLUNGE 0,9,0 ENGAGE CUTCOM/LEFT 0,0,0 CUT 10,0,0 20,0,0 RETRACT CUTCOM/OFF 20,9,0";
  // The lead is as long as the tool's radius of 4 and meets the wall at 45 degrees: 4 times 0.7071
  // is 2.828, so it starts at x 10 - 2.828 = 7.172. Compensation goes on before that move, so that
  // the machine has a straight move to take it up.
  EXPECT_EQ(cut(wall, 0, 3, told),
            "TRANSFER TRANSFER 7.172,2.828,9 PLUNGE 7.172,2.828,0 CUTCOM/LEFT APPROACH 10,0,0 CUT 20,0,0 RETRACT "
            "CUTCOM/OFF 20,9,0");
  EXPECT_EQ(cut(wall, 3, 5, told),
            "TRANSFER 0,9,9 PLUNGE 0,9,0 ENGAGE CUTCOM/LEFT 0,0,0 CUT 10,0,0 CUTCOM/OFF DEPART 12.828,2.828,0 "
            "TRANSFER 12.828,2.828,9");
  // Where the machine has not taken it up yet, nothing is left.
  EXPECT_EQ(
      cut("TRANSFER 9,9,9 PLUNGE 9,9,0 CUTCOM/LEFT APPROACH 0,9,0 0,0,0 CUT 10,0,0 20,0,0", 1, 3, told),
      "TRANSFER 9,9,9 PLUNGE 9,9,0 TRANSFER 9,9,9 TRANSFER 0,4,9 PLUNGE 0,4,0 CUTCOM/LEFT APPROACH 0,0,0 CUT 10,0,0 "
      "20,0,0");
  EXPECT_EQ(told, "");
  // Neither an earlier pass nor the way to the next one is a wall.
  const char *const passes =
      "TRANSFER 10,9,9 PLUNGE 10,9,0 ENGAGE CUTCOM/LEFT 10,1,0 CUT 20,1,0 20,19,0 0,19,0 0,1,0 10,1,0 CUT_TRANSITION "
      "10,0.5,0 CUT 20.5,0.5,0 20.5,19.5,0 -0.5,19.5,0 -0.5,0.5,0 10,0.5,0 RETRACT CUTCOM/OFF 10,9,0";
  for (const int row : {1, 2, 7, 8, 9, 11}) {
    EXPECT_NE(cut(passes, row, row + 1, told).find("CUTCOM/LEFT APPROACH"), std::string::npos) << row;
    EXPECT_EQ(told, "") << row;
  }
  // A slot that leaves no room for the shortest lead.
  cut("0,0.5,0 CUTCOM/LEFT CUT 0,0,0 10,0,0 20,0,0 20,0.5,0 0,0.5,0 CUTCOM/OFF 0,0.2,0", 0, 2, told);
  EXPECT_NE(told.find("without cutter compensation"), std::string::npos);
  // The next wall was taken out before, but the curves still know it; unless the toolpath has left them.
  const char *const oneWall =
      "TRANSFER 0,9,9 PLUNGE 0,9,0 ENGAGE CUTCOM/LEFT 0,0,0 CUT 10,0,0 10.5,0,0 RETRACT CUTCOM/OFF 10.5,9,0";
  // A wall at 14.5 leaves the tool of radius 4 no room at x 12.828, so the lead turns square to
  // the wall and ends at 10,4. At 11.5 the toolpath's own end at 10.5 is already nearer than 4, so
  // the curve is disregarded and the usual slanted lead returns.
  for (const auto &[nextWall, lead] : {std::pair{14.5, "DEPART 10,4,0"}, {11.5, "DEPART 12.828,2.828,0"}}) {
    const TraceList curves = ListOf(Rectangle({-50, -4, 0}, {nextWall, 50, 0}));
    EXPECT_NE(cut(oneWall, 3, 5, told, curves).find(lead), std::string::npos) << nextWall;
  }
}

struct PassText {
  MotionCode code;
  Cutcom cutcom;
  std::vector<Vec3> points;
};

// Puts the passes into one group and gives the text that is written for them. A pass with an empty
// cutcom asks for no switching of its own.
std::string Written(std::initializer_list<PassText> passes) {
  List<TraceListHolder> lists;
  for (const PassText &pass : passes) {
    Owned<TraceListNode> node = pass_Make(pass.code, Polyline(pass.points));
    pass_SetCutcom(pass.cutcom, *node);
    trace_AppendToLastGroup(std::move(node), lists);
  }
  const Owned<ClsToolpath> toolpath = ToolpathOf("");
  passlink_WritePassWithCutcom(MotionCode::None, 9, lists, *toolpath);
  cls_RemoveRepeatedMarkers(*toolpath);
  return Outline(*toolpath);
}

TEST(PassWriter, SwitchesCompensationOnAndOffAgain) {
  const Vec3 a{0, 0, 0}, b{1, 0, 0}, c{2, 0, 0};
  // The wall ends where it began, at b, so the tool can leave along the connection it came in by,
  // with compensation off.
  EXPECT_EQ(Written({{kPassConnection, Cutcom::LeftAndBack, {a, b}}, {kPassWall, {}, {b, c, b}}}),
            "CUT CUT_TRANSITION CUTCOM/LEFT 0,0,0 1,0,0 CUT 1,0,0 2,0,0 1,0,0 CUTCOM/OFF 1,0,0 0,0,0");
  // This wall ends at c, away from the connection, so compensation is switched off without a way
  // back.
  EXPECT_EQ(Written({{kPassConnection, Cutcom::RightAndBack, {a, b}}, {kPassWall, {}, {b, c}}}),
            "CUT CUT_TRANSITION CUTCOM/RIGHT 0,0,0 1,0,0 CUT 1,0,0 2,0,0 CUTCOM/OFF");
  EXPECT_EQ(Written({{kPassConnection, Cutcom::LeftToConnection, {a, b}}, {kPassConnection, {}, {b, c}}}),
            "CUT CUT_TRANSITION CUTCOM/LEFT 0,0,0 1,0,0 CUTCOM/OFF 1,0,0 2,0,0");
}

TEST(PassWriter, MarksTheWayDownOnlyWhenItIsSlowed) {
  const auto stacked = [] { return Written({{kPassCut, {}, {{}, kAxisX}}, {kPassCut, {}, {{1, 0, -1}, {0, 0, -1}}}}); };
  EXPECT_EQ(stacked(), "CUT 0,0,0 1,0,0 1,0,-1 0,0,-1");
  // The lambda writes the passes afresh on each call, so the second result shows the variable's
  // effect. It must be unset afterwards, or later tests in the same process would see it.
  setenv("QRX_ZTRANS_FFACTOR", "50", 1);
  EXPECT_EQ(stacked(), "CUT 0,0,0 1,0,0 UNKNOWN 1,0,-1 CUT 1,0,-1 0,0,-1");
  unsetenv("QRX_ZTRANS_FFACTOR");
}

TEST(PassWriter, KeepsArcsButForTheFlattest) {
  const auto written = [](const Owned<Trace> &trace) {
    const Owned<ClsToolpath> toolpath = ToolpathOf("");
    passlink_WriteTraceMotion(*trace, *toolpath);
    return Outline(*toolpath);
  };
  // A full circle has no distinct end, so it is written as two halves.
  EXPECT_EQ(written(Circle({}, 2)), "2,0,0 CIRCLE -2,0,0 CIRCLE 2,0,0");
  EXPECT_EQ(written(trace_MakeArc3Points({}, {1, 1, 0}, {2, 0, 0})), "0,0,0 CIRCLE 2,0,0");
  // The arc rises only 5e-5 over a chord of 2 and is written as a straight move.
  EXPECT_EQ(written(trace_MakeArc3Points({}, {1, 5e-5, 0}, {2, 0, 0})), "0,0,0 2,0,0");
}

}  // namespace
