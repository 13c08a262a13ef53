/*
 * Starts the lab program as a process of its own and checks that shipped post definitions come
 * back unchanged, that an old one is upgraded, and that plain text is refused.
 */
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
  // Input and output are the same file, which works because the verb finishes reading before it
  // writes.
  EXPECT_EQ(Rewritten(TempPath("out.spm")), once);
  EXPECT_EQ(RunProgram({ProgramPath("lab"), "spm", WriteTempFile("no.spm", "text"), TempPath("out.spm")}).exitCode, 1);
}

}  // namespace
