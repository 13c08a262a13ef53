#include "ui/browser/OperationBuffer.h"

#include "CmdTargets/part/outdating.h"
#include "cfiles/toolpath/cls.h"
#include "ui/browser/rows.h"

namespace {

void SetName(const std::string &name, MopRecord &op) {
  op.name = name;
  if (op.toolpath) cls_UpdateCutterFromTool(name, nullptr, *op.toolpath);
}

}  // namespace

void OperationBuffer::Keep(Owned<MopRecord> op) {
  waiting = std::move(op);
  geometryStamp = part.database.GetChangeStamp();
  units = part.GetUnitMode();
}

void OperationBuffer::Cut(const MopRecord &op) {
  Keep(part.RemoveOperation(&op));
  part.UpdateAllViews(HintOperationsRemoved);
}

MopRecord &OperationBuffer::Paste(const MopRecord *after) {
  LetGoOfWhatIsGone();
  if (geometryStamp != part.database.GetChangeStamp() && waiting->regions) part_Outdate(*waiting);
  SetName(FreeName(waiting->name, kMopNameBytes - 1, [this](auto &name) { return IsNameTaken(name); }), *waiting);
  return Place(std::move(waiting), after);
}

void OperationBuffer::DeleteAll() {
  part.DeleteAllOperations();
  waiting.reset();
  part.UpdateAllViews(HintOperationsRemoved);
}

void OperationBuffer::Move(const MopRecord &op, const MopRecord *after) { Place(part.RemoveOperation(&op), after); }

MopRecord &OperationBuffer::Place(Owned<MopRecord> op, const MopRecord *after) {
  MopRecord &placed = part.InsertOperationAfter(after, std::move(op));
  const bool cuts = placed.toolpath && mop_GetCategory(placed) != MopCategory::Setup;
  const bool otherFrame = cuts && !part_IsSameFrame(placed.toolpath->msys, part.GetOperationMcs(&placed));
  if (otherFrame || CutsRest(placed)) part_Outdate(placed);
  part.UpdateAllViews(HintOperationMoved);
  return placed;
}

bool OperationBuffer::Rename(MopRecord &op, const std::string &name) {
  if (name.empty() || IsNameTaken(name)) return false;
  SetName(name, op);
  if (&op == part.GetCurrentOperation()) part.UpdateAllViews(HintToolpathEditor, EditorUpdate::Refresh);
  part.UpdateAllViews(HintRegionsChanged);
  return true;
}

bool OperationBuffer::IsNameTaken(const std::string &name) const {
  return std::ranges::any_of(part.GetOperationRing(), [&](const Owned<MopRecord> &op) { return op->name == name; });
}

void OperationBuffer::LetGoOfWhatIsGone() {
  if (std::ranges::none_of(part.tools, [&](const ToolEntry &tool) { return &tool == waiting->tool; })) {
    waiting->tool = nullptr;
  }
  if (!waiting->regions) return;
  MopRegions left;
  for (const MGraphic *curve : part.database.FindCurvesByTraces(waiting->regions->traces)) {
    left.push_back(curve->GetTrace());
  }
  if (left != waiting->regions->traces) mop_SetRegions(*waiting, std::move(left));
}

void OperationBuffer::OnUpdate(const Update &update) {
  if (!waiting) return;
  switch (update.hint) {
    case HintPartClosing:
      waiting->tool = nullptr;
      if (waiting->regions) mop_SetRegions(*waiting, {});
      return;
    case HintNewPart:
      if (units != part.GetUnitMode()) waiting.reset();  // its numbers would be taken for the other unit's
      return;
    case HintStockChanged:
    case HintMachineChanged: return part_Outdate(*waiting);
    case HintToolListChanged:
    case HintToolsEdited:
    case HintKnowledgeBaseLoaded:
    case HintCurvesChanged: return LetGoOfWhatIsGone();
    default: return;
  }
}
