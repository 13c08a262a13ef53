// STEP files: the faces of all placed instances, and free curves, with their colours, layers and names. All lengths are
// millimetres, the tolerance too.
//
//   QX_TRY(HWSTEPInterface_ReadFile(path, HWContent::All, tolerance, import));
//   QX_TRY(HWSTEPInterface_ConvertResult(tolerance, import));
#pragma once

#include "Interfaces/HWInterface.h"

// Fails as the kit does. A file without geometry is no failure, and points alone make no curve set.
Status HWSTEPInterface_ReadFile(const std::string &path, HWContent content, double tolerance, HWImport &import);
// Strokes the curves and facets the faces.
inline Status HWSTEPInterface_ConvertResult(double tolerance, HWImport &import) {
  return HWInterface_FacetAll(tolerance, import);
}
