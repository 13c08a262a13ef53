/*
 * Turns the status of a failed computation and the record of its operation into a sentence for the
 * user, or into nothing if there is no advice to add. For NoToolpath the cause is derived from the
 * type, the selected curves and the "Clear Flats" choice; for BadHoleDiameter it comes from
 * comparing the tool with the hole. The helpers return a UserText, which notoolpath_AdviceOn turns
 * into a string at the end. The record is read, not changed.
 */
#include "CmdTargets/operations/NoToolpath.h"

#include "CmdTargets/operations/OperationRules.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// Whether the operation cuts only full steps, and so misses what stands less than a step above a flat.
bool RoughsFullStepsOnly(const MopRecord &record) {
  // The plunging kinds are left out on purpose: "Clear Flats" isn't suggested for them, and they
  // get the plain text from the switch below.
  const bool inLevels = record.type == MopType::HorizontalRoughing || record.type == MopType::HorizontalReRoughing;
  return inLevels && !record.strategy->cut.clearFlats();
}

// Why an operation has found nothing to cut. The drivers give one status for all kinds of operations, but each kind has
// only one cause.
UserText ReasonWithoutToolpath(const MopRecord &record, bool hasPart) {
  using enum MopType;
  // This must stand before the switch, which lists the same two types. They reach it only with
  // "Clear Flats" on, when suggesting it would be no help.
  if (RoughsFullStepsOnly(record)) {
    return {0,
            "Nothing is left to cut: between its levels this tool reaches no stock above the part.  \"Clear Flats\" "
            "also cuts what is thinner than a step."};
  }
  switch (record.type) {
    case HorizontalRoughing:
    case HorizontalReRoughing:
    case PlungeRoughing:
    case PlungeReRoughing:
      return {0, "Nothing is left to cut: between its levels this tool reaches no stock above the part."};
    case ReMachining:
    case ValleyReMachining: return {0, "Nothing is left to cut: this tool reaches no farther than the previous one."};
    case PencilTracing: return {0, "The part has no corner in which this tool touches both sides."};
    case ParallelHillMachining:
    case HorizontalHillMachining: return {0, "The part has no slope between these angles."};
    case PlateauMachining: return {0, "The part has no flat that this tool reaches."};
    case RadialMachining:
    case SpiralMachining:
    case CurveMachining:
    case Between2Curves: return {0, "Seen from above, the selected curves leave nothing of the part to cut."};
    case Facing:
    case Pocketing:
    case AdvancedPocketing:
    case PocketFinishing: return {0, "The tool has no room in the selected curves.  Use a smaller tool."};
    case Profiling:
    case AdvancedProfiling:
      // Here the model picks the side, so telling the user to choose the other one would be no
      // use. Without a part there is no model to ask, and the general text below holds even if the
      // option is set.
      if (hasPart && record.strategy->cut.sideFromModel) {
        return {0,
                "The tool has no room on the side of the curves that \"Determine using 3D Model\" chooses.  Use a "
                "smaller tool."};
      }
      return {0, "The tool has no room on this side of the curves.  Choose the other side, or use a smaller tool."};
    default: return {};
  }
}

UserText AdviceWithoutToolpath(const MopRecord &record, bool hasPart) {
  // The field is a diameter and the tool stores a radius, hence the factor 2. With a mill of
  // radius 5, a reference of 10 or less is caught here, while 10.5 goes on to the general reason.
  const bool leavesNothing = record.type == MopType::ReMachining && record.tool && record.tool->mill &&
                             record.strategy->cut.refToolDiameter <= 2 * record.tool->mill->radius;
  if (leavesNothing) {
    return {0,
            "Type the diameter of the previous tool as Reference Tool Diameter.  It must be larger than the diameter "
            "of this tool."};
  }
  // Curves are often still selected from the operation before.
  const bool needsCurves = std::ranges::count(rules_Find(record.type)->needs, Need::Regions) > 0;
  // Where curves are optional, selected ones confine the cut and are the first thing to suspect.
  // Where they are required, or none are selected, the reason that belongs to the type applies.
  if (needsCurves || !record.regions || record.regions->traces.empty()) return ReasonWithoutToolpath(record, hasPart);
  if (RoughsFullStepsOnly(record)) {
    return {0,
            "The tool has no room in the selected curves or finds nothing to cut there, or only what is thinner than a "
            "step is left, which \"Clear Flats\" cuts.  To cut the whole part, select no curves."};
  }
  return {0,
          "The tool has no room in the selected curves or finds nothing to cut there.  To cut the whole part, select "
          "no curves."};
}

// How wide all steps of an internal thread may be together; not above 0 if the tool is too wide for the hole itself.
double RoomForThreadSteps(const MopRecord &record) {
  // A thread diameter of 20 and a tool of radius 6 leave 10 - 6 = 4; a tool of radius 10 leaves 0.
  return record.strategy->cut.threadDiameter() / 2 - Tool_Record(*record.tool).radius;
}

// Tells a total width that is too large from a tool that is too large. The room must be above 0,
// or the advice would tell the user to type at most zero or a negative width.
bool HasTooWideThreadSteps(const MopRecord &record) {
  if (record.type != MopType::ThreadMilling) return false;
  const MopCutParams &cut = record.strategy->cut;
  return cut.multipleSteps() && cut.leadCount > 0 && RoomForThreadSteps(record) > 0;
}

}  // namespace

std::string notoolpath_AdviceOn(Status status, const MopRecord &record, bool hasPart) {
  if (status == Status::NoToolpath) return appsup_Text(AdviceWithoutToolpath(record, hasPart));
  // The whole advice is the path of the program, so that the user sees which one was meant.
  if (status == Status::UnreadableProgram) return mop_GetProgramPath(record.strategy->cut);
  if (status == Status::OpenLoop && record.type == MopType::Engraving) {
    return appsup_Text({0, "To make the tool follow open lines, choose \"On Condition\"."});
  }
  // From here on the hole is too small for the tool. The texts below read the tool, so the record
  // must have one.
  if (status != Status::BadHoleDiameter) return {};
  const std::string width = text_Format("%.4g", 2 * Tool_Record(*record.tool).radius);
  const bool isRoundBoss =
      record.type == MopType::ThreadMilling && record.strategy->cut.threadType != ThreadType::Internal;
  // An external thread is cut around a boss, so advice about room in a hole would mislead.
  if (isRoundBoss) return {};
  if (HasTooWideThreadSteps(record)) {
    return appsup_Text(
        {0,
         "This hole has no room for a \"Total Cut Width\" of %1.  Type at most %2.",
         {text_Format("%.4g", record.strategy->cut.threadWidth), text_Format("%.4g", RoomForThreadSteps(record))}});
  }
  if (record.type == MopType::HolePocketing) {
    return appsup_Text(
        {0, "The tool is %1 wide, and has no room in this hole.  Use a drill or a smaller mill.", {width}});
  }
  // Without a hole block there is no countersink diameter to quote. An internal thread whose tool
  // is too wide for the hole ends here, too.
  if (!record.hole) return appsup_Text({0, "The tool is %1 wide, and has no room in this hole.", {width}});
  return appsup_Text({0,
                      "The Counter Sink Dia. is %1, and the tool is only %2 wide.",
                      {text_Format("%.4g", record.hole->countersinkDiameter), width}});
}
