#include "ppg/NcMachine.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"

namespace {

std::string Rewritten(const std::string &path) {
  EXPECT_EQ(RunProgram({ProgramPath("lab"), "spm", path, TempPath("out.spm")}).exitCode, 0);
  return ReadFile(TempPath("out.spm"));
}

TEST(LabSpm, TheShippedPostsComeBackByteForByte) {
  for (const char *post : kShippedPosts) EXPECT_EQ(Rewritten(ShippedPostPath(post)), ReadFile(ShippedPostPath(post)));
}

TEST(LabSpm, UpgradesOnce) {
  const std::string old = "//This file is Quarrix Post-Processor Macro File\nINFORMATION_Version = 1.000\n";
  const std::string once = Rewritten(WriteTempFile("old.spm", old));
  EXPECT_NE(once.find("INFORMATION_Version = 3.000\r\n"), once.npos);
  EXPECT_EQ(Rewritten(TempPath("out.spm")), once);
  EXPECT_EQ(RunProgram({ProgramPath("lab"), "spm", WriteTempFile("no.spm", "text"), TempPath("out.spm")}).exitCode, 1);
}

TEST(LabDrill, ItsClTextPostsToTheSameHoles) {
  ASSERT_EQ(
      RunProgram({ProgramPath("lab"), "drill", SourcePath("examples/holes.mrg"), "7", TempPath("a.cls")}).exitCode, 0);
  const std::string cl = ReadFile(TempPath("a.cls"));
  std::vector<Motion> made = RunNc(Post(*ShippedPost("IsoMill-mm"), cl).nc, {}), wanted = RunCl(cl, true);
  for (auto *motions : {&made, &wanted})
    std::erase_if(*motions, [](const Motion &m) { return m.kind != Motion::Hole; });
  ASSERT_GT(made.size(), 1u);
  ASSERT_EQ(made.size(), wanted.size());
  for (std::size_t i = 0; i < made.size(); ++i) {
    EXPECT_EQ(made[i].cycle, wanted[i].cycle);
    EXPECT_TRUE(IsNear({made[i].end.x, made[i].end.y, made[i].bottom},
                       {wanted[i].end.x, wanted[i].end.y, wanted[i].bottom}, 0.001));
  }
}

}  // namespace
