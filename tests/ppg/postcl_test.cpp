/*
 * Checks what the reader makes of CL text, right or odd. Read turns a text into a program of
 * records, and Echo lists these records again, so that whole statements can be compared as
 * strings. Header and cycle tests look into the program itself. The last two tests need no
 * program: they call the parsers of single commands and the linearizer directly.
 */
#include "ppg/cl/postcl.h"

#include "ppg/cl/PostClListing.h"
#include "ppg/cl/PostCommand.h"
#include "ppg/engine/PostLinearize.h"
#include "support/check.h"

namespace {

Owned<PostClProgram> Read(const std::string &text) {
  InputFile file(text);
  Owned<PostClProgram> program;
  EXPECT_OK(postcl_ReadClText(file, program));
  return program;
}

// Without the zeros, to be legible.
std::string Echo(const std::string &text) {
  OutputFile listing;
  const Owned<PostClProgram> program = Read(text);
  for (const PostClRecord &record : program->records) postcl_ListRecord(record, &listing);
  std::string echo = listing.Bytes();
  // Each pass takes out one group of six zeros with its point, so "1.000000,0.500000" becomes
  // "1,0.500000". Fractions keep their zeros.
  for (std::size_t place; (place = echo.find(".000000")) != echo.npos;) echo.erase(place, 7);
  // The listing ends its lines with a carriage return too, which the expected texts leave out.
  std::erase(echo, '\r');
  return echo;
}

TEST(PostCl, StatementsComeBackInTheListing) {
  for (const std::string line :
       {"RAPID", "GOTO/1,2,3", "GOTO/1,2,3,4,5,6", "GOTO5AX/1,2,3,4,CLW,5,CCLW", "CIRCLE/1,2,3,4,5,6,7", "HELIX/1,2",
        "SPIRAL/3,4", "FEDRAT/5", "FEDRAT/IPM,20", "FEDSET/DEPART,3,MMPM", "STKBOX/1,2,3,4,5,6", "TLCHPT/1,2,3",
        "ROTABL/AAXIS,ABS,30,CLW,2", "ROT5AXIS/AAXIS,1,CLW,CAXIS,2,CCLW", "SPINDL/RPM,,1200/2", "ROTHED/AAXIS,ABS,30",
        "CYCLE/ON", "CYCLE/THREAD,BOXCYCLE,ID,1,2,3,4,5,6,7,8,RIGHT,CCLW,9,10,11,12", "GOTO /1,2,3"}) {
    // Goes in with a carriage return and has to come out the same in the listing, the order and
    // the empty fields included.
    EXPECT_EQ(Echo(line + "\r\n"), line + "\n");
  }
}

TEST(PostCl, OddStatements) {
  // An empty echo means that the statement left nothing to list. FEDRAT carries over what it
  // doesn't name: after "IPM,20", a bare 35 is still IPM, and a bare MMPR still has the 35. A GOTO
  // with a number that can't be read is dropped, while TLCHPT takes 0 in its place. The long
  // PPRINT comes back in one piece, with the GOTO that follows its text on the same line.
  const std::pair<std::string, std::string> cases[] = {
      {"GOTO/1,2\nGOTO/1,2,3,4\nGOTO/1,2,3,4,5\nHELIX/1,2,3\nCIRCLE/1,2,3,4,5,6\nFINI\nSEQNO/\nFEDRAT\n\n,/", ""},
      {"FEDSET/FAST,1,IPM\nFEDSET/CUT,1\nPAINT/SPEED,1\nCYCLE\nCYCLE/THREAD,BOXCYCLE,ID,1\nGOTO5AX/1,2,3,4,CLW,5", ""},
      {"/GOTO,1,,+2,3e0", "GOTO/1,2,3\n"},
      {"GOTO/inf,0,0\nGOTO/0,0x10,0\nTLCHPT/inf,0x10,1e999", "TLCHPT/0,0,0\n"},
      {"HPARMS/1,2,3,4,5,6,7,8", "CIRCLE/1,2,3,4,5,6,7\n"},
      {"FEDRAT/IPM,20\nFEDRAT/35\nFEDRAT/MMPR", "FEDRAT/IPM,20\nFEDRAT/IPM,35\nFEDRAT/MMPR,35\n"},
      {"ROTABL\nROTABL/LONGAXISNAME", "ROTABL/,,0,,0\nROTABL/LONGAXI,,0,,0\n"},
      {"PAINT/COLOR,3\nCYCLE/THREAD,END", "\nTHREAD/END\n"},
      {"PPRINT/" + std::string(1016, 'x') + "GOTO/1,2,3", "PPRINT/" + std::string(1016, 'x') + "GOTO/1,2,3\n"}};
  for (const auto &[text, echo] : cases) EXPECT_EQ(Echo(text), echo) << text;
}

TEST(PostCl, Header) {
  const auto program =
      Read("TOOL/x\n\n PATH/P1,TOOL,T9 RAPID\nMSYS/1,2,3,0,1,0,-1,0,0,5,5,5\nMSYS/7,7\nROTAXS/0,1,0\nROTAXS/1\nTOOL");
  EXPECT_EQ(program->name + program->toolName, "P1T9");
  // The first nine numbers are the origin, the X axis and the Y axis. Z is the cross product of
  // (0,1,0) and (-1,0,0), which is (0,0,1), so the trailing 5,5,5 has no effect. The short MSYS
  // and ROTAXS after the full ones change nothing.
  EXPECT_EQ(program->msys, (CoordFrame{{1, 2, 3}, {kAxisY, -kAxisX, kAxisZ}}));
  EXPECT_EQ(program->rotaryAxis, kAxisY);
}

TEST(PostCl, Cycles) {
  // A type or sub type of -1 stands for a word that wasn't recognised or not given. TPI without a
  // number behind it leaves the pitch at 0.
  const struct {
    const char *text;
    int type, subType;
    double depth, pitch;
  } cases[] = {{"DRILL,0.5,TPI,3", 100, 1, 0.5, 3},
               {"DRILL,UD2,4", 100, 6, 4, 0},
               {"BORE,BACK,1", 130, 16, 1, 0},
               {"BORE,BACK,UD1,2", 130, 17, 2, 0},
               {"TAP,UD2,LEFT,3,TPI,20", 110, 10, 3, 20},
               {"TAP,3,TPI,20", 110, -1, 0, 20},
               {"XYZ,1,TPI,5", -1, -1, 0, 5},
               {"BORE,UD1,6,TPI", 120, 14, 6, 0}};
  for (const auto &example : cases) {
    // The DEEP cycle in front has no numbers and must leave neither a record nor a type to the one
    // under test; XYZ still ends with -1 for both.
    const auto program = Read(std::string("CYCLE/DRILL,DEEP\nCYCLE/") + example.text);
    // Stops here unless there is exactly one record, as the next line takes the head of the list.
    ASSERT_EQ(bslist_Count(program->records), 1) << example.text;
    const PostClCycle &cycle = program->records.head->As<PostClCycle>();
    EXPECT_EQ(std::tuple(static_cast<int>(cycle.type), static_cast<int>(cycle.subType), cycle.depth, cycle.pitch),
              std::tuple(example.type, example.subType, example.depth, example.pitch));
  }
}

TEST(PostCommand, IncompleteTextsSetNothing) {
  // The empty field makes the whole text count as incomplete, so even the 3 in front of it isn't
  // taken.
  EXPECT_EQ(postcmd_ParseToolLoad("3,,LENGTH,5.5").toolNumber, 0);
  EXPECT_EQ(postcmd_ParseToolLoad("3,MANUAL,LENGTH,NOW,5.5,OFF").length, 5.5);
  EXPECT_EQ(postcmd_ParseToolData("1,2,3,4").flutes, 0);
  EXPECT_EQ(postcmd_ParseCutter("10,0,0,0,0,0").radius, 0);
  EXPECT_EQ(postcmd_ParseMode("4").unitCode, 0);
  EXPECT_EQ(postcmd_ParseSpindle("1500.5,,ON,CLW,3").maximumSpeed, 1500.5);
}

TEST(PostLinearize, ATinyToleranceStillEnds) {
  const ElemArray<Vec3> points = post_LinearizeSegment(1e-30, {10, 0, 0}, {10, 20, 0});
  // The tolerance alone would ask for far more points. The steps end at 100,000, and the last
  // point is still exactly the end of the segment.
  EXPECT_EQ(points.size(), 100'001);
  EXPECT_EQ(points.back(), (Vec3{10, 20, 0}));
}

}  // namespace
