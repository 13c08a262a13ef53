// DwgImporter: the model space of a DXF or DWG drawing as curves and meshes, in millimetres or inches. Arcs stay arcs,
// blocks are in their places, texts become outlines. Hatches, dimensions and solids give nothing.
//
//   DwgImporter importer{.tolerance = {0.001, 0.01}};
//   if (importer.ReadFile(path) != Status::Ok) ...show importer.errorText...
//
// Beside it: the converters of curves, meshes and texts (dumpers.h), and the format codes of texts (textcodes.h).
#pragma once

#include <optional>

#include "Interfaces/HWInterface.h"
#include "kits/drawing/OdDb.h"

struct DwgImporter : HWImport {
  // Of ellipses and splines; the one of the drawing's unit counts.
  struct Tolerances {
    double inch = 0.001, millimetre = 0.001;
  } tolerance;
  HWContent content = HWContent::All;
  bool usuallyMetric = true;  // what a drawing without a unit is taken for

  // After a failure nothing is filled in but the reason, in English. CannotOpenFile; LoadFailed, also when all that the
  // drawing shows lies on a layout; Aborted on cancel.
  Status ReadFile(const std::string &path);
  Status Read(InputFile &file);

  std::optional<bool> metric;  // none: the drawing names no unit
  OdUnit unit;
  // What the lengths were multiplied by: the unit's own scale, unless that would have made the drawing longer than 10
  // m. Some programs always name metres.
  double scale = 1;
  ImportedLayerTable layers;  // an object may name a layer that is not here
  std::string errorText;
};
