#include <filesystem>

#include "lab/RunLab.h"
#include "support/check.h"
#include "support/files.h"

namespace {

Outcome Mill(const std::string &job) {
  WriteTempFile("holes.mrg", ReadFile(SourcePath("examples/holes.mrg")));
  return RunLab("mill", {WriteTempFile("job.txt", job), TempPath("out.cls"), TempPath("out.svg"), TempPath("out.png")});
}

TEST(LabMill, WritesEveryForm) {
  const Outcome outcome = Mill(
      "# in inches\r\nunits inch\r\nregions holes.mrg\r\ntool drill:2\r\noperation Drilling\r\nhole drillDepth 3 # "
      "deep\r\n"
      "tool tap:3:0.1 flutes 4\r\noperation Tapping\r\nfeeds spindleSpeed 300\r\n");
  ASSERT_EQ(outcome.exitCode, 0) << outcome.err;
  const std::string program = ReadFile(TempPath("out.cls"));
  for (const char *text : {"MODE/UNIT,1", "LOADTL/1,", "CYCLE/DRILL,3.600861,IPM,24.0", "LOADTL/2,", "RPM,300,"}) {
    EXPECT_NE(program.find(text), std::string::npos) << text;
  }
  EXPECT_NE(ReadFile(TempPath("out.svg")).find("<path"), std::string::npos);
  EXPECT_TRUE(ReadFile(TempPath("out.png")).starts_with("\x89PNG"));
}

TEST(LabMill, EngravingGoesDownAtTheFeedOfZTranslations) {
  const std::string job =
      WriteTempFile("job.txt", "region line 0 0 9 0\ntool flat:1\noperation Engraving\ncut roughDepth 3");
  const Outcome outcome = RunProgram({ProgramPath("lab"), "mill", job, TempPath("a.cls")}, {"QRX_ZTRANS_FFACTOR=25"});
  ASSERT_EQ(outcome.exitCode, 0) << outcome.err;
  const char *wayDown =
      "FEDRAT/MMPM,150.000000\r\nGOTO/9.000000,0.000000,-3.000000\r\nFEDRAT/MMPM,600.000000\r\nGOTO/0.0";
  EXPECT_NE(ReadFile(TempPath("a.cls")).find(wayDown), std::string::npos);
}

TEST(LabMill, SaysWhatIsWrongAndWritesNothing) {
  const std::pair<const char *, const char *> kCases[] = {
      {"regions holes.mrg\ntool drill:6\noperation Drilling\nhole drillDepth -9", "Drilling: status -39\n"},
      {"regions holes.mrg\noperation Drilling", "Drilling: status -2\n"},
      {"tool drill:6\n\nunits inch", "lab: line 3: "},
      {"hole drillDepth 1", "lab: line 1: "},
      {"operation Drilling\nhole 12 1", "lab: line 2: "},
      {"operation Drilling\ncut intol 1", "lab: line 2: "},
      {"operation Knitting", "lab: line 1: "},
      {"tool tap:6", "lab: line 1: "},
      {"stock box 0 0 0 1 1", "lab: line 1: "},
      {"part none.stl", "lab: line 1: "}};
  for (const auto &[job, message] : kCases) {
    const Outcome outcome = Mill(job);
    EXPECT_EQ(outcome.exitCode, 1) << job;
    EXPECT_TRUE(outcome.err.starts_with(message)) << outcome.err;
    EXPECT_FALSE(std::filesystem::exists(TempPath("out.cls")));
  }
}

}  // namespace
