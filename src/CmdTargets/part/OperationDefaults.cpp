#include "CmdTargets/part/OperationDefaults.h"

#include <algorithm>
#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/toolpath/tools/DTool.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

template <class Key, class Block>
Block LastOr(const std::map<Key, Block> &last, const Key &key, const Block &first) {
  const auto found = last.find(key);
  return found == last.end() ? first : found->second;
}

bool Drills(const MopRecord &op) { return op.type == MopType::Drilling && op.hole && op.tool && op.tool->drill; }

bool IsReamer(const ToolEntry &tool) { return tool.drill && tool.drill->kind == DrillToolKind::Reamer; }

// Whether the drill is as wide as those for hinges and fittings, whose points must not come out below.
bool IsWide(const CuttingTool &drill) { return 2 * drill.radius >= (bs_IsMetric() ? 15 : 0.6) - kPointTolerance; }

// The largest depth that may be typed for a mark with this drill. Without the tool tip people type a little more than
// the length of the point or, with a narrow drill, than half its width. A drill without a point makes no marks.
double DeepestMark(const DrillToolRecord &drill, bool addsToolTip) {
  const double point = DTool_PointLength(drill, drill.radius), deeper = bs_IsMetric() ? 0.5 : 0.02;
  if (addsToolTip || point <= kPointTolerance) return point;
  return (IsWide(drill) ? point : std::max(point, drill.radius)) + deeper;
}

// A mark only spots or sinks a hole that another tool makes; but what is deeper than the point may be a hole of its
// own, as for a magnet, and the point of a large drill may go through a sheet.
enum class Drilled { Mark, MarkOrMagnet, MarkOrSheet, Hole };

Drilled WhatDrills(const MopRecord &op) {
  const MopHoleParams &hole = *op.hole;
  const DrillToolRecord &drill = *op.tool->drill;
  const bool countersinks = hole.drillCycle == ClsCycleSubType::Countersink;
  if (drill.kind == DrillToolKind::CenterDrill || countersinks) return Drilled::Mark;
  if (hole.drillDepth > DeepestMark(drill, hole.addToolTip) + kPointTolerance) return Drilled::Hole;
  if (hole.addToolTip) return Drilled::MarkOrSheet;
  return hole.drillDepth > DeepestMark(drill, true) + kPointTolerance ? Drilled::MarkOrMagnet : Drilled::Mark;
}

// Whether the hole is shallow, as for a hinge: no deeper than half the drill's width, and without its tip. Narrow
// pointed drills make only marks in this way.
bool IsShallow(const MopHoleParams &hole, const ToolWidth &width) {
  return !hole.addToolTip && hole.drillDepth <= width.tip / 2;
}

ClsCycleSubType HandOf(const CuttingTool &tap) {
  const bool isLeft = tap.direction == SpindleDirection::CounterClockwise;
  return isLeft ? ClsCycleSubType::LeftHand : ClsCycleSubType::RightHand;
}

// Steps.

ToolWidth UsualWidth(UnitMode units) {
  const double width = mop_UsualWidth(units == UnitMode::Millimetre);
  return {width, width};
}

// Whether a tool is narrower at its tip or at its widest place: a pointed mill may have cut a wide groove.
bool IsNarrower(const ToolWidth &width, const ToolWidth &than) {
  return width.tip < than.tip - kPointTolerance || width.most < than.most - kPointTolerance;
}

// Limits the levels of a narrower mill to its width. Tapered mills keep theirs, and so do those with a head: a T-slot
// mill must cut below its slot's lips at once.
void SuitLevels(const MillToolRecord &mill, const ToolWidth &width, const StepWidths &last, MopCutParams &cut) {
  if (mill.taperAngle != 0 || MTOOL_HeadHeight(mill) != DBL_MAX) return;
  if (IsNarrower(width, last.rough)) cut.roughStepdown = std::min(cut.roughStepdown, width.tip);
  if (IsNarrower(width, last.finish)) cut.finishStepdown = std::min(cut.finishStepdown, width.tip);
}

// Levels that were left alone, and only shortened for this tool, stay as they were chosen.
void KeepChosenLevels(const ToolEntry &tool, const MopBlocks &last, const StepWidths &lastWidths, MopCutParams &cut,
                      StepWidths &widths) {
  MopBlocks suited = last;
  defaults_SuitOtherTool(tool, lastWidths, MopType::Engraving, suited);
  const auto keep = [&](double MopCutParams::*level, ToolWidth StepWidths::*width) {
    const double chosen = last.strategy->cut.*level, shortened = suited.strategy->cut.*level;
    if (shortened == chosen || cut.*level != shortened) return;
    cut.*level = chosen;
    widths.*width = lastWidths.*width;
  };
  keep(&MopCutParams::roughStepdown, &StepWidths::rough);
  keep(&MopCutParams::finishStepdown, &StepWidths::finish);
}

// A step that was typed as a length, and is at least as large as the mill is wide, becomes a share of that width, as it
// is at first. Where there is no such choice it becomes a shorter length.
void SuitSteps(const MillToolRecord &mill, MopType type, MopCutParams &cut) {
  const double width = 2 * mill.radius;
  const MopCutParams first = mop_CutDefaults(type, true);  // the shares are the same in inches
  const auto toShare = [width]<class Mode>(Mode &mode, double length, double &percent, double usual) {
    if (mode != Mode::Distance || length < width) return;
    mode = Mode::Percent;
    percent = usual;
  };
  const auto shorten = [width](std::initializer_list<double *> lengths, double share) {
    for (double *length : lengths) {
      if (*length >= width) *length = share * width;
    }
  };
  switch (mop_CutDefaultsOwner(type)) {
    using enum MopType;
    case PencilTracing:
    case FourthAxisEngraving: return;  // these keep other values there
    case Profiling: return shorten({&cut.cutStep, &cut.roughStep, &cut.finishStep}, 0.25);
    case Pocketing:
      toShare(cut.finishStepoverMode, cut.finishStepoverDistance, cut.finishStepoverPercent,
              first.finishStepoverPercent);
      break;
    case HorizontalFinishing:
      // A flat mill takes only a skin off the walls. A round one is for slopes, where it would leave ridges.
      if (mill.cornerRadius == 0) {
        if (cut.stepdownMode == StepdownMode::Distance) shorten({&cut.roughStepdown}, 1);
        break;
      }
      [[fallthrough]];
    case HorizontalRoughing:
    case ParallelHillMachining:
    case PocketFinishing:
    case HolePocketing:
    case FourthAxisFinishing:
      toShare(cut.stepdownMode, cut.roughStepdown, cut.stepdownPercent(), first.stepdownPercent());
      break;
    default: break;
  }
  toShare(cut.stepoverMode, cut.stepoverDistance, cut.stepoverPercent, first.stepoverPercent);
}

// The hole as it was made. But a step that was left alone, and only shortened for this drill, stays as `chosen` has it.
LastDrilling WithChosenStep(const MopRecord &op, const LastDrilling &start, const LastDrilling &chosen) {
  MopBlocks suited{.hole = start.hole};
  defaults_SuitOtherTool(*op.tool, start.width, op.type, suited);
  const double step = op.hole->stepIncrement;
  LastDrilling made{*op.hole, defaults_WidthOf(*op.tool)};
  if (step == start.hole.stepIncrement || step != suited.hole->stepIncrement) return made;
  std::tie(made.hole.stepIncrement, made.width) = std::tie(chosen.hole.stepIncrement, chosen.width);
  return made;
}

}  // namespace

bool defaults_IsMark(const MopRecord &op) {
  if (!Drills(op)) return false;
  const Drilled drilled = WhatDrills(op);
  return drilled == Drilled::Mark || drilled == Drilled::MarkOrSheet;
}

ToolWidth defaults_WidthOf(const ToolEntry &tool) {
  const double tip = 2 * Tool_Record(tool).radius;
  if (!tool.mill) return {tip, tip};
  const bool isShaped = MTOOL_IsTapered(tool.mill->shape) || tool.mill->shape == MillToolShape::UserDefined;
  return {tip, 2 * MTOOL_LargestRadius(*tool.mill), isShaped};
}

MopBlocks OperationDefaults::Get(MopType type, UnitMode units) const {
  const bool metric = units == UnitMode::Millimetre;
  MopBlocks blocks;
  if (type == MopType::RotateTable) blocks.rotation.emplace();
  if (mop_GetCategory(type) == MopCategory::Milling) {
    blocks.strategy = {
        LastOr(entryExits, {mop_EntryExitDefaultsOwner(type), units}, mop_EntryExitDefaults(type, metric)),
        LastOr(cuts, {mop_CutDefaultsOwner(type), units}, mop_CutDefaults(type, metric))};
  }
  if (mop_GetCategory(type) == MopCategory::HoleMaking) {
    blocks.hole = LastOr(holes, {type, units}, mop_HoleDefaults(type, metric));
    blocks.holeAux = LastOr(holeAuxes, units, mop_HoleAuxDefaults(metric));
  }
  return blocks;
}

StepWidths OperationDefaults::WidthsOf(MopType type, UnitMode units) const {
  return LastOr(widths, {mop_CutDefaultsOwner(type), units}, StepWidths(UsualWidth(units)));
}

std::optional<HeightZero> OperationDefaults::ZeroOf(MopType type, UnitMode units) const {
  const auto found = zeros.find({mop_CutDefaultsOwner(type), units});
  return found == zeros.end() ? std::nullopt : std::optional(found->second);
}

void OperationDefaults::Remember(UnitMode units, const HeightZero &zero, const MopRecord &op) {
  const Key cutKey{mop_CutDefaultsOwner(op.type), units};
  const MopBlocks last = Get(op.type, units);
  const StepWidths lastWidths = WidthsOf(op.type, units);
  if (op.tool) widths[cutKey] = defaults_WidthOf(*op.tool);
  if (op.strategy) {
    // A shaped mill may also have taken over the Stock of a fit. Then that is still the Stock of a fit.
    const bool isStockLeftAlone = op.strategy->cut.stock == last.strategy->cut.stock;
    widths[cutKey].rough.isShaped &= !isStockLeftAlone || lastWidths.rough.isShaped;
    if (!IsTopLeftAlone(cutKey, zero, op.strategy->cut)) topSides[cutKey] = {SideOf(zero, op.strategy->cut)};
    zeros[cutKey] = zero;
    MopCutParams &cut = cuts[cutKey] = op.strategy->cut;
    if (op.type == MopType::Facing) {
      cut.totalDepth = cut.roughDepth = cut.finishDepth = cut.useGivenZ = 0;
      cut.givenZ = DBL_MAX;
    }
    if (op.type == MopType::Engraving) KeepChosenLevels(*op.tool, last, lastWidths, cut, widths[cutKey]);
    entryExits[{mop_EntryExitDefaultsOwner(op.type), units}] = op.strategy->entryExit;
  }
  if (op.hole && op.type != MopType::Drilling) holes[{op.type, units}] = *op.hole;
  if (op.holeAux) holeAuxes[units] = *op.holeAux;
}

void OperationDefaults::NoteOtherTool(UnitMode units, const ToolWidth &before, const MopRecord &op) {
  const Key key{mop_CutDefaultsOwner(op.type), units};
  const auto last = cuts.find(key);
  const bool isShaped = defaults_WidthOf(*op.tool).isShaped;
  if (isShaped == before.isShaped || last == cuts.end() || last->second.stock != op.strategy->cut.stock) return;
  widths[key].rough.isShaped = isShaped;
}

OperationDefaults::TopSide OperationDefaults::SideOf(const HeightZero &zero, const MopCutParams &cut) {
  return {zero.frame.axes.z, zero.partTop - cut.givenZ};
}

// Whether "Top (T)" is switched on with the same value as last time. Behind another Set MCS it counts as chosen anew.
bool OperationDefaults::IsTopLeftAlone(const Key &key, const HeightZero &zero, const MopCutParams &cut) const {
  if (!topSides.contains(key) || zeros.at(key).setMcs != zero.setMcs) return false;
  const MopCutParams &last = cuts.at(key);
  return last.useGivenZ && cut.useGivenZ && last.givenZ == cut.givenZ;
}

bool OperationDefaults::HasTopOfLowerSide(const HeightZero &zero, UnitMode units, const MopRecord &op) const {
  const auto sides = topSides.find({mop_CutDefaultsOwner(op.type), units});
  if (sides == topSides.end() || !op.strategy->cut.useGivenZ) return false;
  const TopSide here = SideOf(zero, op.strategy->cut);
  const auto isHere = [&](const TopSide &side) { return bs_PointsEqualTol(side.up, here.up, kPointTolerance); };
  if (std::ranges::any_of(sides->second, isHere)) return false;
  return here.above - sides->second.front().above > (units == UnitMode::Millimetre ? 0.1 : 0.004);
}

void OperationDefaults::AcceptTop(UnitMode units, const HeightZero &zero, const MopRecord &op) {
  if (op.strategy) topSides[{mop_CutDefaultsOwner(op.type), units}].push_back(SideOf(zero, op.strategy->cut));
}

void OperationDefaults::MoveZeros(UnitMode units, const Vec3 &way) {
  for (auto &[key, zero] : zeros) {
    if (zero.setMcs && key.second == units) zero.frame.origin += way;
  }
}

LastDrilling OperationDefaults::DrillingWith(const ToolEntry &tool, UnitMode units) const {
  const auto mark = marks.find({Tool_Record(tool).name, units});
  if (mark != marks.end()) return mark->second;
  const bool centres = tool.drill && tool.drill->kind == DrillToolKind::CenterDrill;
  if (centres && lastCentrings.contains(units)) return lastCentrings.at(units);
  const double pilot = centres ? tool.drill->tipLength : 0;
  LastDrilling start{mop_HoleDefaults(MopType::Drilling, units == UnitMode::Millimetre), UsualWidth(units)};
  // After marks alone the usual depth might go through the part.
  start.hole.drillDepth = pilot > 0 ? pilot : LastOr(lastMarkDepths, units, start.hole.drillDepth);
  const std::int32_t usualTip = start.hole.addToolTip;
  start = LastOr(lastHoles, units, LastOr(lastInSheets, units, start));
  // Narrow drills may well go through, and have it as before a shallow hole.
  if (!IsWide(Tool_Record(tool))) start.hole.addToolTip = LastOr(lastTips, units, usualTip);
  if (pilot > 0) start.hole.drillDepth = std::min(pilot, start.hole.drillDepth);
  if (IsReamer(tool)) start.hole.drillDepth = LastOr(reamedDepths, units, start.hole.drillDepth);
  return start;
}

void OperationDefaults::RememberMark(UnitMode units, const MopRecord &op, const LastDrilling &last) {
  if (WhatDrills(op) == Drilled::Hole) return;
  marks[{op.tool->drill->name, units}] = last;
  lastMarkDepths[units] = op.hole->drillDepth;
  if (op.tool->drill->kind == DrillToolKind::CenterDrill) lastCentrings[units] = last;
}

// Whether the operation drills older holes than the last ones. All holes of one depth are one group.
bool OperationDefaults::IsOlderHole(UnitMode units, const MopRecord &op) const {
  if (!Drills(op) || !lastHoles.contains(units)) return false;
  const Drilled drilled = WhatDrills(op);
  if (drilled != Drilled::Hole && drilled != Drilled::MarkOrMagnet) return false;
  const double last = lastHoles.at(units).hole.drillDepth;
  return op.hole->drillDepth != (IsReamer(*op.tool) ? LastOr(reamedDepths, units, last) : last);
}

// A magnet's hole that becomes deeper than its drill is wide never was one. Unless another was drilled since, it is the
// last hole.
bool OperationDefaults::BecomesLastHole(UnitMode units, const MopRecord &op, const MopRecord &before) const {
  const bool isDeep = op.hole->drillDepth > 2 * op.tool->drill->radius;
  return isDeep && WhatDrills(before) == Drilled::MarkOrMagnet && lastMarkDepths.contains(units);
}

// Remembers the depth of reamed holes if it differs from that of the last drilled ones. Otherwise the next reaming
// follows the drilled holes.
void OperationDefaults::RememberReamed(UnitMode units, const MopRecord &op) {
  reamedDepths.erase(units);
  const double depth = op.hole->drillDepth;
  if (depth != DrillingWith(*op.tool, units).hole.drillDepth) reamedDepths[units] = depth;
}

void OperationDefaults::CorrectOlderHole(UnitMode units, const MopRecord &op, const MopRecord &before) {
  const auto own = marks.find({op.tool->drill->name, units});
  if (own == marks.end()) return;
  LastDrilling &last = own->second;
  if (last.hole == WithChosenStep(before, last, last).hole) last = WithChosenStep(op, last, last);
}

void OperationDefaults::RememberDrilling(UnitMode units, const MopRecord &op, const MopRecord *before) {
  if (before && before->hole == op.hole) return;
  if (before && IsOlderHole(units, *before) && !BecomesLastHole(units, op, *before)) {
    return CorrectOlderHole(units, op, *before);
  }
  if (!Drills(op)) return;
  if (IsReamer(*op.tool)) return RememberReamed(units, op);
  const LastDrilling start = DrillingWith(*op.tool, units), last = WithChosenStep(op, start, start);
  RememberMark(units, op, last);
  const Drilled drilled = WhatDrills(op);
  if (drilled == Drilled::MarkOrSheet) lastInSheets[units] = last;
  if (drilled >= Drilled::MarkOrSheet && !before) reamedDepths.erase(units);
  if (drilled != Drilled::Hole) return;
  // A hole that starts without the tip, for a shallow one had none, says nothing of others.
  const bool choosesTip = last.hole.addToolTip || start.hole.addToolTip;
  lastMarkDepths.erase(units);
  lastHoles[units] = WithChosenStep(op, start, LastOr(lastHoles, units, start));
  const std::pair tool{op.tool->drill->name, units};
  if (IsShallow(last.hole, defaults_WidthOf(*op.tool))) {
    marks[tool] = last;
  } else {
    marks.erase(tool);
    if (choosesTip) lastTips[units] = last.hole.addToolTip;
  }
}

void defaults_SuitOtherTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks) {
  const ToolWidth width = defaults_WidthOf(tool);
  const bool isNarrower = IsNarrower(width, last.rough);
  if (type == MopType::Tapping) blocks.hole->tapCycle = HandOf(Tool_Record(tool));
  if (type == MopType::Drilling && isNarrower) {
    double &peck = blocks.hole->stepIncrement;
    if (peck > 3 * width.tip) peck = width.tip;
  }
  const bool isPointed = width.tip <= kPointTolerance;  // and has no width of which a step could be a share
  if (!tool.mill || !blocks.strategy || isPointed) return;
  MopCutParams &cut = blocks.strategy->cut;
  if (type == MopType::Engraving) return SuitLevels(*tool.mill, width, last, cut);
  if (isNarrower) SuitSteps(*tool.mill, type, cut);
}

void defaults_SuitTool(const ToolEntry &tool, const StepWidths &last, MopType type, MopBlocks &blocks) {
  defaults_SuitOtherTool(tool, last, type, blocks);
  if (type == MopType::Drilling) {
    double &countersink = blocks.hole->countersinkDiameter;
    countersink = std::min(countersink, defaults_WidthOf(tool).tip);
  }
  if (!tool.mill || !blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  if (type == MopType::ValleyReMachining) job_RaiseReferenceDiameter(*tool.mill, cut);
  if (type == MopType::ThreadMilling && !path25_HasPitchOf(*tool.mill, cut)) path25_FitThread(*tool.mill, cut);
  // With the Stock below 0 of a chamfer or a moulding an outline would become too small. Other mills have it for a fit,
  // and the next mill needs it as well.
  const bool isAfterForm = last.rough.isShaped && !defaults_WidthOf(tool).isShaped;
  if (isAfterForm && mop_CutDefaultsOwner(type) == MopType::Profiling) cut.stock = std::max(cut.stock, 0.0);
}
