/*
 * Computes small jobs with a RotateTable operation and reads the result, mostly as program text.
 * ProgramOf runs a job and returns its program, in which the tests look for records and compare
 * their positions; one test measures the toolpath's bounds instead. They cover the axis that is
 * written, the retract before the turn and how the turn fits with the operations around it.
 */
#include <cstdlib>

#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "support/check.h"

namespace {

std::string ProgramOf(const std::string &text) {
  MillJob job = ReadJob(text);
  // This point makes a retract recognisable as GOTO/7.0 in the program.
  job.operations[0].machine.toolChangePoint = {7, 8, 90};
  EXPECT_FALSE(ComputeJob(job));
  return ProgramText(job);
}

TEST(RotateTable, TurnsAboutTheMachinesAxisAndMovesNothing) {
  const std::string aboutX = ProgramOf("rotary x 0 0 0\noperation RotateTable\nrotate 16 30");
  EXPECT_NE(aboutX.find("AAXIS,ABS,30.000000,CCLW"), std::string::npos) << aboutX;
  EXPECT_EQ(aboutX.find("GOTO"), std::string::npos);
  const std::string aboutY = ProgramOf("rotary y 0 0 0\noperation RotateTable\nrotate 16 45\nrotate 4 1");
  EXPECT_NE(aboutY.find("BAXIS,ABS,45.000000,CLW"), std::string::npos) << aboutY;
}

TEST(RotateTable, WhatFollowsIsCutOnTheSideThatIsThenOnTop) {
  MillJob job = ReadJob(
      "solid box 0 -7 -2 20 9 3\nrotary x 0 0 0\noperation RotateTable\nrotate 16 90\n"
      "tool flat:4\noperation ParallelFinishing");
  ASSERT_FALSE(ComputeJob(job));
  BoundingBox inWorld;
  ASSERT_OK(cls_GetBoundingBox(*job.operations[1].record->toolpath, inWorld));
  // After a quarter turn about x the block's side at y 9 is on top, so the cut keeps to that plane
  // while z runs from -2 to 3.
  EXPECT_NEAR(inWorld.min.y, 9, 0.03);
  EXPECT_NEAR(inWorld.min.z, -2, 0.55);
  EXPECT_NEAR(inWorld.max.z, 3, 0.55);
}

// Where the tool stands high enough it makes no rapid move before.
TEST(RotateTable, TurnsAtRapidWhateverComesBefore) {
  const char *const shaft = "solid lying prism 0 20 circle 0 0 20\nstock box 0 -20 -20 20 20 20\nrotary x 0 0 0\n";
  for (const char *const before :
       {"tool flat:6\noperation FourthAxisParallelFinishing\ncut stepoverMode 1\ncut stepoverDistance 9",
        "region rect 2 -5 18 5 z 20\ntool flat:6\noperation Pocketing\ncut roughDepth 1\nclearance clearanceMode "
        "3\nclearance clearanceZ 90\nfeeds transferAtRapid 0",
        "region circle 9 0 3 z 20\ntool drill:6\noperation Drilling\nhole drillDepth 5\nclearance clearanceMode "
        "3\nclearance clearanceZ 90"}) {
    const std::string program = ProgramOf(shaft + std::string(before) + "\noperation RotateTable\nrotate 16 90");
    const std::size_t turn = program.find("ROTABL"), rapid = program.rfind("RAPID", turn);
    // Without a RAPID before the turn rfind gives npos, and this fails too.
    ASSERT_LT(rapid, turn) << program;
    const std::string between = program.substr(rapid, turn - rapid);
    EXPECT_EQ(between.find("FEDRAT"), std::string::npos) << before << between;
    EXPECT_EQ(between.find("CYCLE"), std::string::npos) << before << between;
  }
}

TEST(RotateTable, RetractsFirstWhenAskedTo) {
  for (const std::string value : {"1", "0", "yes"}) {
    setenv("QRX_DORETRACT_TABLEROTATE", value.c_str(), 1);
    const std::string program = ProgramOf("rotary x 0 0 0\noperation RotateTable");
    // A missing GOTO is npos and so not before AAXIS, which is the outcome wanted for the other
    // values.
    EXPECT_EQ(program.find("GOTO/7.0") < program.find("AAXIS"), value == "1") << program;
  }
  // The environment outlives the test and would reach later ones in this process.
  unsetenv("QRX_DORETRACT_TABLEROTATE");
}

}  // namespace
