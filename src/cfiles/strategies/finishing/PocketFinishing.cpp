/*
 * Finishes each region with passes laid onto the part. Most patterns are first filled into all
 * regions as pass lists, which CutPassLists then lays and writes; Offset3D skips the filling and
 * has path_CutSurfaceOffsets make its loops from the region itself.
 */
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/strategies/finishing/Finishing.h"
#include "cfiles/strategies/finishing/SurfaceOffsets.h"
#include "cfiles/strategies/laying/FillArea.h"
#include "cfiles/strategies/laying/Pieces.h"

namespace {

Status CutPassLists(const PassLayer &layer, const NestNode &region) {
  // A double, so that the progress below isn't cut to 0 by integer division.
  const double count = bslist_Count(region.passLists);
  int done = 0;
  for (const TraceListHolder &list : region.passLists) {
    TraceList pieces;
    QX_TRY(path_LayPass(layer, list.traces, pieces));
    QX_TRY(path_WritePieces(layer.run, std::move(pieces)));
    QX_TRY(path_Poll(++done / count, layer.run));
  }
  return Status::Ok;
}

// Raises the transfer height above the regions. Where the part is missing, the passes stay at the height of their
// region, which may lie above the part.
void TransferAboveRegions(PathRun &run) {
  // With a region top of 10, a clearance of 2 and a radius of 5, a transfer height of 12 stays,
  // while 11 becomes 15. The height is never lowered.
  if (run.transferHeight >= run.regionTop + run.linkClearance) return;
  run.transferHeight = std::max(run.transferHeight, run.regionTop + run.radius);
}

Status FinishPockets(PathRun &run) {
  QX_TRY(path_SetStepover(run));
  TransferAboveRegions(run);
  traceoffset_SetClass(kPointClass1, run.boundaries);
  const bool alongSurface = run.cut.pattern == CutPattern::Offset3D;
  const CutPattern pattern = run.cut.pattern == CutPattern::PartOffset ? CutPattern::Offset : run.cut.pattern;
  if (!alongSurface) QX_TRY(path_FillArea(pattern, path_FinishingReach(run), run, run.regions));
  const double count = bslist_Count(run.regions);
  int begun = 0;
  for (const NestNode &region : run.regions) {
    path_BeginPhase(++begun / count, run);
    // The first point of the boundary gives the height for the whole region.
    const PassLayer layer{.run = run, .missHeight = trace_FirstPosition(*region.boundary).z};
    QX_TRY(alongSurface ? path_CutSurfaceOffsets(layer, region) : CutPassLists(layer, region));
  }
  return path_LinkRun(true, run);
}

}  // namespace

Status path_PocketFinishing(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Pocket Finishing", job, RegionNeed::Boundary, toolpath, FinishPockets);
}
