/*
 * Posts the examples in cases.txt with the rotary post and compares what comes out with what each
 * example asks for. Each paragraph becomes a Case, whose lines change its own definition and
 * options, collect CL text or state the expected result. The first test posts each case and
 * compares. The second joins the CL text of some cases, damages it, and only asks that posting
 * survives without writing numbers that aren't finite.
 */
#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

struct Case {
  Owned<PostDefinition> definition = ShippedPost("IsoMillRotary-mm");
  PostOptions options;
  Posted expected;
  std::string cl;
  std::vector<std::string> remarks;

  explicit Case(std::string_view paragraph) {
    for (const char *macro : {"STARTUP_ProgramCode", "END_ProgramCode", "TOOLCHANGE_FirstMacro", "TOOLCHANGE_Macro",
                              "FEEDRATE_InverseTime"}) {
      // A name without a value leaves a macro with no lines, so a program holds just what the case
      // itself brings about. This has to come before the lines are read, as a case may set these
      // macros again.
      ChangeDefinition(*definition, macro);
    }
    for (const std::string &line : Split(paragraph, "\n")) {
      std::string_view word, rest;
      MStr_SplitAt(line, ' ', word, rest);
      Read(word, rest);
    }
  }

  // The first word decides where the rest goes. Repeated "cl", "nc", "note" and "lis" lines add
  // up, while a later "errors" or "warnings" replaces the earlier one.
  void Read(std::string_view word, std::string_view rest) {
    if (word == "set") return ChangeDefinition(*definition, rest);
    if (word == "env") return SetOption(rest);
    if (word == "cl") return AddLines(rest, cl);
    if (word == "nc") return AddLines(rest, expected.nc);
    if (word == "note") return expected.notes.push_back(std::string(rest));
    // With the line end appended, a remark has to reach to the end of its line in the listing,
    // though it may start anywhere in it.
    if (word == "lis") return remarks.push_back(std::string(rest).append(kLineEnd));
    if (word == "errors") return void(expected.errors = MStr_LeadingInt(rest));
    if (word == "warnings") return void(expected.warnings = MStr_LeadingInt(rest));
    // Only a remark may get this far, so a misspelt word fails the test instead of being passed
    // over.
    EXPECT_EQ(word, "#");
  }

  void SetOption(std::string_view text) {
    const std::string_view name = MStr_TakeWord(text);
    if (name == "QXPOST_ZSCALEFACTOR") options.zScale = MStr_LeadingReal(text);
    if (name == "QXPOST_ANGLE_MODAL") options.angleModal = true;
    if (name == "LINTOL") options.linearizeTolerance = MStr_LeadingReal(text);
  }

  static void AddLines(std::string_view lines, std::string &text) {
    // "RAPID | GOTO/1,2,3" becomes two lines, each with its line end, the last one too.
    for (const std::string &line : Split(lines, " | ")) text.append(line).append(kLineEnd);
  }
};

std::vector<std::string> Paragraphs() { return Split(ReadFile(SourcePath("tests/ppg/cases.txt")), "\n\n"); }

TEST(PostCases, GiveTheirPrograms) {
  for (const std::string &paragraph : Paragraphs()) {
    // Names the case by its first line when a check fails.
    SCOPED_TRACE(paragraph.substr(0, paragraph.find('\n')));
    const Case example(paragraph);
    const Posted posted = Post(*example.definition, example.cl, example.options);
    EXPECT_EQ(posted.nc, example.expected.nc);
    EXPECT_EQ(posted.errors, example.expected.errors);
    EXPECT_EQ(posted.warnings, example.expected.warnings);
    // Notes are compared only where a case lists some. Errors and warnings are always compared,
    // and a case that doesn't mention them expects 0.
    if (!example.expected.notes.empty()) {
      EXPECT_EQ(posted.notes, example.expected.notes);
    }
    for (const std::string &remark : example.remarks) EXPECT_TRUE(MStr_Holds(posted.listing, remark)) << posted.listing;
  }
}

TEST(PostCases, SurviveDamageToTheirClText) {
  std::string all;
  for (const std::string &paragraph : Paragraphs()) {
    const bool rare = MStr_Holds(paragraph, "THREAD") || MStr_Holds(paragraph, "ROT") || MStr_Holds(paragraph, "HELIX");
    // The search covers the whole paragraph, so a word in a setting or a remark also picks a case.
    // Only its CL text is used, as the settings differ from case to case.
    if (rare || MStr_Holds(paragraph, "Optimize")) all += Case(paragraph).cl;
  }
  const Owned<PostDefinition> definition = ShippedPost("IsoMillRotary-mm");
  ChangeDefinition(*definition, "MOTION_NumOfDecimalPlaces = 1");
  ExpectSurvivesDamage(all, [&](InputFile &file) {
    // Read fills memory that is there already, so the string gets its full size first.
    std::string text(file.Size(), ' ');
    QX_TRY(file.Read(text.data(), text.size()));
    const std::string nc = Post(*definition, text).nc;
    EXPECT_FALSE(MStr_Holds(nc, "nan") || MStr_Holds(nc, "inf"));
    return Status::Ok;
  });
}

}  // namespace
