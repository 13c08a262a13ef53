// Fills a variable table from a definition: the catalogue of all variables, and the values that each phase of a post
// run, or the generator's sample output, begins with.
#pragma once

#include <string>
#include <string_view>

#include "ppg/ppg.h"
#include "ppg/variables/PostSlot.h"

// Adds the 149 variables of the catalogue, or gives those that are there their first values again.
void PpgTabUtil_RegisterVariables(const PostDefinition &definition, PostVariableTable &table,
                                  PostVariableSlots &variableSlots);

// After that: adds what only a post run has, which fills the remaining slots.
void PpgTab_AddRunTimeVariables(const PostDefinition &definition, PostVariableTable &table,
                                PostVariableSlots &variableSlots);

// What the user is told of a variable: the text and its number in the generator's string table.
struct PostExplanation {
  int id = 0;
  std::string_view text;
};

// For a name in either case; "Unknown!" for one that the catalogue doesn't have.
PostExplanation PpgTabUtil_Explanation(std::string_view name);
inline int ExplanationStringId(std::string_view name) { return PpgTabUtil_Explanation(name).id; }

enum class PostPhase { RunStart = 0, FileStart = 1, ToolLoad = 2, AfterCycle = 3, RunEnd = 4, Samples = 5 };

// Passes over the variables that the table doesn't have. In the samples a word with two choices shows both: {G01/G00}.
void PpgTabUtil_PrepareValues(const PostDefinition &definition, PostPhase phase, PostVariableTable &table);

// For samples: replaces each known name by its text, once, and without the modal rules of a post run.
void ppg_ExpandVariables(std::string &text, PostVariableTable &table);

// A definition's number formats.
inline PostNumberFormat PpgTabUtil_Format(const PostDefinition &definition, int decimals, int keepZeros) {
  return {decimals, keepZeros, definition.GENERAL_OutputPlusSign != 0};
}
// A length that has a point even when it is whole. A control that counts in its last digit takes "13000." for 13 m, so
// without decimals it has none, like the coordinates.
inline PostNumberFormat PpgTabUtil_PointedFormat(const PostDefinition &d, int keepZeros) {
  return PpgTabUtil_Format(d, d.MOTION_NumOfDecimalPlaces > 0, keepZeros);
}
inline PostNumberFormat PpgTabUtil_MotionFormat(const PostDefinition &d) {
  return PpgTabUtil_Format(d, d.MOTION_NumOfDecimalPlaces, d.MOTION_ShowMotionTrailingZeros);
}
inline PostNumberFormat PpgTabUtil_FeedFormat(const PostDefinition &d) {
  return PpgTabUtil_Format(d, d.FEEDRATE_NumOfDecimalPlaces, d.FEEDRATE_ShowTrailingZeros);
}
inline PostNumberFormat PpgTabUtil_RotaryFeedFormat(const PostDefinition &d) {
  return PpgTabUtil_Format(d, d.FEEDRATE_FeedNumOfDecimalPlaces, d.FEEDRATE_FeedShowTrailingZeros);
}
inline PostNumberFormat PpgTabUtil_SpindleFormat(const PostDefinition &d) {
  return PpgTabUtil_Format(d, d.SPINDLE_NumOfDecimalPlaces, d.SPINDLE_ShowSpindleTrailingZeros);
}
