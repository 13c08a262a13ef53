// The shipped posts and variants of them, against a machine that reads their programs.
#include <algorithm>

#include "ppg/Follower.h"
#include "ppg/MStr.h"
#include "ppg/PostKeys.h"
#include "ppg/posting.h"
#include "ppg/randomcl.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// Changes the first occurrence only, and leaves a text without the part as it is. The callers rely
// on that, as they try the same change on macros of different wording.
void Replace(std::string &text, const std::string &part, const std::string &by) {
  if (const std::size_t place = text.find(part); place != text.npos) text.replace(place, part.size(), by);
}

// Hands over the macros of a section that have text and passes over keys of other kinds, so
// `change` may use lines.back().
template <class Change>
void ChangeMacros(PostDefinition &definition, const char *section, Change &&change) {
  for (const PostKey &key : ppg_FindSection(section)->keys) {
    const PostBlockKey *block = std::get_if<PostBlockKey>(&key.kind);
    if (block && ppg_HasText(definition.*block->member)) change(definition.*block->member);
  }
}

// For a machine without absolute coordinates: every macro ends where the post takes the tool to be.
void MakeMacrosIncremental(PostDefinition &definition) {
  ChangeDefinition(definition, "TOOLCHANGE_Macro = G28 Z0 | T[TOOL_NUM] M06 | G29 G43 H[TOOL_NUM] Z0");
  definition.TOOLCHANGE_FirstMacro.elements = definition.TOOLCHANGE_Macro.elements;
  // A startup that goes home with G28 has to come back with G29 as well; one without G28 needs no
  // way back.
  if (ppg_Mentions(definition.STARTUP_ProgramCode, "G28")) array_Append("G29 Z0", definition.STARTUP_ProgramCode);
  ChangeMacros(definition, "CYCLES", [](PostLines &lines) {
    // Only macros with G98 are rewritten; the others stay as they are.
    if (!ppg_Mentions(lines, "G98")) return;
    Replace(lines.back(), "G90", "");
    Replace(lines.back(), "Z[NEXT_NONMDL_Z]", "Z[CYCL_DEPTH]");
    Replace(lines.back(), "Z[CYCL_Z-DEPTH]", "Z[CYCL_NEG_CLEAR+DEPTH]");
    // Goes on a line of its own behind the cycle, so the replacements above must come first: they
    // work on lines.back(), which is this line afterwards.
    array_Append("[RAPID] Z[NEXT_NONMDL_Z]", lines);
  });
}

// Works on the last line only, where the arc itself stands. A centre word that the line doesn't
// have is no matter.
void UseRadiusWords(PostLines &lines) {
  for (const char *word : {"[NEXT_I]", "[NEXT_J]", "[NEXT_K]"}) Replace(lines.back(), word, "");
  lines.back() += "[NEXT_R]";
}

// For a control that drills only where a line calls the cycle.
void CallHoles(PostLines &lines) {
  const std::string place = "X[NEXT_NONMDL_X] Y[NEXT_NONMDL_Y]";
  // Without exactly these words there is no place to move to a line of its own, and a G79 added
  // anyway would drill where none is asked for.
  if (!MStr_Holds(lines.back(), place)) return;
  Replace(lines.back(), place, "");
  array_Append("G79[DELIMITER]" + place, lines);
}

// `settings` are pairs for ChangeDefinition, parted by "; ". The flags stand for rewritten macros
// or another behaviour of the machine, and Varied puts them into effect.
struct Variant {
  const char *name, *settings;
  bool onlyIncrements = false, holesEndAtApproach = false, callsHoles = false;
};

void PrintTo(const Variant &variant, std::ostream *out) { *out << variant.name; }

// AsShipped must stay first, as another test takes kVariants[0]. Its empty settings split into no
// pieces, so nothing is changed. In Dressed, ";; " is split at its second semicolon, which leaves
// one semicolon as the end block character. The scale of the table that turns the other way is
// -180/pi, from radians to degrees with the sense reversed.
constexpr Variant kVariants[] = {
    {"AsShipped", ""},
    {"Incremental", "GENERAL_Mode = 1"},
    {"OnlyIncrements", "GENERAL_Mode = 1", true},
    {"HolesEndAtApproach", "", false, true},
    {"CallsHoles", "", false, false, true},
    {"IncrementalAfterEachCycle", "GENERAL_Mode = 1; CYCLES_CycleOffCode = G80 G91; CYCLES_Optimize = 0"},
    {"NotModal", "GENERAL_ModalGCode = 0; GENERAL_ModalXYZ = 0; GENERAL_ModalFeedrate = 0; GENERAL_ModalSpindle = 0"},
    {"ModalAbsoluteCentres", "CIRCLE_Modal = 1; CIRCLE_ArcCenterCoordinate = 0; FEEDRATE_OutputPlace = 0"},
    {"RadiusWords", "CIRCLE_Format = 2"},
    {"LimitedArcs", "CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 30; CIRCLE_Modal = 1"},
    {"HalfTurns", "CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 180"},
    {"TableTurnsTheOtherWay", "GENERALMOTION_ScaleFactor = -57.295779513082"},
    {"IncrementalLimitedRadius",
     "GENERAL_Mode = 1; CIRCLE_Format = 2; CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 120; GENERAL_ModalXYZ = 0"},
    {"Dressed",
     "GENERAL_UseSequencNo = 1; GENERAL_EndBlockCharacter = ;; GENERAL_Delimiter = 0; GENERAL_OutputPlusSign = 1; "
     "MOTION_ShowMotionTrailingZeros = 1; GENERAL_XYZShowLeadingZeros = 1; TOOLCHANGE_Use2DigitFormat = 1"},
};

Machinery Varied(const char *post, const Variant &variant) {
  Owned<PostDefinition> definition = ShippedPost(post);
  // The settings go first, because the format of circles is looked up further down, and it may
  // have come from one of them.
  for (const std::string &setting : Split(variant.settings, "; ")) ChangeDefinition(*definition, setting);
  if (variant.onlyIncrements) MakeMacrosIncremental(*definition);
  if (variant.holesEndAtApproach)
    ChangeMacros(*definition, "CYCLES", [](PostLines &lines) { Replace(lines.back(), "G98", "G99"); });
  if (variant.callsHoles) ChangeMacros(*definition, "CYCLES", CallHoles);
  // Goes by the definition and not by a flag, so whichever variant sets this format gets matching
  // macros for arcs and helices.
  if (definition->CIRCLE_Format == kRadiusOnly) {
    for (const char *section : {"CIRCLE", "HELIXSPIRAL"}) ChangeMacros(*definition, section, UseRadiusWords);
  }
  Machinery setup(std::move(definition), variant.onlyIncrements);
  // The definition and the machine must agree on this: G79 lines drill only on a machine that
  // takes the cycle line as a mere definition.
  setup.machine.callsHoles = variant.callsHoles;
  return setup;
}

class PostVariant : public testing::TestWithParam<Variant> {};

// One Random runs through all posts, so the posts get different programs. The setup is made once
// for a post and serves the example plate and every random program.
void ExpectMovesTheTool(const Variant &variant) {
  Random random;
  for (const char *post : kShippedPosts) {
    const Machinery setup = Varied(post, variant);
    ASSERT_TRUE(CutsAsAsked(setup, ReadFile(SourcePath("examples/plate.cls")))) << ' ' << post;
    for (int trial = 0; trial < Trials(300); ++trial)
      ASSERT_TRUE(CutsAsAsked(setup, RandomClProgram(random))) << ' ' << post;
  }
}

TEST_P(PostVariant, MovesTheToolAsTheClProgramDoes) { ExpectMovesTheTool(GetParam()); }

// For machines whose axes point the other way
TEST(MirroringPosts, MoveTheToolAsTheClProgramDoes) {
  // Mirroring one axis reverses the sense of every arc, while mirroring both is half a turn and
  // keeps it. So the single mirrors and the double one test different things.
  constexpr Variant kMirrors[] = {
      {"X", "MOTION_ScaleFactorX = -1"},
      {"Y", "MOTION_ScaleFactorY = -1; CIRCLE_Format = 2; CIRCLE_ClockwiseArcCode = G2"},
      {"Both", "MOTION_ScaleFactorX = -1; MOTION_ScaleFactorY = -1; CIRCLE_LimitArcs = 1; GENERAL_Mode = 1"},
  };
  for (const Variant &mirror : kMirrors) ExpectMovesTheTool(mirror);
}

void ExpectTurnsThePartUnderTheTool(const Machinery &setup) {
  Random random;
  for (int trial = 0; trial < Trials(100); ++trial) {
    // The same centre must go to the program and to the check, or the two would turn the part
    // about different points.
    const Vec3 centre = random.Point(30);
    ASSERT_TRUE(TurnsAsAsked(setup, RandomRotaryClProgram(random, centre), centre));
  }
}

TEST_P(PostVariant, TurnsThePartUnderTheTool) {
  ExpectTurnsThePartUnderTheTool(Varied("IsoMillRotary-mm", GetParam()));
}

TEST(ShippedPosts, EndCompensationBeforeTheyGoHome) {
  // The CL text never switches the compensation off, so it is still on at the second LOADTL and
  // again at the end of the program. RunNc throws where a real machine would stop, which makes the
  // absence of an exception the whole check.
  const std::string cut = "FEDRAT/100\nGOTO/0,0,0\nCUTCOM/LEFT\nGOTO/9,0,0\n";
  for (const char *post : kShippedPosts) {
    const Machinery setup = Varied(post, kVariants[0]);
    EXPECT_NO_THROW(RunNc(Post(*setup.definition, "LOADTL/1\n" + cut + "LOADTL/2\n" + cut).nc, setup.machine)) << post;
  }
}

// Written for other controls, without a look at the shipped ones; they have no word for boring.
TEST(OwnPosts, MoveTheToolAsTheClProgramDoes) {
  Random random;
  for (const char *post : kOwnPosts) {
    const OwnPost setup(post);
    ASSERT_TRUE(CutsAsAsked(setup, ReadFile(SourcePath("examples/plate.cls")))) << ' ' << post;
    for (int trial = 0; trial < Trials(300);) {
      const std::string cl = RandomClProgram(random);
      // A skipped program doesn't count as a trial, so each post still gets its full number of
      // them.
      if (MStr_Holds(cl, "BORE")) continue;
      ++trial;
      ASSERT_TRUE(CutsAsAsked(setup, cl)) << ' ' << post;
    }
  }
}

TEST(OwnPosts, TurnThePartUnderTheTool) {
  OwnPost setup("a-axis");
  ExpectTurnsThePartUnderTheTool(setup);
  // The same setup goes through a second round, now with commas, so the order of these calls
  // matters.
  setup.UseDecimalComma();
  ExpectTurnsThePartUnderTheTool(setup);
}

// Stops between the change and the way down, and perhaps a start of the spindle anywhere behind them.
void AddHandwork(std::vector<std::string> &lines, Random &random, bool clockwise) {
  const auto add = [&](int place, std::vector<std::string> choices) {
    lines.insert(lines.begin() + place, choices[random.Int(0, std::ssize(choices) - 1)]);
  };
  const auto placeOf = [&](const char *part) {
    const auto holds = [&](const std::string &line) { return MStr_Holds(line, part); };
    // Gives the number of lines when none holds the part.
    return static_cast<int>(std::ranges::find_if(lines, holds) - lines.begin());
  };
  int place = placeOf("T[TOOL_NUM][");
  for (int stops = random.Int(0, 2); stops > 0; --stops) {
    place = random.Int(place + 1, placeOf("[NEXT_Z]"));
    add(place, {"M0", "m00 (M3 S[SPINDLE_SPD])", "N10M01", "M05", "G37 Z0", "g31.1 Z0", "G38.2 Z0"});
  }
  if (random.Chance()) return;
  // The upper limit is the number of lines, which puts the text behind the last one.
  place = random.Int(place + 1, std::ssize(lines));
  add(place, {"S[SPINDLE_SPD]", "[SPINDLE_BLK]", "(S[SPINDLE_SPD] m0)"});
  // The direction lands just before or just after the speed. A typed "m3" is right only for a
  // clockwise program; otherwise the variable has to stay.
  add(place + random.Int(0, 1), {"[SPINDLE_ARC]", clockwise ? "m3" : "[SPINDLE_ARC]"});
}

// What someone types into a post for his own machine: a code in place of its variable, with or without a leading zero,
// and the speed into the tool change.
void FitToMachine(PostDefinition &d, Random &random, bool clockwise) {
  // The unchanged text is among the choices, so many posts come out only partly altered.
  const auto change = [&](std::string &text, const char *part, std::vector<const char *> choices) {
    Replace(text, part, choices[random.Int(0, std::ssize(choices) - 1)]);
  };
  change(d.MOTION_RapidMotionCode, "G00", {"G00", "G0"});
  change(d.MOTION_RapidBlock[0], "[G_CODE]", {"[G_CODE]", "[RAPID]", "G00", "G0", "g0"});
  change(d.MOTION_LinearBlock, "[G_CODE]", {"[G_CODE]", "[LINEAR]", "G01", "g1"});
  for (PostLines *macro : {&d.TOOLCHANGE_FirstMacro, &d.TOOLCHANGE_Macro}) {
    for (std::string &line : *macro) {
      change(line, "M06", {"M06", "M6 S[SPINDLE_SPD]", "M06 S[SPINDLE_SPD] [SPINDLE_ARC]", "M06 [SPINDLE_BLK]"});
      change(line, "[NEXT_Z]", {"[NEXT_Z]", "[NEXT_Z] S[SPINDLE_SPD]"});
    }
    // Comes after the loop, since that may have put a spindle start beside the M06 already.
    // Handwork is only for macros that still have none.
    if (!ppg_Mentions(*macro, "[SPINDLE_ARC]") && !ppg_Mentions(*macro, "[SPINDLE_BLK]"))
      AddHandwork(macro->elements, random, clockwise);
    // A tool, a speed and a start inside a comment, which must not pass for the real ones.
    if (random.Chance()) macro->elements.insert(macro->elements.begin(), "(T[TOOL_NUM] S[SPINDLE_SPD] M03)");
  }
}

TEST(FittedPosts, MoveTheToolAsTheClProgramDoes) {
  Random random;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    Owned<PostDefinition> definition = ShippedPost(kShippedPosts[trial % std::size(kShippedPosts)]);
    const std::string cl = RandomClProgram(random);
    // The CL program is made first because the fitting depends on it: one CCLW anywhere in it
    // rules out a typed clockwise start.
    FitToMachine(*definition, random, !MStr_Holds(cl, "CCLW"));
    ASSERT_TRUE(CutsAsAsked(Machinery(std::move(definition)), cl));
  }
}

// Each variant becomes a test named after it, so the names must differ and hold nothing that
// googletest refuses in a name, such as a space.
INSTANTIATE_TEST_SUITE_P(Shipped, PostVariant, testing::ValuesIn(kVariants),
                         [](const auto &test) { return test.param.name; });

}  // namespace
