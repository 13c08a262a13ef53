/*
 * Checks the tool library, a table with one tool per line that is written from a part's tools and
 * read back from files edited by hand, by spreadsheets or by older versions. Lines are built as
 * text and read either by toollibrary_Read, which gives the bare list and the number of faulty
 * lines, or by CToolMan, which also finds drawings, skips duplicates and tells the user. Two lists
 * count as equal if they are written as the same text. Messages come through User, and remarks
 * about single tools through a RemarkCollector while one is alive.
 */
#include "CmdTargets/files/ToolMan.h"

#include <gmock/gmock.h>

#include <array>
#include <filesystem>
#include <regex>

#include "CmdTargets/files/ToolLibrary.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using testing::HasSubstr;

// Takes the place of the loader of drawings in toollibrary_Read. It ignores the path, so a tool
// with its own profile can be read without a file on disk.
Owned<Trace> Profile(const std::string & = {}) { return Polyline({{0, 0, 0}, {3, 0, 0}, {5, 10, 0}, {0, 10, 0}}); }

// Comparing these texts compares each column that the library writes.
std::string LibraryOf(const ToolList &tools) {
  OutputFile file;
  EXPECT_OK(toollibrary_Write(file, tools));
  return file.Bytes();
}

void AddEveryKindOfTool(PartModel &part) {
  // Eleven tools here and one of its own shape below make the 12 in the messages.
  for (const char *text : {"flat:10", "ball:6", "bull:10:2", "taper:6:10", "taper:6:10:1", "lollipop:10:4",
                           "thread:10:1.5", "drill:6", "tap:6:1", "bore:20", "backbore:20"}) {
    AddTool(text, part)->holder = {30, 45};
  }
  Owned<MillToolRecord> own;
  // The description of the tool holds a bare pointer to this trace, so it must live until
  // MTOOL_Create is done.
  const Owned<Trace> profile = Profile();
  ASSERT_OK(MTOOL_Create({.name = "Own",
                          .diameter = 10,
                          .fluteLength = 10,
                          .totalLength = 40,
                          .shape = MillToolShape::UserDefined,
                          .shankDiameter = 6,
                          .profile = profile.get()},
                         own));
  // A comma in the path, and both a comma and a line break in the comment below, would shift
  // columns or split the line if they were written carelessly. The comment also begins like the
  // version line of a library.
  own->profileFile = "form, large.mrg";
  bslist_Append(Tool_Create(std::move(own)), part.tools);
  MillToolRecord &first = *part.tools.head->mill;
  first.comment = "Version: 2, second\nline";
  first.coolant = Coolant::Mist;
  first.zOffset = -1.25;
  first.direction = SpindleDirection::Unset;  // as in old parts
}

TEST(ToolLibrary, ComesBackAndKnowsItsDuplicates) {
  User user;
  PartModel source, part;
  AddEveryKindOfTool(source);
  // CToolMan reads the drawing from disk, unlike the tests that pass Profile, so it has to lie
  // beside the library.
  ASSERT_OK(trace_WriteRegionFile(TempPath("form, large.mrg"), ListOf(Profile())));
  ASSERT_OK(CToolMan(source).SaveToolLibrary(TempPath("tools.csv")));
  EXPECT_THAT(ReadFile(TempPath("tools.csv")), HasSubstr(",0.0,0.0,50.000000,"));
  // In the comment the comma and the line break each become a space, which leaves two spaces after
  // the 2. The unset direction is written as CW.
  EXPECT_THAT(ReadFile(TempPath("tools.csv")), HasSubstr(",-1.250000,CW,0,,NO,  0.0,MIST,Version: 2  second line\r\n"));
  // The second round finds all 12 tools in the part already and must add none.
  for (int round = 0; round < 2; ++round) ASSERT_OK(CToolMan(part).LoadToolLibrary(TempPath("tools.csv")));
  EXPECT_EQ(user.TakeMessages(),
            "12 tools successfully written to library.\n12 tools successfully loaded from library.\n"
            "0 tools successfully loaded from library. 12 duplicates not loaded.\n");
  EXPECT_EQ(LibraryOf(part.tools), LibraryOf(source.tools));
  // The folder "none" does not exist.
  EXPECT_EQ(CToolMan(part).SaveToolLibrary(TempPath("none/tools.csv")), Status::WriteFailed);
}

// A number that the library lacks is no other one. Of two tools with one name it gives the first.
TEST(ToolLibrary, NamesTheToolsThatThePartKeepsOtherwise) {
  // The lines in the library, and what the user is told when they are compared with the part's F8
  // as T5 and F10 as T6.
  struct Case {
    std::string there, said;
  };
  const std::string head = "The part keeps these tools, which are different in the tool library: ";
  const auto line = [](const std::string &name, const std::string &diameter, int number, int flutes = 20) {
    return "MILL," + name + ",FLAT,30,45,6," + diameter + ",0,0,0,0,0,0," + std::to_string(flutes) + ",60," +
           std::to_string(number) + ",5,5,0,CW,2,,NO,0\n";
  };
  // No remark is due for a diameter that differs by 0.0000004, for other flutes or for the number
  // 0. F12 is left out because the part has no such tool. In the last case the second F8, with
  // T25, does not count, as the first one agrees.
  const Case cases[] = {{line("F8", "8", 5), ""},
                        {line("F8", "8.0000004", 5, 30), ""},
                        {line("F8", "8", 0), ""},
                        {line("F8", "8", 25), head + "F8 (T5, there T25).\n"},
                        {line("F8", "7.8", 5), head + "F8 (a different size there).\n"},
                        {line("F8", "7.8", 25) + line("F10", "10", 30) + line("F12", "12", 7),
                         head + "F8 (T5, there T25, a different size there), F10 (T6, there T30).\n"},
                        {line("F8", "8", 5) + line("F8", "8", 25), ""}};
  for (const Case &each : cases) {
    User user;
    PartModel part;
    const auto read = [&](const std::string &lines) {
      ToolLibraryCounts counts;
      return CToolMan(part).ReadToolLibrary(WriteTempFile("tools.csv", "Version: 5\n" + lines), counts);
    };
    ASSERT_OK(read(line("F8", "8", 5) + line("F10", "10", 6)));
    // Replaces the file that was just read, under the same path, so the part now has tools that
    // differ from its usual library.
    WriteTempFile("tools.csv", "Version: 5\n" + each.there);
    {
      // Takes up the remarks until the end of this block. It has to be gone before the library is
      // loaded below, where the remarks should reach the user directly.
      RemarkCollector heard;  // as after a drawing was opened
      CToolMan(part).CompareWithUsualTools();
      remarks_Show(heard.remarks);
      EXPECT_EQ(user.TakeMessages(), each.said);
    }
    ASSERT_OK(CToolMan(part).LoadToolLibrary(TempPath("tools.csv")));
    const std::string said = user.TakeMessages();
    // The first line tells how many tools were loaded. What stands behind it must be the same
    // remark as after a comparison.
    EXPECT_EQ(said.substr(said.find('\n') + 1), each.said);
    // The part's own number stays, even where the library says 25.
    EXPECT_EQ(Tool_Record(*part.tools.head).toolNumber, 5);
  }
}

TEST(ToolLibrary, AFileWithoutToolsDoesNotTakeThePlaceOfTheUsualOne) {
  User user;
  PartModel part;
  AddEveryKindOfTool(part);
  ASSERT_OK(CToolMan(part).SaveToolLibrary(TempPath("tools.csv")));
  // A file with nothing but duplicates is still a tool library. The one after it has no tool at
  // all: it loads without an error but must not be remembered for this unit mode.
  ASSERT_OK(CToolMan(part).LoadToolLibrary(TempPath("tools.csv")));  // all are duplicates
  ASSERT_OK(CToolMan(part).LoadToolLibrary(WriteTempFile("other.csv", "Bill of materials\n")));
  EXPECT_EQ(part.settings.toolLibrary[part.GetUnitMode()], TempPath("tools.csv"));
}

TEST(ToolLibrary, ReadsTheOlderLayoutAndCountsWhatGivesNoTool) {
  PartModel part;
  ToolLibraryCounts counts;
  // The older layout has no version line and no columns for the holder. "Short" ends too early and
  // the second tool has flutes of 90 on a length of 50, which makes two faulty lines; the comment
  // line is not counted. The last line has no line break and must be read all the same.
  ASSERT_OK(
      CToolMan(part).ReadToolLibrary(WriteTempFile("old.csv",
                                                   "# a comment\n"
                                                   "MILL,Short,FLAT,8\n"
                                                   "MILL,Flutes too long,FLAT,8,0,0,0,0,90,50,1,1,1,0,CW,2,,NO,0\n"
                                                   "MILL,Bull,CRAD,8,1,0,0,0,20,50,7,8,9,0.5,CCW,3,HSS,NO,0\n"
                                                   "DRILL,Twist,TAP,5,0,0,0,118,20,50,2,0,0,0,CW,2,,NO,0,THRU"),
                                     counts));
  EXPECT_EQ(std::pair(counts.added, counts.faultyLines), std::pair(2, 2));
  const MillToolRecord &bull = *part.tools.head->mill;
  // The column holds the diameter, so 8 gives a radius of 4.
  EXPECT_EQ(
      std::tuple(bull.radius, bull.cornerRadius, bull.shankDiameter, bull.toolNumber, bull.cutcomRegister, bull.flutes),
      std::tuple(4.0, 1.0, 0.5, 7, 9, 3));
  EXPECT_EQ(bull.direction, SpindleDirection::CounterClockwise);
  // The line says TAP, but with a pitch of 0 and a tip angle of 118 it is taken as a drill.
  EXPECT_EQ(part.tools.head->next->drill->kind, DrillToolKind::Drill);
  EXPECT_EQ(part.tools.head->next->drill->coolant, Coolant::Through);
}

// It quotes what it must, or all texts, and fills up short lines with commas.
TEST(ToolLibrary, ComesBackFromASpreadsheet) {
  PartModel source;
  AddEveryKindOfTool(source);
  source.tools.head->mill->name = R"(1/4" flat)";
  source.tools.head->next->mill->name = R"("Ball" 6)";
  source.tools.head->next->mill->comment = R"("new")";
  const std::string library = LibraryOf(source.tools);
  std::string saved;
  for (InputFile file(library); !file.AtEnd();) {
    std::string_view line;
    ASSERT_OK(file.ReadLine(line));
    // Quotes each field that is a plain text starting with a capital and adds two empty columns,
    // as a spreadsheet might. The comma behind a field is looked at but not consumed, so a text
    // right after it can match too.
    saved += std::regex_replace(std::string(line), std::regex("(^|,)([A-Z][A-Za-z .]*)(?=,|$)"), "$1\"$2\"") + ",,\n";
  }
  // A quote in the middle of an unquoted field belongs to the text. The name starts with a digit,
  // so the expression above left it alone.
  EXPECT_THAT(saved, HasSubstr("\n\"MILL\",1/4\" flat,\"FLAT\",30.000000"));
  for (const std::string &bytes : {library, saved}) {
    InputFile file(bytes);
    ToolList tools;
    int faulty = 0;
    ASSERT_OK(toollibrary_Read(file, Profile, tools, faulty));
    EXPECT_EQ(faulty, 0);
    EXPECT_EQ(LibraryOf(tools), library);
  }
  // Inside quotes a comma is text and a doubled quote stands for one. The version line, too, may
  // have commas behind it.
  InputFile edited(
      "Version: 5,,\nMILL,\"Flat, 6 \"\"long\"\"\",FLAT,30,45,6,6,0,0,0,0,0,0,20,60,3,3,3,0,CW,2,\"HSS, coated\","
      "NO,0,FLOOD,\"a, b\"\n");
  ToolList tools;
  int faulty = 0;
  ASSERT_OK(toollibrary_Read(edited, Profile, tools, faulty));
  const MillToolRecord &flat = *tools.head->mill;
  EXPECT_EQ(std::tuple(flat.name, flat.material, flat.comment), std::tuple("Flat, 6 \"long\"", "HSS, coated", "a, b"));
  EXPECT_EQ(std::tuple(flat.radius, flat.toolNumber, flat.coolant), std::tuple(3.0, 3, Coolant::Flood));
}

// Reads lines of the present layout. A faulty line is no error of the whole file, so the status
// must be Ok in any case, and the number of faulty lines has to be exactly the expected one.
ToolList ToolsOf(const std::string &lines, int expectedFaulty = 0) {
  InputFile file("Version: 5\n" + lines);
  ToolList tools;
  int faulty = 0;
  EXPECT_OK(toollibrary_Read(file, Profile, tools, faulty));
  EXPECT_EQ(faulty, expectedFaulty) << lines;
  return tools;
}

std::string DrillLine(const std::string &type, const std::string &diameter, const std::string &pitch,
                      const std::string &tipAngle, const std::string &number = "1") {
  return "DRILL,Own," + type + ",30,45,6," + diameter + ",0," + pitch + ",0," + tipAngle + ",0,0,20,60," + number +
         ",H12,-,0,CW,2,,NO,0\n";
}

TEST(ToolLibrary, ReadsNumbersAsPeopleAndSpreadsheetsWriteThem) {
  // A comma in quotes is a decimal comma, and what follows the number, be it a unit, a fit or a
  // bracket, is ignored. A dash or an empty field counts as 0. The pitch serves as the example,
  // since a 0 there does not spoil the line.
  for (const auto &[text, value] : {std::pair{"\"6,8\"", 6.8},
                                    {"6.8", 6.8},
                                    {"6 mm", 6.},
                                    {"\"6,5 mm\"", 6.5},
                                    {"6 H7", 6.},
                                    {"6 (1/4)", 6.},
                                    {"-", 0.},
                                    {"", 0.}}) {
    const ToolList tools = ToolsOf(DrillLine("TAP", "8", text, "0"));
    EXPECT_EQ(tools.head->drill->threadPitch, value) << text;
    // DrillLine writes this register as H12, so the letter in front must be skipped.
    EXPECT_EQ(tools.head->drill->adjustRegister, 12);
  }
  for (const auto &[text, value] : {std::pair{"T12", 12}, {"5.0", 5}, {"\"5,0\"", 5}, {"-", 0}, {"7", 7}, {"n/a", 0}}) {
    EXPECT_EQ(ToolsOf(DrillLine("DRILL", "8", "0", "118", text)).head->drill->toolNumber, value) << text;
  }
  // The setting reaches beyond this test, and each list is read under one value of it: "M8.5x1"
  // gives a size under the first, "M8" gives none under the second.
  bs_SetUnitTolerances(true);
  // The 8 after a byte escape is written as \x38, because a hexadecimal escape takes in all the
  // digits that follow it. Each text means 8.5 and so a radius of 4.25.
  for (const std::string text :
       {"\xD8\x38.5", "\xC3\x98 8.5", "\xE2\x8C\x80\x38.5", "D8.5", "dia. 8.5 mm", "\"d8,5\"", "M8.5x1"})
    EXPECT_EQ(ToolsOf(DrillLine("DRILL", text, "0", "118")).head->drill->radius, 4.25) << text;
  bs_SetUnitTolerances(false);
  // A diameter that could be read in more than one way must not be guessed at: "1/2" taken as 1
  // would give a tool of the wrong size. The line is counted as faulty and a remark names the tool
  // and the column.
  for (const std::string text :
       {"1/2", "1 1/2", "\"1.234,5\"", "\"1,234.5\"", "1-1/2", "12 000", "R4", "G1/4", "six", "#7", "M8", "-", ""}) {
    RemarkCollector heard;
    EXPECT_TRUE(ToolsOf(DrillLine("DRILL", text, "0", "118"), 1).empty());
    // The remark shows the field as it stands in the file, so one that has quotes already gets no
    // second pair.
    const std::string said = text.starts_with('"') ? text : '"' + text + '"';
    EXPECT_EQ(remarks_Text(heard.remarks), "Own: the Diameter " + said + " is not a number.");
  }
}

TEST(ToolLibrary, TellsOfColumnsWithoutCommas) {
  User user;
  PartModel part;
  std::string table = DrillLine("DRILL", "8", "0", "118");
  // The line has no comma left, and so no columns. The user gets this one hint in place of the
  // number of tools loaded.
  std::ranges::replace(table, ',', ';');
  ASSERT_OK(CToolMan(part).LoadToolLibrary(WriteTempFile("tools.csv", "Version: 5\n" + table)));
  EXPECT_EQ(user.TakeMessages(), "The columns of a tool library must be separated by commas.\n");
}

TEST(ToolLibrary, ToolsTypedByHandAreWhatTheirTypeSays) {
  using enum DrillToolKind;
  // Numbers that do not suit the type do not change it here: a reamer with a tip angle of 90 or a
  // pitch of -2 stays a reamer. The tap has a pitch of 1, which it needs to remain one.
  for (const auto &[type, pitch, tipAngle, kind] : {std::tuple{"REAMER", "0", "0", Reamer},
                                                    {"REAMER", "", "90", Reamer},
                                                    {"RBORE", "0", "0", ReverseBore},
                                                    {"Reverse Bore", "0", "0", ReverseBore},
                                                    {"BORE", "0", "0", Bore},
                                                    {"TAP", "1", "0", Tap},
                                                    {"REAMER", "-2", "0", Reamer},
                                                    {"DRILL", "0", "118", Drill}}) {
    EXPECT_EQ(ToolsOf(DrillLine(type, "8", pitch, tipAngle)).head->drill->kind, kind) << type;
  }
}

// The sizes fill four columns: diameter, corner radius, pitch and taper angle. The rest starts
// with the direction and may go on with coolant, comment and drawing.
std::string MillLine(const std::string &name, const std::string &type, const std::string &sizes,
                     const std::string &rest = "CW,2,,NO,0") {
  return "MILL," + name + "," + type + ",30,45,6," + sizes + ",0,0,0,20,60,1,1,1,0," + rest + "\n";
}

// None of them may become a faulty line, which a batch refuses.
TEST(ToolLibrary, MillsTypedByHandAreWhatTheirTypeOrTheirSizesSay) {
  using enum MillToolShape;
  // A type that is known decides, so a "Ball Mill" is a ball even with a corner radius of 0.
  // Otherwise the sizes do: with a diameter of 6, a corner of 0 is flat, 1 is a corner radius and
  // 3, half the diameter, is a ball. At 4 no shape fits, and the tool is kept with the empty
  // value. "User Defined" without a drawing is judged by its sizes as well.
  for (const auto &[type, sizes, shape] : {std::tuple{"Ball", "6,3,0,0", Ball},
                                           {"lollipop", "8,4,0,0", Lollipop},
                                           {"Taper Crad", "6,1,0,5", TaperCornerRadius},
                                           {"Dovetail mill", "40,0,0,30", Dovetail},
                                           {"Lollipop Mill", "8,4,0,0", Lollipop},
                                           {"Thread Mill", "8,0,1.5,0", Thread},
                                           {"Face Mill", "50,0,0,0", Face},
                                           {"Taper Mill", "6,1,0,5", TaperCornerRadius},
                                           {"Ball Mill", "6,0,0,0", Ball},
                                           {"User Defined Mill", "6,3,0,0", Ball},
                                           {"End mill", "6,0,0,0", Flat},
                                           {"", "6,3,0,0", Ball},
                                           {"Bull nose", "6,1,0,0", CornerRadius},
                                           {"User defined", "6,1,0,0", CornerRadius},
                                           {"Bull nose", "6,4,0,0", MillToolShape{}}}) {
    EXPECT_EQ(ToolsOf(MillLine("Own", type, sizes)).head->mill->shape, shape) << type << ' ' << sizes;
  }
  // Small and capital letters make no difference in these columns.
  const ToolList tools = ToolsOf(MillLine("Own", "Flat", "6,0,0,0", "ccw,2,,Yes,1.5,Flood"));
  const MillToolRecord &mill = *tools.head->mill;
  EXPECT_EQ(std::tuple(mill.direction, mill.inserts, mill.insertWidth, mill.coolant),
            std::tuple(SpindleDirection::CounterClockwise, true, 1.5, Coolant::Flood));
  // A width that is no number takes the inserts away, although the column before it says yes.
  EXPECT_FALSE(ToolsOf(MillLine("Own", "Flat", "6,0,0,0", "CW,2,,Yes,APKT 16")).head->mill->inserts);
  // Only the first column is written differently here. The line then gives no tool, and it is not
  // counted as faulty either.
  EXPECT_TRUE(ToolsOf("Mill" + MillLine("Own", "Flat", "6,0,0,0").substr(4)).empty());
}

// Among all drawings below both folders it is the one whose place there is the longest end of the path in the library.
TEST(ToolLibrary, FindsTheDrawingsThatWereMovedWithIt) {
  Random random;
  // Few folder names and two file names, so that places often agree in their ends. One folder has
  // an umlaut and one file name a comma.
  const auto anyPlace = [&] {
    std::string place;
    for (int depth = random.Int(0, 3); depth > 0; --depth) place += random.Chance() ? "tools/" : "Kehlfräser/";
    return place + (random.Chance() ? "p.mrg" : "q, r.mrg");
  };
  int found = 0;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const std::string above = TempPath("shop" + std::to_string(trial)) + '/', path = anyPlace();
    // The path in the library may be relative, or absolute on either kind of system, or lead
    // through "..". Below, its separators may all become backslashes.
    const char *const start = std::array{"", "/old/", "C:\\old\\", "C:/old/x/../"}[random.Int(0, 3)];
    std::string written = start + path;
    if (random.Chance()) std::ranges::replace(written, '/', '\\');

    std::size_t longest = 0;
    double expected = 0;
    // Works out the right answer while the drawings are made. The slash in front of both makes
    // whole names match, so "r.mrg" is no end of "q, r.mrg". The extra 1 decides between two
    // places of equal length in favour of the folder of the library.
    const auto judge = [&](const std::string &place, double height, bool isBesideLibrary) {
      if (!('/' + path).ends_with('/' + place) || place.size() + isBesideLibrary <= longest) return;
      longest = place.size() + isBesideLibrary;
      expected = height;
    };
    std::filesystem::create_directories(above + "tools");
    for (int height = random.Int(0, 5); height > 0; --height) {
      const std::string place = anyPlace();
      // A place drawn twice keeps its first drawing, and with it the height that was judged.
      if (std::filesystem::exists(above + place)) continue;
      std::filesystem::create_directories(std::filesystem::path(above + place).parent_path());
      // The height tells the drawings apart, as each one in a trial has another.
      ASSERT_OK(trace_WriteRegionFile(above + place, ListOf(Polyline({{0, 0, 0}, {3, 0, 0}, {5, 1. * height, 0}}))));
      judge(place, height, false);
      // The library lies in "tools", so "tools/p.mrg" is also plain "p.mrg" as seen from there,
      // and is judged under both names.
      if (place.starts_with("tools/")) judge(place.substr(6), height, true);
    }
    PartModel part;
    ToolLibraryCounts counts;
    OutputFile library;
    ASSERT_OK(library.Open(above + "tools/tools.csv"));
    library.WriteLine("Version: 5");
    // The path stands last and without quotes, so the comma in "q, r.mrg" must be read as part of
    // it.
    library.WriteLine(MillLine("Ogee", "USER DEFINED", "10,0,0,0", "CW,2,,NO,0,NONE, ," + written));
    ASSERT_OK(library.Commit());
    ASSERT_OK(CToolMan(part).ReadToolLibrary(above + "tools/tools.csv", counts));
    // A tool whose drawing is not found is not added, and 0 stands for no match because the
    // heights start at 1.
    ASSERT_EQ(counts.added, expected > 0) << written;
    if (expected == 0) continue;
    ++found;
    EXPECT_NEAR(bbox_Size(trace_GetTightBox(*MTOOL_SpecOf(*part.tools.head->mill).profile)).y, expected, 1e-6)
        << written;
  }
  // Trials without a match prove little, so at least a good quarter must have found a drawing.
  EXPECT_GT(found, Trials(300) / 4);
}

// Cut only then, so that no letter is halved.
TEST(ToolLibrary, ReadsTextsInUtf8) {
  // A text that is valid UTF-8 is converted to one byte per letter, and one that is not is kept as
  // it is. The last one has a Cyrillic letter with no place among these bytes, so the whole text
  // stays, even the umlaut that could be converted.
  for (const auto &[text, name] : {std::pair{"Fr\xC3\xA4ser", "Fr\xE4ser"},
                                   {"Fr\xE4ser", "Fr\xE4ser"},
                                   {"\xC5\xBD 5 \xE2\x82\xAC", "\x8E 5 \x80"},
                                   {"\xD0\xA4\xC3\xA4", "\xD0\xA4\xC3\xA4"}}) {
    const ToolList tools =
        ToolsOf(MillLine(text, "FLAT", "6,0,0,0", std::string("CW,2,") + text + ",NO,0,NONE," + text));
    const MillToolRecord &mill = *tools.head->mill;
    EXPECT_EQ(std::tuple(mill.name, mill.material, mill.comment), std::tuple(name, name, name));
  }
  // Each umlaut has two bytes, so this makes kToolNameBytes letters.
  std::string umlauts;
  while (umlauts.size() < 2 * kToolNameBytes) umlauts += "\xC3\xA4";
  // All but one letter fit, which holds only if the text is converted first and cut afterwards.
  // Cutting the bytes first would leave about half as many.
  EXPECT_EQ(ToolsOf(MillLine(umlauts, "FLAT", "6,0,0,0")).head->mill->name, std::string(kToolNameBytes - 1, '\xE4'));
}

TEST(ToolLibrary, SurvivesDamage) {
  PartModel part;
  AddEveryKindOfTool(part);
  // Damage may make the library unreadable, which ends the trial with that status. Tools that are
  // accepted must also pass the stricter test of being written as the tool list of a part and read
  // again.
  ExpectSurvivesDamage(LibraryOf(part.tools), [](InputFile &file) {
    ToolList tools;
    int faulty = 0;
    QX_TRY(toollibrary_Read(file, Profile, tools, faulty));
    OutputFile saved;
    EXPECT_OK(Tool_WriteList(saved, tools));
    InputFile again(saved.Bytes());
    EXPECT_OK(Tool_ReadList(5, again, {}, tools)) << "a part with these tools would not open again";
    return Status::Ok;
  });
}

}  // namespace
