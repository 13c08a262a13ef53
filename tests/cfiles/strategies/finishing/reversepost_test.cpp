/*
 * Checks what becomes of a toolpath text that is read back as an operation: lost lines, its unit,
 * its tool and its zero. Each test writes a small file, runs a job that names it, and looks at the
 * messages, the toolpath or the program written from it.
 */
#include <gmock/gmock.h>

#include "cfiles/base/host/host.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/strategies/job/MillJob.h"
#include "support/check.h"
#include "support/files.h"

namespace {

TEST(ReversePost, TellsOfLinesThatWereLostAndGoesOn) {
  const std::string path = WriteTempFile("damaged.cls", "GOTO/0,0,5\nGOTO/9,0,5\nGOTO/9,0\nGOTO/9,9,5\n");
  MillJob job = ReadJob("tool ball:4\noperation ReversePostMilling\nprogram " + path);
  std::vector<std::string> messages;
  // The host table is shared by the process. The replacement refers to messages, which is local,
  // so the old table is put back as soon as the job is done.
  const Host before = host_Table();
  host_Table().showMessage = [&](const UserMessage &message) {
    messages.push_back(message.text);
    return Answer::Ok;
  };
  EXPECT_FALSE(ComputeJob(job));
  host_Table() = before;
  EXPECT_EQ(messages, std::vector<std::string>{"1 lines of the file could not be read; the toolpath may lack moves."});
  // Of four moves, the one that lacks its z is dropped.
  EXPECT_EQ(cls_CountMoves(*job.operations[0].record->toolpath), 3);
}

TEST(ReversePost, TextWithoutAUnitIsInThatOfThePart) {
  const std::string path = WriteTempFile("short.cls", "RAPID\nGOTO/0,0,5\nFEDRAT/300\nGOTO/2.5,0,-1\n");
  MillJob job = ReadJob("units inch\ntool ball:0.25\noperation ReversePostMilling\nprogram " + path);
  EXPECT_FALSE(ComputeJob(job));
  EXPECT_THAT(ProgramText(job), testing::HasSubstr("MODE/UNIT,1\r\n"));
}

// Without its length no height can be trusted.
TEST(ReversePost, TheFirstMoveHasATool) {
  // The second opening has statements but no tool, so the loading must be put ahead of the moves
  // and not merely at a fixed place.
  for (const std::string opening : {"", "MODE/UNIT,4\nSPINDL/900\n"}) {
    const std::string path =
        WriteTempFile("late.cls", opening + "RAPID\nGOTO/0,0,25\nLOADTL/3\nGOTO/0,0,5\nFEDRAT/300\nGOTO/9,0,-1\n");
    MillJob job = ReadJob("tool ball:4\noperation ReversePostMilling\nprogram " + path);
    EXPECT_FALSE(ComputeJob(job));
    const std::string program = ProgramText(job);
    EXPECT_LT(program.find("LOADTL/3"), program.find("GOTO/")) << program;
    // First and last find agree only if there is one loading: it is moved up, not repeated.
    EXPECT_EQ(program.find("LOADTL/"), program.rfind("LOADTL/"));
  }
}

TEST(ReversePost, TextLiesAtTheZeroOfThePartUnlessItNamesAnother) {
  Workpiece workpiece;
  workpiece.frame.origin = {9, 8, 7};
  // Without MSYS the origin is that of the workpiece's frame, even when other statements come
  // first; with MSYS it is the one the text gives.
  for (const auto &[opening, origin] : {std::pair{"", Vec3{9, 8, 7}},
                                        {"MODE/UNIT,4\nLOADTL/1\nSPINDL/900\n", Vec3{9, 8, 7}},
                                        {"MSYS/1,2,3,1,0,0,0,1,0\n", Vec3{1, 2, 3}}}) {
    const std::string path = WriteTempFile("placed.cls", std::string(opening) + "GOTO/0,0,5\nGOTO/9,0,5\n");
    MillJob job = ReadJob("tool ball:4\noperation ReversePostMilling\nprogram " + path);
    EXPECT_FALSE(ComputeJob(job, workpiece));
    EXPECT_EQ(job.operations[0].record->toolpath->msys.origin, origin) << opening;
  }
}

}  // namespace
