#include "dialogs/setup/placement/placement.h"

#include "CmdTargets/part/PartModel.h"

BoundingBox PartBox(PartModel &part) {
  return part.GetSurfaceCount() > 0 ? part.database.ComputeBoundingBox(kAllSurfaces) : part.GetGeometryBoundingBox();
}
