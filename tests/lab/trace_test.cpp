/*
 * Runs the trace verb on small region files and on the bracket example. Measured numbers are
 * compared with values that can be worked out by hand, pictures by their SVG path text, and wrong
 * calls by exit code and message. Intermediate results pass from one run to the next as files in
 * the temporary folder.
 */
#include <gmock/gmock.h>

#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using testing::HasSubstr;

// Half a disc of radius 5: its arc, and its diameter in two pieces.
std::string HalfDisc() {
  // The 1 after 0,5,2 marks it as a point that the arc passes through on its way from 5,0 to -5,0.
  return WriteTempFile("in.mrg",
                       "VERSION 2.0\nREGION START\n5,0,2\n0,5,2, 1\n-5,0,2\nREGION END\n"
                       "REGION START\n5,0,2\n1,0,2\nREGION END\nREGION START\n-5,0,2\n1,0,2\nREGION END\n");
}

TEST(LabTrace, RunsOneVerbAfterTheOther) {
  ASSERT_EQ(RunLab("trace", {HalfDisc(), "join", "simplify", TempPath("out.mrg")}).exitCode, 0);
  // The length is half a circle and its diameter, 5 pi + 10, the area 25 pi / 2, and the centroid
  // lies 20 / (3 pi) above the diameter.
  EXPECT_EQ(RunLab("trace", {TempPath("out.mrg"), "measure"}).out,
            "1: closed, elements 3, length 25.707963, area 39.269908, centroid (0.000000, 2.122066, 0.000000), "
            "box (-5.000000, 0.000000, 2.000000) to (5.000000, 5.000000, 2.000000)\n");
}

TEST(LabTrace, DrawsArcsAsArcsUntilTheyAreStroked) {
  ASSERT_EQ(RunLab("trace", {HalfDisc(), TempPath("arcs.svg")}).exitCode, 0);
  ASSERT_EQ(RunLab("trace", {HalfDisc(), "stroke", "0.1", TempPath("lines.svg")}).exitCode, 0);
  // The arc from the right end first reaches its top at (0, 5). With 100 picture units to a unit
  // of length and a margin of 30, this is 5 * 100 + 30 = 530 across and 30 down.
  EXPECT_THAT(ReadFile(TempPath("arcs.svg")), HasSubstr("A500.000 500.000 0 0 0 530.000,30.000"));
  EXPECT_THAT(ReadFile(TempPath("lines.svg")), Not(HasSubstr("\nA")));
}

TEST(LabTrace, WorksOnTheRegionsOfTheExample) {
  const std::string bracket = SourcePath("examples/bracket.mrg");
  // 120 x 80, less four rounded corners and a notch.
  EXPECT_THAT(RunLab("trace", {bracket, "prepare", "nest", "measure"}).out, HasSubstr("area 9160.7301"));
  EXPECT_THAT(RunLab("trace", {bracket, "prepare", "nest", "offset", "-1", "split", "measure"}).out,
              HasSubstr("area 1134.1149"));
  const std::string line = WriteTempFile("line.mrg", "REGION START\n-9,36,0\n30,36,0\nREGION END\n");
  // The line is 39 long and comes back in pieces; the first two measure 12 and 8.
  const std::string clipped = RunLab("trace", {line, "clip", bracket, "measure"}).out;
  EXPECT_THAT(clipped, HasSubstr("1: open, elements 1, length 12.0"));
  EXPECT_THAT(clipped, HasSubstr("2: open, elements 1, length 8.0"));
  // At y = 3 the half disc of radius 5 reaches out to x = -4, as 3, 4 and 5 make a right triangle.
  EXPECT_THAT(RunLab("trace", {HalfDisc(), "zigzag", "6", "0", "measure"}).out,
              HasSubstr("(-4.000000, 3.000000, 2.000000)"));
}

TEST(LabTrace, SaysWhatIsWrong) {
  // In the second case "jion" itself is taken as the output, so the *.svg behind it is not looked
  // at.
  const std::pair<std::vector<std::string>, std::string> cases[] = {
      {{HalfDisc(), "join"}, "OUT is missing"},
      {{HalfDisc(), "jion", TempPath("out.svg")}, "one of the verbs: "},
      {{HalfDisc(), "stroke", "0", TempPath("out.svg")}, "TOLERANCE must be above 0"},
      {{WriteTempFile("cut.mrg", "REGION START\n1,2,3\n"), "measure"}, "(-18)"},
      {{WriteTempFile("open.mrg", "REGION START\n1,2,3\n4,5,3\nREGION END\n"), "prepare", "measure"}, "(-26)"},
      {{WriteTempFile("letter.mrg", "Dear Sir\n"), "measure"}, "holds no curves"}};
  for (const auto &[words, message] : cases) {
    const Outcome outcome = RunLab("trace", words);
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_THAT(outcome.err, HasSubstr(message));
  }
}

}  // namespace
