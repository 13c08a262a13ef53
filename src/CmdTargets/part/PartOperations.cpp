// PartModel's ring of operations, their selection, and the machining frame.
#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/outdating.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/toolpath/cls.h"

namespace {

using OperationNode = RingNode<Owned<MopRecord>>;

bool IsSetup(const MopRecord &op) { return mop_GetCategory(op) == MopCategory::Setup; }

OperationNode *NodeOf(const MopRecord *op, OperationRing &ring) {
  for (OperationNode &node : ring.used) {
    if (node.data.get() == op) return &node;
  }
  return nullptr;
}

// The flag is set after the test, so `op` itself is left out. An operation that isn't in the ring
// has none behind it.
std::vector<MopRecord *> OperationsAfter(const MopRecord &op, const OperationRing &ring) {
  std::vector<MopRecord *> after;
  bool passed = false;
  for (const Owned<MopRecord> &other : ring) {
    if (passed) after.push_back(other.get());
    passed |= other.get() == &op;
  }
  return after;
}

}  // namespace

// The ring.

bool PartModel::HasOperation(const MopRecord *op) const {
  return std::ranges::count(operations, op, &Owned<MopRecord>::get) > 0;
}

MopRecord *PartModel::FindPreviousOperation(const MopRecord &op) const {
  MopRecord *previous = nullptr;
  for (const Owned<MopRecord> &other : operations) {
    if (other.get() == &op) return previous;
    if (!IsSetup(*other)) previous = other.get();
  }
  return nullptr;
}

std::vector<const MopRecord *> PartModel::GetOperationsBefore(const MopRecord *op) const {
  std::vector<const MopRecord *> before;
  // For a given `op` the loop stops in front of it, for a new operation behind `last`. With A, B,
  // C in the ring and B selected, B gets A, and null gets A and B.
  const MopRecord *last = op ? nullptr : GetOperationBeforeNew();
  if (!op && !last) return before;
  for (const Owned<MopRecord> &other : operations) {
    if (other.get() == op) break;
    before.push_back(other.get());
    if (other.get() == last) break;
  }
  return before;
}

std::vector<const MopRecord *> PartModel::GetOperationsBehind(const MopRecord *op) const {
  std::vector<const MopRecord *> behind;
  // In the same ring, B passes 1 + 1 = 2 operations and null passes 2, so C is left for both. The
  // count goes below zero after that, hence the signed type.
  std::ptrdiff_t toPass = std::ssize(GetOperationsBefore(op)) + (op ? 1 : 0);
  for (const Owned<MopRecord> &other : operations) {
    if (toPass-- <= 0) behind.push_back(other.get());
  }
  return behind;
}

bool PartModel::IsToolUsed(const ToolEntry *tool) const {
  if (appsup_IsBusy() && tool == currentTool) return true;
  return std::ranges::any_of(operations, [&](const Owned<MopRecord> &op) { return op->tool == tool; });
}

MopRecord *PartModel::GetOperationBeforeNew() const {
  if (!selectedOperations.empty()) return selectedOperations.back();
  return operations.empty() ? nullptr : operations.back().get();
}

MopRecord &PartModel::AddOperation(Owned<MopRecord> op) {
  const bool hasZero = !operations.empty() && operations.front()->mcsFrame;
  const bool isFirst = zeroGoesFirst && selectedOperations.empty() && op->mcsFrame && !hasZero;
  MopRecord &added = InsertOperationAfter(isFirst ? nullptr : GetOperationBeforeNew(), std::move(op));
  UpdateAllViews(HintNewOperation, &added);
  return added;
}

// Both change calls follow the insertion, since OperationsAfter and GetOperationMcs go by the
// operation's place in the ring.
MopRecord &PartModel::InsertOperationAfter(const MopRecord *after, Owned<MopRecord> op) {
  MopRecord &inserted = *op;
  if (OperationNode *anchor = NodeOf(after, operations)) {
    ring_InsertAfter(anchor, operations, std::move(op));
  } else {
    ring_Prepend(operations, std::move(op));
  }
  BeginOperationChange(inserted, &inserted);  // where it cuts, nobody misses anything
  EndOperationChange(inserted);
  return inserted;
}

Owned<MopRecord> PartModel::RemoveOperation(const MopRecord *op) {
  OperationNode *node = NodeOf(op, operations);
  if (!node) return nullptr;
  UpdateAllViews(HintOperationClosing, node->data.get());
  // Has to run while the operation is still in the ring, or no later one would be found. Without a
  // successor the later ones are judged as if nothing of its cut remains.
  BeginOperationChange(*op);
  if (IsOperationSelected(op)) SetCurrentOperation(nullptr);
  Owned<MopRecord> removed = std::move(ring_FindAndUnlink(node, operations)->data);
  EndOperationChange(*removed);
  if (RunsThroughCleared(*removed)) part_Outdate(*removed);  // it may come back at another place
  return removed;
}

void PartModel::NoteOperationEdit() {
  modified = true;
  operationStamp = NextObjectId();
}

void PartModel::BeginOperationChange(const MopRecord &op, const MopRecord *successor) {
  NoteOperationEdit();
  simulation.ResetSimulation();
  simulation.ForgetState(*op.stockState);
  const bool cutsTheSame = successor && successor != &op && CutsTheSame(op, *successor);
  for (MopRecord *later : OperationsAfter(op, operations)) {
    // Comes before the tests below, because a saved stock behind the change is dropped even if no
    // toolpath goes out of date. For a set-up operation, EndOperationChange compares the frames
    // instead.
    simulation.ForgetState(*later->stockState);
    if (IsSetup(op) || cutsTheSame) continue;
    if (ReliesOn(op, *later) || MissesCut(op, successor, *later)) part_Outdate(*later);
  }
}

void PartModel::EndOperationChange(const MopRecord &op) {
  FollowWithMcs();
  if (!IsSetup(op)) return;
  // Goes through the whole ring, because a removed operation no longer has a place to start from.
  // Toolpaths in front of the change, or behind the next set-up operation, still match their frame
  // and stay. If a Set MCS moves from X0 to X10, those that follow it differ by 10 and go out of
  // date.
  for (Owned<MopRecord> &other : operations) {
    if (IsSetup(*other) || !other->toolpath) continue;
    if (!part_IsSameFrame(other->toolpath->msys, GetOperationMcs(other.get()))) part_Outdate(*other);
  }
}

void PartModel::AppendOperations(OperationRing more) {
  modified = true;
  if (!more.empty()) NoteOperationEdit();
  simulation.ResetSimulation();
  for (const Owned<MopRecord> &op : more) setup.sheets.RememberDrilling(units, *op);
  ring_MoveInto(more, operations);
  SetCurrentOperation(nullptr);
}

void PartModel::DeleteAllOperations() {
  simulation.ResetSimulation();
  // The selection goes first, as its pointers would outlive the records. FollowWithMcs runs once
  // more at the end, because here it still finds the operations in the ring.
  SetCurrentOperation(nullptr);
  for (Owned<MopRecord> &op : operations) {
    UpdateAllViews(HintOperationClosing, op.get());
    simulation.ForgetState(*op->stockState);
    // Inside the loop, so that an empty ring leaves the part unmodified.
    NoteOperationEdit();
  }
  ring_Clear(operations);
  FollowWithMcs();
}

void PartModel::OnSurfacesChanged() {
  for (Owned<MopRecord> &op : operations) {
    if (!IsSetup(*op)) part_Outdate(*op);
  }
}

// The selection.

MopRecord *PartModel::GetCurrentOperation() const {
  // Equal ends mean one entry, because no operation is in the selection twice.
  const bool exactlyOne = !selectedOperations.empty() && selectedOperations.front() == selectedOperations.back();
  return exactlyOne ? selectedOperations.front() : nullptr;
}

OperationSelection PartModel::GetSelectedOrAllOperations() const {
  return selectedOperations.empty() ? mop_SelectAll(operations) : std::move(*ring_Copy(selectedOperations));
}

bool PartModel::IsOperationSelected(const MopRecord *op) const {
  return std::ranges::count(selectedOperations, op) > 0;
}

void PartModel::SetCurrentOperation(MopRecord *op, Notify notify) {
  // For null the selection itself is tested, since GetCurrentOperation is also null with several
  // selected. If nothing changes, the MCS still follows, for the ring may have changed.
  if (op ? op == GetCurrentOperation() : selectedOperations.empty()) return FollowWithMcs();
  simulation.ResetSimulation();
  ring_Clear(selectedOperations);
  if (op) {
    ring_Append(selectedOperations, op);
    TakeOverFrom(*op, notify);
  }
  FollowWithMcs();
  UpdateAllViews(HintToolpathEditor, EditorUpdate::Load);
  if (notify == Notify::Yes) UpdateAllViews(HintOperationSelection);
}

void PartModel::SelectOperations(const OperationSelection &selection) {
  // Starting from the ring gives its order, and drops duplicates and strangers: with A, B, C in
  // the ring, a selection of C, A, C becomes A, C.
  OperationSelection inRingOrder = mop_SelectAll(operations);
  ring_RemoveIf([&](const MopRecord *op) { return std::ranges::count(selection, op) == 0; }, inRingOrder);
  if (ring_Count(inRingOrder) < 2) return SetCurrentOperation(inRingOrder.empty() ? nullptr : inRingOrder.front());
  SetCurrentOperation(nullptr, Notify::No);
  // Needed although SetCurrentOperation also does it: with nothing selected before, that returns
  // early.
  simulation.ResetSimulation();
  selectedOperations = std::move(inRingOrder);
  FollowWithMcs();
  UpdateAllViews(HintOperationSelection);
}

void PartModel::TakeOverFrom(const MopRecord &op, Notify notify) {
  MachiningDefaults &blocks = GetDefaults();
  if (op.tool) currentTool = op.tool;
  if (op.clearance) blocks.ClearanceFor(op.type) = *op.clearance;
  if (op.feeds) blocks.feeds = *op.feeds;
  const ChangeTriple change =
      database.SelectCurves(op.regions ? database.FindCurvesByTraces(op.regions->traces) : ObjectList{});
  if (notify == Notify::Yes) UpdateAllViews(HintCurveSelection, change);
}

// The machining frame.

const MopRecord *PartModel::FindSetupOperation(const MopRecord *op) const {
  const MopRecord *last = HasOperation(op) ? op : GetOperationBeforeNew(), *found = nullptr;
  if (!last) return nullptr;
  // Keeps the last setter up to and including `last`. In a ring of Set MCS, pocket, Rotate Table,
  // drilling, the pocket gets the Set MCS and the drilling gets the Rotate Table, for which
  // FindZeroOperation gives null.
  for (const Owned<MopRecord> &other : operations) {
    if (other->mcsFrame || other->rotation) found = other.get();
    if (other.get() == last) break;
  }
  return found;
}

const MopRecord *PartModel::FindZeroOperation(const MopRecord *op) const {
  const MopRecord *setBy = FindSetupOperation(op);
  return setBy && setBy->mcsFrame ? setBy : nullptr;
}

CoordFrame PartModel::GetOperationMcs(const MopRecord *op) const {
  CoordFrame frame;
  if (const MopRecord *setBy = FindSetupOperation(op)) (void)mop_GetSetupFrame(machine, *setBy, frame);
  return frame;
}

// With none or several selected, null is passed, which gives the frame at the place of a new
// operation.
void PartModel::FollowWithMcs() { csysMan.GetMcs().frame = GetOperationMcs(GetCurrentOperation()); }

void PartModel::GetClearanceExtents(const MopRecord *op, MopClearanceParams &clearance) const {
  const CoordFrame mcs = GetOperationMcs(op);
  const CoordFrame *frame = part_IsLocalFrame(mcs) ? &mcs : nullptr;
  const BoundingBox partBox = frame ? database.ComputeBoundingBox(kAllObjects, frame) : database.GetBoundingBox();
  const bool hasPart = bbox_IsValid(partBox);
  BoundingBox stockBox;
  const bool hasStock =
      GetStock() && stock_GetBox(frame, hasPart ? &partBox : nullptr, *GetStock(), stockBox) == Status::Ok;
  clearance.partTop = hasPart ? partBox.max.z : 0;
  // Without a stock, or if its box fails, the part's top stands in: a part up to 12 gives 12 and
  // 12, with a stock up to 15 it gives 12 and 15, and without either both are 0.
  clearance.stockTop = hasStock ? stockBox.max.z : clearance.partTop;
}
