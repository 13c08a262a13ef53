// QXPostC as the main program and a user start it.
#include <filesystem>

#include "ppg/MStr.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// kNoErrors begins with its count, so a test that expects another one writes the number and adds
// kNoErrors.substr(1).
const std::string kBanner = "\nNow Translating...\n\n", kNoErrors = "0 variables are failed to translate.\n";

std::string Metric() { return ShippedPostPath("IsoMill-mm"); }
std::string Example() { return SourcePath("examples/plate.cls"); }

// What it says after its banner.
std::string Postc(std::vector<std::string> words, const std::vector<std::string> &environment = {}) {
  words.insert(words.begin(), ProgramPath("QXPostC"));
  const Outcome outcome = RunProgram(words, environment);
  // The exit code is 0 even in the tests where a file can't be read or written; failures show in
  // the text.
  EXPECT_EQ(outcome.exitCode, 0) << outcome.err;
  return outcome.out.starts_with(kBanner) ? outcome.out.substr(kBanner.size()) : outcome.out;
}

std::string Program(const std::string &cl, const std::vector<std::string> &environment) {
  // The fourth word has to be there: with three the program says that its usage is wrong. A fifth
  // names the listing.
  EXPECT_EQ(Postc({Metric(), WriteTempFile("in.cls", cl), TempPath("out.nc"), "x"}, environment), kNoErrors);
  return ReadFile(TempPath("out.nc"));
}

std::string MetricWith(const std::string &lines) { return WriteTempFile("post.spm", ReadFile(Metric()) + lines); }

TEST(QXPostC, WritesProgramAndListing) {
  EXPECT_EQ(Postc({Metric(), Example(), TempPath("a.nc"), "x", TempPath("a.lis"), "more"}), kNoErrors);
  const Posted expected = Post(*ShippedPost("IsoMill-mm"), ReadFile(Example()));
  EXPECT_EQ(ReadFile(TempPath("a.nc")), expected.nc);
  EXPECT_TRUE(MStr_Holds(ReadFile(TempPath("a.lis")), "\r\n13\tGOTO/-15.000000,10.000000,2.000000\r\n\t\tG00 Z2.\r\n"));
}

TEST(QXPostC, NamesItsFiles) {
  std::filesystem::create_directory(TempPath("v1.0"));
  const std::string post = MetricWith("END_ProgramCodeStart\n[POST_NAME] [INPUTFILE_NAME]\nEND_ProgramCodeEnd");
  // The dot in v1.0 is no extension, so .nc is still added. The listing's directory does not
  // exist, which must not stop the program from being written.
  Postc({post, WriteTempFile("Fräse [1].cls", ""), TempPath("v1.0/a"), "x", TempPath("none/a.lis")});
  // The ä comes out as the one byte E4 of Latin-1, and the brackets in the file's name are not
  // taken for a variable.
  EXPECT_TRUE(ReadFile(TempPath("v1.0/a.nc")).ends_with("post.spm Fr\xE4se [1].cls\r\n"));
  // A bare dot at the end gives b.nc. The listing B.NC differs from it by case alone and is
  // treated as the same name.
  EXPECT_EQ(Postc({Metric(), Example(), TempPath("b."), "x", TempPath("B.NC")}),
            "Change the list file name into " + TempPath("B.NC.lis\n") + kNoErrors);
  EXPECT_TRUE(ReadFile(TempPath("b.nc")).starts_with("%"));
  EXPECT_TRUE(ReadFile(TempPath("B.NC.lis")).starts_with("STKBOX"));
}

TEST(QXPostC, SaysWhatItCannotRead) {
  const std::string out = TempPath("a.nc"), missing = TempPath("missing");
  EXPECT_EQ(Postc({Metric(), Example(), out}), "The usage is wrong.\n");
  EXPECT_EQ(Postc({Example(), Example(), out, "x"}), "Cannot read SPM file : \n     " + Example() + "\n");
  // An unreadable definition ends the run before the program's file is made.
  EXPECT_FALSE(std::filesystem::exists(out));
  EXPECT_EQ(Postc({Metric(), missing, out, "x", TempPath("a.lis")}), "Cannot read CLS file : \n     " + missing + "\n");
  EXPECT_TRUE(MStr_Holds(ReadFile(TempPath("a.lis")), "!!!     " + missing + " cannot be read.    !!!"));
}

TEST(QXPostC, KeepsAProgramWhenItHasReadNothing) {
  Postc({Metric(), TempPath("missing"), WriteTempFile("good.nc", "good"), "x"});
  EXPECT_EQ(ReadFile(TempPath("good.nc")), "good");
  // With no old file to lose, a program is written even without input.
  Postc({Metric(), TempPath("missing"), TempPath("new.nc"), "x"});
  EXPECT_TRUE(ReadFile(TempPath("new.nc")).ends_with("M30\r\n%\r\n"));
}

TEST(QXPostC, CountsAFileWithoutMovesAsAnError) {
  // The typo is a letter l in front of the last 0, so its GOTO is no move.
  for (const std::string &in :
       {SourcePath("examples/bracket.nc"), WriteTempFile("typo.cls", "RAPID\nGOTO/10,0,l0\n")}) {
    EXPECT_EQ(Postc({Metric(), in, TempPath("a.nc"), "x"}), "1" + kNoErrors.substr(1)) << in;
  }
}

// The last line of the output stays as it is, for scripts read it.
TEST(QXPostC, SaysWhyThereAreErrors) {
  // Two ROTABL lines make two errors but one hint, which goes to stderr, apart from the count.
  const std::string cl = WriteTempFile("in.cls", "RAPID\nGOTO/0,0,9\nROTABL/AAXIS,ABS,5,CLW\nROTABL/AAXIS,ABS,9,CLW\n");
  const Outcome outcome = RunProgram({ProgramPath("QXPostC"), Metric(), cl, TempPath("a.nc"), "x"});
  EXPECT_EQ(outcome.err, "This post has no rotary axis; IsoMillRotary-mm has one.\n");
  EXPECT_EQ(outcome.out, kBanner + "2" + kNoErrors.substr(1));
}

TEST(QXPostC, RefusesADefinitionThatIsCutShort) {
  const std::string whole = ReadFile(Metric()), cut = WriteTempFile("cut.spm", whole.substr(0, whole.find("M30")));
  EXPECT_EQ(Postc({cut, Example(), TempPath("a.nc"), "x"}), "Cannot read SPM file : \n     " + cut + "\n");
  EXPECT_FALSE(std::filesystem::exists(TempPath("a.nc")));
}

TEST(QXPostC, NeverWritesOverItsOtherFiles) {
  const std::string post = MetricWith(""), cl = WriteTempFile("in.nc", ReadFile(Example()));
  std::filesystem::create_symlink(post, TempPath("link.nc"));
  // Three ways to name a file in use: the input itself, the input without its .nc and with a ./ in
  // front, and a link to the post.
  for (const std::string &out : {cl, TempPath("./in"), TempPath("link.nc")}) {
    EXPECT_EQ(Postc({post, cl, out, "x"}), "Cannot wirte NC file : \n     " + out + "\n");
  }
  // A listing that clashes with the program, the input or the post gets another name instead of
  // stopping the run.
  for (const std::string &listing : {TempPath("./a.nc"), cl, post}) {
    EXPECT_EQ(Postc({post, cl, TempPath("a.nc"), "x", listing}),
              "Change the list file name into " + listing + ".lis\n" + kNoErrors);
  }
  EXPECT_EQ(ReadFile(post), ReadFile(Metric()));
  EXPECT_EQ(ReadFile(cl), ReadFile(Example()));
}

TEST(QXPostC, LeavesNoHalfWrittenProgram) {
  const std::string message = "Cannot wirte NC file : \n     ", lost = TempPath("none/a.nc");
  EXPECT_EQ(Postc({Metric(), Example(), lost, "x"}), message + lost + "\n");

  std::filesystem::create_directory(TempPath("disk"));
  const std::string old = WriteTempFile("disk/a.nc", "old");
  // The shell lowers the file size limit to one block and exec keeps it for QXPostC, so the write
  // fails part of the way. The second sh becomes $0, which "$@" leaves out.
  const Outcome full =
      RunProgram({"sh", "-c", "ulimit -f 1; exec \"$@\"", "sh", ProgramPath("QXPostC"), Metric(), Example(), old, "x"});
  EXPECT_EQ(full.out, kBanner + message + old + "\n");
  EXPECT_EQ(ReadFile(old), "old");
  // The old file alone: a leftover temporary file would make it 2.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(TempPath("disk")), {}), 1);
}

TEST(QXPostC, ObeysItsEnvironmentButNoLocale) {
  const std::string cl = "RAPID\nGOTO/10,0,1.5\nGOTO/10,20,1.5\n", plain = Program(cl, {});
  EXPECT_TRUE(MStr_Holds(plain, "G00 X10. Y0. Z1.5\r\nY20.\r\n"));
  EXPECT_TRUE(MStr_Holds(Program(cl, {"QXPOST_DOT_CHAR=,"}), "G00 X10 Y0 Z1,5\r\n"));
  // Z is 1.5 * 0.5 = 0.75.
  EXPECT_TRUE(MStr_Holds(Program(cl, {"QXPOST_ZSCALEFACTOR=0.5", "LINTOL=2"}), "Z0.75\r\nY12.\r\nY20.\r\n"));
  // Empty variables count as not set.
  EXPECT_EQ(Program(cl, {"QXPOST_DOT_CHAR=", "QXPOST_ZSCALEFACTOR="}), plain);
  const CommaLocale comma;
  EXPECT_EQ(Program(cl, {}), plain);
}

std::string Times(const std::string &text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(QXPostC, EndsWithACountOfErrorsOnWildDefinitions) {
  const std::string cl = WriteTempFile("in.cls", "FEDRAT/100\nGOTO/1,2,3\n"), start = "STARTUP_ProgramCodeStart\n";
  const std::string end = "\nSTARTUP_ProgramCodeEnd";
  // In turn: blocks that call one another without end; three levels that multiply to 70 * 60 * 40
  // = 168,000 dates; 200,000 dates in a row; and 1,048,576 opening brackets with one closing. The
  // program must still come to its end and count a few errors.
  const std::pair<std::string, int> cases[] = {
      {"FEEDRATE_Block = [SPINDLE_BLK]\nSPINDLE_Block = [FEEDRATE_BLK][SPINDLE_BLK]", 2},
      {start + "[FEEDRATE_BLK]\nSTARTUP_ProgramCodeEnd\nFEEDRATE_Block = " + Times("[SPINDLE_BLK]", 70) +
           "\nSPINDLE_Block = " + Times("[FEEDRATE_CODE]", 60) + "\nFEEDRATE_Code = " + Times("[DATE]", 40),
       2},
      {start + Times("[DATE]", 200'000) + end, 1},
      {start + Times("[", 1 << 20) + "]" + end, 1}};
  for (const auto &[lines, errors] : cases) {
    EXPECT_EQ(Postc({MetricWith(lines), cl, TempPath("a.nc"), "x"}), std::to_string(errors) + kNoErrors.substr(1));
  }
}

}  // namespace
