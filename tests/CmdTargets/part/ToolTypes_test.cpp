/*
 * Checks the making and rebuilding of tools from typed values. The first test types random values
 * into random tool types and, for each refusal, takes the reason from WhyNoTool and searches for a
 * value of a named field that changes the outcome. The second builds a mill, gives it a shank as a
 * library would and rebuilds it with other values.
 */
#include "CmdTargets/part/ToolTypes.h"

#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Whatever is typed: the reason names a value of the type, and another one of that value, or of one that it is compared
// with, makes the tool.
TEST(ToolTypes, WhatMakesNoToolSaysWhichValueIsWrong) {
  Random random;
  const Owned<Trace> profile = Polyline({{0, 0, 0}, {2, 1, 0}, {3, 6, 0}});
  int refused = 0;
  for (int trial = 0; trial < Trials(6000); ++trial) {
    const ToolType &type = ToolTypes()[random.Int(0, static_cast<int>(ToolTypes().size()) - 1)];
    ToolValues values = DefaultToolValues(type, UnitMode::Millimetre);
    values.inserts = type.offersInserts && random.Chance();
    const std::vector<ToolField> fields = type.Fields();
    for (int change = random.Int(1, 3); change > 0; --change) {
      double &value = values.*fields[random.Int(0, static_cast<int>(fields.size()) - 1)].measure;
      // Zero comes in 20% of the changes and 90 in 16%, as limits that random numbers would hardly
      // hit. The rest lie between -5 and 200.
      value = random.Chance(0.2) ? 0 : random.Chance(0.2) ? 90 : random.Real(-5, 200);
    }
    const bool hasProfile = random.Chance(0.9);
    Owned<ToolEntry> tool;
    if (CreateTool(type, values, hasProfile ? profile.get() : nullptr, tool) == Status::Ok) continue;
    ++refused;
    const std::string why = WhyNoTool(type, values);
    SCOPED_TRACE(std::string(type.label) + ": " + why);
    // A missing profile can't be mended by a number, so a reason that names the file is enough
    // there.
    bool canBeMended = why.find("User Defined Tool File") != std::string::npos && !hasProfile;
    bool isNamed = canBeMended;
    for (const ToolField &field : fields) {
      if (why.find(field.label) == std::string::npos) continue;
      isNamed = true;
      // Starts afresh from the refused values for each named field, so that one changed value
      // alone has to do it.
      ToolValues mended = values;
      for (double value = 0; value < 400 && !canBeMended; value += 0.5) {
        mended.*field.measure = value;
        // Another reason counts as well: up to three values were changed, and a second one may
        // still be wrong once the first is right.
        canBeMended = CreateTool(type, mended, profile.get(), tool) == Status::Ok || WhyNoTool(type, mended) != why;
      }
    }
    EXPECT_TRUE(isNamed);
    EXPECT_TRUE(canBeMended);
  }
  // Without enough refusals the checks above would hardly have run.
  EXPECT_GT(refused, Trials(6000) / 10);
}

// A library gives small mills a shank that their sheet doesn't show.
TEST(ToolTypes, AnEditedMillKeepsTheShankOfItsLibrary) {
  const ToolType &type = *std::ranges::find_if(ToolTypes(), [](auto &each) { return each.Is(MillToolShape::Flat); });
  // A shank as wide as the mill follows the diameter, as 12 and 12 become 6 and 6. A wider one
  // stays while the mill fits under it: 6 is kept when 3 becomes 4, but grows to 8 with a mill of
  // 8. A thinner one is kept only with its diameter: 10 under 12 becomes 6 under 6.
  struct Case {
    double diameter, shank, newDiameter, newShank;
  };
  for (const Case &c : {Case{3, 6, 3, 6},
                        {12, 10, 12, 10},
                        {3, 6, 4, 6},
                        {3, 6, 8, 8},
                        {12, 12, 6, 6},
                        {6, 6, 12, 12},
                        {12, 10, 6, 6}}) {
    ToolValues values = DefaultToolValues(type, UnitMode::Millimetre);
    values.diameter = c.diameter;
    Owned<ToolEntry> tool;
    ASSERT_EQ(CreateTool(type, values, nullptr, tool), Status::Ok);
    // The shank goes straight into the tool and not into values, so RebuildTool can know it only
    // from the tool that it is given.
    tool->mill->shankDiameter = c.shank;
    values.diameter = c.newDiameter;
    // Makes the rows with an unchanged diameter a real edit too.
    values.toolLength += 10;
    ASSERT_EQ(RebuildTool(type, values, nullptr, *tool), Status::Ok);
    EXPECT_EQ(tool->mill->shankDiameter, c.newShank) << c.diameter << " became " << c.newDiameter;
  }
}

}  // namespace
