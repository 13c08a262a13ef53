#include "CmdTargets/part/OperationDefaults.h"

#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/planar/Path2.h"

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

}  // namespace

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

void OperationDefaults::Remember(MopType type, UnitMode units, const MopBlocks &blocks) {
  if (blocks.strategy) {
    cuts[{mop_CutDefaultsOwner(type), units}] = blocks.strategy->cut;
    entryExits[{mop_EntryExitDefaultsOwner(type), units}] = blocks.strategy->entryExit;
  }
  if (blocks.hole) holes[{type, units}] = *blocks.hole;
  if (blocks.holeAux) holeAuxes[units] = *blocks.holeAux;
}

void defaults_SuitTool(const ToolEntry &tool, MopType type, MopBlocks &blocks) {
  if (type == MopType::Tapping) blocks.hole->tapCycle = HandOf(Tool_Record(tool));
  if (type == MopType::Drilling) {
    double &countersink = blocks.hole->countersinkDiameter;
    countersink = std::min(countersink, 2 * Tool_Record(tool).radius);
  }
  if (!tool.mill || !blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  if (type == MopType::ValleyReMachining) job_RaiseReferenceDiameter(*tool.mill, cut);
  if (type == MopType::ThreadMilling && !path25_HasPitchOf(*tool.mill, cut)) path25_FitThread(*tool.mill, cut);
}
