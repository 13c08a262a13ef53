/*
 * Runs the drill verb on an example grid of nine holes and checks their order, then two ways to
 * fail.
 */
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

Outcome Drill(const std::string &depth, const std::string &out) {
  return RunLab("drill", {SourcePath("examples/holes.mrg"), depth, out});
}

TEST(LabDrill, DrillsAGridRowByRow) {
  ASSERT_EQ(Drill("8", TempPath("holes.cls")).exitCode, 0);
  const std::string program = ReadFile(TempPath("holes.cls"));
  EXPECT_TRUE(program.starts_with("SEQNO/OFF\r\n") && program.ends_with("FINI\r\n"));
  std::string holes;
  // The word after a CYCLE line is the GOTO of its hole, so the inner call takes it out of rest as
  // well. Joined up, these words show the number and the order of the holes at once.
  for (std::string_view rest = program, line; !(line = MStr_TakeWord(rest)).empty();) {
    if (line.starts_with("CYCLE/DRILL,8.000000,")) holes += MStr_TakeWord(rest);
  }
  std::string expected;
  for (const auto &[x, y] :
       {std::pair{10, 10}, {30, 10}, {50, 10}, {50, 25}, {30, 25}, {10, 25}, {10, 40}, {30, 40}, {50, 40}}) {
    expected += text_Format("GOTO/%d.000000,%d.000000,0.000000", x, y);
  }
  EXPECT_EQ(holes, expected);
}

TEST(LabDrill, ReportsABadDepthAndAFullDisk) {
  EXPECT_NE(Drill("0", TempPath("holes.cls")).err.find("Bad drill depth!"), std::string::npos);
  // Writes to /dev/full fail for want of space, which has to show in the exit code.
  EXPECT_EQ(Drill("8", "/dev/full").exitCode, 1);
}

}  // namespace
