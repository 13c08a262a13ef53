#include "CmdTargets/part/OperationDefaults.h"

#include <cfloat>

#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/planar/Path2.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

template <class Key, class Block>
Block LastOr(const std::map<Key, Block> &last, const Key &key, const Block &first) {
  const auto found = last.find(key);
  return found == last.end() ? first : found->second;
}

ClsCycleSubType HandOf(const CuttingTool &tap) {
  const bool isLeft = tap.direction == SpindleDirection::CounterClockwise;
  return isLeft ? ClsCycleSubType::LeftHand : ClsCycleSubType::RightHand;
}

// Steps.

// At either place: a pointed mill may have cut a wide groove.
bool IsNarrower(const ToolWidth &width, const ToolWidth &than) {
  return width.tip < than.tip - kPointTolerance || width.most < than.most - kPointTolerance;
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
    case Engraving:
      // A T-slot mill must cut below its slot's lips at once.
      if (mill.taperAngle == 0 && MTOOL_HeadHeight(mill) == DBL_MAX) {
        shorten({&cut.roughStepdown, &cut.finishStepdown}, 1);
      }
      return;
    case Profiling: return shorten({&cut.cutStep, &cut.roughStep, &cut.finishStep}, 0.25);
    case Pocketing:
      toShare(cut.finishStepoverMode, cut.finishStepoverDistance, cut.finishStepoverPercent,
              first.finishStepoverPercent);
      break;
    case HorizontalRoughing:
    case HorizontalFinishing:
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

}  // namespace

ToolWidth defaults_WidthOf(const ToolEntry &tool) {
  const double tip = 2 * Tool_Record(tool).radius;
  return {tip, tool.mill ? 2 * MTOOL_LargestRadius(*tool.mill) : tip};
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

ToolWidth OperationDefaults::WidthOf(MopType type, UnitMode units) const {
  return LastOr(widths, {mop_CutDefaultsOwner(type), units}, {});
}

void OperationDefaults::Remember(UnitMode units, const MopRecord &op) {
  const Key cutKey{mop_CutDefaultsOwner(op.type), units};
  if (op.tool) widths[cutKey] = defaults_WidthOf(*op.tool);
  if (op.strategy) {
    MopCutParams &cut = cuts[cutKey] = op.strategy->cut;
    if (op.type == MopType::Facing) cut.totalDepth = cut.roughDepth = cut.finishDepth = 0;
    entryExits[{mop_EntryExitDefaultsOwner(op.type), units}] = op.strategy->entryExit;
  }
  if (op.hole) holes[{op.type, units}] = *op.hole;
  if (op.holeAux) holeAuxes[units] = *op.holeAux;
}

void defaults_SuitOtherTool(const ToolEntry &tool, const ToolWidth &last, MopType type, MopBlocks &blocks) {
  const ToolWidth width = defaults_WidthOf(tool);
  if (type == MopType::Tapping) blocks.hole->tapCycle = HandOf(Tool_Record(tool));
  if (!IsNarrower(width, last)) return;
  if (type == MopType::Drilling) {
    double &peck = blocks.hole->stepIncrement;
    if (peck > 3 * width.tip) peck = width.tip;
  }
  const bool isPointed = width.tip <= kPointTolerance;  // and has no width of which a step could be a share
  if (tool.mill && blocks.strategy && !isPointed) SuitSteps(*tool.mill, type, blocks.strategy->cut);
}

void defaults_SuitTool(const ToolEntry &tool, const ToolWidth &last, MopType type, MopBlocks &blocks) {
  defaults_SuitOtherTool(tool, last, type, blocks);
  if (type == MopType::Drilling) {
    double &countersink = blocks.hole->countersinkDiameter;
    countersink = std::min(countersink, defaults_WidthOf(tool).tip);
  }
  if (!tool.mill || !blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  if (type == MopType::ValleyReMachining) job_RaiseReferenceDiameter(*tool.mill, cut);
  if (type == MopType::ThreadMilling && !path25_HasPitchOf(*tool.mill, cut)) path25_FitThread(*tool.mill, cut);
}
