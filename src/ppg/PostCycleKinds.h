// The cycles that a definition can have, each with the members that hold its code word and its macro.
#pragma once

#include <span>

#include "ppg/ppg.h"

// The values of CYCL_TYPE.
// clang-format off
enum class PostCycleType {
  None = 0,
  DrillDwell, DrillNoDwell, Deep, BreakChip, CounterSink,
  BoreDragDwell = 6, BoreDragNoDwell,
  BoreNoDragDwellOrient = 8, BoreNoDragDwellNoOrient, BoreNoDragNoDwellOrient, BoreNoDragNoDwellNoOrient,
  BoreManualDwell = 12, BoreManualNoDwell, BoreReverseDwell, BoreReverseNoDwell,
  TapClockwise = 16, TapCClockwise,
  UDDrill01 = 18, UDDrill02, UDTap01, UDTap02, UDBore01, UDBore02, UDRBore01, UDRBore02,
  Off = 26,
  ThreadAutomatic = 27, ThreadBoxCycle, ThreadSingleBlock
};
// clang-format on

struct PostCycleKind {
  PostCycleType type;  // None for a cycle that no operation uses
  int labelId;
  const char *label;
  std::string PostDefinition::*code;
  PostLines PostDefinition::*macro;
};

// In the order in which the generator lists them.
std::span<const PostCycleKind> ppg_CycleKinds();

// The kind that belongs to a type other than None.
const PostCycleKind &ppg_CycleKindOf(PostCycleType type);
