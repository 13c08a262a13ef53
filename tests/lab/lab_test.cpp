/*
 * Runs the lab program with different words and checks its list of verbs, the conversion of units
 * and the way it fails.
 */
#include <algorithm>

#include "support/check.h"
#include "support/files.h"

namespace {

Outcome Lab(std::vector<std::string> words) {
  words.insert(words.begin(), ProgramPath("lab"));
  return RunProgram(words);
}

TEST(Lab, ListsItsVerbs) { EXPECT_NE(Lab({}).out.find("lab units VALUE FROM TO"), std::string::npos); }

TEST(Lab, ConvertsUnitsByNameOrCode) {
  EXPECT_EQ(Lab({"units", "1", "in", "mm"}).out, "25.4\n");
  EXPECT_EQ(Lab({"units", "3", "1", "7"}).out, "36\n");
}

TEST(Lab, BadInputGivesOneLineAndExitCode1) {
  // In turn: an unknown verb, a missing word, a comma in a number, an unknown unit and a word too
  // many.
  const std::vector<std::string> commands[] = {{"dance"},
                                               {"units", "1", "in"},
                                               {"units", "1,5", "in", "mm"},
                                               {"units", "1", "in", "ell"},
                                               {"units", "1", "in", "mm", "cm"}};
  for (const auto &command : commands) {
    const Outcome outcome = Lab(command);
    EXPECT_EQ(outcome.exitCode, 1);
    // This holds for the surplus word too, so the verb has to look for leftover words before it
    // prints its result.
    EXPECT_EQ(outcome.out, "");
    EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
  }
}

}  // namespace
