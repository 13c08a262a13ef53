/*
 * Checks how programs become toolpaths, and which ones are refused. Read takes the program as
 * text, and the result is either written out in short form and compared, or measured, as for arcs.
 * What can't be followed must give a status and a remark or log line that names the line, and not
 * a wrong path. Programs whose arc centres have an unknown origin go through
 * GCode_ReadForeignFile, which has to find the origin from the arcs themselves.
 */
#include "cfiles/machining/GCode.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsquery.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

Status Read(const std::string &program, Owned<ClsToolpath> &toolpath, ArcCentreMode mode = ArcCentreMode::Absolute) {
  InputFile file(program);
  return GCode_Read(file, {.centreMode = mode}, toolpath);
}

std::string Short(const Vec3 &v) { return text_Format("%g,%g,%g", v.x, v.y, v.z); }

std::string Short(const ClsRecord &record) {
  switch (record.kind) {
    case ClsKind::Rapid: return "rapid";
    case ClsKind::Feedrate: return text_Format("%s%g", record.feedrate().unit.c_str(), record.feedrate().value);
    case ClsKind::Goto: return Short(record.position());
    // A circle shows centre and axis, so 0,0,-1 marks a clockwise arc in the XY plane; its end is
    // the position that follows.
    case ClsKind::Circle: return "(" + Short(record.circle().centre) + "/" + Short(record.circle().axis) + ")";
    case ClsKind::Keyword: return "[" + record.keyword().text + "]";
    default: return std::string(cls_MotionCodeName(record.motion()));
  }
}

TEST(GCode, ReadsWordsAndModes) {
  // Numbers must be read and written with a decimal point, even under a locale that has a comma.
  const CommaLocale comma;
  const std::pair<std::string, std::string> cases[] = {
      {"G0 X10 Y0\r\nG1 Y10.5 F500", "rapid 10,0,0 MMPM500 10,10.5,0"},
      {"G1 X1 F50\nG0 Z5\nX2\nG1 Z0\nX3", "MMPM50 1,0,5 rapid 1,0,5 rapid 2,0,5 MMPM50 2,0,0 3,0,0"},
      {"G0 X1 F50\nG1 X2", "MMPM50 rapid 1,0,0 MMPM50 2,0,0"},
      {"G0 X1\nG1 X2", "rapid 1,0,0 CUT 2,0,0"},
      {"S1200 M3\nG1 X5\nS900 X6\nM5\nM4\nX7", "[RPM,1200,CLW] 5,0,0 [RPM,900,CLW] 6,0,0 [OFF] [RPM,900,CCLW] 7,0,0"},
      {"G1 M91\nX1\nX1\nG90 X7\nX1 G91\nG90.1 X1", "1,0,0 2,0,0 7,0,0 8,0,0 9,0,0"},
      {"X3\nN10 T1 G01x-.5Y +2E5 Z (G0 Z9" + std::string(2000, ' ') + "X4)", "-0.5,2,0"},
      {"G2 X10 Y0 I5 J0", "0,0,0 (5,0,0/0,0,-1) 10,0,0"},
      {"G1 X1\nG3 X11 R4.999 F9\nX1", "1,0,0 MMPM9 1,0,0 (6,0,0/0,0,1) 11,0,0 (6,0,0/0,0,1) 1,0,0"},
      {"I5 J0\nG3 X10\nG2 I5", "0,0,0 (5,0,0/0,0,1) 10,0,0 (5,0,0/0,0,-1) 10,0,0"},
      {"G1 X1 F50\nG4 X2.\nG4 F3\nG10 L2 P1 X9 R4\nG52 X0\nY1 ; TO Z-3", "MMPM50 1,0,0 1,1,0"},
      {"G0 G92 X7 Z9\nY1\nG92 Z9", "rapid 7,1,9"},
      {"G91 G28 Z0\nG90 G0 Z5\nG1 Z-3 F50\nG53 X0\nG53 G0 Z0\nG28\nG1 X1",
       "rapid 0,0,5 MMPM50 0,0,-3 rapid 0,0,5 MMPM50 1,0,5"},
      {"G0 Z5\nG1 Z-3 F50\nSUPA G0 X0 Z0 D0\nG1 X1 Z-3\nG0 G153 Z0",
       "rapid 0,0,5 MMPM50 0,0,-3 rapid 0,0,5 MMPM50 1,0,-3 rapid 1,0,5"},
      {"S1=900 M2=3\nG1 X5", "[RPM,900,CLW] 5,0,0"},
      {"g0 z5\nn0190 g1 x4 y - 2", "rapid 0,0,5 CUT 4,-2,5"},
      {"G1 Z-1\nN40 (retract (fast) X9 #1) G0 Z5\n(open (X7) X8\nX1", "0,0,-1 rapid 0,0,5 rapid 1,0,5"},
      {"G0 X50 Y50\nZ5\nZ1", "rapid 50,50,5 rapid 50,50,5 rapid 50,50,1"},
      {"G1 X10\nG2 X20 R5\nG0 Z-5\nG28", "10,0,-5 (15,0,-5/0,0,-1) 20,0,-5 rapid 20,0,-5"},
      {"G0 X50\nG91 Z5\nG90 Z7", "rapid 50,0,0 rapid 50,0,5 rapid 50,0,7"},
      {"G92 Z9\nG0 X1\nZ2", "rapid 1,0,9 rapid 1,0,2"},
      {"G2 X10.1 I5", "0,0,0 (5,0,0/0,0,-1) 10.1,0,0"},
      {"O0001\nG55 G1 X1 A0 B0.\nG55 G94 G15 X2\nG2 X4 R1\nG64 P0.01\nG1 X5 M2\nG81 X6",
       "1,0,0 2,0,0 (3,0,0/0,0,-1) 4,0,0 5,0,0"},
      {"G1 X1\nG54 X2\nm30\nX3", "1,0,0 2,0,0"},
      {"G1 X1 F9\nG50.1 X0\nG100 Y0\nG05.1 Q1 X5\nG5.1 Z3 F8\nX2", "MMPM9 1,0,0 MMPM8 2,0,0"},
      {"G64\nG61.1\nG187 P1\nG13.1\nCYCLE832(0.01,X9)\nTRANS\nROT\nG71 G1 X1 ,R0\nLIMS=3000 RNDM=0 X2 "
       "SPOS=5\nG12\nG101\nG70",
       "1,0,0 2,0,0"},
      {"G71 G2 X10 I5 J0\nX0 CR=5", "0,0,0 (5,0,0/0,0,-1) 10,0,0 (5,0,0/0,0,-1) 0,0,0"},
      {"G1 X1 F10 G20\nG2 X3 R1\nG21 G1 X1", "MMPM254 25.4,0,0 (50.8,0,0/0,0,-1) 76.2,0,0 1,0,0"},
      {"%PLATE_X5 G70 *\nG1 X1 F10*\nG71 X1 *\nG700 X1\nG710 X1", "MMPM254 25.4,0,0 1,0,0 25.4,0,0 1,0,0"},
      {"G1 X10,5 Y-,5 Z1,\nT=\"R5 X7\" Z0*", "10.5,-0.5,1 10.5,-0.5,0"},
      {"O1234 BRACKET G2\nG1 X10* ; END\nX11 * (END)\nX12 /M8\nR1 = 5 + R2\nQ1 = 50\nD00 Q1 P01 +50 *\nX13",
       "10,0,0 11,0,0 12,0,0 13,0,0"},
      {"G505 G1 X1\nG505 X2", "1,0,0 2,0,0"},
      {"G1 X1\nG15 H1 X2\nG247 Q339=+1\nG15 G43 H2 X3\nPOCKET_A\nN5 G21 X4", "1,0,0 2,0,0 3,0,0 4,0,0"},
      {"G1 X20 Y10\nG90.1\nG2 X20 Y10 I10 J10\nG91.1\nG2 I10",
       "20,10,0 (10,10,0/0,0,-1) 20,10,0 (30,10,0/0,0,-1) 20,10,0"},
      {"WORKPIECE(,,,\"BOX\",112,0,-50,-80)\nMSG(\"1) X5\")\nSETMS(1)\nGROUP_BEGIN(0,\"X5\",0,0)\nCYCLE800()\nMCALL\n"
       "G5 P10000\nG187 P2\nG12.1\nM99\nR1=5\nG1 X1",
       "1,0,0"},
      {"G154 P2 G1 X1 G43 H1\nG54.1 P2 X2\nG500 X3 G8 P1 G9 G44 G49\nX4 G60 G61 G61.1 G62 G601 G642 ADIS=0.1 SOFT\n"
       "BRISK X5 FFWON G80 G96 S9 G97 G98 G99 G103 P1",
       "1,0,0 2,0,0 3,0,0 4,0,0 [] 5,0,0"},
      {"G0 Z5\nG1 Z-3 F50\nG0 G49 Z0", "rapid 0,0,5 MMPM50 0,0,-3 rapid 0,0,5"}};
  // Limits show best next to RefusesWhatItCannotFollow. From X1 to X11, R4.999 is a little less
  // than the half of 5 that is needed, and passes with the centre in the middle; R4.99 over the
  // same length is refused there. X10.1 with I5 ends at a radius of 5.1 instead of 5 and passes,
  // X10.11 doesn't.
  for (const auto &[program, expected] : cases) {
    Owned<ClsToolpath> toolpath;
    ASSERT_OK(Read(program, toolpath)) << program;
    std::string told;
    // The step to the next record comes before the first use, so the motion start itself isn't
    // told; the loop ends when no record follows.
    for (const ClsRecord *record = cls_FindMotionStart(*toolpath); (record = bslist_Next(record, toolpath->records));) {
      told += (told.empty() ? "" : " ") + Short(*record);
    }
    EXPECT_EQ(told, expected) << program;
  }
}

// A tool that is only called, or put in before the first cut or after the last, cuts nothing.
TEST(GCode, FollowsOneToolAndTellsOfStops) {
  Owned<ClsToolpath> toolpath;
  // In the first program the change to T2 takes effect only after the last cut, in the second both
  // changes come before any cut, and in the third T1 is back before cutting goes on.
  for (const char *program : {"T1 M6\nG1 X1\nT2\nX2\nM6\nG0 Z9\nM30", "M6\nT3\nM6\nG0 X1\nG1 Z0",
                              "T1 M6\nG1 X1\nT2 M6\nG0 Z5\nM6 T1\nG1 X2 G40"}) {
    EXPECT_OK(Read(program, toolpath)) << program;
  }
  RemarkCollector heard;
  EXPECT_EQ(Read("T1 M6\nG1 X1\nN7 T2 M6\nG0 X5\nG1 Z-9", toolpath), Status::Unsupported);
  EXPECT_EQ(remarks_Text(heard.remarks), "Line 3 of the program can't be followed: N7 T2 M6");
  heard.remarks.clear();
  // M0 within a comment is no stop, and neither is M30 at the end, so two remain.
  EXPECT_OK(Read("G1 X1\nM00 (TURN THE CLAMP)\nM3 (M0)\nM1\nX2\nM30", toolpath));
  EXPECT_EQ(remarks_Text(heard.remarks),
            "The toolpath leaves out stops of the program: 2. Lines:\n2: M00 (TURN THE CLAMP)\n4: M1");
}

// Writes ten fixed decimals, so that no number gets an exponent. With omitZeros, words of 0 are
// left out, as programs often do with centres.
std::string Words(const char *letters, const Vec3 &v, bool omitZeros = false) {
  std::string words;
  for (int axis = 0; axis < 3; ++axis) {
    if (!omitZeros || v[axis] != 0) words += letters[axis] + text_Fixed(v[axis], 10);
  }
  return words;
}

// Arcs and helices in all planes and notations pass through the points that they were made from.
TEST(GCode, ArcsGoWhereTheyWereMeantTo) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    const ArcCentreMode chosen{random.Int(0, 2)};
    ArcCentreMode mode = chosen;
    Vec3 at = random.Point(50);
    std::string program = "G1 F100 " + Words("XYZ", at) + "\n";
    std::vector<Vec3> middles;
    for (int arc = 0; arc < 5; ++arc) {
      // A G90.1 or G91.1 within the program has to win over the mode that Read was given, from
      // that line on.
      if (random.Chance(0.2)) {
        mode = random.Chance() ? ArcCentreMode::Absolute : ArcCentreMode::FromStart;
        program += mode == ArcCentreMode::Absolute ? "G90.1\n" : "G91.1\n";
      }
      // The plane is named by the axis across it: 0 is X with G19, 1 is Y with G18 and 2 is Z with
      // G17, which gives 19 - plane.
      const int plane = random.Int(0, 2);
      Vec3 axis, toCentre = random.Point(20);
      axis[plane] = 1;
      toCentre[plane] = 0;
      // Half of the time one of the two offsets within the plane becomes 0, so that its word is
      // missing.
      if (random.Chance()) toCentre[(plane + random.Int(1, 2)) % 3] = 0;
      // The sweep stays below a full turn of about 6.28, since start and end would coincide there
      // and R would no longer tell the centre. A rise other than 0 makes a helix.
      const double sweep = random.Real(0.1, 6.1) * (random.Chance() ? 1 : -1), rise = random.Int(-1, 1);
      const auto along = [&](double share) {
        // Turns the start about the centre by a share of the sweep and lifts it by the same share:
        // 0 gives the start, 0.5 the middle and 1 the end.
        return at + toCentre + bs_RotateVector(-toCentre, axis, sweep * share) + axis * rise * share;
      };
      const std::string centre =
          Words("IJK", toCentre + at * (mode == ArcCentreMode::FromStart ? 0 : 1 + int(mode) / 2), true);
      // A negative R stands for an arc of more than half a turn: a sweep of 4 gives pi - 4 < 0 and
      // so the minus sign.
      const std::string radius = "R" + text_Fixed(std::copysign(Length(toCentre), kPi - std::abs(sweep)), 10);
      program += text_Format("G%d G%d ", 19 - plane, sweep < 0 ? 2 : 3) + Words("XYZ", along(1)) +
                 (random.Chance() ? centre : radius) + "\n";
      middles.push_back(along(0.5));
      // The next arc starts where this one ends, so an error in one would carry over to those
      // after it.
      at = along(1);
    }
    Owned<ClsToolpath> toolpath;
    ASSERT_OK(Read(program, toolpath, chosen)) << program;
    std::size_t arcs = 0;
    for (ClsRecord &record : toolpath->records) {
      if (record.kind != ClsKind::Circle) continue;
      Vec3 middle;
      // The middle tells apart arcs that share their ends but take the other side or the other
      // direction.
      ASSERT_OK(cls_ArcMidPoint(*toolpath, record, middle));
      ASSERT_TRUE(IsNear(middle, middles.at(arcs++), 1e-4)) << program;
    }
    EXPECT_EQ(arcs, middles.size());
  }
}

TEST(GCode, OfUnknownOriginCountsCentresFromTheStartWhereThatFits) {
  // The start is (30, 20). In the first case the full circle would fit either way, and counting
  // from the start wins. In the second, I35 J20 from the start would be (65, 40), about 40 from
  // the start but 32 from the end, so only the absolute (35, 20) fits. In the third, the first arc
  // settles on absolute centres, which then hold for the full circle at the end, though it would
  // fit the other way too.
  const std::pair<std::string, Vec3> cases[] = {
      {"G2 X30 Y20 I-5 J0", {25, 20, 0}},
      {"G2 X40 I35 J20", {35, 20, 0}},
      {"G1 Z2\nG2 X20 Z0.5 I25 J20 K0.5\nX30 Z-1 I25 J20 K-1\nX30 Y20 I25 J20 K-1", {25, 20, -1}}};
  Owned<ClsToolpath> toolpath;
  RemarkCollector heard;
  for (const auto &[arc, centre] : cases) {
    ASSERT_OK(GCode_ReadForeignFile(WriteTempFile("a.nc", "G0 X30 Y20\n" + arc), {}, toolpath));
    // The last record is the arc's end and the one before it the circle.
    EXPECT_EQ(bslist_GetLast(toolpath->records)->prev->circle(), (ClsCircle{centre, -kAxisZ, 5}));
  }
  EXPECT_EQ(remarks_Text(heard.remarks), "");
  const std::string pitch = "G2 Z-9 I5 K2";
  EXPECT_EQ(GCode_ReadForeignFile(WriteTempFile("a.nc", "G0 X5 Z5\n" + pitch + "\nM0\nG1 X9"), {}, toolpath),
            Status::Unsupported);
  // Nothing else is told: the M0 after the refused line leaves no remark.
  EXPECT_EQ(remarks_Text(heard.remarks), "Line 2 of the program can't be followed: " + pitch);
  // The second line of each program fits one way of counting. The third fits neither, so the
  // program is refused there even though an origin was found before.
  const std::string fromStart = "G0 X30 Y20\nG2 X20 I-5\nG2 X5 I-1", absolute = "G0 X30 Y20\nG2 X40 I35 J20\nG2 X5 I3";
  for (const std::string &program : {fromStart, absolute}) {
    heard.remarks.clear();
    EXPECT_EQ(GCode_ReadForeignFile(WriteTempFile("a.nc", program), {}, toolpath), Status::Degenerate);
    EXPECT_EQ(remarks_Text(heard.remarks),
              "Line 3 of the program can't be followed: " + program.substr(program.rfind('\n') + 1));
  }
}

TEST(GCode, RefusesWhatItCannotFollow) {
  Owned<ClsToolpath> toolpath;
  // Each of these is a known command with impossible geometry, hence Degenerate and not
  // Unsupported. A missing centre, an R whose arc ends where it starts, and radii that differ
  // between start and end all count, such as I3 towards X10 with 3 against 7.
  for (const char *program : {"G2 X10 R4.99", "G2 X10", "G2 X0 R5", "G3 X1 I0 J0", "G2 X10 Y0 I3 J0", "G2 X10.11 I5",
                              "G20 G2 X2.005 I1", "G0 X30 Y20\nG2 X40 I5 J0"}) {
    EXPECT_EQ(Read(program, toolpath), Status::Degenerate) << program;
  }
  appsup_SetLogPath(TempPath("log"));
  // Many lines differ little from ones that ReadsWordsAndModes accepts. A0, RNDM=0 and a bare
  // TRANS change nothing and pass there, while A90, RNDM=5 and TRANS X10 would move the path. G55
  // passes there before the first move, but here a move already precedes it.
  for (const char *line : {"G98 G81 X1 Z-5 R2 F80",
                           "G92 X0",
                           "G52 X10",
                           "G68 X0 Y0 R30",
                           "M97 P100",
                           "M98 P2",
                           "o100 call",
                           "O<hole> sub",
                           "O1 endwhile",
                           "GOTO 10",
                           "G2 X5 I4 P2",
                           "Z#1",
                           "Z-#<depth>",
                           "X[10+5]",
                           "X=R1",
                           "Z+Q1",
                           "Z-R1",
                           "X+Q5 Y+Q6",
                           "ZR1",
                           "F - Q3",
                           "X=30 + 10",
                           "X=30 / R2",
                           "X = 30 *(2)",
                           "X1 = 5",
                           "X10+5",
                           "#1=5",
                           "A90",
                           "X1 b-1",
                           "C.5",
                           "G16",
                           "G93",
                           "G95",
                           "G41 D1 X5",
                           "G42",
                           "G1 Z1\nM6\nG1 Z0",
                           "G55",
                           "G505",
                           "G15 H2",
                           "G129",
                           "G247 Q339=+2",
                           "G159=2",
                           "G54.1 P2",
                           "G59.3",
                           "G13 I10.",
                           "G12 I5 K9 Q1",
                           "G70 I10. J0 L6",
                           "G71 J10 K5 L3",
                           "G72 I5",
                           "G101 X0",
                           "X50. ,R10.",
                           "X50, r3",
                           "X50 ,C2",
                           "X50 RND=5",
                           "RNDM=5",
                           "X5 CHF=2",
                           "CHR=R1",
                           "ANG=30",
                           "X9 ang 0",
                           "N5 TRANS X10",
                           "ATRANS Z0",
                           "ROT RPL=30",
                           "ROT Z30",
                           "SCALE X2",
                           "MIRROR X0",
                           "G51.1 X0",
                           "MCALL CYCLE81(50,0,2,-10)",
                           "MCALL DRILL",
                           "N5 POCKET_A P3",
                           "MODIN O100",
                           "G22 N=1001",
                           "G25 N10.20",
                           "G14 N1=10 N2=20",
                           "POCKET4(50,0,2,-10,20,0,0,3,0,0,600)",
                           "CYCLE82 (50, 0, 2, -10)",
                           "EXTCALL \"PART2\"",
                           "N20 L100 P3",
                           "M198 P5",
                           "X5 M99",
                           "G79",
                           "G1 RP=30 AP=45",
                           "RP=30 AP=0",
                           "G3 X3 I5 J0 TURN=4",
                           "G91.1 G3 Z-9 I5 K2",
                           "CIP X40 Y0 I1=30 J1=10",
                           "X1=5",
                           "BSPLINE",
                           "GOTOF END",
                           "G331 Z-10 K1.25",
                           "G5.2 X1 Y1 P1",
                           "G5.1 X2 I2 J-8",
                           "G2.4 X5 I1 J0",
                           "G13 H360",
                           "G31 Z-9",
                           "G100 T2 X5",
                           "W-5",
                           "C=DC(90)",
                           "G154 P4"}) {
    EXPECT_EQ(Read(std::string("G0 X3 Z5\n") + line, toolpath), Status::Unsupported) << line;
  }
  EXPECT_NE(ReadFile(TempPath("log")).find("line 2 is refused: G98 G81"), std::string::npos);
  appsup_SetLogPath("");
  EXPECT_EQ(GCode_ReadFile(TempPath("none.nc"), {}, toolpath), Status::UnreadableProgram);
  // A failed read must leave no toolpath behind.
  EXPECT_FALSE(toolpath);
  // The program mixes a comment, feeds, arcs by centre and by radius, a change of plane and
  // incremental mode, so that damage can strike each of them.
  ExpectSurvivesDamage("S1200 M3\nG0 X1 Y2 Z3\nG1 Z-1.5 F200 (down)\nG2 X11 I6 J2\nG91 G18 G3 X-4 R2\nM5\n",
                       [&](InputFile &file) { return GCode_Read(file, {}, toolpath); });
}

}  // namespace
