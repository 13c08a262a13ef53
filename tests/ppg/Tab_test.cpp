/*
 * Pins down how post variables get their text, from single number formats up to whole lines with
 * variables filled in. The early tests format into a fresh PostVariable and compare its Text().
 * The later ones share a definition, a table and slots among the calls: variables are registered
 * first, then given values, then expanded in a text. A last test covers rounding and projection in
 * postmath, which need no table.
 */
#include <cmath>
#include <set>

#include "cfiles/base/text/text.h"
#include "ppg/postmath.h"
#include "ppg/variables/PpgTabUtil.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// The first number of a format pads and doesn't round: 12.5 with 3 gives "12.500" if zeros are
// asked for and "12.5" if not. It is held between 0 and 7, so 2000000000 gives seven zeros and -5
// gives none. A value that rounds to zero, such as -1e-9, loses its minus and gets no plus either.
TEST(Tab, OutputNumbers) {
  const struct {
    double value;
    PostNumberFormat format;
    const char *text;
  } cases[] = {{0, {1, 1}, "0.0"},
               {0, {3, 0}, "0."},
               {0, {3, 3}, "0.0"},
               {-1e-9, {3, 1, true}, "0.000"},
               {12.5, {3, 1}, "12.500"},
               {12.5, {3, 0, true}, "+12.5"},
               {100, {2, 0}, "100."},
               {100, {0, 0}, "100"},
               {0.5, {3, 1, true}, "+.500"},
               {-0.5, {3, 1}, "-0.500"},
               {1 - 1e-14, {1, 1, true}, "+1.0"},
               {2, {2000000000, 1}, "2.0000000"},
               {2, {-5, 1}, "2"}};
  for (const auto &[value, format, text] : cases) {
    // Both functions must agree on every case, and each starts with a fresh variable so that no
    // earlier text can help it.
    for (const auto set : {Tab_FormatReal, Tab_FormatSpindle}) {
      PostVariable variable;
      set(variable, value, format);
      EXPECT_EQ(variable.Text(), text);
    }
  }
}

TEST(Tab, NumbersReadBackAsTheyWere) {
  Random random;
  for (int trial = 0; trial < Trials(100'000); ++trial) {
    // One branch spreads over many magnitudes, the other stays within 1e-7 of 1, where rounding
    // may carry from the last decimal into the whole number.
    const double value =
        (random.Chance() ? random.Magnitude(1e-9, 1e7) : 1 + random.Real(-1e-7, 1e-7)) * (random.Chance() ? 1 : -1);
    PostVariable variable;
    Tab_FormatReal(variable, value, {random.Int(0, 8), random.Int(0, 2), random.Chance()});
    // Half a unit of the seventh decimal is 5e-8, and the rest is room for floating point. The
    // bound holds for a first format number of 0 too, as that never cuts decimals off.
    ASSERT_NEAR(std::stod(variable.Text()), value, 6e-8) << variable.Text();
  }
}

TEST(Tab, PlainSetters) {
  const auto texts = [](double value) {
    PostVariable a, b, c, d;
    Tab_SetReal(a, value);
    Tab_SetRealTrimmed(b, value, 0, 3);
    Tab_SetRealTrimmed(c, value, 1, 3);
    Tab_SetRealTrimmedInt(d, value, 0, 0);
    return a.Text() + ' ' + b.Text() + ' ' + c.Text() + ' ' + d.Text();
  };
  EXPECT_EQ(texts(2), "2 2. 2.000 2");
  EXPECT_EQ(texts(2.5), "2.5 2.5 2.500 2");
  EXPECT_EQ(texts(-1.25), "-1.25 -1.25 -1.250 -1.");
  // Unlike Tab_FormatReal, these setters keep the minus of a value that rounds to nothing.
  EXPECT_EQ(texts(-1e-8), "-0 -0. -0.000 -0");
}

TEST(Tab, RegisteringAgainRefreshesInPlace) {
  PostDefinition definition;
  const Owned<PostVariableTable> table = Tab_CreateTable();
  PostVariableSlots slots;
  PpgTabUtil_RegisterVariables(definition, *table, slots);
  PostVariable *delimiter = slots[PostSlot::Delimiter];
  // Set by hand, to see below that a second registration leaves the state alone while it takes the
  // new delimiter from the definition.
  delimiter->outputState = PostOutputState::Changed;
  definition.GENERAL_Delimiter = kTabDelimiter;
  PpgTabUtil_RegisterVariables(definition, *table, slots);
  EXPECT_EQ(Tab_Count(*table), 149);
  EXPECT_EQ(Tab_Find(*table, "[DELIMITER]"), delimiter);
  EXPECT_EQ(std::tuple(delimiter->Text(), delimiter->outputState, delimiter->useCount),
            std::tuple("\t", PostOutputState::Changed, 4));
  // Names are matched with their case.
  EXPECT_EQ(Tab_Find(*table, "[delimiter]"), nullptr);

  PpgTab_AddRunTimeVariables(definition, *table, slots);
  // The set merges slots that share a variable, and empty slots are taken out as null, so the
  // count is of different variables.
  std::set<PostVariable *> distinct(slots.places.begin(), slots.places.end());
  distinct.erase(nullptr);
  EXPECT_EQ(distinct.size(), 177u);
  EXPECT_EQ(ExplanationStringId("[tool_num]"), 553);
  EXPECT_EQ(PpgTabUtil_Explanation("PRE_LINE").text, "Unknown!");
}

TEST(Tab, SamplesForTheGenerator) {
  PostDefinition definition;
  ppg_SetDefaults(definition);
  PostVariableTable table;
  PostVariableSlots slots;
  PpgTabUtil_RegisterVariables(definition, table, slots);
  PpgTabUtil_PrepareValues(definition, PostPhase::Samples, table);
  std::string text =
      "[G_CODE][NEXT_X][] [NEXT_R][WHO] [FEEDRATE_BLK] [SPINDLE_SPD][SPINDLE_ARC][OUTPUT_UNITS_CODE] [NEXT_I";
  ppg_ExpandVariables(text, table);
  // Unknown names, an empty pair of brackets and a bracket without its end all stay as they are.
  // So does [FEEDRATE], which came in with the text of another variable.
  EXPECT_EQ(text, "{G01/G00}X0.0[] R0[WHO] F[FEEDRATE] 100.{M03/M04}G20 [NEXT_I");
}

TEST(PostMath, RoundsHalvesDownAndProjects) {
  EXPECT_EQ(postmath_RoundToDecimals(2.5, 0), 2);
  // Halves go towards minus infinity, so -2.5 becomes -3. Negative decimals count as 0, and a huge
  // number of them is cut to 8, as the next line shows.
  EXPECT_EQ(postmath_RoundToDecimals(-2.5, -7), -3);
  EXPECT_NEAR(postmath_RoundToDecimals(0.123456789, 2'000'000'000), 0.12345679, 1e-15);
  // The foot of (1,1,0) on the line from the origin to (4,0,0) is (1,0,0), a quarter of the way
  // along and 1 away.
  const auto [foot, parameter, distance] = postmath_ProjectPointOnLine({1, 1, 0}, {}, {4, 0, 0});
  EXPECT_EQ(std::tuple(foot, parameter, distance), std::tuple(kAxisX, 0.25, 1.0));
  // Two equal points give no direction to divide by; the foot is then that point.
  EXPECT_EQ(postmath_ProjectPointOnLine({1, 1, 0}, kAxisZ, kAxisZ).foot, kAxisZ);
}

}  // namespace
