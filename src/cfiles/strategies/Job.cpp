/*
 * Gives a driver the boxes, regions and standing stock of its workpiece. job_FollowStock and
 * job_FollowBlank both write `standing`, so the later call decides what it shows, while
 * job_FindStockPoints keeps its result apart.
 */
#include "cfiles/strategies/Job.h"

#include "cfiles/contact/stock/stock.h"
#include "cfiles/trace/TraceEdit.h"

JobBoxes job_BoxesOf(const Workpiece &workpiece) {
  JobBoxes boxes{.curves = workpiece.curves, .otherCurves = workpiece.otherCurves};
  boxes.isStockDrawn = workpiece.stock && workpiece.stock->kind == StockKind::Regions;
  if (workpiece.part) boxes.part = workpiece.part->box;
  const BoundingBox *part = workpiece.part ? &boxes.part : nullptr;
  if (workpiece.stock && stock_GetBox(nullptr, part, *workpiece.stock, boxes.stock) != Status::Ok) {
    // If the box can't be worked out, the one stored in the stock serves instead.
    boxes.stock = workpiece.stock->box;
  }
  return boxes;
}

Status job_FollowStock(Workpiece &workpiece) {
  return standing_Update({workpiece.stock, workpiece.part, workpiece.frame}, workpiece.earlier, workpiece.standing);
}

Status job_FindStockPoints(const StandingWindow &window, Workpiece &workpiece, StandingStock &points) {
  const StandingSource source{workpiece.stock, workpiece.part, workpiece.frame, {}, window};
  points = {.pointwise = true};
  // A window with a cell size is worked out straight in `points`, and the kept `standingPoints`
  // isn't touched. With 0 the kept one is updated and then copied.
  if (window.cellSize > 0) return standing_Update(source, workpiece.earlier, points);
  QX_TRY(standing_Update(source, workpiece.earlier, workpiece.standingPoints));
  points = workpiece.standingPoints;
  return Status::Ok;
}

Status job_FollowBlank(Workpiece &workpiece) {
  const BoundingBox &block = workpiece.part ? workpiece.part->box : workpiece.curves;
  return standing_Update({workpiece.stock, workpiece.part, workpiece.frame, block}, workpiece.earlier,
                         workpiece.standing);
}

const MopRegions &Job::Regions() const {
  // Static, so that the returned reference stays valid after the call.
  static const MopRegions kNone;
  return operation.regions ? operation.regions->traces : kNone;
}

TraceList Job::CopyRegions() const {
  TraceList copies;
  for (const Trace *region : Regions()) trace_AppendToList(trace_Copy(*region), copies);
  return copies;
}
