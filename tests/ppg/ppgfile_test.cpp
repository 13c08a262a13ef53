/*
 * Checks that definitions survive being written and read, and how the reader takes old, odd, cut
 * and damaged files. Read starts from the defaults, lays a text over them and compares the
 * reader's verdict; Written gives the text of a definition. Most tests put one or both of these
 * around a small text. Those on whole files start from a shipped post and go through
 * ppg_CheckFile, which judges a file before it is read.
 */
#include "ppg/ppgfile.h"

#include "ppg/MStr.h"
#include "ppg/PostKeys.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using Lines = std::vector<std::string>;

// Texts that start with these lines are taken as current; without them the reader reports an old
// file, old macros or both.
const std::string kCurrent = "INFORMATION_Version = 3\nINFORMATION_MacroVersion = 1.02\n";

PostDefinition Read(const std::string &text, bool strip = false, PostReadResult expected = PostReadResult::Current) {
  PostDefinition definition;
  ppg_SetDefaults(definition);
  InputFile file(text);
  EXPECT_EQ(ppg_ReadDefinition(file, strip, definition), expected);
  return definition;
}

std::string Written(const PostDefinition &definition) {
  OutputFile file;
  EXPECT_OK(ppg_WriteDefinition(file, definition));
  return file.Bytes();
}

TEST(PostFile, EveryKeyComesBack) {
  Random random;
  PostDefinition definition;
  std::vector<std::string> expected;
  for (const PostSection &section : ppg_Sections()) {
    for (const PostKey &key : section.keys) {
      if (key.isWritten && section.name == "GENERALMOTION") continue;
      const std::string name = std::string(section.name).append("_").append(key.name),
                        digit = std::to_string(random.Int(4, 9));
      // A digit will do for every kind of key: as a number, as a text and as the single line of a
      // macro.
      ChangeDefinition(definition, name + " = " + digit);
      expected.push_back(name + (std::holds_alternative<PostBlockKey>(key.kind) ? "Start\r\n" : " = ") + digit);
    }
  }
  const std::string text = Written(definition);
  // Comes after the first writing on purpose: what was written before must be read and written the
  // same while this is in force.
  const CommaLocale comma;
  EXPECT_EQ(Written(Read(text)), text);
  // The line break in front makes sure that the key begins its line and isn't the tail of a longer
  // name.
  for (const std::string &line : expected) EXPECT_TRUE(MStr_Holds(text, '\n' + line)) << line;
  // 51 pieces mean 50 macros, as the text before the first "Start" counts as a piece too.
  EXPECT_EQ(Split(text, "Start\r\n").size(), 51u);
}

TEST(PostFile, ValuesAreReadAsOldFilesExpect) {
  const PostDefinition d =
      Read(kCurrent +
           "GENERAL_Mode=1\n GENERAL_Units = 1\nGENERAL_Increment\nGENERAL_Extension = gcode\n"
           "GENERAL_AbsCode =   G9 0 // note\nGENERAL_XRegister = UV\nMOTION_LinearBlock =  [X]\r\r\n"
           "MOTION_RapidMotionCode\nCYCLES_ScaleFactor = fast\nTOOLAXIS_FeedValueScaleFactor = 2.5e1x\n"
           "SPINDLE_Block = " +
           std::string(2000, 's'));
  // A key counts only at the start of its line and with blanks around the equals sign, so neither
  // "GENERAL_Mode=1" nor the indented Units is taken.
  EXPECT_EQ(std::tuple(d.GENERAL_Mode, d.GENERAL_Units, d.GENERAL_Increment), std::tuple(0, 0, 1));
  // Texts are cut to the room of their key: three characters for the extension, one for the
  // register. Just one blank after the equals sign belongs to the syntax, so the second stays in "
  // [X]".
  EXPECT_EQ((Lines{d.GENERAL_Extension, d.GENERAL_AbsCode, d.GENERAL_XRegister, d.MOTION_LinearBlock,
                   d.MOTION_RapidMotionCode}),
            (Lines{"gco", "G9 0 ", "U", " [X]", ""}));
  // "fast" reads as 0 and "2.5e1x" as 25, which arrives under FEEDRATE though the file has it
  // under TOOLAXIS. A text value ends at 1023 characters.
  EXPECT_EQ(std::tuple(d.CYCLES_ScaleFactor, d.FEEDRATE_FeedScaleFactor, d.SPINDLE_Block.size()),
            std::tuple(0., 25., 1023u));
  EXPECT_FALSE(MStr_Holds(Written(d), "XYZShowLeadingZeros"));
}

TEST(PostFile, Blocks) {
  const std::string longLine(5000, 'x');
  const std::string text =
      kCurrent + "STARTUP_ProgramCodeStart\nA // a\n\nSTARTUP_ProgramCodeEnd and more\n" +
      "STARTUP_ProgramCodeStart\n" + longLine + "\nSTARTUP_ProgramCodeEnd\n" +
      "TOOLAXIS_TableCodeStart\nT\nTOOLAXIS_HeadCodeEnd\nCIRCLE_BlockStart\nC\nCIRCLE_BlockEnd \nGENERAL_Mode = 1";
  const PostDefinition kept = Read(text), stripped = Read(text, true);
  // A second block of the same name adds to the first. Empty lines are kept, and a line of a block
  // may be far longer than a text value.
  EXPECT_EQ(kept.STARTUP_ProgramCode.elements, (Lines{"A // a", "", longLine}));
  EXPECT_EQ(stripped.STARTUP_ProgramCode[0], "A ");
  EXPECT_EQ(kept.GENERALMOTION_LinearBlock.elements, Lines{"T"});
  // The blank behind "CIRCLE_BlockEnd" keeps it from ending the block, which then runs to the end
  // of the text and swallows the setting as a line.
  EXPECT_EQ(kept.CIRCLE_BlockYZ.elements, (Lines{"C", "CIRCLE_BlockEnd ", "GENERAL_Mode = 1"}));
}

TEST(PostFile, CyclesAloneAndAnEditorsLineBreaks) {
  PostDefinition definition;
  InputFile rest("A\nCYCLES_RigidTapClockwiseCodeEnd\n");
  // The caller has taken the start line from the file already, without its section name; the rest
  // of the block comes from `rest`.
  ASSERT_OK(ppg_ReadCycles("RigidTapClockwiseCodeStart\n", false, definition, rest));
  // One element with line breaks inside, as an editor may hand over. It is written as separate
  // lines, and the empty ones at its end are dropped.
  array_Append("B\r\nC\n\r\n", definition.CYCLES_RigidTapClockwiseCode);
  OutputFile file;
  ppg_WriteCycles(file, definition);
  EXPECT_TRUE(MStr_Holds(file.Bytes(), "CodeStart\r\nA\r\nB\r\nC\r\nCYCLES_RigidTapClockwiseCodeEnd\r\n"));
}

TEST(PostFile, OldVersionsAreUpgradedOnce) {
  Read("INFORMATION_Version = 2\nINFORMATION_MacroVersion = 1.02", false, PostReadResult::OldFile);
  Read("INFORMATION_Version = 3", false, PostReadResult::OldMacros);
  PostDefinition d = Read(
      "INFORMATION_Version = 1.0\nMOTION_Order = 4\nMOTION_BlockPostfix = *\nCIRCLE_Format = 2\nGENERAL_ModalGCode = 0",
      false, PostReadResult::OldFileAndMacros);
  // The order 4 puts Z before X and Y, and the old postfix ends up as part of the block itself.
  EXPECT_EQ(d.MOTION_LinearBlock, "[G_CODE][NEXT_Z][NEXT_X][NEXT_Y]*");
  EXPECT_EQ(d.CIRCLE_BlockZX.elements, (Lines{"[CIR_PLANE]", "[G_CODE][NEXT_Z][NEXT_X][NEXT_Y][NEXT_R]"}));
  EXPECT_EQ(d.MOTION_RapidBlock.elements, (Lines{"[G_CODE][NEXT_Z]", "[G_CODE][NEXT_X][NEXT_Y]"}));
  ppg_SetCurrentVersions(d);
  // With the versions set, the text reads as current, and another round through reader and writer
  // changes nothing more.
  EXPECT_EQ(Written(Read(Written(d))), Written(d));
}

TEST(PostFile, ChecksAndRefusals) {
  const std::string good = ReadFile(ShippedPostPath("IsoMill-mm")), path = WriteTempFile("a.spm", good);
  EXPECT_TRUE(ppg_CheckFile(path).Passed());
  EXPECT_TRUE(ppg_CheckFile(TempPath("")).notFound);
  EXPECT_TRUE(ppg_CheckFile(WriteTempFile("b.spm", good.substr(1))).badHeader);
  // A file with 16 MiB added is refused in the same way as one with a broken first line.
  EXPECT_TRUE(ppg_CheckFile(WriteTempFile("c.spm", good + std::string(16 << 20, ' '))).badHeader);
  // An empty definition is refused before the file is touched, as the next check shows.
  EXPECT_EQ(ppg_WriteDefinition(path, PostDefinition{}), Status::BadArgument);
  EXPECT_EQ(ReadFile(path), good);
  EXPECT_EQ(ppg_WriteDefinition(TempPath("none/a.spm"), Read(good)), Status::CannotOpenFile);
}

TEST(PostFile, ACutIsNoticedWhereverItIs) {
  const std::string good = ReadFile(ShippedPostPath("IsoMill-mm")), last = "END_ProgramCodeEnd";
  const auto passes = [](const std::string &text) { return ppg_CheckFile(WriteTempFile("a.spm", text)).Passed(); };
  // The text is complete with the last end code; what follows it isn't needed, so the cuts stop
  // short of this point.
  const std::size_t whole = good.find(last) + last.size();
  Random random;
  for (std::size_t line = 0; line < whole; line = good.find('\n', line) + 1) {
    // Each line is cut at its start and once more up to 40 characters further on. The limit keeps
    // the second cut at least one character short of the complete text.
    const std::size_t within = std::min(line + random.Int(1, 40), whole - 1);
    for (const std::size_t length : {line, within}) ASSERT_FALSE(passes(good.substr(0, length))) << length;
  }
  EXPECT_TRUE(passes(good.substr(0, whole)));
  EXPECT_TRUE(passes(good.substr(0, good.find('\n')) + "\nMOTION_Order = 2")) << "written by hand, without an end code";
}

TEST(PostFile, DamagedDefinitionsStillPost) {
  std::string good;
  for (const std::string &line : Split(ReadFile(ShippedPostPath("IsoMillRotary-mm")), "\r\n")) {
    // Leaves out comments and macros that the CL text below never calls for, so more of the damage
    // hits lines that are used.
    if (!line.starts_with("//") && !MStr_Holds(line, "CYCLES_Bore") && !MStr_Holds(line, "_UD")) good += line + '\n';
  }
  // Brings in a tool change, the spindle, a rapid move, a helix, the table and a cycle, so that
  // damage to any of their macros comes into play.
  const std::string cl =
      "LOADTL/1\nSPINDL/900\nRAPID\nGOTO/1,0,0\nFEDRAT/50\nHELIX/1,2\nCIRCLE/0,0,0,0,0,1,1\nGOTO/0,1,2\n"
      "ROTABL/AAXIS,ABS,5,CLW\nCYCLE/DRILL,1\nGOTO/2,2,2\nCYCLE/OFF\n";
  ExpectSurvivesDamage(good, [&](InputFile &file) {
    PostDefinition definition;
    ppg_SetDefaults(definition);
    // Only a definition that can't be read counts as refused. One that reads as old or with odd
    // values still has to post without harm.
    if (ppg_ReadDefinition(file, true, definition) == PostReadResult::CannotRead) return Status::ReadFailed;
    Post(definition, cl);
    return Status::Ok;
  });
}

}  // namespace
