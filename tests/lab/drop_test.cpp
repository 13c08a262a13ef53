/*
 * Runs the drop verb on a small made-up part and checks the text it writes, the start of a picture
 * and its failures.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "cfiles/mesh/shapes.h"
#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// A ramp with the normal (0, 0.6, 0.8), and far from it a speck that widens the box.
Outcome LabDrop(const std::string &tool, const std::string &step, const std::string &out) {
  const Soup part{{{{0, -10, 7.5}, {40, -10, 7.5}, {0, 10, -7.5}}}, {{{99, 9, 0}, {100, 9, 0}, {100, 10, 0}}}};
  return RunLab("drop", {WriteTempFile("in.stl", BinaryStlOf(part)), tool, step, out});
}

TEST(LabDrop, WritesALineWhereverTheToolTouches) {
  ASSERT_EQ(LabDrop("ball:10", "10", TempPath("out.txt")).exitCode, 0);
  const std::string text = ReadFile(TempPath("out.txt"));
  // The ball has radius 5 and its tip at (10, 0, 1.25), so its centre is at height 6.25. Going 5
  // back along the normal leads to the contact (10, -3, 2.25).
  EXPECT_THAT(text, testing::HasSubstr("\n10.000000000 0.000000000 1.250000000 10.000000000 -3.000000000 2.250000000 "
                                       "0.000000000 0.600000000 0.800000000\r\n"));
  // The rows at y -10, 0 and 10 touch the ramp at 5, 4 and 2 points; the speck adds one at (100,
  // 10). The ball reaches past the slanted edge: (30, 0) is 4.47 from it, less than the radius.
  EXPECT_EQ(std::ranges::count(text, '\n'), 5 + 4 + 2 + 1);
  ASSERT_EQ(LabDrop("taper:6:10:1", "1", TempPath("out.png")).exitCode, 0);
  EXPECT_THAT(ReadFile(TempPath("out.png")), testing::StartsWith("\x89PNG"));
}

TEST(LabDrop, BadInputGivesOneLineAndExitCode1) {
  for (const Outcome &outcome : {LabDrop("spoon:3", "1", TempPath("a")), LabDrop("ball:3", "1e-9", TempPath("a")),
                                 LabDrop("ball:3", "0", TempPath("a")), LabDrop("ball:3", "1", TempPath("no/a"))}) {
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
  }
}

}  // namespace
