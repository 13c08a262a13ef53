#include "cfiles/strategies/planar/OtherFaces.h"

#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/trace/TraceMeasure.h"

OtherFaces::OtherFaces(PlanarRun &run) : stock(run.cut.stock) {
  for (const NestNode &face : tah_NestOf(run.curves)) {
    for (const NestNode &island : face.children) {
      islands.push_back(island.boundary);
      boxes.push_back(trace_GetTightBox(*island.boundary));
    }
  }
}

Status OtherFaces::KeepOff(const AreaWalls &face, double tolerance, TraceList &borders) const {
  if (borders.empty()) return Status::Ok;
  const double distance = traceoffset_SlotDistance(face.cutRadius + stock, tolerance);
  BoundingBox reach = trace_GetListBoundingBox(borders);
  bbox_ExpandBy(reach, distance);
  Traces near;
  for (std::size_t i = 0; i < islands.size(); ++i) {
    if (!bbox_Overlaps2D(boxes[i], reach)) continue;
    if (tracenest_IsInside(*islands[i], *face.tree.head->boundary) == Containment::Outside) near.push_back(islands[i]);
  }
  if (near.empty()) return Status::Ok;
  TraceList grown, kept;
  QX_TRY(traceoffset_GrowIslands(distance, tolerance, near, grown));
  QX_TRY(traceoffset_SubtractKeepingSlots(tolerance, borders, grown, kept));
  borders = std::move(kept);
  return Status::Ok;
}
