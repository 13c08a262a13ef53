/*
 * Finds the operations that matched an edited one in depth before its change, and gives an
 * operation a new depth. The search compares the others with the old blocks of the edited one,
 * since it is the former depth that they shared, and it changes nothing itself. depths_Change does
 * that for one operation at a time.
 */
#include "CmdTargets/operations/SharedDepths.h"

#include "cfiles/base/geometry/bs.h"

namespace {

bool IsEqual(double a, double b) { return std::abs(a - b) <= kPointTolerance; }

bool GoesToTypedDepth(MopType type, const MopCutParams &cut, const PartModel &part) {
  using enum MopType;
  constexpr MopType kKinds[] = {Pocketing, AdvancedPocketing, Profiling, AdvancedProfiling, ReMachining};
  return std::ranges::count(kKinds, type) > 0 && (!cut.useModelDepth() || part.GetSurfaceCount() == 0);
}

// A given top and one that isn't given count as different, even where the heights agree.
bool HasSameTop(const MopCutParams &a, const MopCutParams &b) {
  if (!a.useGivenZ || !b.useGivenZ) return !a.useGivenZ && !b.useGivenZ;
  return IsEqual(a.givenZ, b.givenZ);
}

bool SharesCurve(const MopRecord &a, const MopRecord &b) {
  if (!a.regions || !b.regions) return false;
  // Looks for the very same curve object; a copy of it doesn't count.
  return std::ranges::any_of(a.regions->traces,
                             [&](const Trace *curve) { return std::ranges::count(b.regions->traces, curve) > 0; });
}

// Whether an operation along the same curves is a copy of the edited one, as that was before. Nobody cuts the same
// thing twice: the copy is the start of another operation, and gets its own curves later. All other operations along
// these curves belong to the first one.
bool IsCopy(const MopRecord &op, const MopRecord &edited, const MopCutParams &was) {
  const MopCutParams &cut = op.strategy->cut;
  return op.type == edited.type && op.tool == edited.tool && cut.stock == was.stock &&
         cut.finishStock == was.finishStock && cut.finishDepth == was.finishDepth;
}

}  // namespace

double depths_Of(const MopBlocks &op) { return op.strategy->cut.roughDepth + op.strategy->cut.finishDepth; }

std::vector<MopRecord *> depths_FindLeftBehind(const MopBlocks &before, const MopRecord &edited,
                                               const PartModel &part) {
  if (!edited.strategy) return {};
  const MopCutParams &was = before.strategy->cut, &is = edited.strategy->cut;
  const double oldDepth = depths_Of(before), newDepth = depths_Of(edited);
  const CoordFrame frame = part.GetOperationMcs(&edited);
  const auto wentAlong = [&](const MopRecord &op) {
    return op.strategy && GoesToTypedDepth(op.type, op.strategy->cut, part) && SharesCurve(op, edited) &&
           IsEqual(depths_Of(op), oldDepth) && HasSameTop(op.strategy->cut, was) &&
           part_IsSameFrame(part.GetOperationMcs(&op), frame);
  };
  const bool isTyped = GoesToTypedDepth(edited.type, was, part) && GoesToTypedDepth(edited.type, is, part);
  if (!isTyped || IsEqual(oldDepth, newDepth) || !HasSameTop(was, is)) return {};
  std::vector<MopRecord *> found;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (op.get() == &edited || !wentAlong(*op)) continue;
    // One copy empties the whole answer, including what was found before it.
    if (IsCopy(*op, edited, was)) return {};
    // Leaves out operations whose finishing depth alone reaches the new depth, as depths_Change
    // would have no roughing depth left for them: with 3 to finish, a new depth of 3 gives 0.
    if (op->strategy->cut.finishDepth < newDepth - kPointTolerance) found.push_back(op.get());
  }
  return found;
}

void depths_Change(double depth, MopRecord &op, PartModel &part) {
  MopCutParams &cut = op.strategy->cut;
  part.BeginOperationChange(op, &op);
  cut.totalDepth = depth;
  // With 2 to finish, a depth of 12 leaves 10 to rough.
  cut.roughDepth = depth - cut.finishDepth;
  if (!(cut.roughStepdown > 0)) cut.roughStepdown = cut.finishStepdown;  // it may have roughed nothing so far
  part_Outdate(op);
  part.EndOperationChange(op);
}
