/*
 * Checks the text that a single operation becomes, as APT and as commands for the desktop mill.
 * The fixture holds a tool, feeds and a short toolpath; tests change some of these and compare
 * what Apt returns, in full or in part. Many of them are about which feed is in force: it follows
 * from the kind of move, the limits that other feeds set, and what was written last, since a
 * FEDRAT appears where the feed changes.
 */
#include "cfiles/machining/clsop.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"

namespace {

using testing::HasSubstr;

// The feeds are all different, so the number in the text tells which of them was taken. The
// operation points to the tool without owning it, and the fixture keeps both alive.
struct OperationText : testing::Test {
  Owned<ToolEntry> tool = Tool_Create(ParseTool("flat:6"));
  MopRecord operation;
  MachineRecord machine;

  OperationText() {
    tool->mill->totalLength = 70, tool->mill->toolNumber = 3, tool->mill->coolant = Coolant::Mist;
    operation.name = "Face";
    operation.tool = tool.get();
    // Comes out as 1200,CCLW: the sign turns into a direction and the fraction is cut off, not
    // rounded.
    operation.feeds = {.spindleSpeed = -1200.9,
                       .plungeFeed = 1,
                       .approachFeed = 2,
                       .engageFeed = 3,
                       .cutFeed = 400,
                       .retractFeed = 5,
                       .departureFeed = 6,
                       .transferFeed = 7};
    // The circle is half a turn about (1,0,3) with radius 2, from (1,2,3) to (1,-2,3).
    operation.toolpath = ToolpathOf("MODE/UNIT,4 LOADTL/3 MOTION/START TRANSFER 1,2,3 CIRCLE/1,0,3,0,0,1,2 1,-2,3");
  }

  // Each call writes to a new file, so a test can change the operation and ask again. A call that
  // is meant to fail has to name its status, or the check in here fails.
  std::string Apt(bool toolChanged = true, Status expected = Status::Ok) {
    OutputFile file;
    EXPECT_EQ(
        cls_WriteAptOperation({.toolChanged = toolChanged, .withToolComment = toolChanged}, operation, machine, file),
        expected);
    return Terse(file.Bytes());
  }
};

TEST_F(OperationText, Whole) {
  // A line of the comment holds 64 characters, so the 66 spill two into a second PPRINT. The blank
  // line gives an empty PPRINT, while the line end after "b" gives none.
  operation.comment = std::string(66, 'a') + "\r\n\r\nb\r\n";
  EXPECT_EQ(Apt(),
            "MOPNM/Face PPRINT/" + std::string(64, 'a') +
                " PPRINT/aa PPRINT/ PPRINT/b MSYS/0,0,0,1,0,0,0,1,0,0,0,1 FEDSET/PLUNGE,1,MMPM "
                "FEDSET/APPROACH,2,MMPM FEDSET/ENGAGE,3,MMPM FEDSET/CUT,400,MMPM FEDSET/RETRACT,5,MMPM "
                "FEDSET/DEPART,6,MMPM FEDSET/TRANSFER,7,MMPM PPRINT/MCUTOOL T3 D6 R0 F50 L70 MODE/UNIT,4 MACHINE/0 "
                "TLCHPT/0,0,0 LOADTL/3 COOLNT/MIST SPINDL/RPM,1200,CCLW FEDRAT/MMPM,7 GOTO/1,2,3 "
                "CIRCLE/1,0,3,0,0,1,2 GOTO/1,-2,3");
  // With the same tool still in place, neither LOADTL nor COOLNT comes between the two.
  EXPECT_THAT(Apt(false), HasSubstr("TLCHPT/0,0,0 SPINDL/"));
}

TEST_F(OperationText, ToolOrSpeedTurnTheSpindleLeft) {
  using enum SpindleDirection;
  // Either the tool or a negative speed is enough for CCLW. The last case shows that the two don't
  // cancel each other.
  for (const auto &[direction, speed, word] : {std::tuple{Unset, 500, ",CLW"},
                                               {Clockwise, -500, ",CCLW"},
                                               {CounterClockwise, 500, ",CCLW"},
                                               {CounterClockwise, -500, ",CCLW"}}) {
    tool->mill->direction = direction;
    operation.feeds->spindleSpeed = speed;
    EXPECT_THAT(Apt(), HasSubstr(std::string("SPINDL/RPM,500") + word));
  }
}

TEST_F(OperationText, ZTranslationsRunAtAShareOfTheCutFeed) {
  cls_AddMotionType(MotionCode::ZTranslation, *operation.toolpath);
  operation.feeds->engageFeed = 300;
  // 25% of the cut feed of 400 is 100; the engage feed of 300 has no part in it. The variable
  // belongs to the whole process, so it is taken away again before other tests run.
  setenv("QRX_ZTRANS_FFACTOR", "25%", 1);
  EXPECT_THAT(Apt(), testing::EndsWith("FEDRAT/MMPM,100"));
  unsetenv("QRX_ZTRANS_FFACTOR");
  operation.feeds.reset();
  // Without feeds the operation is refused before a single byte is written.
  EXPECT_EQ(Apt(true, Status::NullReference), "");
}

TEST_F(OperationText, AFeedThatIsMissingIsThatOfTheNextLikeMove) {
  operation.toolpath = ToolpathOf("PLUNGE 1,2,3 DEPART 1,2,9 TRANSFER 5,2,9");
  operation.feeds = MopFeedsSpeeds{.engageFeed = 30, .cutFeed = 400};
  // The plunge takes the engage feed of 30 and the departure the cut feed of 400. The transfer
  // stays at 400, so no FEDRAT stands before it.
  EXPECT_THAT(Apt(), HasSubstr("FEDRAT/MMPM,30 GOTO/1,2,3 FEDRAT/MMPM,400 GOTO/1,2,9 GOTO/5,2,9"));
}

// Whoever lowers the plunge feed wants just that.
TEST_F(OperationText, StraightDownIntoMaterialTheSlowerFeedHolds) {
  operation.toolpath = ToolpathOf("PLUNGE 1,2,3");
  cls_AddMotionType(MotionCode::VerticalEngage, *operation.toolpath);
  operation.feeds = MopFeedsSpeeds{.plungeFeed = 800, .engageFeed = 200, .cutFeed = 400};
  // The plunge itself runs at its own 800; the marker for the vertical engage then takes the lower
  // of 800 and 200.
  EXPECT_THAT(Apt(), testing::EndsWith("FEDRAT/MMPM,800 GOTO/1,2,3 FEDRAT/MMPM,200"));
  operation.feeds->plungeFeed = 50;
  // Now 50 is the lower one and already in force, so the marker writes nothing and the text ends
  // with the move.
  EXPECT_THAT(Apt(), testing::EndsWith("FEDRAT/MMPM,50 GOTO/1,2,3"));
  operation.type = MopType::PlungeRoughing;
  operation.feeds->plungeFeed = 800;
  EXPECT_THAT(Apt(), HasSubstr("FEDRAT/MMPM,400 GOTO/1,2,3"));
}

TEST_F(OperationText, SoItDoesInAnApproach) {
  // The lower of the approach feed and the plunge feed of 50 wins: 110 gives way to 50, while 20
  // stays.
  for (const auto &[approach, feed] : {std::pair{110, "50"}, {20, "20"}}) {
    operation.toolpath = ToolpathOf("TRANSFER 1,2,9");
    cls_AddMotionType(MotionCode::Approach105, *operation.toolpath);
    operation.feeds = MopFeedsSpeeds{
        .plungeFeed = 50, .approachFeed = static_cast<double>(approach), .engageFeed = 200, .cutFeed = 400};
    EXPECT_THAT(Apt(), testing::EndsWith(std::string("FEDRAT/MMPM,") + feed));
  }
}

// Material may stand there already.
TEST_F(OperationText, AnApproachIsNoFasterThanTheWayIn) {
  operation.toolpath = ToolpathOf("APPROACH 1,2,3");
  operation.feeds = MopFeedsSpeeds{.approachFeed = 300, .engageFeed = 200, .cutFeed = 400};
  EXPECT_THAT(Apt(), HasSubstr("FEDRAT/MMPM,200 GOTO/1,2,3"));
}

TEST_F(OperationText, NoWayIntoOrOutOfACutIsFasterThanIt) {
  operation.feeds = MopFeedsSpeeds{.engageFeed = 800, .cutFeed = 400, .departureFeed = 800};
  for (const std::string way : {"ENGAGE", "DEPARTURE"}) {
    operation.toolpath = ToolpathOf(way + " 1,2,3");
    EXPECT_THAT(Apt(), HasSubstr("FEDRAT/MMPM,400 GOTO/1,2,3"));
  }
}

TEST_F(OperationText, AFeedPutInByHandHoldsUpToTheNextMarker) {
  operation.toolpath = ToolpathOf("MOTION/START CUT 1,2,3");
  cls_AddKeyword("FEDRAT", "MMPM,2000", *operation.toolpath);
  cls_AddMotionType(MotionCode::Cut, *operation.toolpath);
  // The second Cut marker brings back 400 although the kind of motion is the same as before,
  // because the 2000 in between counts as a change.
  EXPECT_THAT(Apt(), testing::EndsWith("FEDRAT/MMPM,400 GOTO/1,2,3 FEDRAT/MMPM,2000 FEDRAT/MMPM,400"));
}

TEST_F(OperationText, ATiltingHeadGetsItsAnglesAndPivot) {
  machine = {.kind = MachineKind::FiveAxis, .primaryAxis = kAxisZ, .secondaryAxis = kAxisY, .gageLength = 30};
  // The local axes are Y, Z and X of the world, so (1,2,3) lies at (10 + 3, 1, 2) and the tool
  // points along X, which takes B to 90. The 100 to the pivot is the gage length of 30 and the
  // tool length of 70.
  operation.toolpath->msys = {{10, 0, 0}, {kAxisY, kAxisZ, kAxisX}};
  // The pivot is 100 along the tool from the tip at (13, 1, 2), and is reported 100 lower.
  EXPECT_THAT(Apt(),
              testing::ContainsRegex("ROT5AXIS/CAXIS,0,CCLW,BAXIS,90,CCLW .* ROTAXS/0,1,0 .* "
                                     "GOTO5AX/113,1,-98,0,CCLW,90,CCLW CIRCLE/113,1,-100,1,0,0,2 GOTO/113,1,-102"));
  // The angles are written as before, but points and circles stay in the operation's own frame.
  machine.keepRotatedCoordinates = true;
  EXPECT_THAT(Apt(), HasSubstr("GOTO5AX/1,2,3,0,CCLW,90,CCLW CIRCLE/1,0,3,0,0,1,2"));
}

TEST_F(OperationText, ForTheDesktopMill) {
  OutputFile file;
  // Shared by both calls: the second finds tool and feed as the first left them, and writes the
  // move alone. At 100 steps per unit, (1,2,3) becomes 100,200,300.
  DesktopMillState state;
  operation.toolpath = ToolpathOf("CUT 1,2,3");
  for (const bool toolChange : {true, false}) {
    ASSERT_OK(cls_WriteMachineOperation(toolChange, operation, {}, 100, state, nullptr, file));
  }
  EXPECT_EQ(Terse(file.Bytes()), "!RC0; J3; V400;F400; Z100,200,300; Z100,200,300;");
}

}  // namespace
