/*
 * Checks operations as records and the programs made of them. The first tests follow the ids that
 * tell which parts are newer than the toolpath, the stock file that belongs to an operation, and
 * the frame that a table turn gives. The MopProgram tests line up operations in a ring, write them
 * as APT or for the mill, and look at what passes from one operation to the next: tool, coolant,
 * cycle and feed. The last ones compute clearance heights and stepovers.
 */
#include "cfiles/machining/mop.h"

#include <sstream>

#include "cfiles/base/util.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/machining/pathparams.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr MopFeedsSpeeds kFeeds{.spindleSpeed = 3000, .cutFeed = 200};

Owned<ToolEntry> NumberedTool(int number) {
  Owned<ToolEntry> tool = Tool_Create(ParseTool("flat:6"));
  tool->mill->toolNumber = number;
  return tool;
}

// Without `generate` the operation gets no new toolpath; one that it already has stays, but out of
// date. Called again on the same `op`, this updates the record instead of starting a new one.
void Set(ToolEntry *tool, bool generate, Owned<MopRecord> &op, const MopRegions *regions = nullptr) {
  // Gone when Set returns, so the operation has to keep a toolpath of its own.
  Owned<ClsToolpath> toolpath;
  if (generate) {
    cls_CreateToolpath(true, "Facing", "", tool, {}, toolpath);
    // 0.29 * 100 is a little less than 29 in floating point. The mill's text has to say 29 all the
    // same, which shows that steps are rounded and not cut off.
    cls_AddLinkGoto(FeedClass::Cut, {0.29, 0, 1}, *toolpath);
  }
  mop_SetMillOp(MopType::Facing, "Facing", tool, nullptr, nullptr, nullptr, &kFeeds, regions, toolpath.get(), op);
}

TEST(Mop, IdsTellWhatIsOutOfDate) {
  const Owned<ToolEntry> tool = NumberedTool(1);
  Owned<MopRecord> op;
  Set(tool.get(), true, op);
  // The ids are changed in place through these pointers, so the operation must keep its blocks
  // where they are throughout the loop. The toolpath has no bit: a newer id there makes nothing
  // out of date.
  const std::pair<ObjectId *, unsigned> parts[] = {
      {&tool->mill->id, 0x01},    {&op->strategy->cut.id, 0x02}, {&op->strategy->entryExit.id, 0x04},
      {&op->clearance->id, 0x08}, {&op->feeds->id, 0x10},        {&op->regions->id, 0x20},
      {&op->toolpath->id, 0}};  // edited by hand
  for (const auto &[id, bit] : parts) {
    // Holds in every round because mop_RenewIds at the end of the last one has brought the parts
    // back in step.
    EXPECT_EQ(mop_GetOutdatedParts(*op), 0);
    *id = NextObjectId();
    EXPECT_EQ(mop_GetOutdatedParts(*op), bit);
    // A copy has to be as much out of date as its original, or copying would hide that the
    // toolpath no longer fits.
    EXPECT_EQ(mop_GetOutdatedParts(*mop_CopyOp(*op)), bit);
    EXPECT_EQ(mop_GetNewestId(*op), *id);
    mop_RenewIds(*op);
  }
  Set(nullptr, false, op);
  // The tool is gone and no toolpath was given. The old one is marked as outdated but kept.
  EXPECT_EQ(mop_GetOutdatedParts(*op), kMopToolChanged | kMopToolpathOutdated);
  EXPECT_TRUE(op->toolpath);
}

TEST(Mop, CanBeSetFromItsOwnParts) {
  // Declared before the operation, which holds a pointer to it, and so destroyed after it.
  Trace region;
  const MopRegions regions{&region};
  Owned<MopRecord> op;
  Set(nullptr, true, op, &regions);
  // All the input belongs to the record that is being written, so nothing may be released or
  // overwritten before it is read.
  mop_SetMillOp(MopType::Profiling, "Other", nullptr, &op->strategy->cut, &op->strategy->entryExit, &*op->clearance,
                &*op->feeds, &op->regions->traces, op->toolpath.get(), op);
  // The record exists already, so it keeps its type and name although others are passed.
  EXPECT_TRUE(op->type == MopType::Facing && op->name == "Facing" && op->regions->traces == regions);
  EXPECT_EQ(cls_CountMoves(*op->toolpath), 1);
  Set(nullptr, false, op);
  EXPECT_TRUE(op->regions->traces.empty());
}

TEST(Mop, StockStateGoesWithItsFile) {
  Owned<MopRecord> op;
  Set(nullptr, true, op);
  // The id is the newest at this point, so the state is up to date until mop_RenewIds gives the
  // parts newer ones.
  const std::string path = WriteTempFile("state", "heights");
  *op->stockState = {true, NextObjectId(), path};
  EXPECT_FALSE(mop_IsStockStateStale(*op));
  // One file can't belong to two operations: the copy goes without, or deleting either would take
  // the file from the other.
  EXPECT_FALSE(mop_HasStockState(*mop_CopyOp(*op)));
  mop_RenewIds(*op);
  // Stale is not the same as absent: the state is still there, and its file is too until the
  // operation is set again.
  EXPECT_TRUE(mop_HasStockState(*op) && mop_IsStockStateStale(*op));
  Set(nullptr, true, op);
  EXPECT_FALSE(util_FileExists(path));
}

TEST(Mop, TableTurnsAboutItsCentre) {
  const MachineRecord machine{.primaryCentre = {1, 2, 3}, .primaryAxis = kAxisX};
  Owned<MopRecord> op;
  CoordFrame there, back;
  mop_SetTableRotateOp("Turn", {.angle = 90}, nullptr, op);
  ASSERT_OK(mop_GetSetupFrame(machine, *op, there));
  mop_SetTableRotateOp("Turn", {.direction = 1, .angle = 90}, nullptr, op);
  ASSERT_OK(mop_GetSetupFrame(machine, *op, back));
  // A turn about the machine's centre leaves that point in place, which a turn about the origin
  // would not.
  EXPECT_TRUE(IsNear(ToWorld(there, machine.primaryCentre), machine.primaryCentre));
  // A quarter turn takes the Y axis off itself, so its y is the cosine of 90 degrees.
  EXPECT_NEAR(there.axes.y.y, 0, 1e-12);
  // The two directions undo each other, shown with a point off the axis.
  EXPECT_TRUE(IsNear(ToWorld(back, ToWorld(there, {4, 5, 7})), {4, 5, 7}));
  // A record that was never set as a table turn has no frame to give.
  EXPECT_EQ(mop_GetSetupFrame(machine, MopRecord(), there), Status::BadArgument);
}

// What follows `start` in the lines that begin with it, up to the first comma or semicolon.
std::string After(const std::string &start, const std::string &text) {
  std::string found;
  // The line break in the search keeps out a `start` in the middle of a line, and would miss one
  // on the very first line. The finds are joined without a gap, so "121" means tools 1, 2 and 1.
  for (std::size_t at = 0; (at = text.find("\n" + start, at)) != std::string::npos;) {
    at += start.size() + 1;
    found += text.substr(at, text.find_first_of(",;", at) - at);
  }
  return found;
}

TEST(MopProgram, LoadsEveryToolThatCuts) {
  const Owned<ToolEntry> one = NumberedTool(1), two = NumberedTool(2);
  OperationRing ring;
  for (const auto &[tool, generated] :
       {std::pair{&*one, true}, {&*one, true}, {&*two, false}, {&*two, true}, {&*one, true}}) {
    Set(tool, generated, ring_Append(ring, nullptr)->data);
  }
  MachineRecord machine;
  OutputFile apt, mill;
  ASSERT_OK(mop_WriteAptProgram(apt, {}, machine, mop_SelectAll(ring)));
  ASSERT_OK(mop_WriteMachineProgram(mill, 100, &machine, {}, mop_SelectAll(ring)));
  // The second operation goes on with tool 1, the two with tool 2 make one load between them, and
  // tool 1 has to come back for the last.
  EXPECT_EQ(After("LOADTL/", apt.Bytes()), "121");
  EXPECT_EQ(After("J", mill.Bytes()), "121");
}

TEST(MopProgram, AToolPutInByHandIsLoadedAndThenTheOwnOneAgain) {
  const Owned<ToolEntry> one = NumberedTool(1);
  OperationRing ring;
  for (int i = 0; i < 3; ++i) Set(&*one, true, ring_Append(ring, nullptr)->data);
  // Added at the end of the middle operation. All three share tool 1, so the third would go
  // without a load if the program didn't notice that 5 is now in the spindle.
  cls_AddKeyword("LOADTL", "5,LENGTH,9", *bslist_GetAt(ring.used, 1)->data->toolpath);
  MachineRecord machine;
  OutputFile apt;
  ASSERT_OK(mop_WriteAptProgram(apt, {}, machine, mop_SelectAll(ring)));
  EXPECT_EQ(After("LOADTL/", apt.Bytes()), "151");
}

TEST(MopProgram, TextThatWasReadLoadsItsOwnToolsAndInheritsNoRapid) {
  const Owned<ToolEntry> one = NumberedTool(1);
  OperationRing ring;
  for (int i = 0; i < 3; ++i) Set(&*one, true, ring_Append(ring, nullptr)->data);
  // This toolpath names its own tools, so 7 and 8 are loaded as they stand. The operation after it
  // needs tool 1 again, hence 1781.
  bslist_GetAt(ring.used, 1)->data->toolpath = ToolpathOf("LOADTL/7,LENGTH,9 1,1,1 LOADTL/8,LENGTH,9 2,2,2");
  MachineRecord machine;
  OutputFile apt;
  ASSERT_OK(mop_WriteAptProgram(apt, {}, machine, mop_SelectAll(ring)));
  EXPECT_EQ(After("LOADTL/", apt.Bytes()), "1781");
  // The cut feed stands before the text begins, so its first moves don't run at whatever was in
  // force earlier.
  EXPECT_NE(Terse(apt.Bytes()).find("FEDRAT/MMPM,200 LOADTL/7"), std::string::npos);
}

// The next operation with the tool would run dry, or drill where it should cut.
TEST(MopProgram, WhatTextHasSwitchedEndsWithItsOperation) {
  const Owned<ToolEntry> one = NumberedTool(1);
  one->mill->coolant = Coolant::Flood;
  OperationRing ring;
  for (int i = 0; i < 3; ++i) Set(&*one, true, ring_Append(ring, nullptr)->data);
  for (const auto &[keyword, text] :
       {std::pair{"COOLNT", "OFF"}, {"CUTCOM", "LEFT"}, {"CYCLE", "DRILL,8,IPM,100,CLEAR,2"}}) {
    // The keywords go to the first operation only; the other two show what is left of them.
    cls_AddKeyword(keyword, text, *ring.front()->toolpath);
  }
  MachineRecord machine;
  OutputFile apt;
  ASSERT_OK(mop_WriteAptProgram(apt, {}, machine, mop_SelectAll(ring)));
  // Keeps the first part of each word of interest, up to the comma: "CYCLE/DRILL,8,IPM" becomes
  // "CYCLE/DRILL".
  std::string said;
  std::istringstream program(Terse(apt.Bytes()));
  for (std::string line; program >> line;) {
    for (const char *word : {"MOPNM/", "COOLNT/", "CUTCOM/", "CYCLE/"}) {
      if (line.starts_with(word)) said += line.substr(0, line.find(',')) + ' ';
    }
  }
  // Cycle and cutter compensation are switched off before the next MOPNM. The coolant is switched
  // on again in the second operation although the tool stays, and the third has nothing to repeat.
  EXPECT_EQ(said,
            "MOPNM/Facing COOLNT/FLOOD COOLNT/OFF CUTCOM/LEFT CYCLE/DRILL CYCLE/OFF CUTCOM/OFF "
            "MOPNM/Facing COOLNT/FLOOD MOPNM/Facing ");
}

// Whatever its second axis is. The operations count from the zero that was set, and one of them turns the part.
TEST(MopProgram, OfFiveAxesOnlyAHeadOnZTilts) {
  const Owned<ToolEntry> tool = NumberedTool(1);
  OperationRing ring;
  for (int i = 0; i < 2; ++i) Set(&*tool, true, ring_Append(ring, nullptr)->data);
  // The origin shifts the point at 0.29 to 10.29 in the world, which is what the last check looks
  // for.
  for (const Owned<MopRecord> &op : ring) op->toolpath->msys.origin = {10, 20, 30};
  cls_AddGotoAxis({0, 40, 0}, kAxisY, *ring.back()->toolpath);
  // APT and the mill's text are joined, so one comparison covers both.
  const auto textOn = [&](MachineKind kind, const Vec3 &first, const Vec3 &second) {
    const MachineRecord machine{.kind = kind, .primaryAxis = first, .secondaryAxis = second, .gageLength = 50};
    OutputFile apt, mill;
    const BoundingBox workpiece{{}, {9, 9, 9}};
    EXPECT_OK(mop_WriteAptProgram(apt, {.workpiece = workpiece}, machine, mop_SelectAll(ring)));
    EXPECT_OK(mop_WriteMachineProgram(mill, 100, &machine, workpiece, mop_SelectAll(ring)));
    return apt.Bytes() + mill.Bytes();
  };
  for (const Vec3 &second : {kAxisX, kAxisY, kAxisZ}) {
    // The last of these is a unit vector that leans towards Z without lying on it, and must not
    // pass for a head on Z.
    for (const Vec3 &first : {kAxisX, kAxisY, Vec3{0, 0.6, 0.8}}) {
      EXPECT_EQ(textOn(MachineKind::FiveAxis, first, second), textOn(MachineKind::FourAxis, first, second));
    }
    for (const Vec3 &first : {kAxisZ, -kAxisZ}) {
      // With the tool upright the pivot is straight above the tip, so X and Y are those of the tip
      // in the world.
      EXPECT_NE(textOn(MachineKind::FiveAxis, first, second).find("GOTO/10.290000,20"), std::string::npos);
    }
  }
}

TEST(MopProgram, FramesTheOperationsAndNoticesAFullDisk) {
  // The locale writes decimals with a comma. In these programs a comma separates values, so the
  // numbers must keep their point.
  const CommaLocale comma;
  const Owned<ToolEntry> tool = NumberedTool(1);
  OperationRing setup, cutting;
  mop_SetMcsOp("Frame", {}, ring_Append(setup, nullptr)->data);
  setup.front()->partNumber = "17";
  Set(tool.get(), true, ring_Append(cutting, nullptr)->data);
  const auto apt = [&](OutputFile &file) {
    // The line break in the name becomes a blank. Otherwise FINI would stand on a line of its own
    // and end the program early.
    MachineRecord machine;
    return mop_WriteAptProgram(file, {"Lid\nFINI", {{0, 0, -1.5}, {2, 3, 4}}}, machine, mop_SelectAll(setup));
  };
  const auto mill = [&](OutputFile &file) {
    return mop_WriteMachineProgram(file, 100, nullptr, {}, mop_SelectAll(cutting));
  };
  const auto expectText = [](const auto &write, std::string_view text) {
    OutputFile file;
    ASSERT_OK(write(file));
    EXPECT_EQ(file.Bytes(), text);
    // Tries each size that is too small, from nothing to one byte short, so that a failure of the
    // very last write is reported too.
    for (int room = 0; room < std::ssize(text); ++room) {
      OutputFile full(room);
      ASSERT_EQ(write(full), Status::WriteFailed);
    }
  };
  expectText(apt,
             "SEQNO/OFF\r\nPARTNO/17\r\nPARTNM/Lid FINI\r\n"
             "STKBOX/0.000000,0.000000,-1.500000,2.000000,3.000000,4.000000\r\nFINI\r\n");
  expectText(mill, "H;\r\n!MC1;\r\n^PA;\r\n!ZM0;\r\n!RC0;\r\nV200;F200;\r\nZ29,0,100;\r\n!MC0;\r\nH\r\n");
}

TEST(MopProgram, StepsOfTheMill) {
  // An inch takes 25.4 times the 100 steps of a millimetre.
  EXPECT_EQ(mop_MachineStepsPerUnit(false), 2540);
  setenv("KESTRAN_OUTPUTSCALE", "200", 1);
  // A scale of 200 in the variable doubles that, while -1 is passed over and the default holds.
  EXPECT_EQ(mop_MachineStepsPerUnit(false), 5080);
  setenv("KESTRAN_OUTPUTSCALE", "-1", 1);
  EXPECT_EQ(mop_MachineStepsPerUnit(true), 100);
  unsetenv("KESTRAN_OUTPUTSCALE");
}

TEST(PathParams, ClearanceHeights) {
  const BoundingBox to10{{}, {1, 1, 10}}, to12{{}, {1, 1, 12}};
  // The boxes are stock, then part. Mode 0 adds the 5 to the highest box: 12 + 5 = 17, or 5
  // without boxes. Mode 1 gives part plus offset, 10 + 1, and mode 2 stock plus offset, 12 + 3, or
  // 10 + 3 from the part when there is no stock. Mode 3 takes clearanceZ as it is. Mode 4 is no
  // mode, and the height keeps its -1.
  const std::tuple<JobBoxes, int, double> cases[] = {
      {{to12, to10}, 0, 17}, {{to10, {}, to12}, 0, 17}, {{}, 0, 5},           {{to12, to10}, 1, 11},
      {{to12, to10}, 2, 15}, {{{}, to10}, 2, 13},       {{to12, to10}, 3, 2}, {{to12, to10}, 4, -1}};
  for (const auto &[boxes, mode, expected] : cases) {
    const MopClearanceParams block{
        .clearanceMode = ClearanceMode{mode}, .clearanceZ = 2, .partOffset = 1, .stockOffset = 3};
    double height = -1;
    EXPECT_EQ(path_ComputeClearanceZ(boxes, 5, block, height), mode == 4 ? Status::BadClearance : Status::Ok);
    EXPECT_EQ(height, expected);
  }
}

// 0.1 + 0.2 is a little more than 0.3.
TEST(PathParams, AClearanceThatOnlyTouchesTheStockIsRaised) {
  const MopClearanceParams block{.clearanceMode = ClearanceMode::AbovePart, .partOffset = 0.2};
  double height = 0;
  // The part's top of 0.1 and the offset of 0.2 give a height that is above the stock by a
  // rounding error alone. That counts as touching, so the result is the stock's 0.3 plus the 6.
  EXPECT_EQ(path_ComputeSafeClearance({{{}, {1, 1, 0.3}}, {{}, {1, 1, 0.1}}}, 6, block, 0, height), Status::Ok);
  EXPECT_EQ(height, 6.3);
}

TEST(PathParams, Stepovers) {
  const BoundingBox box{{}, {7, 30, 1}};
  using enum StepoverMode;
  // 25 percent of the ball's 10 is 2.5, but the bull with corner radius 1 counts its flat of 8 and
  // gives 2. A scallop of 1 on a ball of radius 5 gives 2 * sqrt(1 * (10 - 1)) = 6. An expected 0
  // stands for a refusal: the mode is chosen but its value was not given.
  const std::tuple<const char *, MopCutParams, double> cases[] = {
      {"ball:10", {.stepoverMode = Percent, .stepoverPercent = 25}, 2.5},
      {"bull:10:1", {.stepoverMode = Percent, .stepoverPercent = 25}, 2},
      {"flat:10", {.stepoverMode = PassCount, .passCount = 5}, 10},
      {"flat:10", {.stepoverMode = PassCount, .passCount = 1}, 20},
      {"ball:10", {.stepoverMode = Scallop, .scallopHeight = 1}, 6},
      {"ball:10", {.stepoverMode = Scallop}, 0},
      {"flat:10", {.stepoverMode = Distance}, 0},
      {"flat:10", {.stepoverMode = PassCount}, 0}};
  for (const auto &[tool, cut, expected] : cases) {
    double step = 0;
    EXPECT_EQ(path_ComputeStepover(cut, *ParseTool(tool), &box, ScallopShape::Tool, step),
              expected > 0 ? Status::Ok : Status::BadStepover);
    // Also checks that a refused stepover leaves `step` at 0.
    EXPECT_NEAR(step, expected, 1e-12);
  }
}

}  // namespace
