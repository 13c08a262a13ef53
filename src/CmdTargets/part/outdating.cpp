#include "CmdTargets/part/outdating.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/LostCut.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

bool CutsRest(const MopRecord &op) {
  return op.type == MopType::HorizontalReRoughing || op.type == MopType::PlungeReRoughing;
}

bool MakesHoles(const MopRecord &op) {
  using enum MopType;
  return mop_GetCategory(op) == MopCategory::HoleMaking || op.type == HolePocketing || op.type == ThreadMilling;
}

// Whether the levels of a facing begin where the operations before it have left material.
bool FacesRest(const MopRecord &op) { return op.type == MopType::Facing && op.strategy && !op.strategy->cut.useGivenZ; }

// Whether the stock was higher than one of its curves.
bool LiesBelowStock(const MopRecord &op) {
  if (!op.toolpath || !op.regions || !op.clearance) return false;
  double lowest = DBL_MAX;
  for (const Trace *curve : op.regions->traces) {
    for (const TracePoint &point : *curve) lowest = std::min(lowest, ToLocal(op.toolpath->msys, point.position).z);
  }
  return op.clearance->stockTop > lowest + bs_GetTolerance(Tolerance::General);
}

// Whether the ramps of an operation begin where the operations before it have left material.
bool RampsToRest(const MopRecord &op) {
  using enum MopType;
  const bool clearsArea =
      op.type == Facing || op.type == Pocketing || op.type == AdvancedPocketing || op.type == ReMachining;
  return clearsArea && LiesBelowStock(op);
}

bool IsRoughing(const MopRecord &op) {
  using enum MopType;
  return op.type == HorizontalRoughing || op.type == PlungeRoughing || CutsRest(op);
}

// Whether the stock was lower when the operation was computed. The ways down of a 2.5-axis operation are slow only from
// the top of that stock on.
bool HadLowerStock(const MopRecord &op, const PartModel &part) {
  if (!op.clearance) return false;
  MopClearanceParams now = *op.clearance;
  part.GetClearanceExtents(&op, now);
  return now.stockTop > op.clearance->stockTop + kPointTolerance;
}

// Whether the toolpath may rely on what earlier operations have cut. After the part was opened this is unknown. Then
// these count: pockets below the top of the stock; profiles, for leads over what others have cleared; and finishing,
// which always crosses just above what the others have left.
bool CountsCuts(const MopRecord &op) {
  using enum MopType;
  if (op.cutsBefore != CutsBefore::Unknown) return op.cutsBefore == CutsBefore::Counted;
  if (op.type == Profiling || op.type == AdvancedProfiling || job_FinishesPart(op.type)) return true;
  return (op.type == Pocketing || op.type == AdvancedPocketing) && LiesBelowStock(op);
}

// Whether the computation may have asked for the stock: below its flutes a profile goes on only where the shank meets
// no stock. After the part was opened this is unknown. Then the kind of operation and the mill's shank decide.
bool MayHaveAskedForStock(const MopRecord &op) {
  if (op.cutsBefore != CutsBefore::Unknown) return op.cutsBefore == CutsBefore::Counted;
  return CountsCuts(op) && op.tool && op.tool->mill && MTOOL_IsShankWidest(*op.tool->mill, DBL_MAX);
}

}  // namespace

bool RunsThroughCleared(const MopRecord &op) {
  return CutsRest(op) || MakesHoles(op) || FacesRest(op) || RampsToRest(op) || job_FinishesPart(op.type);
}

bool ReliesOn(const MopRecord &changed, const MopRecord &later) {
  const bool mills = mop_GetCategory(changed) == MopCategory::Milling;
  return CutsRest(later) || (mills && (MakesHoles(later) || FacesRest(later) || RampsToRest(later))) ||
         (IsRoughing(changed) && job_FinishesPart(later.type));
}

bool CutsTheSame(const MopRecord &op, const MopRecord &successor) {
  const bool hasSameTool = op.tool == successor.tool && (mop_GetOutdatedParts(op) & kMopToolChanged) == 0;
  if (!hasSameTool || !op.toolpath || !successor.toolpath) return false;
  if (!part_IsSameFrame(op.toolpath->msys, successor.toolpath->msys)) return false;
  CLSStepper was = CLSStepper_Create(*op.toolpath), is = CLSStepper_Create(*successor.toolpath);
  for (;;) {
    Vec3 from, to;
    const bool goesOn = CLSStepper_NextPoint(was, from);
    if (CLSStepper_NextPoint(is, to) != goesOn || was.isTransfer != is.isTransfer) return false;
    // A saved part comes back a hair rounded, and no cut is lost by that.
    if (!bs_PointsEqualTol(from, to, kPointTolerance)) return false;
    if (!goesOn) return was.status == Status::Ok && is.status == Status::Ok;
  }
}

bool MissesCut(const MopRecord &changed, const MopRecord *successor, const MopRecord &later) {
  const bool isGood = (mop_GetOutdatedParts(later) & kMopToolpathOutdated) == 0;
  return isGood && CountsCuts(later) && successor != &changed && stock_LosesCut(changed, successor, later);
}

void OutdateForLostCut(const MopRecord &before, const MopRecord &edited, PartModel &part) {
  bool isBehind = false;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (isBehind && MissesCut(before, &edited, *op)) part_Outdate(*op);
    isBehind = isBehind || op.get() == &edited;
  }
}

// A roughing goes down at rapid wherever its stock was not, as does what runs through cleared ground. A facing comes in
// from beside it. Round an axis a wider stock is higher too.
void OutdateForNewStock(PartModel &part) {
  const auto knowsStock = [](const MopRecord &op) {
    return IsRoughing(op) || op.type == MopType::Facing || RunsThroughCleared(op) || mop_IsFourthAxis(op) ||
           MayHaveAskedForStock(op);
  };
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    if (op->toolpath && (knowsStock(*op) || HadLowerStock(*op, part))) part_Outdate(*op);
  }
}
