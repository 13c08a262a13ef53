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
  // The tolerances of ellipses and splines; the one of the drawing's unit counts.
  struct Tolerances {
    double inch = 0.001, millimetre = 0.001;
  } tolerance;
  HWContent content = HWContent::All;
  bool usuallyMetric = true;  // what a drawing without a unit is taken for

  // After a failure there are no objects and layers, but the reason, in English. CannotOpenFile; LoadFailed, also when
  // all that the drawing shows lies on a layout, or when curves and surfaces were asked for and the model space has
  // only what can't be read; Aborted on cancel.
  Status ReadFile(const std::string &path);
  Status Read(InputFile &file);

  std::optional<bool> metric;  // none: the drawing names no unit
  OdUnit unit;
  BoundingBox drawn;  // what the whole model space shows, in the drawing's numbers; only where the unit has a scale
  double scale = 1;   // what the lengths were multiplied by: ScaleOf(drawn), whatever the content
  ImportedLayerTable layers;  // an object may name a layer that is not here
  std::string errorText;

  // The unit's own scale, unless that would make the box longer than 10 m: some programs always name metres.
  double ScaleOf(const BoundingBox &box) const;
};
