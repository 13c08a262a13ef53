/*
 * Measures the part in the given frame, by its surfaces alone if it has any and otherwise by all
 * its objects.
 */
#include "dialogs/setup/placement/placement.h"

#include "CmdTargets/part/PartModel.h"

BoundingBox PartBox(const PartModel &part, const CoordFrame *frame) {
  return part.database.ComputeBoundingBox(part.GetSurfaceCount() > 0 ? kAllSurfaces : kAllObjects, frame);
}
