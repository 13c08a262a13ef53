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

void OperationBuffer::Copy(const std::vector<MopRecord *> &operations) {
  waiting.clear();
  for (const MopRecord *op : operations) waiting.push_back(mop_CopyOp(*op));
  Note();
}

void OperationBuffer::Note() {
  geometryStamp = part.database.GetChangeStamp();
  units = part.GetUnitMode();
}

void OperationBuffer::Cut(const std::vector<MopRecord *> &operations) {
  if (operations.empty()) return;
  waiting.clear();
  for (const MopRecord *op : operations) waiting.push_back(part.RemoveOperation(op));
  Note();
  part.UpdateAllViews(HintOperationsRemoved);
}

MopRecord &OperationBuffer::Paste(const MopRecord *after) {
  LetGoOfTools();
  MopRecord *last = nullptr;
  for (Owned<MopRecord> &op : std::exchange(waiting, {})) {
    LetGoOfCurves(*op);
    if (geometryStamp != part.database.GetChangeStamp() && op->regions) part_Outdate(*op);
    SetName(FreeName(op->name, kMopNameBytes - 1, [this](auto &name) { return IsNameTaken(name); }), *op);
    last = &Place(std::move(op), last ? last : after);
  }
  return *last;
}

void OperationBuffer::Move(const MopRecord &op, const MopRecord *after) { Place(part.RemoveOperation(&op), after); }

MopRecord &OperationBuffer::Place(Owned<MopRecord> op, const MopRecord *after) {
  MopRecord &placed = part.InsertOperationAfter(after, std::move(op));
  const bool cuts = placed.toolpath && mop_GetCategory(placed) != MopCategory::Setup;
  const bool otherFrame = cuts && !part_IsSameFrame(placed.toolpath->msys, part.GetOperationMcs(&placed));
  if (otherFrame || RunsThroughCleared(placed)) part_Outdate(placed);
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

void OperationBuffer::LetGoOfTools() {
  for (const Owned<MopRecord> &op : waiting) {
    if (std::ranges::none_of(part.tools, [&](const ToolEntry &tool) { return &tool == op->tool; })) op->tool = nullptr;
  }
}

void OperationBuffer::LetGoOfCurves(MopRecord &op) const {
  if (!op.regions) return;
  MopRegions left;
  for (const MGraphic *curve : part.database.FindCurvesByTraces(op.regions->traces)) left.push_back(curve->GetTrace());
  if (left == op.regions->traces) return;
  op.regions->lost += static_cast<int>(op.regions->traces.size() - left.size());
  op.regions->traces = std::move(left);
  op.regions->id = NextObjectId();
}

void OperationBuffer::OnUpdate(const Update &update) {
  switch (update.hint) {
    case HintPartClosing:
      for (const Owned<MopRecord> &op : waiting) {
        op->tool = nullptr;
        if (op->regions) mop_SetRegions(*op, {});
      }
      return;
    case HintNewPart:
      if (units != part.GetUnitMode()) waiting.clear();  // their numbers would be taken for the other unit's
      return;
    case HintStockChanged:
    case HintMachineChanged:
      for (const Owned<MopRecord> &op : waiting) part_Outdate(*op);
      return;
    case HintToolListChanged:
    case HintToolsEdited:
    case HintKnowledgeBaseLoaded: return LetGoOfTools();
    default: return;
  }
}
