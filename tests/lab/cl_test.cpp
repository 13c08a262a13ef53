/*
 * Runs cl as a program of its own and checks its printed numbers, error lines, exit codes and
 * written files against known values. Apart from one example file, the inputs are small programs
 * written to temporary files, and a file that one step writes may be read by the next.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using testing::HasSubstr;

// Appends the output file as the last word and gives back its text. A mere warning on the error
// stream fails the test too.
std::string Converted(std::vector<std::string> words, const std::string &name) {
  words.push_back(TempPath(name));
  EXPECT_EQ(RunLab("cl", words).err, "");
  return ReadFile(words.back());
}

constexpr const char *kHoles =
    "FEDSET/CUT,80,MMPM\nFEDSET/TRANSFER,900,MMPM\nRAPID\nGOTO/1,0,10\n"
    "CYCLE/DRILL,CSINK,90,5,IPM,80,CLEAR,2,DWELL,0\nGOTO/1,0,0\nGOTO/2,0,0\nCYCLE/OFF\nRAPID\nGOTO/2,0,10\n";

// I30 is the centre itself and I10 its offset from X20, so both mean a half circle of radius 10
// about X30. Its 31.4 units at F100 take about 0.314 minutes. time stands ahead of mirror and
// scale, so it measures the arc as given, while box sees it mirrored and doubled.
TEST(LabCl, MeasuresGCodeWhicheverWayItGivesCentres) {
  for (const std::string centre : {"I30 J0", "I10 J0"}) {
    const std::string path = WriteTempFile("half.nc", "G0 X20 Y0\nG2 X40 Y0 F100 " + centre + "\n");
    EXPECT_EQ(RunLab("cl", {path, "time", "1", "1000", "mirror", "Y", "scale", "2", "box"}).out,
              "0.314146\n40.000000 -20.000000 0.000000 80.000000 0.000000 0.000000\n");
  }
}

// The first conversion may change the text, so its result is compared with a second pass, and the
// reversed holes with a plain conversion instead of the input.
TEST(LabCl, TextStaysTheSameWhenReadAgainOrReversedTwice) {
  const std::string once = Converted({SourcePath("examples/bracket.nc")}, "once.cls");
  EXPECT_EQ(Converted({TempPath("once.cls")}, "twice.cls"), once);
  const std::string holes = WriteTempFile("holes.cls", kHoles);
  EXPECT_EQ(Converted({holes, "reverse", "reverse"}, "back.cls"), Converted({holes}, "plain.cls"));
}

TEST(LabCl, CyclesOfTextAreDrilledEverywhere) {
  const std::string holes = WriteTempFile("holes.cls", kHoles);
  EXPECT_THAT(RunLab("cl", {holes, "reverse", "steps"}).out, HasSubstr("2.000000 0.000000 -5.000000\n"));
  // The mill counts 100 steps to the millimetre: the plunge at x 2 goes from 2 down to -5.
  EXPECT_THAT(Converted({holes}, "holes.prn"), HasSubstr("Z200,0,200\r\nV80;F80\r\nZ200,0,-500\r\n"));
  EXPECT_THAT(Converted({holes}, "holes.svg"), HasSubstr("<circle"));
}

TEST(LabCl, MeasuresGoDownTheHoles) {
  // 14 at the cycle's feed; 8 + 7 + 1 + 7 + 8 at rapid.
  EXPECT_EQ(RunLab("cl", {WriteTempFile("holes.cls", kHoles), "time", "1", "1000", "box"}).out,
            "0.206000\n1.000000 0.000000 -5.000000 2.000000 0.000000 10.000000\n");
}

TEST(LabCl, InchesStayInches) {
  const std::string inches = WriteTempFile("inches.cls", "MODE/UNIT,1\nFEDRAT/IPM,10\nGOTO/0,0,0\nGOTO/2,0,0\n");
  EXPECT_EQ(RunLab("cl", {inches, "time", "1", "1"}).out, "0.200000\n");
  // 2 inches are 50.8 mm, which makes 5080 steps.
  EXPECT_THAT(Converted({inches}, "inches.prn"), HasSubstr("Z5080,0,0;"));
}

TEST(LabCl, TheMillChangesToolsAndSpeeds) {
  const std::string tools =
      "LOADTL/4\nSPINDL/RPM,2000,CLW\nFEDRAT/50\nGOTO/1,0,0\nLOADTL/7\nSPINDL/RPM,12000,CLW\nGOTO/2,0,0\n";
  // Each pair of dots takes the carriage return and line feed between two commands.
  EXPECT_THAT(Converted({WriteTempFile("tools.cls", tools)}, "tools.prn"),
              testing::ContainsRegex("!RC0;..J4;.*Z100,0,0;..!RC15;..J7;..Z200,0,0;"));
}

TEST(LabCl, WarnsOfLinesThatItCouldNotRead) {
  // The last field of the second line begins with the letter l, not with the digit 1.
  const Outcome outcome = RunLab("cl", {WriteTempFile("typo.cls", "GOTO/0,0,1\nGOTO/10,0,l0\n"), "box"});
  EXPECT_THAT(outcome.err, HasSubstr("dropped or misread: 1\n"));
}

TEST(LabCl, NamesTheLineThatItCannotFollow) {
  const std::string given = WriteTempFile("given.cls", "GOTO/0,0,1\nGODLTA/0,0,25\n");
  const std::string job = WriteTempFile("job.txt", "stock box 0 0 -5 10 10 0\ntool flat:6\nprogram given.cls\n");
  for (const Outcome &outcome : {RunLab("cl", {given, "box"}), RunLab("mill", {job, TempPath("out.cls")})}) {
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_THAT(outcome.err, HasSubstr("Line 2 of the program can't be followed: GODLTA/0,0,25"));
  }
}

TEST(LabCl, BadInputGivesOneLine) {
  const std::string holes = WriteTempFile("holes.cls", kHoles);
  // reverse fails here because it prints nothing and no OUT follows it.
  const std::vector<std::string> commands[] = {{TempPath("none.cls"), "box"},
                                               {WriteTempFile("empty.cls", ""), "box"},
                                               {holes, "reverse"},
                                               {holes, "mirror", "W", "box"},
                                               {holes, "dance", "box"},
                                               {holes, TempPath("out.txt")}};
  for (const auto &command : commands) {
    const Outcome outcome = RunLab("cl", command);
    EXPECT_EQ(outcome.exitCode, 1);
    EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
  }
}

}  // namespace
