#include "dialogs/setup/placement/placement.h"

#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/outdating.h"
#include "cfiles/trace/TraceMeasure.h"

BoundingBox ExactGeometryBox(PartModel &part) {
  BoundingBox box = part.database.ComputeBoundingBox(kAllSurfaces);
  for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) {
    box = bbox_Union(box, trace_GetTightBox(*curve->GetTrace()));
  }
  return box;
}

BoundingBox PartBox(PartModel &part) {
  return part.GetSurfaceCount() > 0 ? part.database.ComputeBoundingBox(kAllSurfaces) : ExactGeometryBox(part);
}

void MoveStock(const Vec3 &vector, PartModel &part) {
  if (!part.GetStock()) return;
  stock_Move(&part.GetPartGeometry(), *part.GetStock(), vector);
  OutdateForNewStock(part);
  part.simulation.RebuildStockModel();
}
