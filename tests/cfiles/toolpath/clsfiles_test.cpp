// CL text in both directions, the desktop mill's commands and the binary form.
#include <gmock/gmock.h>

#include <sstream>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "cfiles/toolpath/files/clsarchive.h"
#include "cfiles/toolpath/files/clsmill.h"
#include "cfiles/toolpath/files/clsread.h"
#include "cfiles/toolpath/tracer.h"
#include "support/damage.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using testing::HasSubstr;

// Serves the writers, the binary form and the damage tests. It strings many kinds of record
// together and makes no sensible job.
constexpr const char *kEveryKind =
    "MODE/UNIT,4 PPRINT/hello MOTION/START RAPID FEDRAT/MMPM,5 1,2,3 CIRCLE/1,1,3,0,0,1,1 1,0,3 PAINT/COLOR,4 DRILL "
    "4,5,6 "
    "CYCLE/OFF CUT ROTATE/TABLE,BAXIS,ABSOL,90,CCLW 1,2,3,0,1,0 HELIX/1,2 SPIRAL/3,4 HPARMS/1,2,3,0,0,1,4 "
    "SPARMS/1,2,3,0,0,-1,5";

TEST(AptText, Lines) {
  // A feed is written when it changes and again after RAPID, even with no point behind it. The
  // point 1.0000001,0,0 is dropped as a repeat of 1,0,0, but a new tool axis at the same place is
  // written. ZLEVEL and the OPERATION comment leave no line.
  const std::pair<const char *, const char *> cases[] = {
      {"CUT 1,0,0 CUT 2,0,0 RAPID 3,0,0 CUT", "FEDRAT/MMPM,400 GOTO/1,0,0 GOTO/2,0,0 RAPID GOTO/3,0,0 FEDRAT/MMPM,400"},
      {"1,0,0 F5 1.0000001,0,0 1,0,0,0,0,1 1,0,0", "GOTO/1,0,0 FEDRAT/5 GOTO/1,0,0,0,0,1 GOTO/1,0,0"},
      {"MOTION/START PPRINT/OPERATION:x ZLEVEL DWELL/2", "SPINDL/RPM,9000,CLW DWELL/2"},
      {"ROTATE/TABLE,CAXIS,INCR,45,CLW GOTO5AX/1,2,3,4,CLW,5,CCLW",
       "ROTABL/CAXIS,INC,45,CLW GOTO5AX/1,2,3,4,CLW,5,CCLW"}};
  for (const auto &[outline, text] : cases) EXPECT_EQ(Terse(TextOf(*ToolpathOf(outline))), text);
}

TEST(AptText, AHelixIsItsRecordsOrItsPointsButNeverItsChords) {
  const Owned<ClsToolpath> helix =
      ToolpathOf("1,0,0 HELIX/START HELIX/1,2 HPARMS/0,0,0,0,0,1,1 0,1,-1 -1,0,-2 HELIX/END -1,0,-2");
  // By default the points stand for the helix. The point after HELIX/END repeats the last one and
  // is not written twice.
  EXPECT_EQ(Terse(TextOf(*helix)), "GOTO/1,0,0 GOTO/0,1,-1 GOTO/-1,0,-2");
  // With its records written, the helix needs only its end: the point 0,1,-1 on the way must go,
  // or the machine would make the move twice.
  EXPECT_EQ(Terse(TextOf(*helix, {.helixRecords = true})), "GOTO/1,0,0 HELIX/1,2 HPARMS/0,0,0,0,0,1,1 GOTO/-1,0,-2");
  // Here an arc, and no helix record, stands between HELIX/START and HELIX/END. It must come out
  // as a row of points, not just as its two ends.
  const Deeds stroked = TraceText(TextOf(*ToolpathOf("10,0,0 HELIX/START CIRCLE/0,0,0,0,0,1,10 0,10,0 HELIX/END")));
  EXPECT_EQ(stroked.size(), 19u);
}

TEST(AptText, Cycles) {
  const std::tuple<int, int, int, const char *> cases[] = {
      {100, 1, 0, "DRILL,1,IPM,8,CLEAR,4,DWELL,6"},
      {100, 2, 0, "DRILL,DEEP,1,IPM,8,CLEAR,4,INCR,5,DWELL,6"},
      {100, 3, 0, "DRILL,CSINK,90,1,IPM,8,CLEAR,4,DWELL,6"},
      {100, 4, 0, "DRILL,BRKCHP,1,IPM,8,CLEAR,4,INCR,5,DWELL,6"},
      {110, 10, 15, "TAP,UD2,LEFT,1,TPI,2,CLEAR,4,DWELL,6"},
      {120, 5, 0, "BORE,DRAG,1,IPM,8,CLEAR,4,DWELL,6"},
      {120, 6, 0, "BORE,NODRAG,1,IPM,8,CLEAR,4,DWELL,6,ORIENT,7"},
      {130, 16, 0, "BORE,BACK,UD1,1,IPM,8,CLEAR,4,DWELL,6,ORIENT,7"}};
  for (const auto &[type, subType, variant, text] : cases) {
    // The numbers 1 to 7 fill the fields in order, so each digit in the text tells which field it
    // came from. The 8 is the feed after IPM and the 90 the angle after CSINK. The 3 turns up in
    // none of these texts, and the tap writes its 2 after TPI instead of a feed.
    const ClsCycle cycle{ClsCycleType{type}, ClsCycleSubType{subType}, ClsTapVariant{variant}, 1, 2, 3, 4, 5, 6, 7};
    EXPECT_EQ(Terse(cls_AptCycleText(cycle, 8, 90) + "\n"), text);
  }
}

TEST(AptText, ATapTurnsAsItsHandSays) {
  using enum ClsCycleSubType;
  // The hand decides the direction and the speed gives only its size: -500 still turns a
  // right-hand tap CLW.
  for (const auto &[hand, speed, line] : {std::tuple{LeftHand, 500., "SPINDL/RPM,500,CCLW"},
                                          {LeftHand, -500., "SPINDL/RPM,500,CCLW"},
                                          {RightHand, -500., "SPINDL/RPM,500,CLW"}}) {
    const Owned<ClsToolpath> toolpath = ToolpathOf("MOTION/START 0,0,9");
    // The cycle comes after MOTION/START and a point, yet the direction is expected in the very
    // first line. The writer has to look ahead to the tap.
    cls_AddCycle({.type = ClsCycleType::Tap, .subType = hand}, *toolpath);
    EXPECT_THAT(TextOf(*toolpath, {.feeds = ClsFeeds{.spindleSpeed = speed}}), testing::StartsWith(line));
  }
}

TEST(AptText, ACommentCannotSmuggleInAMove) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("");
  // Written as it stands, the line break would put GOTO/0,0,-50 on a line of its own, and a reader
  // would take it for a plunge.
  cls_AddKeyword("PPRINT", "worn\r\nGOTO/0,0,-50", *toolpath);
  EXPECT_TRUE(TraceText(TextOf(*toolpath)).empty());
}

TEST(Writers, FailRatherThanWriteAWrongProgram) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(kEveryKind);
  OutputFile unused;
  // Without feeds the text can't be written. The refusal must come before the first byte, as the
  // next check shows.
  EXPECT_EQ(cls_WriteAptRecords({}, *toolpath, unused), Status::NullReference);
  EXPECT_EQ(unused.Bytes(), "");

  const auto apt = [&](OutputFile &&file) { return cls_WriteAptRecords({.feeds = kTracedFeeds}, *toolpath, file); };
  const auto mill = [&](OutputFile &&file) {
    // A new state for each call, so that a failed write can't influence the next one.
    DesktopMillState state;
    return cls_WriteMillRecords({}, *toolpath, state, file);
  };
  // The binary form is longer than 600 bytes, since its header alone takes 436, so the file fills
  // up in the middle of the records.
  OutputFile full(600);
  EXPECT_EQ(cls_WriteToolpath(*toolpath, full), Status::WriteFailed);
  EXPECT_EQ(apt(OutputFile(100)), Status::WriteFailed);
  EXPECT_EQ(mill(OutputFile(100)), Status::WriteFailed);
  // Changes the toolpath that both lambdas share, so it has to follow the checks that expect
  // WriteFailed.
  cls_AddGoto({0, NAN, 0}, *toolpath);
  EXPECT_EQ(apt(OutputFile()), Status::NoValidData);
  EXPECT_EQ(mill(OutputFile()), Status::NoValidData);
}

TEST(ClReader, Lines) {
  // An empty field keeps its last value: after 1,2,3 the line GOTO/,,4 gives 1,2,4. An unreadable
  // field counts as 0, hence 1,2,0. Lines with too few or too many fields are dropped, and their
  // numbers are not remembered, or GOTO/,,x would start from 9,9. After 1023 dollar signs RAPID is
  // still part of the comment.
  const std::pair<std::string, const char *> cases[] = {
      {"GOTO/1,2\nGOTO/1, 2,3\r\nGOTO/,,4\nGOTO/9,9,\nGOTO/9,9,9,1\nGOTO/,,x", "1,2,3 1,2,4 1,2,0"},
      {"FEDRAT/MMPM,250\nFEDRAT/300,IPM\nFEDRAT/IPM\nFEDRAT/0.0", "F250 F300 F0"},
      {"PAINT/COLOR,186\nPAINT/SPEED,10\nLOAD/TOOL,1,ADJUST,2\nUNITS/INCHES\nUNITS/MM\nEND-OF-PATH\nFINI",
       "PAINT/COLOR,186 LOADTL/1,ADJUST,2 MODE/UNIT,1 MODE/UNIT,4"},
      {"HELIX/1,2\nHELIX/,3\nHELIX/1,2,3\nDWELL\nDWELL/2\nCIRCLE/1,2,3,0,0,1", "HELIX/1,2 HELIX/1,3 DWELL/2"},
      {std::string(1023, '$') + "RAPID", ""}};
  for (const auto &[text, outline] : cases) EXPECT_EQ(Outline(*ReadText(text)), outline);
}

TEST(ClReader, CountsAndLogsTheMovesThatItDropsOrMisreads) {
  // In the first two rows each line is faulty: a letter l or O among the digits, a space before
  // the slash, small letters, a missing number. The third has a HELIX without HPARMS and one whose
  // axis is 0,0,0, but its spiral is sound. The last shows spaces, comments and empty fields that
  // must not be counted.
  const std::pair<std::string, int> cases[] = {
      {"GOTO/10,0,l0\nGOTO/1O,0,0\nGOTO/1,2\nGOTO / 0,0,20\ngoto/1,2,3\nGOTO5AX/1,2,3,x,CLW,5,CLW", 6},
      {"CIRCLE/0,0,0,0,0,1\nCIRCLE/0,0,0,0,0,1,r\nHELIX/1,z\nFEDRAT/MMPM,l00\nFEDRAT/l00\nFEDRAT/1OO", 6},
      {"GOTO/5,0,0\nHELIX/1,2\nGOTO/5,0,-2\nHELIX/1,2\nHPARMS/0,0,0,0,0,0,5\nGOTO/5,0,-4\nSPIRAL/1,1\n"
       "SPARMS/0,0,-4,0,0,1,6\nGOTO/6,0,-4",
       2},
      {"RAPID \nGOTO/ 1 ,2,3 $$ up, then over\nGOTO/,,4\nFEDRAT/5,IPM\nHELIX/START\nPPRINT/GOTO x\n$$ GOTO/1\nFINI",
       0}};
  appsup_SetLogPath(TempPath("log"));
  for (const auto &[text, expected] : cases) {
    InputFile file(text);
    Owned<ClsToolpath> toolpath;
    // Starts at -1 so that a reader that never sets the count fails even where 0 is expected.
    int faultyLines = -1;
    ASSERT_OK(cls_ReadClText(file, toolpath, faultyLines));
    EXPECT_EQ(faultyLines, expected) << text;
  }
  EXPECT_THAT(ReadFile(TempPath("log")), HasSubstr("line 4 is dropped or misread: GOTO / 0,0,20"));
  appsup_SetLogPath("");
}

TEST(ClReader, TextOfOtherSystemsKeepsItsWayOrIsRefused) {
  // Must exist before the text is read, as it collects the remarks made from then on.
  RemarkCollector heard;
  EXPECT_EQ(
      Outline(*ReadText("GOTO/1,$\n2,$ $$ up\r\n3\nPPRINT/5$\nGOTO/4,5,6 $$ not $\nopstop\nSTOP $$ TURN THE CLAMP")),
      "1,2,3 PPRINT/5$ 4,5,6");
  EXPECT_EQ(remarks_Text(heard.remarks),
            "The toolpath leaves out stops of the program: 2. Lines:\n6: opstop\n7: STOP $$ TURN THE CLAMP");
  // These statements move by a distance or along geometry, so the reader can't tell where the tool
  // ends up.
  for (const std::string line : {"GODLTA/0,0,25", "TLON,GOFWD/(CIRCLE/0,0,5),ON,(LINE/1,2,3,4)", "GOHOME", "gofwd / L1",
                                 "INDIRV/1,0,0", "TLLFT,GOLFT/L1,PAST,$"}) {
    heard.remarks.clear();
    InputFile file("GOTO/0,$\n0,0\n" + line + "\nRAPID\nGOTO/9,9,9");
    Owned<ClsToolpath> toolpath;
    int faultyLines = 0;
    // Unlike a misread line, which is counted and dropped, such a statement refuses the whole
    // program.
    EXPECT_EQ(cls_ReadClText(file, toolpath, faultyLines), Status::Unsupported) << line;
    EXPECT_THAT(remarks_Text(heard.remarks),
                HasSubstr("Line 3 of the program can't be followed: " + line.substr(0, 5)));
  }
}

TEST(ClReader, FillsTheHeaderInAnyLocale) {
  // Holds for the whole test, so numbers are both read and written while the locale has a decimal
  // comma.
  const CommaLocale comma;
  const Owned<ClsToolpath> read = ReadText(
      "TOOL\n\n PATH/Rough,TOOL,Mill6\nTLDATA/MILL,6.5,1,20\nMSYS/1,2,3,0,1,0,0,0,1\nFEDRAT/IPM,1\nFEDRAT/2.5");
  EXPECT_EQ(read->name + " " + read->toolName, "Rough Mill6");
  // TLDATA gives the diameter: 6.5 makes a radius of 3.25.
  EXPECT_EQ(read->toolRadius, 3.25);
  // MSYS names the origin and two axes. The third is their cross product: Y cross Z gives X.
  EXPECT_EQ(read->msys, (CoordFrame{{1, 2, 3}, {kAxisY, kAxisZ, kAxisX}}));
  EXPECT_EQ(TextOf(*read), "FEDRAT/IPM,1.000000\nFEDRAT/IPM,2.500000\n");
}

// Each # becomes a length in thousandths of an inch, which six decimals hold in either unit.
std::string WithLengths(std::string text, bool metric, Random random) {
  // The generator is passed by value, so two calls with the same one draw the same lengths. A draw
  // of 1234 becomes 1.234 inches or 31.3436 millimetres.
  for (std::size_t at; (at = text.find('#')) != std::string::npos;) {
    text.replace(at, 1, text_Fixed(random.Int(1, 9999) * (metric ? 0.0254 : 0.001)));
  }
  return text;
}

TEST(ClReader, TextInTheOtherUnitMakesTheSamePart) {
  // Plain numbers stand where no length is meant, such as angles, dwells and tool axes, and must
  // come through unchanged. So must the words "5,mm," in the comment.
  const std::string text =
      "MSYS/#,#,#,0,1,0,0,0,1\nTLDATA/MILL,#,#,#,0,118\nSTKBOX/#,#,#,#,#,#\nTLCHPT/#,#,#\nROTCTR/#,#,#\n"
      "CUTTER/#,#,#,#,10,20,#\nLOADTL/3,LENGTH,#,ADJUST,13\nPPRINT/5,mm,\nFEDRAT/#\nGOTO/#,#,#\nGOTO/#,#,#,0,0,1\n"
      "CIRCLE/#,#,#,0,0,1,#\nFEDRAT/IPM,20\nGOTO5AX/#,#,#,4,CLW,5,CCLW\nCYCLE/DRILL,DEEP,#,IPM,#,CLEAR,#,INCR,#\n"
      "GOTO/#,#,#\nCYCLE/DRILL,CSINK,90,#,MMPM,120,CLEAR,#,DWELL,2\nCYCLE/BORE,NODRAG,#,IPM,#,CLEAR,#,ORIENT,90\n"
      "CYCLE/TAP,RIGHT,#,TPI,#,CLEAR,#\nDWELL/3\nHELIX/#,#";
  Random random;
  // This is the unit that the reader is asked for; the inner loop varies the unit of the text.
  for (const bool metric : {false, true}) {
    Owned<ClsToolpath> read[2];
    for (const bool textIsMetric : {false, true}) {
      const std::string unit = textIsMetric ? "UNITS/MM" : "UNITS/INCHES";
      // One of the two texts has a comment behind its unit, which must not hide the unit.
      InputFile file(unit + (textIsMetric == metric ? "\n" : " $$ ours\n") + WithLengths(text, textIsMetric, random));
      int faultyLines = 0;
      ASSERT_OK(cls_ReadClText(file, read[textIsMetric], faultyLines, {.metric = metric}));
    }
    EXPECT_EQ(TextOf(*read[false]), TextOf(*read[true]));
    // The text that was converted has to announce the unit it now has, not the one it came in.
    EXPECT_THAT(TextOf(*read[!metric]), HasSubstr(metric ? "MODE/UNIT,4" : "MODE/UNIT,1"));
    // The posted text shows neither the frame nor the tool radius, so both are compared here.
    EXPECT_TRUE(IsNear(read[false]->msys.origin, read[true]->msys.origin, 1e-9));
    EXPECT_NEAR(read[false]->toolRadius, read[true]->toolRadius, 1e-9);
  }
}

// The records of a helix or spiral, and the way round its axis that they mean.
struct RandomWinding {
  // Members are initialised in the order of their declaration, whatever the order here. Keep the
  // two alike, or the draws change places.
  explicit RandomWinding(Random &random)
      : isHelix(random.Chance()),
        sense(random.Chance() ? 1 : -1),
        turns(random.Chance() ? random.Int(1, 4) : random.Real(0.3, 3.8)),
        lead(random.Real(0.5, 3)),
        radius(random.Real(2, 20)),
        startAngle(random.Real(0, kTwoPi)),
        centre(random.Point(50)) {}

  // A helix keeps its radius and sinks by the lead in each turn; a spiral stays level and widens
  // by it. With radius 5 and lead 2, a spiral is at radius 8 after 1.5 turns.
  Vec3 PointAt(double turn) const {
    const double angle = startAngle + sense * kTwoPi * turn, wide = radius + (isHelix ? 0 : lead * turn);
    return centre + Vec3{wide * std::cos(angle), wide * std::sin(angle), isHelix ? -lead * turn : 0};
  }
  // The second number of the first record is the whole depth or widening. The last number of the
  // parameters is the radius at the end, so for a spiral it is more than the radius at the start.
  // The sign of the axis gives the sense of rotation.
  std::string Text() const {
    const std::string word = isHelix ? "HELIX" : "SPIRAL", parameters = isHelix ? "HPARMS" : "SPARMS";
    const Vec3 start = PointAt(0), end = PointAt(turns);
    return text_Format("GOTO/%.6f,%.6f,%.6f\n", start.x, start.y, start.z) + word +
           text_Format("/%.6f,%.6f\n", lead, lead * turns) + parameters +
           text_Format("/%.6f,%.6f,%.6f,%.6f,%.6f,%.6f,%.6f\n", centre.x, centre.y, centre.z, 0., 0., sense,
                       radius + (isHelix ? 0 : lead * turns)) +
           text_Format("GOTO/%.6f,%.6f,%.6f\n", end.x, end.y, end.z);
  }

  bool isHelix;
  double sense, turns, lead, radius, startAngle;
  Vec3 centre;
};

// So that the simulation, and a program without such records, go the way of the program that has them.
TEST(ClReader, AHelixOrSpiralGetsItsMoves) {
  // The tolerances are a global setting that other tests change too, so this one sets what it
  // needs.
  bs_SetUnitTolerances(true);
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const RandomWinding winding(random);
    const Owned<ClsToolpath> read = ReadText(winding.Text());
    // Asked for its records, the toolpath must give back the text it was read from. The moves put
    // in between may not show.
    EXPECT_EQ(TextOf(*read, {.helixRecords = true, .spiralRecords = true}), winding.Text());
    std::vector<Vec3> points;
    for (const ClsRecord &record : read->records) {
      if (record.IsPosition()) points.push_back(record.position());
    }
    ASSERT_GT(points.size(), 8 * winding.turns) << winding.Text();
    for (std::size_t i = 0; i < points.size(); ++i) {
      // The points must be spread evenly over the turns: of five points on two turns, the second
      // lies at half a turn. The other value is the turn halfway back to the previous point.
      const double turn = winding.turns * i / (points.size() - 1),
                   before = winding.turns * (i - 0.5) / (points.size() - 1);
      ASSERT_TRUE(IsNear(points[i], winding.PointAt(turn), 1e-4)) << winding.Text();
      if (i > 0) {
        // The middle of the chord may be 0.015 off the curve. At radius 20 that allows steps of
        // about 4.4 degrees.
        ASSERT_TRUE(IsNear(Midpoint(points[i - 1], points[i]), winding.PointAt(before), 0.015));
      }
    }
  }
}

// As old parts have them
TEST(AptText, AHelixWithoutMovesIsPostedAsItsRecords) {
  // The records are written though nobody asked for them. No points stand between the ends, and
  // without the records the text would plunge straight from 5,0,0 to 5,0,-2.
  EXPECT_EQ(Terse(TextOf(*ToolpathOf("5,0,0 HELIX/1,2 HPARMS/0,0,0,0,0,1,4 5,0,-2"))),
            "GOTO/5,0,0 HELIX/1,2 HPARMS/0,0,0,0,0,1,4 GOTO/5,0,-2");
}

// Whatever was read can be worked with.
Status Exercise(ClsToolpath &toolpath) {
  // Reversing comes first, so the writer and the bounding box work on rearranged records as well.
  // A failure is passed on as a status; the text itself is thrown away.
  cls_ReverseToolpath(toolpath);
  OutputFile file;
  QX_TRY(cls_WriteAptRecords({.feeds = kTracedFeeds}, toolpath, file));
  BoundingBox box;
  return cls_GetBoundingBox(toolpath, box);
}

TEST(ClReader, SurvivesDamage) {
  const std::string text = TextOf(*ToolpathOf(kEveryKind), {.feeds = kTracedFeeds, .helixRecords = true});
  // The lines in front add header statements and a ROTATE that lacks a comma, so that the damage
  // also falls on those.
  ExpectSurvivesDamage("TOOL\nP/a,TOOL,b\nROTATE/T,AAXIS,ABSOL 9,CLW\n" + text, [](InputFile &file) {
    Owned<ClsToolpath> toolpath;
    int faultyLines = 0;
    // Damaged text is no failure for the reader: it drops what it can't read and still returns a
    // toolpath.
    EXPECT_OK(cls_ReadClText(file, toolpath, faultyLines));
    return Exercise(*toolpath);
  });
}

// Each call starts with a new state, so the first feed is written again whatever an earlier call
// left behind.
std::string MillText(std::string_view outline, const DesktopMillSettings &settings = {.feeds = kTracedFeeds}) {
  OutputFile file;
  DesktopMillState state;
  EXPECT_OK(cls_WriteMillRecords(settings, *ToolpathOf(outline), state, file));
  return Terse(file.Bytes());
}

TEST(DesktopMill, MovesFeedsAndHoles) {
  // Places are rounded: 0.29 times 100 falls just short of 29 in binary and would be 28 if cut
  // off. Feeds lose their fraction, so 250.7 becomes 250 and isn't written a second time.
  EXPECT_EQ(MillText("F250.2 F250.7 0.29,0.57,1.15 RAPID TRANSFER 1.234,-0.5,2"),
            "V250;F250; Z29,57,115; V3000;F3000; Z123,-50,200;");
  // A bare DRILL uses 2 above and 5 below the point. The tool goes to z 200 at rapid, feeds to
  // -500 and comes back up before it crosses to the next hole.
  EXPECT_EQ(MillText("PLUNGE 0,0,9 DRILL 0,0,0 1,0,0 CYCLE/OFF 1,0,-1"),
            "V120;F120; Z0,0,900; V3000;F3000 Z0,0,200 V400;F400 Z0,0,-500 Z0,0,200 "
            "V3000;F3000 Z100,0,200 Z100,0,200 V400;F400 Z100,0,-500 Z100,0,200 V120;F120; Z100,0,-100;");
  // Settings without feeds leave out the V and F words altogether.
  EXPECT_EQ(MillText("DRILL 1,1,0", {}), "Z100,100,200 Z100,100,-500 Z100,100,200");
  // The axis points down, so the half circle from 10,0,0 runs clockwise and must pass through
  // 0,-10,0.
  EXPECT_THAT(MillText("10,0,0 CIRCLE/0,0,0,0,0,-1,10 -10,0,0"), HasSubstr("Z0,-1000,0;"));
}

// The same job twice, with a FEDRAT that names its unit or none.
TEST(DesktopMill, AnInchPartHasThePlacesAndFeedsOfOneInMillimetres) {
  Random random;
  const auto programOf = [](const std::string &outline, bool metric) {
    // For the inch part the feeds shrink by 25.4 and the steps per unit grow by it, so both
    // programs should end on the same steps.
    const double unit = metric ? 1 : kMillimetresPerInch;
    const ClsFeeds feeds{.plunge = 120 / unit, .engage = 110 / unit, .cut = 530 / unit, .transfer = 3000 / unit};
    bs_SetUnitTolerances(metric);
    return MillText(outline, {.stepsPerUnit = 100 * unit, .feeds = feeds});
  };
  for (int trial = Trials(100); trial > 0; --trial) {
    std::string metric, inch;
    const auto say = [&](const std::string &word) {
      metric += word + ' ';
      inch += word + ' ';
    };
    // For numbers in the part's own unit: the inch text gets the value divided by 25.4, while the
    // other function adds the same word to both.
    const auto sayLengths = [&](const char *format, int a, int b = 0) {
      metric += text_Format(format, 1. * a, 1. * b) + ' ';
      inch += text_Format(format, a / kMillimetresPerInch, b / kMillimetresPerInch) + ' ';
    };
    for (int move = 0; move < 20; ++move) {
      constexpr const char *kWords[] = {"CUT", "PLUNGE", "TRANSFER", "ENGAGE"};
      // Cases 0 and 1 name their unit and so read the same in both parts. Case 2 names none and
      // means the unit of the part. The last two draws choose a motion word.
      switch (random.Int(0, 4)) {
        case 0: say(text_Format("FEDRAT/MMPM,%d", random.Int(1, 900))); break;
        case 1: say(text_Format("FEDRAT/IPM,%f", random.Int(1, 900) / kMillimetresPerInch)); break;
        case 2: sayLengths("FEDRAT/%f", random.Int(1, 900)); break;
        default: say(kWords[random.Int(0, 3)]);
      }
      const bool drills = random.Chance(0.2);
      if (drills && random.Chance(0.5)) {
        say(text_Format("CYCLE/DRILL,0,MMPM,%d,CLEAR,0", random.Int(1, 900)));
      } else if (drills) {
        // In a cycle, IPM stands for the unit of the part, unlike after FEDRAT, so this feed is
        // converted.
        sayLengths("CYCLE/DRILL,0,IPM,%f,CLEAR,0", random.Int(1, 900));
      }
      sayLengths("%f,%f,0", random.Int(-50, 50), random.Int(-50, 50));
      if (drills) say("CYCLE/OFF");
    }
    EXPECT_EQ(programOf(inch, false), programOf(metric, true)) << metric;
  }
  // Puts the millimetre tolerances back, as the last call above may have left those for inches.
  bs_SetUnitTolerances(true);
}

TEST(DesktopMill, DrillsCyclesOfTextOrRefusesThem) {
  // The cycle's own numbers replace the default ones: 1 above, 3 below and a feed of 80.
  EXPECT_EQ(MillText("0,0,9 CYCLE/DRILL,CSINK,90,3,IPM,80,CLEAR,1,DWELL,0 0,0,0 CYCLE/OFF"),
            "V400;F400; Z0,0,900; V3000;F3000 Z0,0,100 V80;F80 Z0,0,-300 Z0,0,100");
  OutputFile file;
  DesktopMillState state;
  EXPECT_EQ(cls_WriteMillRecords({}, *ToolpathOf("CYCLE/DRILL,RAPTO,2,FEDTO,-9 0,0,0"), state, file),
            Status::Unsupported);
}

TEST(DesktopMill, TheFourthAxisTurnsTheShortWayThroughZero) {
  // The axis 0,0.6,0.8 leans by 36.9 degrees. Turned upright about the line through z 1, the point
  // at y 3, z 5 lies 5 from that line and lands at y 0, z 6. The last angle is -36.9 and not
  // 323.1.
  EXPECT_EQ(MillText("1,3,5,0,0.6,0.8 2,0,6,0,0,1 3,-3,5,0,-0.6,0.8", {.fourthAxis = ClsRotaryLine{{0, 0, 1}, kAxisX}}),
            "!ZE A36.9 !ZE X100 Y0 Z600; !ZE X100 Z600 A36.9; !ZE X200 Z600 A0.0; !ZE X300 Z600 A-36.9;");
}

// Also over several turns, and back.
TEST(DesktopMill, TheFourthAxisFollowsTheToolHoweverFarItWinds) {
  Random random;
  const Owned<ClsToolpath> toolpath = ToolpathOf("");
  std::string expected;
  double degrees = 0;
  for (int i = 0; i < 300; ++i) {
    // No step exceeds 150 degrees, so the shorter way round is never in doubt. The angle winds up
    // over the first half and unwinds over the second.
    degrees += random.Int(i < 150 ? -20 : -150, i < 150 ? 150 : 20);
    const double angle = degrees * kRadiansPerDegree;
    const Vec3 axis{0, std::sin(angle), std::cos(angle)};
    // The point lies on the tool axis, 10 from the centre, so after turning it is in the same
    // place each time and the angle alone changes.
    cls_AddGotoAxis(axis * 10, axis, *toolpath);
    expected += text_Format(" A%.1f;", degrees);
  }
  OutputFile file;
  DesktopMillState state;
  ASSERT_OK(cls_WriteMillRecords({.fourthAxis = ClsRotaryLine{{}, kAxisX}}, *toolpath, state, file));
  std::string angles;
  std::istringstream program(file.Bytes());
  for (std::string word; program >> word;) {
    // Takes the angles that end a statement. The turn written ahead of the first move has no
    // semicolon directly behind it and is left out.
    if (word.starts_with('A') && word.ends_with(';')) angles += " " + word;
  }
  EXPECT_EQ(angles, expected);
}

TEST(DesktopMill, SpindleCodesAndTableRotation) {
  OutputFile file;
  DesktopMillState state;
  // One state runs through all five calls, and four RC codes come out. They fit a count of 600s
  // above 3000, rounded up: 3001 and 3001.5 share code 1, 11400 gives 14 and -12000, its sign
  // ignored, gives 15.
  for (const double speed : {3000.0, 3001.0, 3001.5, 11400.0, -12000.0})
    ASSERT_OK(cls_WriteMillSpindle(speed, state, file));
  ASSERT_OK(
      cls_WriteTableRotation(*ToolpathOf("1,2,3 ROTATE/T,AAXIS,ABSOL,90,CLW ROTATE/T,BAXIS,INCR,5,CLW"), 100, file));
  EXPECT_EQ(Terse(file.Bytes()),
            "!RC0; !RC1; !RC14; !RC15; !ZM0; !ZEX100Y200; !ZE A-90.000; !ZEY0; !ZE B0.000; !ZEX0;");
}

std::string Saved(const ClsToolpath &toolpath) {
  OutputFile file;
  EXPECT_OK(cls_WriteToolpath(toolpath, file));
  return file.Bytes();
}

Owned<ClsToolpath> Opened(const std::string &bytes) {
  InputFile file(bytes);
  // Starts out null, so the check below can tell that a failed read left no half-built toolpath
  // behind.
  Owned<ClsToolpath> toolpath;
  const Status status = cls_ReadToolpath(file, toolpath);
  EXPECT_EQ(status, toolpath ? Status::Ok : Status::ReadFailed);
  return toolpath;
}

TEST(BinaryToolpath, HasItsLayoutAndComesBackWhole) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(kEveryKind);
  toolpath->name = "Op", toolpath->toolName = "Tool", toolpath->msys.origin = {1, 2, 3}, toolpath->tipAngle = 118;
  const std::string bytes = Saved(*toolpath);
  // The header takes 436 bytes. The rest adds up the records, so a field that grows or moves in
  // the file shows up here.
  EXPECT_EQ(bytes.size(), 436u + 18 * 4 + 3 * 161 + 16 + 3 * 24 + 3 * 64 + 48 + 64 + 4 + 40 + 48 + 2 * 16);
  // Offset 440 is the header and 4 bytes more, where the text of the first record begins. The
  // other offsets pin the two names and the remaining parts of that record.
  EXPECT_EQ(
      bytes.substr(8, 2) + bytes.substr(360, 4) + bytes.substr(440, 6) + bytes.substr(472, 4) + bytes.substr(504, 6),
      "OpToolUNIT,4MODEUNIT,4");

  const Owned<ClsToolpath> opened = Opened(bytes);
  EXPECT_TRUE(std::ranges::equal(opened->records, toolpath->records, cls_SameStatement)) << Outline(*opened);
  // Saving again must give the same bytes, which also covers header fields that the comparison of
  // the records leaves out.
  EXPECT_EQ(Saved(*opened), bytes);
  // Tries each shorter length, from nothing up to one byte less than the whole. None may pass for
  // a complete file.
  for (std::size_t size = 0; size < bytes.size(); ++size) ASSERT_FALSE(Opened(bytes.substr(0, size)));
}

TEST(BinaryToolpath, LogsWhatItLoses) {
  appsup_SetLogPath(TempPath("log"));
  const Owned<ClsToolpath> toolpath = ToolpathOf("MODE/UNIT,4 MOTION/START DWELL/1 PPRINT/" + std::string(120, 'x'));
  toolpath->name = "Pocket";
  // MOTION/START and DWELL/1 don't come back, and the comment is cut from 120 characters to 97.
  EXPECT_EQ(Outline(*Opened(Saved(*toolpath))), "MODE/UNIT,4 PPRINT/" + std::string(97, 'x'));
  // The log names the operation, so a user can tell which toolpath lost something.
  EXPECT_THAT(ReadFile(TempPath("log")), HasSubstr("Pocket"));
  appsup_SetLogPath("");
}

TEST(BinaryToolpath, SurvivesDamage) {
  // Unlike the text reader, this one may refuse a damaged file. What it does accept has to be fit
  // for reversing and writing.
  ExpectSurvivesDamage(Saved(*ToolpathOf(kEveryKind)), [](InputFile &file) {
    Owned<ClsToolpath> toolpath;
    QX_TRY(cls_ReadToolpath(file, toolpath));
    return Exercise(*toolpath);
  });
}

}  // namespace
