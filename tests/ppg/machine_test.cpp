// The shipped posts and variants of them, against a machine that reads their programs.
#include <cmath>
#include <stdexcept>

#include "ppg/NcMachine.h"
#include "ppg/PostKeys.h"
#include "ppg/posting.h"
#include "ppg/randomcl.h"
#include "support/check.h"
#include "support/files.h"

namespace {

void Replace(std::string &text, const std::string &part, const std::string &by) {
  if (const std::size_t place = text.find(part); place != text.npos) text.replace(place, part.size(), by);
}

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
  definition.CYCLES_Optimize = 0;
  if (ppg_Mentions(definition.STARTUP_ProgramCode, "G28")) array_Append("G29 Z0", definition.STARTUP_ProgramCode);
  ChangeMacros(definition, "CYCLES", [](PostLines &lines) {
    if (!ppg_Mentions(lines, "G98")) return;
    Replace(lines.back(), "G90", "");
    Replace(lines.back(), "Z[NEXT_NONMDL_Z]", "Z[CYCL_DEPTH]");
    Replace(lines.back(), "Z[CYCL_Z-DEPTH]", "Z[CYCL_NEG_CLEAR+DEPTH]");
    array_Append("[RAPID] Z[NEXT_NONMDL_Z]", lines);
  });
}

void UseRadiusWords(PostLines &lines) {
  for (const char *word : {"[NEXT_I]", "[NEXT_J]", "[NEXT_K]"}) Replace(lines.back(), word, "");
  lines.back() += "[NEXT_R]";
}

struct Variant {
  const char *name, *settings;
  bool onlyIncrements = false;
};

void PrintTo(const Variant &variant, std::ostream *out) { *out << variant.name; }

constexpr Variant kVariants[] = {
    {"AsShipped", ""},
    {"Incremental", "GENERAL_Mode = 1"},
    {"OnlyIncrements", "GENERAL_Mode = 1", true},
    {"IncrementalAfterEachCycle", "GENERAL_Mode = 1; CYCLES_CycleOffCode = G80 G91; CYCLES_Optimize = 0"},
    {"NotModal", "GENERAL_ModalGCode = 0; GENERAL_ModalXYZ = 0; GENERAL_ModalFeedrate = 0; GENERAL_ModalSpindle = 0"},
    {"ModalAbsoluteCentres", "CIRCLE_Modal = 1; CIRCLE_ArcCenterCoordinate = 0; FEEDRATE_OutputPlace = 0"},
    {"RadiusWords", "CIRCLE_Format = 2"},
    {"LimitedArcs", "CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 30; CIRCLE_Modal = 1"},
    {"HalfTurns", "CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 180"},
    {"IncrementalLimitedRadius",
     "GENERAL_Mode = 1; CIRCLE_Format = 2; CIRCLE_LimitArcs = 1; CIRCLE_LimitAngle = 120; GENERAL_ModalXYZ = 0"},
    {"Dressed",
     "GENERAL_UseSequencNo = 1; GENERAL_EndBlockCharacter = ;; GENERAL_Delimiter = 0; GENERAL_OutputPlusSign = 1; "
     "MOTION_ShowMotionTrailingZeros = 1; GENERAL_XYZShowLeadingZeros = 1; TOOLCHANGE_Use2DigitFormat = 1"},
};

struct Machinery {
  Owned<PostDefinition> definition;
  MachineOptions machine;
  double digit, feedDigit;

  Machinery(const char *post, const Variant &variant) : definition(ShippedPost(post)) {
    PostDefinition &d = *definition;
    for (const std::string &setting : Split(variant.settings, "; ")) ChangeDefinition(d, setting);
    if (variant.onlyIncrements) MakeMacrosIncremental(d);
    if (d.CIRCLE_Format == 2) ChangeMacros(d, "CIRCLE", UseRadiusWords);
    if (d.CIRCLE_Format == 2) ChangeMacros(d, "HELIXSPIRAL", UseRadiusWords);
    machine = {d.GENERAL_Units != 0, d.CIRCLE_ArcCenterCoordinate == 0, d.CIRCLE_Modal != 0, variant.onlyIncrements};
    digit = std::pow(0.1, d.MOTION_NumOfDecimalPlaces);
    feedDigit = std::pow(0.1, d.FEEDRATE_NumOfDecimalPlaces);
  }
};

// Follows the machine's motions along those that the CL program asks for; throws where they part.
class Follower {
 public:
  Follower(const Machinery &chosen, std::vector<Motion> made)
      : setup(chosen), digit(setup.digit), motions(std::move(made)) {
    std::erase_if(motions, [](const Motion &m) { return m.kind == Motion::Line && m.start == m.end; });
  }

  void Follow(const std::vector<Motion> &wanted) {
    for (const Motion &motion : wanted) {
      asked = &motion;
      motion.kind == Motion::Line ? Line() : motion.kind == Motion::Curve ? Curve() : Hole();
      SettleTie();
    }
    Check(next == motions.size(), "the machine goes on");
  }

 private:
  bool Same(const Vec3 &a, const Vec3 &b) const { return bs_PointsEqualTol(a, b, 0.5001 * digit); }
  bool NextIsLineTo(const Vec3 &point) const {
    return next < motions.size() && motions[next].kind == Motion::Line && Same(motions[next].end, point);
  }

  const Motion &Take(double feedSlack = 0.51) {
    Check(next < motions.size(), "the machine has stopped");
    const Motion &made = motions[next++];
    const MachineState &is = made.state, &should = asked->state;
    Check(std::abs(is.feed - should.feed) <= feedSlack * setup.feedDigit, "another feed");
    Check(is.spindle == should.spindle && is.coolant == should.coolant && is.tool == should.tool,
          "spindle, coolant or tool");
    at = made.end;
    return made;
  }

  // A move may come to nothing only where the tool is already there.
  bool IsThere(const Vec3 &point) const {
    const bool sameTool = next > 0 && (motions[next - 1].state.tool == asked->state.tool || setup.machine.startsAtZero);
    return sameTool && Same(at, point);
  }

  // A point halfway between two digits is reached on either.
  void SettleTie() {
    while (NextIsLineTo(asked->end) && Same(motions[next].start, asked->end)) at = motions[next++].end;
  }

  void Line() {
    if (IsThere(asked->end)) return;
    Check(NextIsLineTo(asked->end), "no straight move to there");
    Take();
  }

  void Curve() {
    if (!IsThere(asked->start) && NextIsLineTo(asked->start)) Take();
    Check(IsThere(asked->start), "the curve starts elsewhere");
    const double slack = 3 * digit / std::min(Radius(asked->start), Radius(asked->end));
    double angle = 0;
    while (angle < asked->sweep - slack || !Same(at, asked->end)) angle = Along(Take(), angle);
    Check(angle < asked->sweep + slack, "a turn too many");
  }

  double Radius(const Vec3 &point) const { return Length(Cross(point - asked->centre, asked->axis)); }

  // Gives the angle that the machine has reached on the curve. Ends, centre and radius are each rounded.
  double Along(const Motion &made, double angle) {
    constexpr int kSamples = 8;
    Check(made.kind != Motion::Hole, "a hole");
    for (int i = 1; i <= kSamples; ++i) {
      const double share = 1.0 * i / kSamples;
      const Vec3 point =
          made.kind == Motion::Line ? Lerp(made.start, made.end, share) : made.PointAt(made.sweep * share);
      const Vec3 a = Cross(asked->PointAt(angle) - asked->centre, asked->axis),
                 b = Cross(point - asked->centre, asked->axis);
      angle += std::atan2(Dot(Cross(a, b), asked->axis), Dot(a, b));
      const double steepness = 1 + Distance(asked->PointAt(angle + 1e-3), asked->PointAt(angle)) / 1e-3 / Radius(point);
      Check(Distance(point, asked->PointAt(angle)) < 1.25 * digit * steepness * made.doubt, "off the curve");
    }
    return angle;
  }

  void Hole() {
    if (next < motions.size() && !IsFinite(motions[next].start)) {
      const Motion &down = motions[next++];
      Check(down.end.z >= std::max(asked->feedFrom, asked->end.z + digit) - 2 * digit, "a new tool comes down too far");
    }
    const Motion &made = Take(5);  // a tap's feed is speed times a pitch of six decimals
    Check(made.kind == Motion::Hole && made.cycle == asked->cycle, "another cycle");
    Check(Same(InXY(made.end), InXY(asked->end)), "a hole elsewhere");
    for (const auto value : {&Motion::feedFrom, &Motion::bottom, &Motion::q, &Motion::dwell}) {
      Check(std::abs(made.*value - asked->*value) <= 1.001 * digit, "height, peck, shift or dwell");
    }
    at.z = made.start.z;
    if (setup.machine.startsAtZero && !Same(at, asked->end) && NextIsLineTo(asked->end)) at = motions[next++].end;
  }

  void Check(bool holds, const char *what) const {
    if (holds) return;
    const std::string last = next > 0 ? motions[next - 1].source : "the start";
    throw std::runtime_error(what + (" at " + asked->source + ", at or after " + last));
  }

  const Machinery &setup;
  const double digit;
  std::vector<Motion> motions;
  std::size_t next = 0;
  Vec3 at;
  const Motion *asked = nullptr;
};

testing::AssertionResult CutsAsAsked(const Machinery &setup, const std::string &cl) {
  const Posted posted = Post(*setup.definition, cl);
  try {
    if (posted.errors + posted.warnings > 0) throw std::runtime_error("errors or warnings");
    Follower(setup, RunNc(posted.nc, setup.machine)).Follow(RunCl(cl, setup.machine.metric));
  } catch (const std::exception &fault) {
    return testing::AssertionFailure() << posted.listing << fault.what();
  }
  return testing::AssertionSuccess();
}

class PostVariant : public testing::TestWithParam<Variant> {};

TEST_P(PostVariant, MovesTheToolAsTheClProgramDoes) {
  Random random;
  for (const char *post : kShippedPosts) {
    const Machinery setup(post, GetParam());
    ASSERT_TRUE(CutsAsAsked(setup, ReadFile(SourcePath("examples/plate.cls")))) << ' ' << post;
    for (int trial = 0; trial < Trials(300); ++trial)
      ASSERT_TRUE(CutsAsAsked(setup, RandomClProgram(random))) << ' ' << post;
  }
}

// Turned back by the table's angle, the tool has to be where the CL program has it and to point as it says.
TEST_P(PostVariant, TurnsThePartUnderTheTool) {
  Random random;
  const Machinery setup("IsoMillRotary-mm", GetParam());
  for (int trial = 0; trial < Trials(100); ++trial) {
    const Vec3 centre = random.Point(30);
    const std::string cl = RandomRotaryClProgram(random, centre);
    const Posted posted = Post(*setup.definition, cl);
    const std::vector<Motion> made = RunNc(posted.nc, setup.machine);
    auto next = made.begin();
    for (const Motion &asked : RunCl(cl, true)) {
      const auto back = [&](const Vec3 &v) { return bs_RotateVector(v, kAxisX, -next->table * kRadiansPerDegree); };
      const auto isThere = [&] {
        return IsNear(centre + back(next->end - centre), asked.end, 0.002) &&
               (asked.toolAxis == Vec3{} || IsNear(back(kAxisZ), asked.toolAxis, 2e-5));
      };
      for (; next != made.end() && !isThere(); ++next)  // only the table moves
        ASSERT_EQ(next->start, next->end) << asked.source << " at " << next->source << posted.listing;
      ASSERT_NE(next, made.end()) << asked.source << posted.listing;
      ASSERT_EQ(next->state.feed, asked.state.feed) << next->source;
      ASSERT_EQ(next->state.spindle, 900) << next->source;
      ++next;
    }
    ASSERT_EQ(next, made.end()) << next->source << posted.listing;
  }
}

TEST(ShippedPosts, EndCompensationBeforeTheyGoHome) {
  const std::string cut = "FEDRAT/100\nGOTO/0,0,0\nCUTCOM/LEFT\nGOTO/9,0,0\n";
  for (const char *post : kShippedPosts) {
    const Machinery setup(post, kVariants[0]);
    EXPECT_NO_THROW(RunNc(Post(*setup.definition, "LOADTL/1\n" + cut + "LOADTL/2\n" + cut).nc, setup.machine)) << post;
  }
}

INSTANTIATE_TEST_SUITE_P(Shipped, PostVariant, testing::ValuesIn(kVariants),
                         [](const auto &test) { return test.param.name; });

}  // namespace
