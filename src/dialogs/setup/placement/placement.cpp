#include "dialogs/setup/placement/placement.h"

#include "CmdTargets/part/PartModel.h"
#include "CmdTargets/part/outdating.h"

BoundingBox PartBox(PartModel &part) {
  return part.GetSurfaceCount() > 0 ? part.database.ComputeBoundingBox(kAllSurfaces) : part.GetGeometryBoundingBox();
}

void MoveStock(const Vec3 &vector, PartModel &part) {
  if (!part.GetStock()) return;
  stock_Move(&part.GetPartGeometry(), *part.GetStock(), vector);
  OutdateForNewStock(part);
  part.simulation.RebuildStockModel();
}
