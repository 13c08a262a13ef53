/*
 * Gathers what a toolpath computation needs in one workpiece, which is kept between operations.
 * Compute sets the frame first, since a new frame discards the copies and projections, then places
 * the part and after it the stock. Copies are made for local frames only, and made anew when the
 * part's stamp or the stock's id or box has changed. A stock left by the simulation takes another
 * path: it is built for one computation and dropped afterwards.
 */
#include "CmdTargets/operations/Workbench.h"

#include <set>

#include "cfiles/base/files/tempdir.h"
#include "cfiles/base/util.h"
#include "cfiles/strategies/InFrame.h"
#include "cfiles/strategies/operations.h"

namespace {

// Curves picked as regions are left out by their traces; without regions the box holds all
// displayed curves.
BoundingBox BoxOfOthersInView(const MopRecord &op, const CoordFrame *frame, const MDataBase &database) {
  ObjectList curves = database.GetDisplayedCurves();
  std::set<const Trace *> chosen;
  if (op.regions) chosen.insert(op.regions->traces.begin(), op.regions->traces.end());
  std::erase_if(curves, [&](const MGraphic *curve) { return chosen.contains(curve->GetTrace()); });
  return objects_GetBoundingBox(curves, frame);
}

}  // namespace

void Workbench::OnUpdate(const Update &update) {
  if (update.hint != HintStockChanged && update.hint != HintPartClosing) return;
  // Projections go before the copies they point to. A changed stock leaves the part's copy and
  // projection in place.
  workpiece.stockProjection.reset();
  stockInFrame.reset();
  if (update.hint == HintStockChanged) return;
  workpiece.partProjection.reset();
  partInFrame.reset();
}

Status Workbench::Compute(const MopRecord *op, StockStateFile *rest, MopRecord &record) {
  if (mop_GetCategory(record) == MopCategory::Setup) {
    Workpiece bare{.metric = part.IsMetric(), .machine = part.machine};
    return operations_Compute(bare, record, record.toolpath);
  }
  const CoordFrame frame = part.GetOperationMcs(op);
  // Frames that aren't local are replaced by the default one, so a change between two of them
  // discards nothing.
  SetFrame(part_IsLocalFrame(frame) ? frame : CoordFrame{});
  workpiece.metric = part.IsMetric();
  workpiece.machine = part.machine;
  workpiece.earlier = part.GetOperationsBefore(op);
  workpiece.later = part.GetOperationsBehind(op);
  workpiece.acceptedUntil = acceptedUntil;
  const CoordFrame *const local = part_IsLocalFrame(frame) ? &frame : nullptr;
  workpiece.curves = part.database.ComputeBoundingBox(kAllCurves, local);
  workpiece.otherCurves = BoxOfOthersInView(record, local, part.database);
  QX_TRY(PlacePart());
  if (rest) return ComputeOnRest(*rest, record);
  QX_TRY(PlaceStock());
  return ComputeInFrame(record);
}

void Workbench::SetFrame(const CoordFrame &frame) {
  if (frame == workpiece.frame) return;
  // The fresh workpiece drops the old projections before the copies under them go.
  workpiece = {.frame = frame};
  partInFrame.reset();
  stockInFrame.reset();
}

Status Workbench::PlacePart() {
  workpiece.part = part.GetSurfaceCount() > 0 ? &part.GetPartGeometry() : nullptr;
  if (!workpiece.part || !part_IsLocalFrame(workpiece.frame)) return Status::Ok;
  if (!partInFrame || partStamp != part.database.GetSurfaces().GetStamp()) {
    workpiece.partProjection.reset();
    workpiece.stockProjection.reset();
    QX_TRY(job_CopyIntoFrame(*workpiece.part, workpiece.frame, partInFrame));
    partStamp = part.database.GetSurfaces().GetStamp();
  }
  workpiece.part = partInFrame.get();
  return Status::Ok;
}

Status Workbench::PlaceStock() {
  StockRecord *stock = workpiece.stock = part.GetStock();
  if (!stock || !part_IsLocalFrame(workpiece.frame)) return Status::Ok;
  // The box is compared with that of the world's stock at the last copy, for the copy's own box is
  // in local coordinates.
  if (!stockInFrame || stockInFrame->id != stock->id || stockBox != stock->box) {
    workpiece.stockProjection.reset();
    QX_TRY(job_CopyIntoFrame(*stock, workpiece.frame, stockInFrame));
    stockBox = stock->box;
  }
  workpiece.stock = stockInFrame.get();
  return Status::Ok;
}

Status Workbench::ComputeOnRest(StockStateFile &rest, MopRecord &record) {
  std::string path;
  QX_TRY(tempdir_ProcessFolder(path));
  path += "QXReRoughStock.stl";
  const MopCutParams &cut = record.strategy->cut;
  Owned<StockRecord> left;
  const Status made = stock_CreateFromSimulation((cut.intol + cut.outtol) / 2, path, *part.GetStock(), rest, left);
  // Removed before the status is looked at, so that no file stays behind after a failure.
  util_RemoveFile(path);
  QX_TRY(made);
  if (part_IsLocalFrame(workpiece.frame)) stock_TransformMesh(FrameMapping::ToLocal, *left, workpiece.frame);
  workpiece.stock = left.get();
  const Status status = status_Guard([&] { return ComputeInFrame(record); });
  // The mesh ends with this method, so neither its projection nor a pointer to it may stay for the
  // next operation.
  workpiece.stockProjection.reset();
  workpiece.stock = nullptr;
  return status;
}

Status Workbench::ComputeInFrame(MopRecord &record) {
  const RegionsInFrame regions(workpiece.frame, record);
  QX_TRY(operations_Compute(workpiece, record, record.toolpath));
  record.cutsBefore = workpiece.countsCuts ? CutsBefore::Counted : CutsBefore::Ignored;
  return Status::Ok;
}
