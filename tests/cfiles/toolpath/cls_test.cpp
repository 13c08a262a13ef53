/*
 * Checks how toolpaths are built, edited, cleaned up and measured. Most tests turn a line of text
 * into a toolpath with ToolpathOf, run one operation on it and compare the text that Outline gives
 * back, where keywords and positions stand in record order. Arcs are checked by their stroked
 * points instead, and times and boxes by values worked out by hand.
 */
#include <gmock/gmock.h>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"

namespace {

TEST(Toolpath, BeginsWithTheRecordsOfItsTool) {
  const Owned<ToolEntry> mill = Tool_Create(ParseTool("bull:10:2")), drill = Tool_Create(MakeDrill(6));
  for (ToolEntry *entry : {mill.get(), drill.get()}) {
    CuttingTool &tool = Tool_Record(*entry);
    tool.totalLength = 80, tool.toolNumber = 7, tool.flutes = 2, tool.adjustRegister = 3, tool.cutcomRegister = 4;
  }
  mill->mill->comment = "OPERATION";
  Owned<ClsToolpath> toolpath;
  cls_CreateToolpath(true, std::string(300, 'n'), std::string(40, 't'), mill.get(), {}, toolpath);
  EXPECT_EQ(Outline(*toolpath),
            "MODE/UNIT,4 CUTTER/10.000000,2.000000,3.000000,2.000000,0.000000,0.000000,80.000000 "
            "LOADTL/7,LENGTH,80.000000 PPRINT/OPERATION TLDATA/7,2,3,4,0.000000 MOTION/START");
  // Long names are cut, not refused: 300 characters to 255 and 40 to 31.
  EXPECT_EQ(toolpath->name.size() + toolpath->toolName.size(), 255u + 31u);
  EXPECT_TRUE(cls_FindHeaderEnd(*toolpath)->IsKeyword("TLDATA"));

  // The operation's name is added to the PPRINT text already in the toolpath. In the new CUTTER
  // record, 31 is 90 less half the drill's 118 degree tip.
  cls_UpdateCutterFromTool("Holes", drill.get(), *toolpath);
  EXPECT_THAT(Outline(*toolpath), testing::HasSubstr("CUTTER/6.000000,0.000000,3.000000,0.000000,31.000000,"));
  EXPECT_THAT(Outline(*toolpath), testing::HasSubstr("PPRINT/OPERATION: Holes"));

  // Creating into a toolpath that exists refills the same object, so pointers to it stay good, but
  // it gets a new id. Without a tool, the tool's records are left out.
  const ClsToolpath *header = toolpath.get();
  const ObjectId id = toolpath->id;
  cls_CreateToolpath(false, "Again", "", nullptr, {}, toolpath);
  EXPECT_EQ(Outline(*toolpath), "MODE/UNIT,1 MOTION/START");
  EXPECT_EQ(toolpath.get(), header);
  EXPECT_GT(toolpath->id, id);
}

TEST(Toolpath, AFreshCopyGetsAnIdAndOneWrittenOverTheSources) {
  const Owned<ClsToolpath> source = ToolpathOf("CUT 1,2,3 PPRINT/a");
  Owned<ClsToolpath> copy;
  cls_CopyToolpath(*source, copy);
  EXPECT_GT(copy->id, source->id);
  cls_CopyToolpath(*source, copy);
  EXPECT_EQ(copy->id, source->id);
  // Changing the source after the copy shows that the copy has records of its own.
  bslist_GetLast(source->records)->keyword().text = "changed";
  EXPECT_EQ(Outline(*copy), "CUT 1,2,3 PPRINT/a");
}

TEST(Codes, MapAsTheStrategiesRelyOn) {
  for (const auto &[pass, motion] : {std::pair{101, 101}, {102, 102}, {112, 112}, {113, 115}, {117, 119}, {118, 101}}) {
    EXPECT_EQ(cls_MotionCodeFromPassCode(pass), MotionCode{motion});
  }
  for (const auto &[link, motion] : {std::pair{0, 101}, {2, 98}, {3, 115}, {8, 96}, {10, 202}, {11, 101}}) {
    EXPECT_EQ(cls_MotionCodeOfFeedClass(FeedClass{link}), MotionCode{motion});
  }
  EXPECT_EQ(cls_FeedClassOfPaintCode(PaintCode{186}), FeedClass::Cut);
  EXPECT_EQ(cls_FeedClassOfMotion(MotionCode::ZLevel), FeedClass::None);
  for (int code = 0; code < 300; ++code) {
    EXPECT_EQ(cls_ReverseMotionCode(MotionCode{code}) == MotionCode::Transfer, code == 100);
  }
}

TEST(Building, ALinkIsFoundAndReplaced) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(
      "RETRACT 9,9,9 CUT 0,0,0 4,0,0 4,0,0 RETRACT 4,0,5 TRANSFER 8,0,5 ENGAGE 8,0,0 RAMP_ENGAGE CUT 8,0,0 8,3,0");
  ClsRecord *cursor = nullptr;
  // The opening RETRACT is no link, as no cut comes before it. The directions are those of the
  // cuts on either side, with repeated positions skipped: 0,0,0 to 4,0,0 gives X, and 8,0,0 to
  // 8,3,0 gives Y. The cursor carries the search on, so the second call finds nothing more.
  const std::optional<ClsLink> link = cls_FindLinkMoves(*toolpath, cursor);
  ASSERT_TRUE(link);
  EXPECT_EQ(link->retractStart.direction, kAxisX);
  EXPECT_EQ(link->engageEnd.direction, kAxisY);
  EXPECT_FALSE(cls_FindLinkMoves(*toolpath, cursor));

  // The cursor comes back on the record before the gap, so the new moves follow 4,0,0. As the link
  // starts at that same position, only its APPROACH marker shows up in the outline.
  cursor = cls_DeleteRecords(*link->retractMarker, *link->engageEnd.record, *toolpath);
  ASSERT_OK(cls_InsertLinkGotoAfter(FeedClass::Approach, {4, 0, 0}, *toolpath, cursor));
  ASSERT_OK(cls_InsertGotoAfter(link->engageEnd.record->position(), *toolpath, cursor));
  EXPECT_EQ(Outline(*toolpath), "RETRACT 9,9,9 CUT 0,0,0 4,0,0 4,0,0 APPROACH 8,0,0 RAMP_ENGAGE CUT 8,0,0 8,3,0");
  EXPECT_EQ(cls_FeedClassAt(*toolpath, cursor), FeedClass::Approach);
  cursor = nullptr;
  EXPECT_EQ(cls_InsertKeywordAfter("A", "B", *toolpath, cursor), Status::NullReference);
}

TEST(Building, FirstAndLastMoveSkipRepeatedPositions) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("1,1,1 1,1,1 CUT 1,5,1 1,5,3 1,5,3");
  ClsMoveEnd first, last;
  ASSERT_OK(cls_GetFirstMove(*toolpath, first));
  ASSERT_OK(cls_GetLastMove(*toolpath, last));
  EXPECT_EQ(std::pair(first.point, first.direction), std::pair(Vec3{1, 1, 1}, kAxisY));
  EXPECT_EQ(std::pair(last.point, last.direction), std::pair(Vec3{1, 5, 3}, kAxisZ));
  EXPECT_EQ(cls_GetFirstMove(*ToolpathOf("1,1,1 1,1,1"), first), Status::NoValidData);
  EXPECT_EQ(cls_GetLastMove(*ToolpathOf(""), last), Status::BadArgument);
}

TEST(Building, AFullCircleIsTwoHalvesInTheSenseOfItsPoints) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("15,0,2");
  EXPECT_EQ(cls_AddCircle3Pt({15, 0, 2}, {16, 0, 2}, {17, 0, 2}, *toolpath), Status::Collinear);
  // The points lie on a circle round 10,0,2 with radius 5. Going from 15,0,2 by way of 10,-5,2 is
  // clockwise, so the first half ends at 5,0,2 with its middle at 10,-5,2, not at 10,5,2.
  ASSERT_OK(cls_AddFullCircle3Pt({15, 0, 2}, {10, -5, 2}, {10, 5, 2}, *toolpath));
  cls_AddGoto({15, 0, 2}, *toolpath);
  EXPECT_EQ(Outline(*toolpath), "15,0,2 CIRCLE 5,0,2 CIRCLE 15,0,2");
  Vec3 middle;
  ASSERT_OK(cls_ArcMidPoint(*toolpath, *toolpath->records.head->next, middle));
  EXPECT_TRUE(IsNear(middle, {10, -5, 2}));
}

TEST(Arcs, AreStrokedWithinTheToleranceTheWayRound) {
  Random random;
  ElemArray<Vec3> points;
  for (int trial = Trials(2000); trial > 0; --trial) {
    const CoordFrame frame = random.Frame(100);
    const double radius = random.Magnitude(0.001, 1000), tolerance = random.Magnitude(0.001, 0.1);
    // Sweeps are either a full turn or at most 6.2, short of 2 pi, so that a nearly closed arc is
    // not mixed up with a full one. When there is no fall, a full turn starts and ends at the same
    // point.
    const double sweep = random.Chance(0.1) ? kTwoPi : random.Real(0.01, 6.2), fall = random.Chance() ? 5 : 0;
    const auto at = [&](double t) {
      return ToWorld(frame, {radius * std::cos(t * sweep), radius * std::sin(t * sweep), -t * fall});
    };
    ASSERT_OK(cls_StrokeCircleArc(tolerance, {frame.origin, frame.axes.z, radius}, at(0), at(1), points));
    const double steps = points.size() - 1;
    for (int i = 0; i < steps; ++i) {
      ASSERT_TRUE(IsNear(points[i], at(i / steps), 1e-7));
      // A chord is farthest from its arc at the middle, so checking there covers the whole chord.
      ASSERT_LE(Distance(Midpoint(points[i], points[i + 1]), at((i + 0.5) / steps)), tolerance + 1e-9);
    }
  }
}

TEST(Arcs, AtTheirLimits) {
  ElemArray<Vec3> points;
  const auto count = [&](double tolerance, const ClsCircle &circle, const Vec3 &start, const Vec3 &end) {
    return cls_StrokeCircleArc(tolerance, circle, start, end, points) == Status::Ok ? points.size() - 1 : -1;
  };
  // A chord may span 2 * acos(1 - 0.01 / 10) = 0.0894 radians, and a quarter turn of 1.5708 needs
  // 17.6 of them, rounded up to 18.
  EXPECT_EQ(count(0.01, {{}, kAxisZ, 10}, {10, 0, 0}, {0, 10, 0}), 18);
  // Ends 0.0009 apart are a tiny arc, not a closed circle, which would need about 700 chords.
  // Three chords are the least an arc gets, even with radius 0.
  EXPECT_EQ(count(0.01, {{}, kAxisZ, 1000}, {1000, 0, 0}, {1000, 0.0009, 0}), 3);
  EXPECT_EQ(count(0.01, {{}, kAxisZ, 0}, {}, {}), 3);
  EXPECT_EQ(count(0.01, {{}, {}, 10}, {10, 0, 0}, {0, 10, 0}), -1);
  EXPECT_EQ(count(0.01, {{}, kAxisZ, 1e30}, {1e30, 0, 0}, {0, 1e30, 0}), -1);
}

TEST(CleanUps, StrokeOnlySmallArcsThatHaveBothEnds) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(
      "CIRCLE/0,0,0,0,0,1,1 1,0,0 CIRCLE/0,0,0,0,0,1,1 CUT -1,0,0 CIRCLE/1,0,0,0,0,1,2 3,0,0 CIRCLE/0,0,0,0,0,1,1");
  // The first circle has no start, the last has no end, and the third has radius 2, above the
  // limit of 1; all three stay. The second is a half turn of radius 1, and its three chords of 60
  // degrees pass through 0.5,0.866 and -0.5,0.866. They go behind the CUT that stood between the
  // circle and its end.
  ASSERT_OK(cls_StrokeSmallCircles(0.5, 1, *toolpath));
  EXPECT_EQ(Outline(*toolpath), "CIRCLE 1,0,0 CUT 0.5,0.866,0 -0.5,0.866,0 -1,0,0 CIRCLE 3,0,0 CIRCLE");
}

TEST(CleanUps, DropWhatIsNoNumberAndRepeatedMarkers) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("CUT 1,0,0 CUT CIRCLE/0,0,0,0,0,1,1");
  cls_AddGoto({NAN, 0, 0}, *toolpath);
  cls_AddRapid(*toolpath);
  cls_AddLinkGoto(FeedClass::Cut, {2, 0, 0}, *toolpath);
  cls_AddGotoAxis({}, {0, 0, NAN}, *toolpath);
  cls_RemoveInvalidRecords(*toolpath);
  cls_RemoveRepeatedMarkers(*toolpath);
  EXPECT_EQ(Outline(*toolpath), "CUT 1,0,0 RAPID CUT 2,0,0");
}

TEST(Measures, TimeFollowsEveryWayToSetASpeed) {
  // The first outline takes 1000 / 5000 + 100 / 100 = 1.2 minutes, the second 1000 / 5000 + 50 /
  // 50 + 25 / 25 = 2.2. In the third, F2 keeps the inches of IPM, so 50.8 takes one minute, and
  // the move after F0 adds no time. The half circle is measured along chords, which gives slightly
  // less than 10 pi = 31.416.
  const std::pair<const char *, double> cases[] = {
      {"0,0,0 TRANSFER 1000,0,0 CUT 1000,100,0", 1.2},
      {"0,0,0 RAPID 1000,0,0 PAINT/COLOR,5 1000,50,0 RETRACT ZLEVEL 1000,50,25", 2.2},
      {"0,0,0 FEDRAT/IPM,1 25.4,0,0 F2 76.2,0,0 F0 0,0,0", 2},
      {"10,0,0 CIRCLE/0,0,0,0,0,1,10 F1 -10,0,0", 31.415}};
  for (const auto &[outline, expected] : cases) {
    double minutes = 0;
    ASSERT_OK(cls_EstimateMachiningTime(true, {100, 50, 5000, 25}, *ToolpathOf(outline), minutes));
    EXPECT_NEAR(minutes, expected, 5e-4) << outline;
  }
  const Owned<ClsToolpath> edited = ToolpathOf("CUT 0,0,0 100,0,0");
  cls_AddKeyword("FEDRAT", "IPM,2.00", *edited);  // as the toolpath editor puts it in
  // The last 101.6 at 2 inches a minute take 2 minutes, after 1 minute for the first 100.
  cls_AddGoto({201.6, 0, 0}, *edited);
  double minutes = 0;
  ASSERT_OK(cls_EstimateMachiningTime(true, {100, 50, 5000, 25}, *edited, minutes));
  EXPECT_NEAR(minutes, 3, 5e-4);
}

TEST(Measures, TheBoxHoldsArcsButNoCentresAndIsInTheWorld) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("-6,8,0 CIRCLE/0,0,0,0,0,-1,10 6,8,0");
  EXPECT_EQ(cls_AxisMode(*toolpath), ClsAxisMode::Vertical);
  // Local Y becomes world Z. The arc goes over the top, from height 8 up to 10 and back, so the
  // box spans 8 to 10; counting the centre would pull it down to 0. The tool axis now points along
  // -Y, which makes the toolpath Tilted.
  toolpath->msys = {{100, 0, 0}, {kAxisX, kAxisZ, -kAxisY}};
  BoundingBox box;
  ASSERT_OK(cls_GetBoundingBox(*toolpath, box));
  EXPECT_TRUE(IsNear(box.min, {94, 0, 8}) && IsNear(box.max, {106, 0, 10})) << box;
  EXPECT_EQ(cls_AxisMode(*toolpath), ClsAxisMode::Tilted);
}

}  // namespace
