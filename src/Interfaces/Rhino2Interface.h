// 3DM files: breps, surfaces and meshes, curves and points, with their layers, colours and names.
//
//   QX_TRY(Rhino2Interface_ReadFile(path, model));
//   const Rhino2Units units = Rhino2Interface_UnitScale(model);
//   layers = Rhino2Interface_Layers(model);
//   QX_TRY(Rhino2Interface_Convert(std::move(model), HWContent::All, tolerance, import));
//
// A record's level is the index of its layer. Whatever takes long gives Aborted on cancel.
#pragma once

#include "Interfaces/HWInterface.h"
#include "kits/opennurbs/opennurbs.h"

// CannotOpenFile; Unreadable3dm; Unsupported for another version than 2 to 8.
Status Rhino2Interface_ReadFile(const std::string &path, ON_Model &model);

// The file's lengths times `scale` are millimetres or inches; without a unit they stay as they are.
struct Rhino2Units {
  CurveUnits family = CurveUnits::Unknown;
  double scale = 1;
};
Rhino2Units Rhino2Interface_UnitScale(const ON_Model &model);

// A black layer is light grey.
ImportedLayerTable Rhino2Interface_Layers(const ON_Model &model);

// Scales the model to its family of units, in which the tolerance is too, then facets and strokes it. The meshes of the
// faces come first, then the mesh objects; the points come before the curves.
Status Rhino2Interface_Convert(ON_Model model, HWContent content, double tolerance, HWImport &import);
