/*
 * Edits the code and the macro of every kind of cycle through a single pair of fields. The table
 * from ppg_CycleKinds sets the order for the ties, for the labels of the list and for both
 * vectors, so currentCycle is a valid index into each of them. The two settings of the second
 * group apply to all cycles together.
 */
#include "postgen/pages/CPPCycles.h"

PostTies CPPCycles::DefinitionTies() {
  PostTies ties{{dwellScaleFactor, &Post::CYCLES_ScaleFactor}, {optimizeCycleOutput, &Post::CYCLES_Optimize}};
  // The ties refer to the elements of the two vectors, which get the size of the table when the
  // page is created. Resizing them later would leave the ties pointing at moved strings.
  for (std::size_t i = 0; i < cycleGCodes.size(); ++i) {
    ties.emplace_back(cycleGCodes[i], ppg_CycleKinds()[i].code);
    ties.push_back(Lines(cycleCodeTexts[i], ppg_CycleKinds()[i].macro));
  }
  return ties;
}

Dialog CPPCycles::Describe() {
  QStringList labels;
  for (const PostCycleKind &kind : ppg_CycleKinds()) labels << NumberedText(kind.labelId, kind.label);
  // Both lambdas read currentCycle at each access, which lets the fields follow the list: with 2
  // selected they edit cycleGCodes[2] and cycleCodeTexts[2].
  const auto code = [this]() -> std::string & { return cycleGCodes[currentCycle]; };
  const auto macro = [this]() -> std::string & { return cycleCodeTexts[currentCycle]; };
  const Group cycle{tr("Cycle"),
                    {{Label(tr("Select Cycle:")), Selector(1215, {}, labels, currentCycle, *this)},
                     {Label(tr("Cycle G-Code:")), Code(1052, code)},
                     {Label(tr("Cycle Code:")), CVariableEdit(1112, macro, 20, *this)},
                     {Note(tr("No operation uses \"Rigid Tap\". Add M29 to the code of the tap instead."))}}};
  const Group all{tr("All Cycles"),
                  {{Label(tr("Scale Factor for Dwell")), ScaleFactor(1145, 1050, dwellScaleFactor, 0.1)},
                   {Check(1174, tr("Optimize Cycle Output"), optimizeCycleOutput).AnyCode()}}};
  return {{{cycle, all}}};
}
