/*
 * Runs job texts through RunControlFile and compares the result, the console text and the files
 * left in the test's folder with what is expected. The fixture writes the inputs and owns the
 * document that the jobs work in. Run puts the lines under test in front of a complete job, while
 * RunJob takes a whole job; both leave the console text of the latest run in `lines`. The document
 * is not renewed between the runs of one test, so a job there meets what the one before has left.
 */
#include "cppfiles/document/ControlFile.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "CmdTargets/part/SamplePart.h"
#include "Interfaces/cadfiles.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/figures.h"
#include "cppfiles/document/Desk.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using testing::HasSubstr;

// GoogleTest builds a new Batch for each test and the constructor writes the input files again, so
// a test may overwrite `tools.csv` or have `assoc.txt` deleted without harm to the next.
class Batch : public testing::Test {
 protected:
  // A knowledge base with one pocketing, and all that a job needs to use it.
  Batch() {
    // The operation is made in a document of its own. `doc` stays empty and can get it only
    // through the job.
    CLumDoc pattern(SetupForTests());
    // EXPECT and not ASSERT: the fatal macros of GoogleTest contain a `return` and don't compile
    // in a constructor.
    EXPECT_OK(Shop(pattern, pattern.mopMan).Define(MopType::Pocketing, SheetOutcome::Save));
    EXPECT_OK(pattern.fileMan.SaveKnowledgeBase(TempPath("base.qkb")));
    EXPECT_OK(pattern.toolMan.SaveToolLibrary(TempPath("tools.csv")));
    // The pocket lies at z 9, on the top face of the block from the line below, and 5 or more
    // inside its edges of 30 by 30.
    EXPECT_OK(trace_WriteRegionFile(TempPath("pockets.mrg"), ListOf(Rectangle({5, 5, 9}, {25, 20, 9}))));
    WriteTempFile("block.stl", BinaryStlOf(BoxSoup({{}, {30, 30, 9}})));
    // The right side is the number of a curve: with `1:=2` the job fails further down, as the
    // region file has one curve.
    WriteTempFile("assoc.txt", "[RegionAssociations]\n1:=1\n");
  }

  // Earlier sections win, so `changes` go in front.
  int Run(const std::string &changes) {
    // Line ends, `yes` and `YES`, and the backslash in the save path are mixed, so a run of this
    // job also shows that these are accepted. Saving stands first here although it is done last.
    const std::string job =
        "[Job]\r\nSaveFileName := out\\done.qxp\r\nPostAll := yes\r\nGenerateAll := YES\r\nPartFileName := "
        "block.stl\r\n"
        "KnowledgeBaseName := base.qkb\r\nToolLibraryName := tools.csv\r\nRegionsFileName := pockets.mrg\r\n"
        "RegionAssociationFileName := assoc.txt\r\nPostProcessor := IsoMill-mm\r\nOutputFolder := out\r\n";
    // For example, `GenerateAll := NO` in `changes` beats the YES of the job behind it. Empty
    // `changes` leave a section without keys, which alters nothing.
    return RunJob("[First]\n" + changes + "\n" + job);
  }

  int RunJob(const std::string &job) {
    // Mode "w" empties the file, so `lines` never holds text of an earlier run.
    std::FILE *console = std::fopen(TempPath("console.txt").c_str(), "w");
    // Both streams are the same file; what goes to either is found in `lines`, in the order in
    // which it was written.
    const BatchResult result = RunControlFile(WriteTempFile("job.txt", job), doc, {console, console});
    // Must come before the file is read, since closing writes out what is still buffered.
    std::fclose(console);
    lines = ReadFile(TempPath("console.txt"));
    // As a number: in these tests 0 is a job that went through, 1 a step that failed, and 2 a
    // control file that was turned down.
    return static_cast<int>(result);
  }

  CLumDoc doc{SetupForTests()};
  std::string lines;
};

// The whole console text is compared, which also fixes the order of the steps: part, knowledge
// base, tools, regions, associations, generating, posting, saving. The order of the keys in the
// job has no say in it. An unknown key is reported before the first step and doesn't spoil the
// result.
TEST_F(Batch, DoesAWholeJob) {
  EXPECT_EQ(Run("RegionAssociationDelete := YES\nPostOutputFile := block\nColour := red"), 0);
  EXPECT_EQ(lines,
            "Colour: unknown key, ignored\nPartFileName: done\nKnowledgeBaseName: done\nToolLibraryName: done\n"
            "RegionsFileName: done\nRegionAssociationFileName: done\nRegionAssociationDelete: done\nGenerateAll: done\n"
            "PostAll: done: " +
                TempPath("out/block.nc") + "\nSaveToFile: done\n");
  EXPECT_THAT(FilesIn(TempPath("out")), testing::ElementsAre("block.nc", "done.qxp"));
  EXPECT_FALSE(std::filesystem::exists(TempPath("assoc.txt")));
  // The post processor of the job holds for that job alone and doesn't get into the settings of
  // the document.
  EXPECT_EQ(doc.settings.postProcessor, "");
}

// The knowledge base is loaded before the tool library, so the part already has the mill as T1
// when the library offers it as T99. The difference is reported, T1 stays, and the result is still
// 0.
TEST_F(Batch, KeepsTheToolsOfThePartAndSaysWhichTheLibraryHasOtherwise) {
  CLumDoc renumbered(SetupForTests());
  ASSERT_OK(renumbered.fileMan.LoadKnowledgeBase(TempPath("base.qkb")));
  Tool_Record(*renumbered.tools.head).toolNumber = 99;
  ASSERT_OK(renumbered.toolMan.SaveToolLibrary(TempPath("tools.csv")));
  EXPECT_EQ(Run(""), 0);
  EXPECT_THAT(lines, testing::ContainsRegex(
                         "different in the tool library: flat[^,]* \\(T1, there T99\\)\\.\nToolLibraryName: done"));
}

// Neither `new/programs` nor `done` exists beforehand, and a job has to make the missing parent
// `new` as well. FilesIn would throw if one of them were still missing.
TEST_F(Batch, MakesTheFoldersThatItWritesTo) {
  EXPECT_EQ(Run("OutputFolder := new/programs\nPostOutputFile := block\nSaveFileName := done/block.qxp"), 0) << lines;
  EXPECT_THAT(FilesIn(TempPath("new/programs")), testing::ElementsAre("block.nc"));
  EXPECT_THAT(FilesIn(TempPath("done")), testing::ElementsAre("block.qxp"));
}

TEST_F(Batch, TheProgramBelongsToThePartThatTheJobSaves) {
  FillSamplePart(doc);
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  EXPECT_EQ(
      RunJob("[Job]\nPartFileName := part.qxp\nPostProcessor := APT CLS\nPostAll := YES\nSaveFileName := done.qxp"), 0);
  // Taken before the loop, because OpenPath replaces the setup of the document. The program must
  // then be found among those of `done.qxp`, which the job saved, but not in `part.qxp`, which it
  // only read.
  const std::string program = doc.setup.lastProgram;
  for (const auto &[file, isItsOwn] : {std::pair{"done.qxp", true}, {"part.qxp", false}}) {
    ASSERT_OK(doc.OpenPath(TempPath(file)));
    EXPECT_EQ(doc.setup.posted.FindOwn(program) != nullptr, isItsOwn) << file;
  }
}

// Without an OutputFolder the program doesn't go where the window has posted last.
TEST_F(Batch, SaysWhatPostingRemarksAndGoesOn) {
  FillSamplePart(doc);
  // The register differs from the tool number 1 that the post writes as H1. That gives a remark
  // ahead of the "done" line and no failure.
  Tool_Record(*doc.tools.head).adjustRegister = 17;
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  EXPECT_EQ(RunJob("[Job]\nPartFileName := part.qxp\nPostProcessor := IsoMill-mm\nPostAll := YES\n"), 0);
  EXPECT_EQ(lines,
            "PartFileName: done\nflat:10 has the Adjust Register 17 and the Cutcom Register 0.  The post writes H1 and "
            "D1.\nPostAll: done: " +
                TempPath("part.nc") + "\n");
}

// Where the window has last used another extension.
TEST_F(Batch, TheProgramIsNamedAsTypedOrAfterItsPost) {
  FillSamplePart(doc);
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  doc.settings.postNameExtension = ".tap";
  // A typed name keeps its extension unless the job gives PostNameExtension: `two.left` becomes
  // `two.left.nc`, but `both.nc` isn't doubled. The `.5` of `side 1.5` doesn't count as one, so
  // `.tap` is added. A name that is only a folder takes the name of the part: `..` under
  // `new/left` gives `new/part.tap`. A full path ignores OutputFolder. APT CLS has its own `.cls`,
  // which the `.tap` of the settings doesn't replace.
  const std::pair<std::string, const char *> cases[] = {
      {"", "part.tap"},
      {"PostOutputFile := bare", "bare.tap"},
      {"PostOutputFile := ./typed.nc", "typed.nc"},
      {"PostOutputFile := .", "part.tap"},
      {"PostOutputFile := ..\nOutputFolder := new/left", "new/part.tap"},
      {"PostOutputFile := side 1.5", "side 1.5.tap"},
      {"PostOutputFile := left\\typed.nc\nOutputFolder := new", "new/left/typed.nc"},
      {"PostOutputFile := " + TempPath("whole/typed.nc") + "\nOutputFolder := new", "whole/typed.nc"},
      {"PostOutputFile := both.nc\nPostNameExtension := nc", "both.nc"},
      {"PostOutputFile := two.left\nPostNameExtension := .nc", "two.left.nc"},
      {"PostProcessor := APT CLS", "part.cls"},
      {"PostProcessor := APT CLS\nPostOutputFile := typed.txt", "typed.txt"},
      {"PostProcessor := APT CLS\nPostNameExtension := .nc", "part.nc"}};
  for (const auto &[keys, program] : cases) {
    // No GenerateAll is needed, as the sample part comes with its toolpaths.
    const std::string job = "[Job]\nPartFileName := part.qxp\nPostProcessor := IsoMill-mm\nPostAll := YES\n";
    EXPECT_EQ(RunJob("[First]\n" + keys + '\n' + job), 0) << lines;
    EXPECT_THAT(lines, HasSubstr("PostAll: done: " + TempPath(program) + '\n')) << keys;
  }
}

// Also where there is a window, in which nobody may sit.
TEST_F(Batch, LeavesTheZeroOfAnotherStockWhereItWasAndSaysSo) {
  const CoordFrame zero{{0, 0, 9}};
  CLumDoc pattern(SetupForTests());
  pattern.AddOperation(SetMcs(zero));
  // The zero is the upper corner of this first stock at (0, 0, 9). On the second stock the same
  // corner is at (-5, 0, 12), so a zero that was moved along would be noticed.
  SetBoxStock({{0, 0, 0}, {9, 9, 9}}, pattern);
  ASSERT_OK(pattern.fileMan.SaveKnowledgeBase(TempPath("zero.qkb")));
  SetBoxStock({{-5, 0, 0}, {9, 9, 12}}, pattern);
  ASSERT_OK(pattern.SaveTo(TempPath("part.qxp")));
  // Stands for somebody at the window. The question has to end up on the console, and `messages`
  // must stay empty.
  const User user;
  EXPECT_EQ(RunJob("[Job]\nPartFileName := part.qxp\nKnowledgeBaseName := zero.qkb\n"), 0);
  EXPECT_EQ(lines,
            "PartFileName: done\nThe zero of \"Set MCS\" is no longer in its place on the stock or the part.  Put it "
            "back there?\n"
            "KnowledgeBaseName: done\n");
  EXPECT_EQ(*doc.GetOperationRing().front()->mcsFrame, zero);
  EXPECT_TRUE(user.messages.empty());
}

// A level of 8 is twice the width of the tool. The sheet is only saved here, without a toolpath,
// so that the warning falls due when the job generates.
TEST_F(Batch, WhatAUserWouldBeAskedAboutAGoodResultIsSaidAndTheJobGoesOn) {
  CLumDoc pattern(SetupForTests());
  Shop(pattern, pattern.mopMan).Prepare(MopType::Pocketing);
  EXPECT_OK(pattern.mopMan.DefineOperation(MopType::Pocketing, Sheet(SheetOutcome::Save, [](MopBlocks &blocks) {
                                             blocks.strategy->cut.roughDepth = blocks.strategy->cut.roughStepdown = 8;
                                           })));
  EXPECT_OK(pattern.fileMan.SaveKnowledgeBase(TempPath("deep.qkb")));
  EXPECT_EQ(Run("KnowledgeBaseName := deep.qkb"), 0);
  EXPECT_THAT(lines, HasSubstr("\n2 1/2 Axis Pocketing: One level is 8 deep, and the tool is only 4 wide."));
  EXPECT_THAT(lines, HasSubstr("\nGenerateAll: done\nPostAll: done: "));
}

// A part that differs in the last digit gets another program.
TEST_F(Batch, AStepFileIsTheSameInAShopThatWorksInInches) {
  WriteTempFile("cube.stp", StepCube(10));
  std::vector<BoundingBox> boxes;
  for (const char *units : {"0", "1"}) {
    // The knowledge base is metric. If the cube came in as inches, loading it would end with a
    // units mis-match, as it does for an STL file with `ModelUnits := 0`.
    const std::string job = "[Job]\nPartFileName := cube.stp\nKnowledgeBaseName := base.qkb\nModelUnits := ";
    EXPECT_EQ(RunJob(job + units), 0) << lines;
    EXPECT_TRUE(doc.IsMetric());
    boxes.push_back(doc.GetPartBox());
  }
  // Compared exactly, not nearly: a length that goes to inches and back need not be the same
  // double again.
  EXPECT_EQ(boxes[0], boxes[1]);
}

TEST_F(Batch, SaysWhereARoughingHadNoStock) {
  CLumDoc pattern(SetupForTests());
  ASSERT_OK(Shop(pattern, pattern.mopMan).Define(MopType::HorizontalRoughing, SheetOutcome::Save));
  ASSERT_OK(pattern.fileMan.SaveKnowledgeBase(TempPath("rough.qkb")));
  ASSERT_OK(pattern.SaveTo(TempPath("stocked.qxp")));
  // The hill is 9 high at (15, 15) and falls by 1 for every 3 across. At the corner (0, 0), 21.2
  // away, it is still 1.93 high, so the surface stays above zero.
  const auto hill = [](double x, double y) { return 9 - std::hypot(x - 15, y - 15) / 3; };
  WriteTempFile("hill.stl", BinaryStlOf(HeightFieldSoup(30, 10, hill)));
  // The knowledge base comes from a document with a stock but doesn't bring that along: the STL
  // part still has none and gets the remark. The part file has its own stock, so nothing is said.
  // Both jobs succeed.
  for (const auto &[part, remark] :
       {std::pair{"hill.stl",
                  "Horizontal Roughing: there was no stock, so this uses a block that is just as large as the part.  "
                  "If your block is larger, the tool will run into it at rapid.\n"},
        {"stocked.qxp", ""}}) {
    EXPECT_EQ(RunJob("[Job]\nKnowledgeBaseName := rough.qkb\nGenerateAll := YES\nPartFileName := " + std::string(part)),
              0);
    EXPECT_EQ(lines, "PartFileName: done\nKnowledgeBaseName: done\n" + std::string(remark) + "GenerateAll: done\n");
  }
}

TEST_F(Batch, AKnownKeyWithoutItsSignEndsTheJobBeforeItBegins) {
  // The spellings of a missing sign: `=`, `:`, a space, nothing at all, or `: =`. Keys are
  // recognised in small letters too, and the message repeats them as they were typed.
  const std::pair<const char *, const char *> faults[] = {
      {"PostAll = YES", "PostAll"},           {"PostAll=YES", "PostAll"},
      {"\tPostAll: YES\r", "PostAll"},        {"GenerateAll YES", "GenerateAll"},
      {"SaveToFile = no", "SaveToFile"},      {"SaveFileName C:\\out\\a.qxp", "SaveFileName"},
      {"GenerateAll", "GenerateAll"},         {"PartFileName = part.qxp", "PartFileName"},
      {"OutputFolder = a b", "OutputFolder"}, {"postprocessor : = x", "postprocessor"}};
  for (const auto &[line, key] : faults) {
    EXPECT_EQ(RunJob("[Job]\nPartFileName := block.stl\n" + std::string(line) + "\nSaveFileName := new.qxp"), 2)
        << line;
    // This is all the console text, and the document is still empty, although a valid PartFileName
    // stands before the faulty line. So the whole text is checked before the first step.
    EXPECT_EQ(lines, key + std::string(": \":=\" is missing\n"));
    EXPECT_TRUE(doc.IsEmpty());
  }
  // A missing sign is passed over where nothing is lost by it: a NO, an empty value, or the same
  // part that the job names properly further down. Remarks behind `#` or `;`, unknown keys, longer
  // words such as PostAllParts, and prose that merely begins with a key don't count either.
  const std::pair<const char *, const char *> good[] = {{"OutputFolder := ", "OutputFolder: no value, ignored\n"},
                                                        {"SaveFileName:=\r", "SaveFileName: no value, ignored\n"},
                                                        {"OutputFolder =", "OutputFolder: no value, ignored\n"},
                                                        {"PostAll = no", ""},
                                                        {"GenerateAll := NO\nGenerateAll = NO", ""},
                                                        {"SaveToFile: NO", ""},
                                                        {"PartFileName = block.stl", ""},
                                                        {"Colour :=", ""},
                                                        {"Colour = red", ""},
                                                        {"# PostAll = YES", ""},
                                                        {"; PostAll = YES", ""},
                                                        {"  # PostAll = YES", ""},
                                                        {"Output of last night", ""},
                                                        {"PostAllParts = YES", ""},
                                                        {"PostAll comes tomorrow", ""},
                                                        {"Note = PostAll", ""}};
  for (const auto &[line, said] : good) {
    EXPECT_EQ(RunJob("[Job]\n" + std::string(line) + "\nPartFileName := block.stl"), 0) << line;
    EXPECT_EQ(lines, said + std::string("PartFileName: done\n"));
  }
}

// However its path is spelled.
TEST_F(Batch, NoResultReplacesWhatTheJobReadsOrTheOtherResult) {
  namespace fs = std::filesystem;
  FillSamplePart(doc);
  ASSERT_OK(doc.SaveTo(TempPath("part.qxp")));
  // Two detours to the same files: `same` leads back into the test's folder, and `link.qxp` to the
  // solid. Comparing the paths as text would miss both.
  fs::create_directory_symlink(TempPath(""), TempPath("same"));
  fs::create_symlink("block.stl", TempPath("link.qxp"));
  const std::string solid = ReadFile(TempPath("block.stl")), part = ReadFile(TempPath("part.qxp"));
  // PostOutputFile counts from the folder `out`, so `../block.stl` is the solid itself.
  // `OutputFolder := same` with `.stl` gets there through the name of the part, `block`.
  // `done.qxp` as a program would hit the saved part in `out`. Only the last case is allowed: a
  // job may save over the part that it has opened.
  const std::pair<const char *, int> cases[] = {
      {"SaveFileName := block.stl", 2},
      {"SaveFileName := ./out/..\\block.stl", 2},
      {"SaveFileName := same/block.stl", 2},
      {"SaveFileName := link.qxp", 2},
      {"SaveFileName := tools.csv", 2},
      {"SaveFileName := job.txt", 2},
      {"PostOutputFile := ../block.stl", 2},
      {"PostOutputFile := ../base.qkb", 2},
      {"OutputFolder := same\nPostNameExtension := .stl", 2},  // named after the part
      {"PostOutputFile := done.qxp", 2},
      {"PartFileName := part.qxp\nPostOutputFile := ../part.qxp", 2},
      {"PartFileName := part.qxp\nSaveFileName := part.qxp\nGenerateAll := NO\nPostAll := NO", 0}};
  for (const auto &[change, code] : cases) {
    EXPECT_EQ(Run(change), code) << change << '\n' << lines;
    EXPECT_EQ(ReadFile(TempPath("block.stl")), solid) << change;
    // With code 0 the part was saved over on purpose, so only the refused jobs have to leave it as
    // it was.
    EXPECT_TRUE(code == 0 || ReadFile(TempPath("part.qxp")) == part) << change;
    EXPECT_THAT(FilesIn(TempPath("out")), testing::IsEmpty()) << change;
  }
}

TEST_F(Batch, TheFirstFailureEndsItAndSaysWhy) {
  const std::string text = AsciiStlOf(BoxSoup({{}, {30, 30, 9}})), part = ReadFile(SaveSamplePart());
  WriteTempFile("cut.stl", text.substr(0, text.size() / 2));
  // One byte short is enough for the part to be refused.
  WriteTempFile("cut.qxp", part.substr(0, part.size() - 1));
  WriteTempFile("empty.stl", BinaryStlOf({}));
  WriteTempFile("bad.csv", "MILL,Short\n");
  WriteTempFile("bare.csv", "# no tools yet\n");
  WriteTempFile("none.txt", "[RegionAssociations]\n");
  WriteTempFile("far.txt", "[RegionAssociations]\n1:=2\n");
  WriteTempFile("range.txt", "[RegionAssociations]\n1:=1-2\n");
  // Code 2 is for values that are impossible in themselves, code 1 for a step that fails. An
  // association file without entries is accepted as such, and the pocketing then fails for want of
  // a region. `OutputFolder := job.txt` names a file, so no folder can be made there, which shows
  // only at posting.
  const std::tuple<const char *, int, const char *> cases[] = {
      {"GenerateAll := maybe", 2, "GenerateAll: impossible value: maybe"},
      {"PartTolMetric := 0", 2, "PartTolMetric: impossible value"},
      {"PartFileName := missing.stl", 1, "PartFileName: failed: File of specified filename not found!"},
      {"PartFileName := cut.stl", 1, "PartFileName: failed: The file is incomplete"},
      {"PartFileName := cut.qxp", 1, "PartFileName: failed: Could not be read from the file: operations"},
      {"PartFileName := empty.stl", 1, "no triangles"},
      {"ModelUnits := 0", 1, "KnowledgeBaseName: failed: Units mis-match"},
      {"ModelUnits := 1\nToolLibraryName := bad.csv", 1,
       "ToolLibraryName: failed: Lines of the library without a valid tool: 1."},
      {"ToolLibraryName := bare.csv", 1, "ToolLibraryName: failed: There are no tools in "},
      {"RegionsFileName := block.stl", 1, "RegionsFileName: failed: Bad file type"},
      {"RegionAssociationFileName := far.txt", 1, "RegionAssociationFileName: failed: There is no curve 2."},
      {"RegionAssociationFileName := range.txt", 1, "RegionAssociationFileName: failed: There is no curve 1-2."},
      {"RegionAssociationFileName := none.txt", 1, "GenerateAll: failed: 2 1/2 Axis Pocketing: No regions found!"},
      {"GenerateAll := NO", 1, "PostAll: failed: Toolpath does not exist!"},
      {"PostProcessor := MillZ", 1, "MillZ.spm"},
      {"OutputFolder := job.txt", 1, "PostAll: failed: Failed to write"}};
  for (const auto &[change, code, why] : cases) {
    EXPECT_EQ(Run(change), code) << change;
    // Takes the last line. The search starts at size - 2 to skip the final line end: in "a\nb\n"
    // it finds position 1, and the text from 2 on is "b\n". With a single line nothing is found,
    // and npos + 1 is 0, which gives the whole text.
    EXPECT_THAT(lines.substr(lines.rfind('\n', lines.size() - 2) + 1), HasSubstr(why));
    // Saving is the last step, so after a failure there is no half-done result in the folder.
    EXPECT_THAT(FilesIn(TempPath("out")), testing::IsEmpty()) << change;
  }
  // A control file that can't be read and one that asks for no work give the same result.
  EXPECT_EQ(RunControlFile(TempPath("missing.txt"), doc), BatchResult::BadControlFile);
  EXPECT_EQ(RunControlFile(WriteTempFile("idle.txt", "[Job]\nHideGrid := 1"), doc), BatchResult::BadControlFile);
}

}  // namespace
