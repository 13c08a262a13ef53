/*
 * Takes operations out of the part's ring, or copies them, into `waiting`, and later puts them
 * back behind an operation that the caller names. Cut and Copy replace what waited and note the
 * geometry stamp and the unit mode; Paste compares the stamp with the present one to find what
 * must come back outdated. In between, OnUpdate follows the part's hints, so that waiting records
 * drop tools and curves that they can't refer to any longer. Move and Rename work on the ring
 * directly and don't use `waiting`.
 */
#include "ui/browser/OperationBuffer.h"

#include "CmdTargets/part/StockZeros.h"
#include "CmdTargets/part/outdating.h"
#include "cfiles/toolpath/cls.h"
#include "ui/browser/rows.h"

namespace {

void SetName(const std::string &name, MopRecord &op) {
  op.name = name;
  if (op.toolpath) cls_UpdateCutterFromTool(name, nullptr, *op.toolpath);
}

// The dropped traces are counted before `left` is moved in, as the old size is gone afterwards: of
// five traces with three left, `lost` grows by 2. The changed list also gets a new id.
void KeepCurves(MopRegions left, MopRegionList &regions) {
  regions.lost += static_cast<int>(regions.traces.size() - left.size());
  regions.traces = std::move(left);
  regions.id = NextObjectId();
}

}  // namespace

void OperationBuffer::Copy(const std::vector<MopRecord *> &operations) {
  zeros_NotePlaces(part);
  waiting.clear();
  for (const MopRecord *op : operations) waiting.push_back(mop_CopyOp(*op));
  Note();
}

void OperationBuffer::Note() {
  geometryStamp = part.database.GetChangeStamp();
  units = part.GetUnitMode();
}

void OperationBuffer::Cut(const std::vector<MopRecord *> &operations) {
  // An empty cut keeps what waits from an earlier one, whereas an empty Copy clears it.
  if (operations.empty()) return;
  zeros_NotePlaces(part);
  waiting.clear();
  for (const MopRecord *op : operations) waiting.push_back(part.RemoveOperation(op));
  Note();
  part.UpdateAllViews(HintOperationsRemoved);
}

MopRecord &OperationBuffer::Paste(const MopRecord *after) {
  LetGoOfTools();
  zeros_NotePlaces(part);
  MopRecord *last = nullptr;
  // The exchange empties `waiting` first, so OnUpdate finds nothing to change when Place tells the
  // views in the middle of the loop.
  for (Owned<MopRecord> &op : std::exchange(waiting, {})) {
    LetGoOfCurves(*op);
    zeros_LeavePart(*op);
    const bool hasMoved = geometryStamp != part.database.GetChangeStamp() && op->regions;
    if (hasMoved || op->cutsBefore == CutsBefore::Counted) part_Outdate(*op);
    // The record isn't in the ring yet, so its own name doesn't count as taken, but the names of
    // those pasted just before it do.
    SetName(FreeName(op->name, kMopNameBytes - 1, [this](auto &name) { return IsNameTaken(name); }), *op);
    last = &Place(std::move(op), last ? last : after);
  }
  zeros_FollowStock(part, Newcomer::Operations);
  // `last` is still null if nothing waited, hence the rule that the buffer must not be empty.
  return *last;
}

// Only what it passes on the way may rely on it, or the other way round.
void OperationBuffer::Move(const MopRecord &op, const MopRecord *after) {
  const Passage passage = PassageOf(op, after);
  MopRecord &moved = part.InsertOperationAfter(after, part.RemoveOperation(&op));
  // PassageOf has noted these ids while the ring was still in its old order; they are put back
  // once the operation stands in its new place.
  for (const auto &[other, id] : passage.unconcerned) other->id = id;
  if (passage.losesCuts || IsUnderOtherFrame(moved)) part_Outdate(moved);
  part.UpdateAllViews(HintOperationMoved);
}

// All follow a set-up operation, wherever they stand.
OperationBuffer::Passage OperationBuffer::PassageOf(const MopRecord &op, const MopRecord *after) const {
  Passage passage;
  if (mop_GetCategory(op) == MopCategory::Setup) return passage;
  // The two flags say on which side of `op` the walk is, before and after the move; where they
  // differ, `op` passes that operation. With A B C D and B going behind D, A is unconcerned, C and
  // D are passed. With D going behind A, B and C are passed towards the front, and only then can
  // cuts be lost. A null `after` puts all behind from the start.
  bool wasBehind = false, willBeBehind = !after, passesAny = false;
  MopRecord *moved = nullptr;
  for (const Owned<MopRecord> &other : part.GetOperationRing()) {
    if (other.get() == &op) {
      moved = other.get();
      wasBehind = true;
    } else if (wasBehind == willBeBehind) {
      passage.unconcerned.push_back({other.get(), other->id});
    } else if (mop_GetCategory(*other) != MopCategory::Setup) {
      passesAny = true;
      passage.losesCuts = passage.losesCuts || (!wasBehind && MissesCut(*other, nullptr, op));
    }
    willBeBehind = willBeBehind || other.get() == after;
  }
  // Having passed nothing but set-up operations, the moved one keeps its id too.
  if (!passesAny) passage.unconcerned.push_back({moved, moved->id});
  return passage;
}

MopRecord &OperationBuffer::Place(Owned<MopRecord> op, const MopRecord *after) {
  MopRecord &placed = part.InsertOperationAfter(after, std::move(op));
  if (IsUnderOtherFrame(placed) || RunsThroughCleared(placed)) part_Outdate(placed);
  part.UpdateAllViews(HintOperationMoved);
  return placed;
}

bool OperationBuffer::IsUnderOtherFrame(const MopRecord &op) const {
  const bool cuts = op.toolpath && mop_GetCategory(op) != MopCategory::Setup;
  return cuts && !part_IsSameFrame(op.toolpath->msys, part.GetOperationMcs(&op));
}

bool OperationBuffer::Rename(MopRecord &op, const std::string &name) {
  // The operation's own present name is in the ring as well, so renaming it to the same name gives
  // false.
  if (name.empty() || IsNameTaken(name)) return false;
  SetName(name, op);
  part.NoteOperationEdit();
  if (&op == part.GetCurrentOperation()) part.UpdateAllViews(HintToolpathEditor, EditorUpdate::Refresh);
  part.UpdateAllViews(HintRegionsChanged);
  return true;
}

bool OperationBuffer::IsNameTaken(const std::string &name) const {
  return std::ranges::any_of(part.GetOperationRing(), [&](const Owned<MopRecord> &op) { return op->name == name; });
}

void OperationBuffer::LetGoOfTools() {
  for (const Owned<MopRecord> &op : waiting) {
    // Only addresses are compared, so a tool that has been freed meanwhile is never read.
    if (std::ranges::none_of(part.tools, [&](const ToolEntry &tool) { return &tool == op->tool; })) op->tool = nullptr;
  }
}

void OperationBuffer::LetGoOfCurves(MopRecord &op) const {
  if (!op.regions) return;
  MopRegions left;
  for (const MGraphic *curve : part.database.FindCurvesByTraces(op.regions->traces)) left.push_back(curve->GetTrace());
  if (left != op.regions->traces) KeepCurves(std::move(left), *op.regions);
}

void OperationBuffer::OnUpdate(const Update &update) {
  switch (update.hint) {
    case HintPartClosing:
      // The records outlive the part's contents, so each gives up its tool, its output and all its
      // traces, which are added to `lost`.
      for (const Owned<MopRecord> &op : waiting) {
        op->tool = nullptr;
        if (op->regions) KeepCurves({}, *op->regions);
        mop_ForgetOutput(*op);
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
