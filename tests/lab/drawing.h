// Drawings, for the verbs that take them, in millimetres or inches. A failure is thrown.
#pragma once

#include "Interfaces/drawing/DwgImporter.h"
#include "lab/lab.h"

inline constexpr double kDefaultDrawingTolerance = 0.001;

bool lab_IsDrawing(const std::string &path);
// "--tolerance T", if that comes next.
double lab_TakeDrawingTolerance(LabArguments &arguments);
DwgImporter lab_ReadDrawing(const std::string &path, double tolerance);
Owned<Geom> lab_ReadDrawingMeshes(const std::string &path, double tolerance);
