/*
 * Compares the points and move kinds that the steppers draw from small toolpaths with results
 * worked out by hand. A helper runs a CLSStepper until it yields no more points, and the arc and
 * cycle tests check the list it returns. Where only the kind of move matters, the tests write a
 * letter per step into a string, which also shows the order of moves across operations.
 */
#include "cfiles/machining/sim.h"

#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tracer.h"
#include "support/check.h"

namespace {

using Points = std::vector<Vec3>;

Points Steps(const ClsToolpath &toolpath) {
  Points points;
  CLSStepper stepper = CLSStepper_Create(toolpath);
  for (Vec3 point; CLSStepper_NextPoint(stepper, point); points.push_back(point)) {
    EXPECT_EQ(stepper.previous.position, points.empty() ? point : points.back());
  }
  EXPECT_OK(stepper.status);
  return points;
}

TEST(Stepper, FollowsArcsWithinTheTolerance) {
  ClsToolpath toolpath;
  EXPECT_TRUE(Steps(toolpath).empty());
  cls_AddGoto({10, 0, 0}, toolpath);
  cls_AddCircle({{}, -kAxisZ, 10}, toolpath);
  cls_AddLinkGoto(FeedClass::Cut, {-10, 0, 0}, toolpath);
  cls_AddCircle({{}, kAxisZ, 10}, toolpath);  // has no end
  const Points points = Steps(toolpath);
  EXPECT_EQ(points.back(), Vec3(-10, 0, 0));
  for (std::size_t i = 1; i < points.size(); ++i) {
    // A chord's midpoint is its point nearest the centre, so keeping its distance between 9.98 and
    // 10 bounds the sag to 0.02 on a radius of 10.
    EXPECT_NEAR(Length(Midpoint(points[i - 1], points[i])), 9.99, 0.01 + 1e-9);
    // Clockwise from x = 10 to x = -10 runs through negative y; a wrong turn would show here.
    EXPECT_LE(points[i].y, 0);
  }

  toolpath.records.head->next->circle().axis = {};
  CLSStepper stepper = CLSStepper_Create(toolpath);
  EXPECT_TRUE(CLSStepper_Step(stepper) && !CLSStepper_Step(stepper));
  EXPECT_EQ(stepper.status, Status::Degenerate);
}

TEST(Stepper, SpellsOutCycles) {
  ClsToolpath toolpath;
  cls_AddGoto({0, 0, 10}, toolpath);
  cls_AddCycle({.depth = 5, .clearance = 2}, toolpath);
  cls_AddGoto({1, 1, 0}, toolpath);
  cls_AddGoto({2, 2, 0}, toolpath);
  cls_AddKeyword("CYCLE", "OFF", toolpath);
  cls_AddGoto({2, 2, 9}, toolpath);
  // Each hole is a move across at the height held, then clearance, depth and clearance again. The
  // second hole starts at height 2, which is the clearance already, so {2, 2, 2} comes twice.
  const Points rest{{1, 1, 2}, {1, 1, -5}, {1, 1, 2}, {2, 2, 2}, {2, 2, 2}, {2, 2, -5}, {2, 2, 2}, {2, 2, 9}};
  const auto after = [&](Points start) { return start.insert(start.end(), rest.begin(), rest.end()), start; };
  EXPECT_EQ(Steps(toolpath), after({{0, 0, 10}, {1, 1, 10}}));
  bslist_PopHead(toolpath.records);
  EXPECT_EQ(Steps(toolpath), after({{1, 1, 2}, {1, 1, 2}}));

  ClsToolpath sideways;
  cls_AddGoto({0, 20, 0}, sideways);
  cls_AddCycle({.depth = 5, .clearance = 2}, sideways);
  cls_AddGotoAxis({0, 12, 0}, kAxisY, sideways);
  // With an axis of its own, the goto point is where the tool returns to, and the bottom lies at
  // 12 - (5 + 2) = 5.
  EXPECT_EQ(Steps(sideways), Points({{0, 20, 0}, {0, 5, 0}, {0, 12, 0}}));
}

TEST(Stepper, DrillsCyclesOfTextEachToItsDepth) {
  EXPECT_EQ(
      Steps(*ToolpathOf("0,0,9 CYCLE/DRILL,3,CLEAR,1 1,0,0 CYCLE/TAP,LEFT,6,TPI,1,CLEAR,2 2,0,0")),
      Points({{0, 0, 9}, {1, 0, 9}, {1, 0, 1}, {1, 0, -3}, {1, 0, 1}, {2, 0, 1}, {2, 0, 2}, {2, 0, -6}, {2, 0, 2}}));
}

TEST(Stepper, MovesUnderARapidRecordAreTransfers) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("RAPID 0,0,9 0,0,1 F100 0,0,0 1,0,0 RAPID 1,0,9");
  cls_AddMotionType(MotionCode::ZLevel, *toolpath);  // sets no speed
  cls_AddGoto({2, 0, 9}, *toolpath);
  cls_AddLinkGoto(FeedClass::Cut, {2, 0, 0}, *toolpath);
  std::string story;
  for (CLSStepper stepper = CLSStepper_Create(*toolpath); CLSStepper_Step(stepper);) {
    story += stepper.isTransfer ? 't' : 'c';
  }
  EXPECT_EQ(story, "ttccttc");
}

TEST(Sim, WalksOperationsAndTellsTransfersAndLevels) {
  OperationRing ring;
  for (int i = 0; i < 4; ++i) ring_Append(ring, MakeOwned<MopRecord>());
  for (const int i : {1, 2}) {
    cls_CreateEmptyToolpath((*ring_GetAt(ring, i))->toolpath);
    ClsToolpath &toolpath = *(*ring_GetAt(ring, i))->toolpath;
    cls_AddLinkGoto(FeedClass::Cut, {0, 0, 0}, toolpath);
    cls_AddLinkMotionType(FeedClass::Transfer, toolpath);
    cls_AddMotionType(MotionCode::ZLevel, toolpath);
    cls_AddGoto({1, 0, 0}, toolpath);
    cls_AddGotoAxis({2, 0, 0}, kAxisX, toolpath);
    cls_AddCycle({}, toolpath);
    cls_AddGoto({3, 0, 0}, toolpath);
  }
  const OperationSelection all = mop_SelectAll(ring);
  Owned<ClStepper> stepper;
  sim_Start(all, 0, stepper);
  std::string story;
  do {
    for (bool finished = false; !finished;) {
      ASSERT_OK(sim_Step(*stepper, finished));
      story += finished ? "." : stepper->isTransfer ? "t" : "c";
      if (sim_CheckZLevelStop(*stepper)) story += "|";
    }
  } while (sim_NextOp(*stepper));
  // A level stop shows as `|` right after the cut that precedes the ZLevel record. Of the six
  // moves behind it two are plain gotos and four come from the cycle, whose last two count as
  // cuts. The second dot at the end is a pass whose first step already reports the end.
  EXPECT_EQ(story, "c|ttttcc.c|ttttcc..");
}

}  // namespace
