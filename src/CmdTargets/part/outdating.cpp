#include "CmdTargets/part/outdating.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"

namespace {

bool IsRoughing(const MopRecord &op) {
  using enum MopType;
  return op.type == HorizontalRoughing || op.type == PlungeRoughing || CutsRest(op);
}

// Its transfers were laid over a lower stock than the part has now.
bool TransfersTooLow(const MopRecord &op, const PartModel &part) {
  if (!op.clearance) return false;
  MopClearanceParams now = *op.clearance;
  if (now.clearanceMode == ClearanceMode::Absolute || now.clearanceMode == ClearanceMode::AbovePart) return false;
  part.GetClearanceExtents(&op, now);
  return now.stockTop > op.clearance->stockTop + kPointTolerance;
}

}  // namespace

bool CutsRest(const MopRecord &op) {
  return op.type == MopType::HorizontalReRoughing || op.type == MopType::PlungeReRoughing;
}

// A roughing goes down at rapid wherever its stock was not.
void OutdateForNewStock(PartModel &part) {
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (op->toolpath && (IsRoughing(*op) || TransfersTooLow(*op, part))) part_Outdate(*op);
  }
}
