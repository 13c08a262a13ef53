/*
 * Reads DXF and DWG files for the verbs that take them, and lists what one holds. The reading goes
 * through lab_ReadDrawing, so a file that fails ends in a message with its path and the importer's
 * text.
 */
#include "lab/drawing.h"

#include <cstdio>

#include "Interfaces/drawinglist.h"
#include "cfiles/base/text/MStr.h"

namespace {

void RunDrawing(LabArguments &arguments) {
  const std::string path = arguments.Word("IN");
  const double tolerance = lab_TakeDrawingTolerance(arguments);
  arguments.End();
  const DwgImporter drawing = lab_ReadDrawing(path, tolerance);
  // Curves or meshes alone are enough here, while lab_ReadDrawingMeshes insists on meshes.
  if (!drawing.curves && !drawing.surfaces) lab_Fail(path + " is empty: it holds no curves and no meshes");
  for (const DrawingLine &line : ListOf(drawing)) std::puts(TextOf(line).c_str());
}

const LabVerb kVerb{"drawing", "IN [--tolerance T]", "lists the layers, curves and meshes of a DXF or DWG file",
                    RunDrawing};

}  // namespace

bool lab_IsDrawing(const std::string &path) { return bs_HasExtension(path, ".dxf") || bs_HasExtension(path, ".dwg"); }

double lab_TakeDrawingTolerance(LabArguments &arguments) {
  return arguments.Take("--tolerance") ? arguments.PositiveNumber("T") : kDefaultDrawingTolerance;
}

DwgImporter lab_ReadDrawing(const std::string &path, double tolerance) {
  DwgImporter drawing{.tolerance = {tolerance, tolerance}};
  if (drawing.ReadFile(path) != Status::Ok) lab_Fail(path + ": " + drawing.errorText);
  return drawing;
}

Owned<Geom> lab_ReadDrawingMeshes(const std::string &path, double tolerance) {
  // Moves the meshes out of the temporary importer, which then goes with its curves.
  Owned<Geom> geom = lab_ReadDrawing(path, tolerance).surfaces;
  if (!geom) lab_Fail(path + " holds no triangles");
  return geom;
}
