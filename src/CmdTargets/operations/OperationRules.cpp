/*
 * Keeps the table of what each type of operation requires, and checks an operation against its
 * row. rules_CheckNeeds goes through the needs in the order of the row and stops at the first one
 * unmet, after the user has been told. The order is therefore part of the data: later checks rely
 * on earlier ones. The default name is derived separately, from the engine's table or, for
 * operations with a hole block, from the cycle.
 */
#include "CmdTargets/operations/OperationRules.h"

#include "CmdTargets/operations/RotarySetup.h"
#include "CmdTargets/part/refusals.h"
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/operations.h"

namespace {

// One row per type; a flag that a row leaves out keeps its default from the header, so a plain row
// is numbered and finished and has the other flags off. In a new row, Tool must stand before
// ToolKind, whose check reads the tool, and RotaryAxis before PartOnAxis.
std::vector<OperationRules> MakeRules() {
  using enum MopType;
  using enum Need;
  // Most rows share one of these three lists. A row with its own list differs in content or in
  // which complaint should come first.
  const std::vector onPart{Surface, Tool, ToolKind};
  const std::vector onPartInRegions{Regions, Surface, Tool, ToolKind};
  const std::vector inRegions{Regions, Tool, ToolKind};
  return {
      {.type = HorizontalRoughing,
       .command = 32805,
       .needs = {Surface, Tool, Stock, ToolKind},
       .levelsFollowPart = true,
       .makesStock = true,
       .samplesPart = true},
      {.type = HorizontalReRoughing,
       .command = 62042,
       .needs = {Surface, Stock, Tool, ToolKind},
       .levelsFollowPart = true,
       .samplesPart = true,
       .cutsRest = true},
      {.type = PlungeRoughing, .command = 33077, .needs = onPart, .levelsFollowPart = true, .makesStock = true},
      {.type = PlungeReRoughing,
       .command = 33114,
       .needs = onPartInRegions,
       .levelsFollowPart = true,
       .makesStock = true,
       .cutsRest = true},

      {.type = ParallelFinishing, .command = 32804, .needs = onPart},
      {.type = HorizontalFinishing, .command = 32773, .needs = onPart, .levelsFollowPart = true},
      {.type = PencilTracing, .command = 32806, .needs = onPart},
      {.type = PlateauMachining, .command = 32809, .needs = onPart},
      {.type = ParallelHillMachining, .command = 32808, .needs = onPart},
      {.type = HorizontalHillMachining, .command = 62048, .needs = onPart},
      {.type = ValleyReMachining, .command = 32807, .needs = onPart},
      {.type = RadialMachining, .command = 32919, .needs = onPartInRegions},
      {.type = SpiralMachining, .command = 32922, .needs = onPartInRegions},
      {.type = CurveMachining, .command = 32923, .needs = onPartInRegions},
      {.type = Between2Curves, .command = 33089, .needs = onPartInRegions},
      {.type = PocketFinishing, .command = 32999, .needs = inRegions},
      {.type = ReversePostMilling, .command = 33019, .needs = {Tool, ToolKind}, .numbered = false, .finished = false},

      {.type = Facing, .command = 32983, .needs = inRegions, .numbered = false},
      {.type = Pocketing, .command = 32942, .needs = inRegions, .numbered = false},
      {.type = AdvancedPocketing, .command = 33185, .needs = inRegions, .numbered = false},
      {.type = Profiling, .command = 32952, .needs = inRegions, .numbered = false},
      {.type = AdvancedProfiling, .command = 33191, .needs = inRegions, .numbered = false},
      {.type = ReMachining, .command = 33149, .needs = inRegions, .numbered = false},
      {.type = Engraving, .command = 32981, .needs = inRegions, .numbered = false},
      {.type = HolePocketing, .command = 62311, .needs = {Tool, ToolKind, Regions}},
      {.type = ThreadMilling, .command = 33147, .needs = {Tool, ToolKind, Regions}},

      {.type = Drilling, .command = 32954, .needs = inRegions, .finished = false},
      {.type = Tapping, .command = 32955, .needs = inRegions, .finished = false},
      {.type = Boring, .command = 32957, .needs = inRegions, .finished = false},
      {.type = ReverseBoring, .command = 32959, .needs = inRegions, .finished = false},

      {.type = FourthAxisFinishing, .command = 33069, .needs = {Surface, Tool, ToolKind, RotaryAxis, PartOnAxis}},
      {.type = FourthAxisEngraving, .command = 33070, .needs = {Regions, Tool, ToolKind, RotaryAxis}},
      {.type = RotateTable, .command = 33050, .needs = {TableAxis, TablePlace}, .finished = false},
      {.type = SetMcs, .command = 33192, .numbered = false, .finished = false},
  };
}

// Needs.

UserText WrongToolText(ToolNeed need, const ToolEntry &tool) {
  // A mill that was refused where a plain mill is needed can't be answered with "not a mill tool",
  // so it gets its own text. Other tools fall through to the texts below.
  if (need == ToolNeed::PlainMill && tool.mill) {
    return {0, "A thread mill can only cut threads and holes! Please select another milling tool first."};
  }
  switch (need) {
    case ToolNeed::Drill: return {62211, "Current tool is not a drilling tool!  Please select a drilling tool first."};
    case ToolNeed::Tap: return {62212, "Current tool is not a tapping tool! Please select a tapping tool first."};
    case ToolNeed::Bore: return {62213, "Current tool is not a boring tool! Please select a boring tool first."};
    case ToolNeed::ReverseBore:
      return {62214, "Current tool is not a Reverse Bore tool! Please select a Reverse Bore tool first."};
    default: return {62216, "Current tool is not a mill tool! Please select a milling tool first."};
  }
}

// Hands the condition back, so that a check can show its complaint and give its result in one
// expression.
bool Require(bool met, const UserText &complaint) {
  if (!met) appsup_ShowMessage(complaint, MessageIcon::Error);
  return met;
}

bool Check(Need need, const MopRecord &op, PartModel &part) {
  // Null for a type that the engine's table doesn't have; ToolKind then counts as met.
  const OperationKind *kind = operations_Find(op.type);
  switch (need) {
    case Need::Surface: return Require(part.GetSurfaceCount() > 0, kNoPart);
    case Need::Tool: return Require(op.tool, kNoTool);
    case Need::ToolKind:
      // The complaint is built before Require is called, even for a tool that fits. op.tool must
      // therefore be set, which the earlier need Tool ensures.
      return !kind || Require(operations_AcceptsTool(*kind, op.tool), WrongToolText(kind->tool, *op.tool));
    case Need::Stock: return Require(part.GetStock(), kNoStock);
    // Both are tested, because an operation may have a block for regions with no curve in it.
    case Need::Regions: return Require(op.regions && !op.regions->traces.empty(), kNoRegions);
    case Need::RotaryAxis: return rotary_CheckAxis(part);
    case Need::TableAxis:
      return Require(
          part.machine.primaryAxis == kAxisX || part.machine.primaryAxis == kAxisY,
          {0, "The table can turn only about the X or the Y axis.  Please choose one in Setup Machine Tool."});
    case Need::PartOnAxis: return rotary_CheckPartOnAxis(part);
    case Need::TablePlace: break;
  }
  // Reached for TablePlace. The checks run from left to right and end at the first failure: the
  // axis has to be accepted before the part and the bar are measured against it.
  return rotary_AcceptsAxis(part) && rotary_CheckPartOnAxis(part) && rotary_CheckBarOnAxis(part);
}

// Names.

UserText TapName(const MopHoleParams &hole) {
  // Every direction other than RightHand is named as counter clockwise.
  const bool clockwise = hole.tapCycle == ClsCycleSubType::RightHand;
  if (hole.tapOption == ClsTapVariant::User1) {
    return clockwise ? UserText{62318, "User Defined CW Tap1"} : UserText{62320, "User Defined CCW Tap1"};
  }
  if (hole.tapOption == ClsTapVariant::User2) {
    return clockwise ? UserText{62319, "User Defined CW Tap2"} : UserText{62321, "User Defined CCW Tap2"};
  }
  // Covers each tap option that isn't one of the two user defined ones.
  return clockwise ? UserText{62322, "Clockwise tap operation"} : UserText{62323, "Counter clockwise tap operation"};
}

// The blanks at some ends are part of the names.
UserText CycleName(ClsCycleSubType cycle, UserText otherwise) {
  using enum ClsCycleSubType;
  // Cycles without a name of their own get `otherwise`, which the caller fills with the name of
  // the kind.
  switch (cycle) {
    case Drill: return {62204, "Standard Drill "};
    case Deep: return {62201, "Deep Drill "};
    case Countersink: return {62203, "Countersink Drill"};
    case BreakChip: return {62202, "Breakchip Drill "};
    case DrillUser1: return {62312, "User Defined Drill1"};
    case DrillUser2: return {62313, "User Defined Drill2"};
    case Drag: return {62207, "Drag Bore"};
    case NoDrag: return {62208, "Nodrag Bore"};
    case Manual: return {62209, "Manual Bore"};
    case BoreUser1: return {62314, "User Defined Bore1"};
    case BoreUser2: return {62315, "User Defined Bore2"};
    case BackUser1: return {62316, "User Defined RBore1"};
    case BackUser2: return {62317, "User Defined RBore2"};
    default: return otherwise;
  }
}

UserText NameOf(const MopRecord &op) {
  const OperationKind *kind = operations_Find(op.type);
  // A type missing from the engine's table is named "Set MCS".
  const UserText ofKind{0, kind ? kind->name : "Set MCS"};
  // The hole block decides whether a cycle can give the name; without one the name of the kind
  // stands.
  if (!op.hole) return ofKind;
  if (op.type == MopType::Tapping) return TapName(*op.hole);
  // The block carries separate cycles for drilling and boring, and the type tells which one
  // counts. Boring and reverse boring both read boreCycle.
  return CycleName(op.type == MopType::Drilling ? op.hole->drillCycle : op.hole->boreCycle, ofKind);
}

}  // namespace

std::span<const OperationRules> rules_All() {
  // Built at the first call and kept until the program ends, so the span and the pointers from
  // rules_Find stay valid and may be stored.
  static const std::vector<OperationRules> kRules = MakeRules();
  return kRules;
}

const OperationRules *rules_Find(MopType type) {
  const auto found = std::ranges::find(rules_All(), type, &OperationRules::type);
  // The comparison with the end works because each call of rules_All gives a view of the same
  // vector.
  return found == rules_All().end() ? nullptr : &*found;
}

Status rules_CheckNeeds(const OperationRules &rules, const MopRecord &op, PartModel &part, Occasion occasion) {
  // Roughing without a stock shows both sides: from the sheet HorizontalRoughing is refused, but
  // its regeneration passes, since makesStock is set. HorizontalReRoughing lacks that flag and is
  // refused both times.
  const auto isExcused = [&](Need need) {
    return occasion == Occasion::Regeneration &&
           (need == Need::TablePlace || (need == Need::Stock && rules.makesStock));
  };
  // An excused need isn't checked at all, so it shows no message either.
  const auto isMet = [&](Need need) { return isExcused(need) || Check(need, op, part); };
  // Stops at the first unmet need, so the user gets one complaint and not a series. A row without
  // needs, such as that of SetMcs, gives Ok.
  return std::ranges::all_of(rules.needs, isMet) ? Status::Ok : Status::BadArgument;
}

std::string rules_DefaultName(const MopRecord &op) {
  // Converted first and cut afterwards: in code page 1252 a character is one byte, so the cut
  // can't split one. In UTF-8 an accented letter takes two bytes and could be torn apart.
  return text_Utf8ToCp1252(appsup_Text(NameOf(op))).substr(0, kMopNameBytes - 1);
}
