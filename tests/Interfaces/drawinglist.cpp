/*
 * Lists an imported drawing as lines of text and figures: first the unit, then layers, curves and
 * meshes. Names of layers are turned from code page 1252 into UTF-8 on the way, and the figures
 * stay numbers until TextOf joins a line.
 */
#include "Interfaces/drawinglist.h"

#include "cfiles/base/text/text.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

std::string TextOf(RgbColor color) {
  const auto [red, green, blue] = color;
  return std::to_string(red) + " " + std::to_string(green) + " " + std::to_string(blue);
}

DrawingLine LineOf(const std::string &kind, const RhinoObjectInfo &record, double size, const BoundingBox &box) {
  const auto &[low, high] = box;
  return {kind + " " + record.name + " " + TextOf(record.color),
          {size, low.x, low.y, low.z, high.x, high.y, high.z},
          text_Cp1252ToUtf8(record.layerName)};
}

}  // namespace

std::vector<DrawingLine> ListOf(const DwgImporter &drawing) {
  std::vector<DrawingLine> lines{{!drawing.metric ? "unit none" : *drawing.metric ? "unit mm" : "unit inch"}};
  for (const ImportLayerRecord &layer : drawing.layers)
    lines.push_back({"layer " + TextOf(layer.color) + " " + text_Cp1252ToUtf8(layer.name)});
  // Records and traces run in step, so there must be a record for each trace, in the same order.
  // The same goes for the meshes below.
  if (auto record = drawing.curveAttributes.begin(); drawing.curves) {
    for (const TraceListNode &node : drawing.curves->traces) {
      lines.push_back(LineOf("curve", *record++, trace_GetLength(*node.trace), trace_GetTightBox(*node.trace)));
    }
  }
  if (auto record = drawing.surfaceAttributes.begin(); drawing.surfaces) {
    for (const Owned<Mesh> &mesh : drawing.surfaces->meshes)
      lines.push_back(LineOf("mesh", *record++, FactsOf(*mesh).area, mesh->box));
  }
  return lines;
}

std::string TextOf(const DrawingLine &line) {
  std::string text = line.head;
  for (const double figure : line.figures) text += " " + text_Fixed(figure, 4);
  // Unit and layer lines have no figures and end with their head.
  return line.figures.empty() ? text : text + " " + line.layer;
}
