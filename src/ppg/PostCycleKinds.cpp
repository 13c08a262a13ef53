/*
 * Connects each cycle type with its label and with the two definition members that hold its code
 * word and its macro. Callers either walk the table in listing order through ppg_CycleKinds or
 * look up one row by type through ppg_CycleKindOf. The rows hold pointers to members, not values,
 * so one constant table serves every PostDefinition.
 */
#include "ppg/PostCycleKinds.h"

#include <algorithm>

namespace {

using Type = PostCycleType;
using D = PostDefinition;

// Row order is listing order and differs from the enum: Off has the value 26 but stands first, so
// a type can't serve as an index. Every type other than None has exactly one row, and a new
// enumerator needs one too. The two rigid tap rows carry None, so they can be listed but not told
// apart by type. Code and macro must be paired by hand, since the member names follow no single
// pattern: CYCLES_BoreNoDragDwellOrient goes with CYCLES_BoreNoDragDOCode.
constexpr PostCycleKind kKinds[] = {
    {Type::Off, 146, "Cycle Off ", &D::CYCLES_CycleOff, &D::CYCLES_CycleOffCode},
    {Type::DrillNoDwell, 130, "Standard Drill", &D::CYCLES_DrillNoDwell, &D::CYCLES_DrillNoDwellCode},
    {Type::DrillDwell, 129, "Standard Drill with Dwell On ", &D::CYCLES_DrillDwell, &D::CYCLES_DrillDwellCode},
    {Type::Deep, 131, "Deep ", &D::CYCLES_Deep, &D::CYCLES_DeepCode},
    {Type::BreakChip, 132, "Break Chip ", &D::CYCLES_BreakChip, &D::CYCLES_BreakChipCode},
    {Type::CounterSink, 133, "Counter Sink ", &D::CYCLES_CounterSink, &D::CYCLES_CounterSinkCode},
    {Type::TapClockwise, 134, "Tap (Clockwise) ", &D::CYCLES_TapClockwise, &D::CYCLES_TapCWCode},
    {Type::TapCClockwise, 135, "Tap (C-Clockwise) ", &D::CYCLES_TapCClockwise, &D::CYCLES_TapCCWode},
    {Type::None, 147, "Rigid Tap Clockwise ", &D::CYCLES_RigidTapClockwise, &D::CYCLES_RigidTapClockwiseCode},
    {Type::None, 148, "Rigid Tap Counter Clockwise ", &D::CYCLES_RigidTapCClockwise, &D::CYCLES_RigidTapCClockwiseCode},
    {Type::BoreDragNoDwell, 137, "Bore (Drag) Dwell Off ", &D::CYCLES_BoreDragNoDwell, &D::CYCLES_BoreDragNoDwellCode},
    {Type::BoreDragDwell, 136, "Bore (Drag) Dwell On ", &D::CYCLES_BoreDragDwell, &D::CYCLES_BoreDragDwellCode},
    {Type::BoreNoDragNoDwellOrient, 140, "Bore (No Drag) Dwell Off Orient On ", &D::CYCLES_BoreNoDragNoDwellOrient,
     &D::CYCLES_BoreNoDragNDOCode},
    {Type::BoreNoDragDwellOrient, 138, "Bore (No Drag) Dwell On Orient On ", &D::CYCLES_BoreNoDragDwellOrient,
     &D::CYCLES_BoreNoDragDOCode},
    {Type::BoreNoDragNoDwellNoOrient, 141, "Bore (No Drag) Dwell Off Orient Off ", &D::CYCLES_BoreNoDragNoDwellNoOrient,
     &D::CYCLES_BoreNoDragNDNOCode},
    {Type::BoreNoDragDwellNoOrient, 139, "Bore (No Drag) Dwell On Orient Off ", &D::CYCLES_BoreNoDragDwellNoOrient,
     &D::CYCLES_BoreNoDragDNOCode},
    {Type::BoreManualNoDwell, 143, "Bore (Manual) Dwell Off ", &D::CYCLES_BoreManualNoDwell,
     &D::CYCLES_BoreManualNoDwellCode},
    {Type::BoreManualDwell, 142, "Bore (Manual) Dwell On ", &D::CYCLES_BoreManualDwell, &D::CYCLES_BoreManualDwellCode},
    {Type::BoreReverseNoDwell, 145, "Bore (Reverse) Dwell Off ", &D::CYCLES_BoreReverseNoDwell,
     &D::CYCLES_BoreReverseNoDwellCode},
    {Type::BoreReverseDwell, 144, "Bore [Reverse} Dwell On ", &D::CYCLES_BoreReverseDwell,
     &D::CYCLES_BoreReverseDwellCode},
    {Type::UDDrill01, 400, "User Defined Drill Cycle 1", &D::CYCLES_UDDrill01, &D::CYCLES_UDDrill01Code},
    {Type::UDDrill02, 401, "User Defined Drill Cycle 2", &D::CYCLES_UDDrill02, &D::CYCLES_UDDrill02Code},
    {Type::UDTap01, 402, "User Defined Tap Cycle 1", &D::CYCLES_UDTap01, &D::CYCLES_UDTap01Code},
    {Type::UDTap02, 403, "User Defined Tap Cycle 2", &D::CYCLES_UDTap02, &D::CYCLES_UDTap02Code},
    {Type::UDBore01, 404, "User Defined Bore Cycle 1", &D::CYCLES_UDBore01, &D::CYCLES_UDBore01Code},
    {Type::UDBore02, 405, "User Defined Bore Cycle 2", &D::CYCLES_UDBore02, &D::CYCLES_UDBore02Code},
    {Type::UDRBore01, 406, "User Defined Reverse Bore Cycle 1", &D::CYCLES_UDRBore01, &D::CYCLES_UDRBore01Code},
    {Type::UDRBore02, 407, "User Defined Reverse Bore Cycle 2", &D::CYCLES_UDRBore02, &D::CYCLES_UDRBore02Code},
    {Type::ThreadAutomatic, 416, "Turn Thread Cycle Automatic", &D::CYCLES_TurnCycleThreadAutomatic,
     &D::CYCLES_TurnCycleThreadAutomaticCode},
    {Type::ThreadBoxCycle, 417, "Turn Thread Cycle Box Cycle", &D::CYCLES_TurnCycleThreadBoxCycle,
     &D::CYCLES_TurnCycleThreadBoxCycleCode},
    {Type::ThreadSingleBlock, 418, "Turn Thread Cycle Single Block", &D::CYCLES_TurnCycleThreadSingleBlock,
     &D::CYCLES_TurnCycleThreadSingleBlockCode}};

}  // namespace

// The table is static, so the span and references into it stay valid for the whole run.
std::span<const PostCycleKind> ppg_CycleKinds() { return kKinds; }

// A linear search that gives the first match. The result is dereferenced without a test for the
// end, so the type must have a row; a number cast to PostCycleType that matches no enumerator
// breaks this. None would match the clockwise rigid tap row, which stands first among the rows
// with that type.
const PostCycleKind &ppg_CycleKindOf(PostCycleType type) {
  return *std::ranges::find(kKinds, type, &PostCycleKind::type);
}
