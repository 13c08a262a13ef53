#include "postgen/pages/CPPCycles.h"

namespace {

using Post = PostDefinition;

struct CycleKind {
  int labelId;
  const char *label;
  std::string Post::*code;
  PostLines Post::*macro;
};

constexpr CycleKind kKinds[CPPCycles::kKindCount] = {
    {146, "Cycle Off ", &Post::CYCLES_CycleOff, &Post::CYCLES_CycleOffCode},
    {130, "Standard Drill", &Post::CYCLES_DrillNoDwell, &Post::CYCLES_DrillNoDwellCode},
    {129, "Standard Drill with Dwell On ", &Post::CYCLES_DrillDwell, &Post::CYCLES_DrillDwellCode},
    {131, "Deep ", &Post::CYCLES_Deep, &Post::CYCLES_DeepCode},
    {132, "Break Chip ", &Post::CYCLES_BreakChip, &Post::CYCLES_BreakChipCode},
    {133, "Counter Sink ", &Post::CYCLES_CounterSink, &Post::CYCLES_CounterSinkCode},
    {134, "Tap (Clockwise) ", &Post::CYCLES_TapClockwise, &Post::CYCLES_TapCWCode},
    {135, "Tap (C-Clockwise) ", &Post::CYCLES_TapCClockwise, &Post::CYCLES_TapCCWode},
    {147, "Rigid Tap Clockwise ", &Post::CYCLES_RigidTapClockwise, &Post::CYCLES_RigidTapClockwiseCode},
    {148, "Rigid Tap Counter Clockwise ", &Post::CYCLES_RigidTapCClockwise, &Post::CYCLES_RigidTapCClockwiseCode},
    {137, "Bore (Drag) Dwell Off ", &Post::CYCLES_BoreDragNoDwell, &Post::CYCLES_BoreDragNoDwellCode},
    {136, "Bore (Drag) Dwell On ", &Post::CYCLES_BoreDragDwell, &Post::CYCLES_BoreDragDwellCode},
    {140, "Bore (No Drag) Dwell Off Orient On ", &Post::CYCLES_BoreNoDragNoDwellOrient,
     &Post::CYCLES_BoreNoDragNDOCode},
    {138, "Bore (No Drag) Dwell On Orient On ", &Post::CYCLES_BoreNoDragDwellOrient, &Post::CYCLES_BoreNoDragDOCode},
    {141, "Bore (No Drag) Dwell Off Orient Off ", &Post::CYCLES_BoreNoDragNoDwellNoOrient,
     &Post::CYCLES_BoreNoDragNDNOCode},
    {139, "Bore (No Drag) Dwell On Orient Off ", &Post::CYCLES_BoreNoDragDwellNoOrient,
     &Post::CYCLES_BoreNoDragDNOCode},
    {143, "Bore (Manual) Dwell Off ", &Post::CYCLES_BoreManualNoDwell, &Post::CYCLES_BoreManualNoDwellCode},
    {142, "Bore (Manual) Dwell On ", &Post::CYCLES_BoreManualDwell, &Post::CYCLES_BoreManualDwellCode},
    {145, "Bore (Reverse) Dwell Off ", &Post::CYCLES_BoreReverseNoDwell, &Post::CYCLES_BoreReverseNoDwellCode},
    {144, "Bore [Reverse} Dwell On ", &Post::CYCLES_BoreReverseDwell, &Post::CYCLES_BoreReverseDwellCode},
    {400, "User Defined Drill Cycle 1", &Post::CYCLES_UDDrill01, &Post::CYCLES_UDDrill01Code},
    {401, "User Defined Drill Cycle 2", &Post::CYCLES_UDDrill02, &Post::CYCLES_UDDrill02Code},
    {402, "User Defined Tap Cycle 1", &Post::CYCLES_UDTap01, &Post::CYCLES_UDTap01Code},
    {403, "User Defined Tap Cycle 2", &Post::CYCLES_UDTap02, &Post::CYCLES_UDTap02Code},
    {404, "User Defined Bore Cycle 1", &Post::CYCLES_UDBore01, &Post::CYCLES_UDBore01Code},
    {405, "User Defined Bore Cycle 2", &Post::CYCLES_UDBore02, &Post::CYCLES_UDBore02Code},
    {406, "User Defined Reverse Bore Cycle 1", &Post::CYCLES_UDRBore01, &Post::CYCLES_UDRBore01Code},
    {407, "User Defined Reverse Bore Cycle 2", &Post::CYCLES_UDRBore02, &Post::CYCLES_UDRBore02Code},
    {416, "Turn Thread Cycle Automatic", &Post::CYCLES_TurnCycleThreadAutomatic,
     &Post::CYCLES_TurnCycleThreadAutomaticCode},
    {417, "Turn Thread Cycle Box Cycle", &Post::CYCLES_TurnCycleThreadBoxCycle,
     &Post::CYCLES_TurnCycleThreadBoxCycleCode},
    {418, "Turn Thread Cycle Single Block", &Post::CYCLES_TurnCycleThreadSingleBlock,
     &Post::CYCLES_TurnCycleThreadSingleBlockCode}};

}  // namespace

PostTies CPPCycles::DefinitionTies() {
  PostTies ties{{dwellScaleFactor, &Post::CYCLES_ScaleFactor}, {optimizeCycleOutput, &Post::CYCLES_Optimize}};
  for (int kind = 0; kind < kKindCount; ++kind) {
    ties.emplace_back(cycleGCodes[kind], kKinds[kind].code);
    ties.push_back(Lines(cycleCodeTexts[kind], kKinds[kind].macro));
  }
  return ties;
}

Dialog CPPCycles::Describe() {
  QStringList labels;
  for (const CycleKind &kind : kKinds) labels << NumberedText(kind.labelId, kind.label);
  const auto code = [this]() -> std::string & { return cycleGCodes[currentCycle]; };
  const auto macro = [this]() -> std::string & { return cycleCodeTexts[currentCycle]; };
  const Group cycle{tr("Cycle"),
                    {{Label(tr("Select Cycle:")), Selector(1215, {}, labels, currentCycle, *this)},
                     {Label(tr("Cycle G-Code:")), Code(1052, code)},
                     {Label(tr("Cycle Code:")), CVariableEdit(1112, macro, 20, *this)}}};
  const Group all{tr("All Cycles"),
                  {{Label(tr("Scale Factor for Dwell")), ScaleFactor(1145, 1050, dwellScaleFactor, 0.1)},
                   {Check(1174, tr("Optimize Cycle Output"), optimizeCycleOutput).AnyCode()}}};
  return {{{cycle, all}}};
}
