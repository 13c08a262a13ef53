/*
 * Reads a STEP file into a model and makes the import's objects from it.
 */
#include "Interfaces/HWSTEPInterface.h"

#include "cfiles/base/host/appsup.h"

Status HWSTEPInterface_ReadFile(const std::string &path, HWContent content, double tolerance, HWImport &import) {
  const Abortable busy;
  HwNlibModel model;
  QX_TRY(HwNlibStepRead(path, nullptr, model));
  // Points are kept only beside curves.
  if (model.curves.empty()) model.points.clear();
  return HWInterface_CreateObjects(std::move(model), content, true, 1, tolerance, import);
}
