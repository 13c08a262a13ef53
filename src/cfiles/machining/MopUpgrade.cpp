// What the parameters of versions 1 to 4 mean today.
#include "cfiles/machining/MopArchive.h"
#include "cfiles/machining/pathparams.h"
#include "cfiles/toolpath/edit/clscleanup.h"

namespace {

using enum MopType;

constexpr double kPercent = 0.01;

// The old numbers of the ways into a pass. Profiles and levels had those from the side, other finishing the upright
// ones.
constexpr LeadKind kOldRamp{1}, kOldVerticalArc{2}, kOldLine{3}, kOldArc{4};

// Pairs of an old number and today's code.
template <class Code>
using Renumbering = std::initializer_list<std::pair<Code, Code>>;
// An old number without a pair here, such as 2, stays as it is.
const Renumbering<MaterialEntry> kEntryTypes = {{MaterialEntry{0}, MaterialEntry::Vertical},
                                                {MaterialEntry{1}, MaterialEntry::PathRamp},
                                                {MaterialEntry{6}, MaterialEntry::LinearRamp},
                                                {MaterialEntry{7}, MaterialEntry::HelixRamp}};
const Renumbering<LeadKind> kLevelEngageKinds = {
    {LeadKind::None, LeadKind::VerticalApproach}, {kOldLine, LeadKind::Line}, {kOldArc, LeadKind::Arc}};

// Looks the value up once, so a new code that equals another pair's old number isn't translated
// again. A second call could translate it wrongly.
template <class Code>
void Renumber(Renumbering<Code> pairs, Code &value) {
  const auto found = std::find_if(pairs.begin(), pairs.end(), [&](const auto &pair) { return pair.first == value; });
  if (found != pairs.end()) value = found->second;
}

void ResetLevels(bool metric, MopCutParams &cut) {
  cut.useGivenZ = cut.useBottomZ = 0;
  cut.givenZ = cut.bottomZ = 0;
  cut.stepdownMode = StepdownMode::Percent;
  cut.finishStepdown = 50;
  cut.roughStepdown = metric ? 2.5 : 0.25;
}

// The side was one of four corners; its lower bit is now the direction of one-way passes.
void SplitStartCorner(MopCutParams &cut) {
  // The upper bit of the corner becomes the side and the lower one the direction: corner 2 gives
  // side 1 and direction 0. A number outside 0 to 3 leaves both fields alone.
  constexpr int kCorners = 4;
  const int corner = static_cast<int>(cut.cutSide);
  if (corner < 0 || corner >= kCorners) return;
  cut.cutSide = CutSide{corner / 2};
  // Until here the field holds a flag, 1 for one-way passes; afterwards it holds a CutDirection
  // under the type StepoverMode.
  const bool oneWay = cut.finishStepoverMode == StepoverMode{true};
  cut.finishStepoverMode = static_cast<StepoverMode>(oneWay ? CutDirection{corner % 2} : CutDirection::Mixed);
}

// From a top and a bottom to a depth.
void UpgradeDepths(const ToolEntry *tool, MopCutParams &cut) {
  // A depth needs both levels: from 10 down to -5 it is 15. With one missing, the depths and the
  // rough step-down become 0.
  const bool bounded = cut.useGivenZ && cut.useBottomZ;
  cut.totalDepth = cut.roughDepth = bounded ? cut.givenZ - cut.bottomZ : 0;
  cut.finishDepth = 0;
  if (!bounded) {
    cut.roughStepdown = 0;
  } else if (cut.stepdownMode == StepdownMode::Count && cut.stepdownCount != 0) {
    // A depth of 15 in 3 steps gives 5. A count of 0 keeps the stored step-down, as does percent
    // mode without a tool.
    cut.roughStepdown = cut.totalDepth / cut.stepdownCount;
  } else if (cut.stepdownMode == StepdownMode::Percent && tool) {
    // The percentage is of the tool's diameter: radius 5 and 50 percent give a step of 5.
    cut.roughStepdown = 2 * Tool_Record(*tool).radius * cut.finishStepdown * kPercent;
  }
  if (cut.pattern != CutPattern::Linear) cut.patternOption = 0;
}

// The width is the pass count times the step that path_ComputeStepover puts into cutStep, so 4
// passes of 2 make 8. With a single pass, without a mill or when the computation fails, the total
// width stays as it was.
void UpgradeProfileWidth(const ToolEntry *tool, MopCutParams &cut) {
  if (cut.passCount <= 1 || !tool || !tool->mill) return;
  if (path_ComputeStepover(cut, *tool->mill, nullptr, ScallopShape::Tool, cut.cutStep) != Status::Ok) return;
  cut.totalCutWidth = cut.passCount * cut.cutStep;
}

// The two depths were kept in the step-down and the step-over.
void UpgradeEngravingDepths(MopCutParams &cut) {
  // Both depths must be taken out before roughStepdown gets its new meaning below. With 6 and 1
  // stored, the total is 7, and a step-down count of 3 makes the step 2.
  cut.roughDepth = cut.roughStepdown;
  cut.finishDepth = cut.stepoverDistance;
  cut.totalDepth = cut.roughDepth + cut.finishDepth;
  if (cut.stepdownCount >= 1) {
    cut.roughStepdown = cut.roughDepth / cut.stepdownCount;
  } else if (cut.passCount >= 1) {
    // Without a step-down count, the finish depth is divided by the passes instead. With neither
    // count, the step remains the whole rough depth.
    cut.roughStepdown = cut.finishDepth / cut.passCount;
  }
}

void UpgradeCut(bool metric, const MopRecord &op, MopCutParams &cut) {
  switch (op.type) {
    case FourthAxisFinishing: ResetLevels(metric, cut); break;
    case FourthAxisEngraving: cut.limitToPart = 0; break;
    case PlungeRoughing:
    case PlungeReRoughing:
    case ParallelFinishing:
    case ParallelHillMachining: SplitStartCorner(cut); break;
    case Pocketing:
    case Facing:
    case Profiling: UpgradeDepths(op.tool, cut); break;
    case Engraving: UpgradeEngravingDepths(cut); break;
    default: break;
  }
  if (op.type == Profiling) UpgradeProfileWidth(op.tool, cut);
}

// The exit was not chosen apart from the entry.
void SetBothEnds(LeadKind kind, Approach approachMode, MopEntryExitParams &block) {
  block.engageKind = block.retractKind = kind;
  block.approachMode = block.departureMode = approachMode;
}

// The old kind is tested before SetBothEnds overwrites it. Kinds other than none, line and arc
// keep all their fields. The old side line length and side arc radius serve for both entry and
// exit.
void UpgradeProfileLeads(MopEntryExitParams &block) {
  if (block.engageKind == LeadKind::None) {
    SetBothEnds(LeadKind::None, Approach::None, block);
  } else if (block.engageKind == kOldLine) {
    SetBothEnds(LeadKind::Line, Approach::None, block);
    block.engageRampLength = block.retractRampLength = block.engageSideLineLength;
    block.engageRampAngle = block.retractRampAngle = 45;
  } else if (block.engageKind == kOldArc) {
    SetBothEnds(LeadKind::Arc, Approach::None, block);
    block.engageArcRadius = block.retractArcRadius = block.engageSideArcRadius;
  }
}

// No lead turns into a vertical approach and departure, whose offsets come from
// relinkEngageLength. A ramp or vertical arc gets offsets of 0, and any other kind is left alone.
void UpgradeFinishingLeads(MopEntryExitParams &block) {
  if (block.engageKind == LeadKind::None) {
    SetBothEnds(LeadKind::None, Approach::Vertical, block);
    block.approachOffset = block.departureOffset = block.relinkEngageLength;
  } else if (block.engageKind == kOldRamp || block.engageKind == kOldVerticalArc) {
    SetBothEnds(block.engageKind == kOldRamp ? LeadKind::Ramp : LeadKind::VerticalArc, Approach::None, block);
    block.approachOffset = block.departureOffset = 0;
  }
}

void UpgradeEntryExit(MopType type, const MopCutParams &cut, MopEntryExitParams &block) {
  switch (type) {
    case HorizontalRoughing:
    case HorizontalReRoughing:
    case Pocketing:
    case Facing: Renumber(kEntryTypes, block.inMaterialEntryType); break;
    case HorizontalFinishing:
      // Entry types are translated only when optimizeBetweenLevels is set; the engage kind is
      // translated either way, through the fall into the next case.
      if (cut.optimizeBetweenLevels) Renumber(kEntryTypes, block.inMaterialEntryType);
      [[fallthrough]];
    case HorizontalHillMachining: Renumber(kLevelEngageKinds, block.engageKind); break;
    case Profiling: UpgradeProfileLeads(block); break;
    case PencilTracing:
    case ParallelFinishing:
    case PlateauMachining:
    case ParallelHillMachining:
    case ValleyReMachining:
    case PocketFinishing:
    case RadialMachining:
    case SpiralMachining:
    case CurveMachining:
    case Between2Curves:
    case Engraving:
    case ReversePostMilling: UpgradeFinishingLeads(block); break;
    default: break;
  }
}

}  // namespace

// Must run just once on old parameters, since the new values share fields with the old ones: a
// second run on an engraving would take its new step-down for the rough depth. An operation
// without a strategy is left untouched, its toolpath included.
void mop_UpgradeParams(bool metric, MopRecord &op) {
  if (!op.strategy) return;
  UpgradeCut(metric, op, op.strategy->cut);
  UpgradeEntryExit(op.type, op.strategy->cut, op.strategy->entryExit);
  if (op.toolpath) cls_PaintToMotionTypes(*op.toolpath);
}
