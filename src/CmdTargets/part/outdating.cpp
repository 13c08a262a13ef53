#include "CmdTargets/part/outdating.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/strategies/PathSetup.h"

namespace {

bool CutsRest(const MopRecord &op) {
  return op.type == MopType::HorizontalReRoughing || op.type == MopType::PlungeReRoughing;
}

bool MakesHoles(const MopRecord &op) { return mop_GetCategory(op) == MopCategory::HoleMaking; }

bool IsRoughing(const MopRecord &op) {
  using enum MopType;
  return op.type == HorizontalRoughing || op.type == PlungeRoughing || CutsRest(op);
}

// Up to which height a stock leaves its transfers as they are.
double RoomForStock(const MopClearanceParams &clearance) {
  switch (clearance.clearanceMode) {
    case ClearanceMode::Absolute: return std::max(clearance.clearanceZ, clearance.stockTop);
    case ClearanceMode::AbovePart: return std::max(clearance.partTop + clearance.partOffset, clearance.stockTop);
    default: return clearance.stockTop;
  }
}

bool TransfersTooLow(const MopRecord &op, const PartModel &part) {
  if (!op.clearance) return false;
  MopClearanceParams now = *op.clearance;
  part.GetClearanceExtents(&op, now);
  return now.stockTop > RoomForStock(*op.clearance) + kPointTolerance;
}

}  // namespace

bool RunsThroughCleared(const MopRecord &op) { return CutsRest(op) || MakesHoles(op) || job_FinishesPart(op.type); }

bool ReliesOn(const MopRecord &changed, const MopRecord &later) {
  return CutsRest(later) || (MakesHoles(later) && !MakesHoles(changed)) ||
         (IsRoughing(changed) && job_FinishesPart(later.type));
}

// A roughing goes down at rapid wherever its stock was not, and a hole's tool above it. Round an axis a wider stock is
// higher too.
void OutdateForNewStock(PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (!op->toolpath) continue;
    const bool knowsStock = IsRoughing(*op) || MakesHoles(*op) || mop_IsFourthAxis(*op);
    if (knowsStock || TransfersTooLow(*op, part)) part_Outdate(*op);
  }
}
