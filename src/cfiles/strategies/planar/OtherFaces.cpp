/*
 * Keeps a tool that runs over the edge of one face away from its neighbours. The constructor
 * gathers the outlines of the run's faces and of the islands directly inside them, once for all
 * faces. KeepOff picks those that lie outside the given face and within reach of its borders,
 * grows them and subtracts them.
 */
#include "cfiles/strategies/planar/OtherFaces.h"

#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/trace/TraceMeasure.h"

OtherFaces::OtherFaces(PlanarRun &run) : stock(run.cut.stock) {
  for (const NestNode &face : tah_NestOf(run.curves)) {
    obstacles.push_back({face.boundary, tracenest_GetNodeBoundingBox(face), true});
    for (const NestNode &island : face.children) {
      obstacles.push_back({island.boundary, trace_GetTightBox(*island.boundary), false});
    }
  }
}

Status OtherFaces::KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const {
  if (borders.empty()) return Status::Ok;
  const double distance = traceoffset_SlotDistance(face.cutRadius + stock, tolerance);
  BoundingBox reach = trace_GetListBoundingBox(borders);
  bbox_ExpandBy(reach, distance);
  Traces near;
  const Trace &own = *face.tree.head->boundary;
  const double top = trace_FirstPosition(own).z;
  for (const auto &[outline, box, isFace] : obstacles) {
    // Another face counts only when higher by more than the tolerance: beside a face at 0, with
    // 0.01, one at 0.005 is skipped. Islands count at any height.
    if (!bbox_Overlaps2D(box, reach) || (isFace && box.max.z <= top + tolerance)) continue;
    if (tracenest_IsInside(*outline, own) == Containment::Outside) near.push_back(outline);
  }
  if (near.empty()) return Status::Ok;
  TraceList grown, kept;
  QX_TRY(traceoffset_GrowIslands(distance, tolerance, near, grown));
  QX_TRY(traceoffset_SubtractKeepingSlots(tolerance, borders, grown, kept));
  borders = std::move(kept);
  return Status::Ok;
}
