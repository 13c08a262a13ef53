/*
 * Runs the sheetview program as a child process on Qt's offscreen platform and checks its output,
 * exit code and the block files it leaves. The expected files are the bytes of Blocks built here
 * in memory. A run gets its steps as one string after --do, parted by semicolons, and writes the
 * blocks into the --out folder even when a step fails.
 */
#include <QImage>
#include <algorithm>

#include "dialogs/Blocks.h"
#include "support/check.h"
#include "support/files.h"

namespace {

Outcome Sheetview(std::vector<std::string> words) {
  words.insert(words.begin(), ProgramPath("sheetview"));
  return RunProgram(words, {"QT_QPA_PLATFORM=offscreen"});
}

TEST(Sheetview, EditsStoredBlocksAndTakesPictures) {
  // Has to be made before Sheetview runs: the child inherits LC_ALL, and so the decimal comma,
  // from this process.
  const CommaLocale comma;
  Blocks blocks;
  blocks.Set("cut 472 123456");
  blocks.Set("cut pattern 0");
  const Outcome outcome = Sheetview(
      {"HorizontalRoughing", "--cut", WriteTempFile("in.bin", BytesOf(blocks.cut())), "--part", "-2.5,7", "--do",
       "set entry extensionCopy 0.5; type 106 12,000; press Save; type 106 2.5; click 1030; select 1053 1; press Save",
       "--long", "--out", TempPath("out"), "--shots", TempPath("shots")});
  EXPECT_EQ(outcome.out + outcome.err, "message Please enter a number.\nresult 12321\n");
  EXPECT_EQ(outcome.exitCode, 0);
  // These are the changes the run has to make on top of the two edits above. The heights in --part
  // -2.5,7 come back as bottomZ and givenZ, and the 2.5 typed after the first Save as intol.
  for (const char *change : {"cut intol 2.5", "cut cutSide 1", "cut pattern 1", "cut givenZ 7", "cut bottomZ -2.5",
                             "entry extension 0.5", "entry extensionCopy 0.5"}) {
    blocks.Set(change);
  }
  EXPECT_EQ(ReadFile(TempPath("out/cut.bin")), BytesOf(blocks.cut()));
  EXPECT_EQ(ReadFile(TempPath("out/entry.bin")), BytesOf(blocks.entry()));
  // Checking one picture for null is enough: if only the last were missing, the sizes would
  // differ.
  const QImage first(TempPath("shots/1.png").c_str()), last(TempPath("shots/4.png").c_str());
  EXPECT_TRUE(!first.isNull() && first.size() == last.size() && first != last);
}

TEST(Sheetview, ASheetThatStaysOpenChangesNothing) {
  // TempPath("") is the test's folder itself, so cut.bin lands directly in it.
  EXPECT_EQ(Sheetview({"HorizontalRoughing", "--do", "click 1125", "--out", TempPath("")}).out, "result open\n");
  EXPECT_EQ(ReadFile(TempPath("cut.bin")), BytesOf(Blocks().cut()));
}

TEST(Sheetview, WritesTheBlocksAsTheyStandWhenAStepFails) {
  EXPECT_EQ(Sheetview({"HorizontalRoughing", "--do", "set cut 12 1", "--out", TempPath("")}).exitCode, 1);
  EXPECT_EQ(ReadFile(TempPath("cut.bin")), BytesOf(Blocks().cut()));
  // Save works and the next step fails, so the exit code is 1 but the file already differs from
  // untouched blocks.
  EXPECT_EQ(Sheetview({"HorizontalRoughing", "--do", "press Save; up 1464", "--out", TempPath("")}).exitCode, 1);
  EXPECT_NE(ReadFile(TempPath("cut.bin")), BytesOf(Blocks().cut())) << "Save has filled in the part's heights";
}

TEST(Sheetview, WhatCannotBeDoneIsOneLineAndExitCode1) {
  std::vector<std::vector<std::string>> bad{{"Nothing"},
                                            {"HorizontalRoughing", "--do"},
                                            {"HorizontalRoughing", "--part", "5"},
                                            {"HorizontalRoughing", "--cut", WriteTempFile("short.bin", "abc")}};
  // Each entry is a whole run of its own. "click 1125" alone leaves the sheet open in the test
  // above, so here it is the missing semicolon, or the Save before it, that has to make the run
  // fail.
  for (const char *steps :
       {"click 9999", "click 1072", "type 1063 1", "up 106", "select 1053 2", "tab Nowhere", "dance",
        "click 1125 press Save", "press Save; click 1125", "set cut 12 1", "set cut pattern 0.5", "set entry 392 1"}) {
    bad.push_back({"HorizontalRoughing", "--do", steps});
  }
  for (const std::vector<std::string> &words : bad) {
    const Outcome outcome = Sheetview(words);
    EXPECT_EQ(outcome.exitCode, 1) << words.back();
    EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
  }
}

}  // namespace
